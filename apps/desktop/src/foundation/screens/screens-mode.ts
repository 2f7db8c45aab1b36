/** While screens are designed, a page opened with "?screens" shows them with their sample data: no list is fetched. */
export function isScreensMode(): boolean {
  return import.meta.env.DEV && typeof location !== 'undefined' && new URLSearchParams(location.search).has('screens');
}
