/** Keeps the caret in sight, between the app's bars and above the phone's keyboard. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { findOverflowingPane } from '@/editor/scroll/editor-caret-scroll';

const CARET_SCROLL_MARGIN = 24;

/** How far from the top and the bottom of the page the caret has to stay. */
let edges = { top: CARET_SCROLL_MARGIN, bottom: CARET_SCROLL_MARGIN };

/** `top` and `bottom` are what the app covers of the page. */
export function setCaretBounds(view: EditorView, { top, bottom }: { top: number; bottom: number }): void {
  edges = { top: top + CARET_SCROLL_MARGIN, bottom: bottom + CARET_SCROLL_MARGIN };
  view.setProps({
    scrollMargin: { ...edges, left: 5, right: 5 },
    scrollThreshold: { ...edges, left: 0, right: 0 },
  });
}

export function keepCaretVisible(view: EditorView): void {
  if (!view.editable || !view.hasFocus()) return;
  const caret = view.coordsAtPos(view.state.selection.head);
  const below = Math.max(0, caret.bottom - (window.innerHeight - edges.bottom));
  const above = Math.min(0, caret.top - edges.top);
  const distance = below || above;
  if (distance) (findOverflowingPane(view.dom) ?? window).scrollBy(0, distance);
}
