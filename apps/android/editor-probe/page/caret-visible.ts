/** Keeps the caret in sight, between the app's bars and above the phone's keyboard. */
import type { EditorView } from '@milkdown/kit/prose/view';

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
  if (distance) (caretScrollContainer(view.dom) ?? window).scrollBy(0, distance);
}

/** What scrolls around the editor, if it isn't the page itself. */
function caretScrollContainer(editor: Element): Element | null {
  for (let element = editor.parentElement; element; element = element.parentElement) {
    const scrolls = /auto|scroll/.test(getComputedStyle(element).overflowY);
    if (scrolls && element.scrollHeight > element.clientHeight) return element;
  }
  return null;
}
