/** Finds what scrolls a note's editor, and keeps the reading position when the note changes. */
import type { EditorView } from '@milkdown/kit/prose/view';

export interface ScrollSnapshot {
  readonly scroller: Element;
  readonly scrollTop: number;
}

/** The caret is in sight when its line keeps this far from the edges. */
export const CARET_MARGIN = 8;
/** Nearer than this it is scrolled to the margin. Browsers scroll by whole pixels, so a rest stays, and each key would try again. */
export const CARET_THRESHOLD = CARET_MARGIN - 1;

/** The note's own scrolling element counts before any other that scrolls inside it. Where none does, the page scrolls. */
export function findScrollContainer(element: Element): Element | null {
  const own = element.closest('.qv-note-editor-scroll');
  if (own) return own;
  const page = element.ownerDocument.scrollingElement;
  for (let at: Element | null = element; at && at !== page; at = at.parentElement) {
    const { overflow, overflowY } = getComputedStyle(at);
    if (/auto|scroll|overlay/.test(`${overflow} ${overflowY}`)) return at;
  }
  return page;
}

/** The pane around the editor that has more than it can show now. Null where that is the page, or nothing scrolls. */
export function findOverflowingPane(editor: Element): Element | null {
  for (let at = editor.parentElement; at && at !== document.body; at = at.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(at).overflowY) && at.scrollHeight > at.clientHeight) return at;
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
  return !scroller || Math.abs(caretOffset(view, scroller, margin)) < 1;
}

/** Puts the note back to where it was, and then moves it no further than the caret needs to be seen. */
export function restoreScrollPosition(view: EditorView, snapshot: ScrollSnapshot | null): void {
  if (!snapshot?.scroller.isConnected) return;
  const { scroller, scrollTop } = snapshot;
  scroller.scrollTop = scrollTop;
  scroller.scrollTop += caretOffset(view, scroller, CARET_MARGIN);
}

/**
 * For a change from outside: answers what to call after it. A caret in sight then stays at its height on the screen;
 * without one Chromium holds on to the text that it shows.
 */
export function holdCaretHeight(view: EditorView, scroller: Element): () => void {
  const before = isCaretInScroller(view, scroller, 0) && caretBox(view);
  return () => {
    const after = before && caretBox(view);
    if (after) scroller.scrollTop += after.top - before.top;
  };
}

/** How far the caret's line stands outside: negative above, positive below. A caret that can't be measured is inside. */
function caretOffset(view: EditorView, scroller: Element, margin: number): number {
  const caret = caretBox(view);
  if (!caret) return 0;
  const { top, bottom } = visibleSides(view, scroller, margin);
  if (caret.top < top) return caret.top - top;
  return Math.max(0, caret.bottom - bottom);
}

/** The page says by the editor's scroll margin what covers its own ends. */
function visibleSides(view: EditorView, scroller: Element, margin: number) {
  if (scroller !== view.dom.ownerDocument.scrollingElement) {
    const { top, bottom } = scroller.getBoundingClientRect();
    return { top: top + margin, bottom: bottom - margin };
  }
  const covered = view.someProp('scrollMargin') ?? 0;
  const { top, bottom } = typeof covered === 'number' ? { top: covered, bottom: covered } : covered;
  return { top: Math.max(top, margin), bottom: scroller.clientHeight - Math.max(bottom, margin) };
}

function caretBox(view: EditorView): { readonly top: number; readonly bottom: number } | null {
  try {
    return view.coordsAtPos(view.state.selection.head);
  } catch {
    // Measured while the page is being laid out anew.
    return null;
  }
}
