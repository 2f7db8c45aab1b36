/** Sizes as the floating layers need them. */
import type { Size } from './place';

/** The area of fixed elements. On a phone that shows a page smaller than it is, the root element has less. */
export function viewportSize(): Size {
  return { width: window.innerWidth, height: window.innerHeight };
}

/** How high an element would be if nothing of it had to scroll; an animated scale doesn't count. */
export function fullHeight({ scrollHeight, offsetHeight, clientHeight }: HTMLElement): number {
  return scrollHeight + offsetHeight - clientHeight;
}
