/** The label that an element's attributes give it, read afresh. */
export const readLabel = (element: Element): string =>
  (
    element.getAttribute('aria-label') ||
    element.getAttribute('data-tooltip') ||
    element.getAttribute('title') ||
    ''
  ).trim();
