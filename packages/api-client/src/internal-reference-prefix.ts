/** Begins every link to a place in the workspace. What follows is read and written by the connector. */
export const INTERNAL_REFERENCE_PREFIX = 'quenvarlis://ref/v1/';
