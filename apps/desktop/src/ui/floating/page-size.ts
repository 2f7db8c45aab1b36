/** Sizes as the floating layers need them. */
import type { Edges, Size } from './place';

/**
 * The area of fixed elements: beside a scroll bar that takes room, the root element is as wide. On a phone that shows a page
 * smaller than it is, that element has less.
 */
export function viewportSize(): Size {
  const isScaled = window.visualViewport?.scale !== 1;
  const width = isScaled ? window.innerWidth : document.documentElement.clientWidth;
  return { width, height: window.innerHeight };
}

/** The viewport between the phone app's bars, which lie over the page. Other hosts have none. */
export function uncoveredViewport(): Edges {
  const { width, height } = viewportSize();
  const root = getComputedStyle(document.documentElement);
  const covered = (side: 'top' | 'bottom') => Number.parseFloat(root.getPropertyValue(`--qv-${side}-inset`)) || 0;
  return { left: 0, top: covered('top'), right: width, bottom: height - covered('bottom') };
}

/** How high an element would be if nothing of it had to scroll; an animated scale doesn't count. */
export function fullHeight({ scrollHeight, offsetHeight, clientHeight }: HTMLElement): number {
  return scrollHeight + offsetHeight - clientHeight;
}
