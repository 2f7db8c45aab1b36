/**
 * Leaves out of a bar, where its place is narrow, what its menus hold as well: at level 1, and at level 2 some more. A crowded
 * bar is at level 1 sooner, and takes a second line only when that isn't enough.
 */
import { type RefObject, useLayoutEffect } from 'react';

export function useBarLevel(barRef: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const bar = barRef.current;
    const place = bar?.parentElement;
    if (!bar || !place) return undefined;
    const fit = () => {
      const level = levelOf(place.clientWidth);
      bar.dataset['level'] = String(level);
      // At level 0 it stays in one line.
      if (level === 0 && bar.scrollWidth > bar.clientWidth) bar.dataset['level'] = '1';
    };
    let frame = 0;
    const sizes = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(fit);
    });
    const buttons = new MutationObserver(fit);
    fit();
    sizes.observe(place);
    buttons.observe(bar, { childList: true, subtree: true });
    return () => {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      buttons.disconnect();
    };
  }, [barRef]);
}

function levelOf(width: number): number {
  if (width === 0 || width >= 780) return 0;
  return width >= 560 ? 1 : 2;
}
