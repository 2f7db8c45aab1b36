/** Tells the editor what a bar covers of the top of its pane, so that the caret never goes behind it. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { type RefObject, useEffect } from 'react';
import { CARET_MARGIN, CARET_THRESHOLD } from '../scroll/editor-caret-scroll';

export function useCoveredTop(view: EditorView | null, bar: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = bar.current;
    if (!view || !element) return undefined;
    const keep = (covered: number) => {
      const keepFree = (margin: number) => ({ top: covered + margin, bottom: margin, left: margin, right: margin });
      if (view.isDestroyed) return;
      view.setProps({ scrollMargin: keepFree(CARET_MARGIN), scrollThreshold: keepFree(CARET_THRESHOLD) });
    };
    const observer = new ResizeObserver(() => keep(element.offsetHeight));
    observer.observe(element);
    return () => {
      observer.disconnect();
      keep(0);
    };
  }, [view, bar]);
}
