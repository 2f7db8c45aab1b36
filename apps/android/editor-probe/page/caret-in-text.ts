/**
 * Where a note begins with something else than text, that is selected when the note opens, or all of the note if it has no
 * text. The first letter typed would take its place, though nobody has chosen anything.
 */
import { GapCursor } from '@milkdown/kit/prose/gapcursor';
import { Selection, TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';

export function putCaretInText({ state, dispatch }: EditorView): void {
  const { doc, selection, tr } = state;
  if (selection instanceof TextSelection) return;
  const text = Selection.findFrom(doc.resolve(0), 1, true);
  dispatch(tr.setSelection(text ?? new GapCursor(doc.resolve(doc.content.size))));
}
