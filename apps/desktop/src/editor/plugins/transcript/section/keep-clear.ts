/** A player stays in sight over the text below it. Whoever writes on, or goes from button to button by keyboard, never does so behind it. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { focusedElement } from '@/ui/focus';
import { findScrollContainer } from '../../../scroll/editor-caret-scroll';

const GAP = 8;

/** Gives the function that ends it. */
export function keepClearOf(player: HTMLElement, editor: EditorView): () => void {
  const clear = () => {
    const focused = focusedElement();
    if (!focused || !editor.dom.contains(focused) || player.contains(focused)) return;
    const { top, bottom } = focused === editor.dom ? caretBox() : focused.getBoundingClientRect();
    const covered = player.getBoundingClientRect();
    const isBehind = bottom + GAP > covered.top && top < covered.bottom;
    if (isBehind) findScrollContainer(editor.dom)?.scrollBy(0, bottom + GAP - covered.top);
  };
  // By then the key has done what it does.
  const clearSoon = () => void requestAnimationFrame(clear);
  editor.dom.addEventListener('keydown', clearSoon);
  return () => editor.dom.removeEventListener('keydown', clearSoon);
}

const NOWHERE = { top: -Infinity, bottom: -Infinity };

/** The caret's place by the page's own selection: the editor hears of an arrow key a little later. */
function caretBox(): Pick<DOMRect, 'top' | 'bottom'> {
  const { focusNode, focusOffset = 0 } = getSelection() ?? {};
  if (!focusNode) return NOWHERE;
  if (focusNode instanceof Element) {
    const emptyLine = focusNode.childNodes[focusOffset];
    return emptyLine instanceof HTMLBRElement ? emptyLine.getBoundingClientRect() : NOWHERE;
  }
  const caret = document.createRange();
  caret.setStart(focusNode, focusOffset);
  return caret.getBoundingClientRect();
}
