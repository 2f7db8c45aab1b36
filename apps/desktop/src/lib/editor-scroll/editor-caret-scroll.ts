/** Finds what scrolls a note's editor, and keeps the reading position when the note changes from outside. */
import type { EditorView } from '@milkdown/kit/prose/view';

export interface ScrollSnapshot {
  readonly scroller: Element;
  readonly scrollTop: number;
}

const CARET_MARGIN = 8;

/** The note's own scrolling element counts before any other that scrolls inside it. */
export function findScrollContainer(element: Element): Element | null {
  const own = element.closest('.qv-note-editor-scroll');
  if (own) return own;
  for (let at: Element | null = element; at; at = at.parentElement) {
    const { overflow, overflowY } = getComputedStyle(at);
    if (/auto|scroll|overlay/.test(`${overflow} ${overflowY}`)) return at;
  }
  return null;
}

export function captureScrollPosition(view: EditorView): ScrollSnapshot | null {
  const scroller = findScrollContainer(view.dom);
  return scroller && { scroller, scrollTop: scroller.scrollTop };
}

export function isCaretInScroller(
  view: EditorView,
  scroller = findScrollContainer(view.dom),
  margin = CARET_MARGIN,
): boolean {
  return !scroller || caretOffset(view, scroller, margin) === 0;
}

/** Puts the note back to where it was, and then moves it no further than the caret needs to be seen. */
export function restoreScrollPosition(view: EditorView, snapshot: ScrollSnapshot | null): void {
  if (!snapshot?.scroller.isConnected) return;
  const { scroller, scrollTop } = snapshot;
  scroller.scrollTop = scrollTop;
  scroller.scrollTop += caretOffset(view, scroller, CARET_MARGIN);
}

/** How far the caret's line stands outside: negative above, positive below. A caret that can't be measured is inside. */
function caretOffset(view: EditorView, scroller: Element, margin: number): number {
  try {
    const caret = view.coordsAtPos(view.state.selection.head);
    const { top, bottom } = scroller.getBoundingClientRect();
    if (caret.top < top + margin) return caret.top - top - margin;
    if (caret.bottom > bottom - margin) return caret.bottom - bottom + margin;
  } catch {
    // Measured while the page is being laid out anew.
  }
  return 0;
}
