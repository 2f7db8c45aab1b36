/** What an element is called by its attributes, read afresh. */
export const readLabel = (element: Element): string =>
  (
    element.getAttribute('aria-label') ||
    element.getAttribute('data-tooltip') ||
    element.getAttribute('title') ||
    ''
  ).trim();
