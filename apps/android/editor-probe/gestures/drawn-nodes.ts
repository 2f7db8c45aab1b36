/** From what is pressed on the screen to what stands there in the note. */
import { NodeSelection, Selection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { clamp } from '@/domain/numbers';

/** A picture or an attached file. The app's menus for them work on the selected one. */
export const PICTURE = '.qv-image-wrapper, .qv-attachment-tile';

export function selectDrawnNode(view: EditorView, drawn: Element): void {
  const { doc, tr } = view.state;
  const position = view.posAtDOM(drawn, 0);
  if (doc.nodeAt(position)) view.dispatch(tr.setSelection(NodeSelection.create(doc, position)));
}

export function placeCaretIn(view: EditorView, drawn: Element): void {
  const { doc, tr } = view.state;
  view.dispatch(tr.setSelection(Selection.near(doc.resolve(view.posAtDOM(drawn, 0)))));
}

/** Puts the caret where the pointer is. Answers false beside the text. */
export function placeCaretAt(view: EditorView, { clientX: left, clientY: top }: MouseEvent): boolean {
  const place = view.posAtCoords({ left, top });
  if (!place) return false;
  const { doc, tr } = view.state;
  view.dispatch(tr.setSelection(Selection.near(doc.resolve(clamp(place.pos, 0, doc.content.size)))));
  return true;
}
