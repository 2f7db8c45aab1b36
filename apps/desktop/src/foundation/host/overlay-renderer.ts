/**
 * Whether this page is the desktop's voice widget. It has a window of its own, without a title bar, which shares the
 * settings with the app's window and leaves the host to that one.
 */
export function isOverlayRenderer(): boolean {
  return typeof location !== 'undefined' && location.href.includes('overlay.html');
}
