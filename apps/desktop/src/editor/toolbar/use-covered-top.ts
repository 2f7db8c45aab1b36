/** Tells the editor and its pane what a bar covers of their top, so that neither the caret nor a button with the focus goes behind it. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { type RefObject, useEffect } from 'react';
import { CARET_MARGIN, CARET_THRESHOLD, findScrollContainer } from '../scroll/editor-caret-scroll';

export function useCoveredTop(view: EditorView | null, bar: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = bar.current;
    if (!view || !element) return undefined;
    const pane = findScrollContainer(element);
    const keep = (covered: number) => {
      const keepFree = (margin: number) => ({ top: covered + margin, bottom: margin, left: margin, right: margin });
      const scrollMargin = keepFree(CARET_MARGIN);
      if (!view.isDestroyed) view.setProps({ scrollMargin, scrollThreshold: keepFree(CARET_THRESHOLD) });
      if (pane instanceof HTMLElement) pane.style.scrollPaddingBlockStart = covered > 0 ? `${scrollMargin.top}px` : '';
    };
    const observer = new ResizeObserver(() => keep(element.offsetHeight));
    observer.observe(element);
    return () => {
      observer.disconnect();
      keep(0);
    };
  }, [view, bar]);
}
