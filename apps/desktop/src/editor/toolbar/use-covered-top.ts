/** Tells the editor what a bar covers of the top of its pane, so that the caret never goes behind it. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { type RefObject, useEffect } from 'react';
import { CARET_MARGIN } from '../scroll/editor-caret-scroll';

export function useCoveredTop(view: EditorView | null, bar: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = bar.current;
    if (!view || !element) return undefined;
    const keep = (covered: number) => {
      const margin = { top: covered + CARET_MARGIN, bottom: CARET_MARGIN, left: CARET_MARGIN, right: CARET_MARGIN };
      if (!view.isDestroyed) view.setProps({ scrollMargin: margin, scrollThreshold: margin });
    };
    const observer = new ResizeObserver(() => keep(element.offsetHeight));
    observer.observe(element);
    return () => {
      observer.disconnect();
      keep(0);
    };
  }, [view, bar]);
}
