/** The account has no room for a file, or the file is larger than any may be. Its message is a text for the person. */
export class StorageLimitError extends Error {}
