/**
 * Puts what was pasted in place of the selection, as a step that undo takes back alone. Typing goes on in the look that the text had
 * before.
 */
import { isTextOnlySlice } from '@milkdown/kit/prose';
import type { Mark, ResolvedPos, Slice } from '@milkdown/kit/prose/model';
import { Selection, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { foldedRanges, foldHolds } from '@/text/heading-fold/ranges';
import { isList, type MarkName } from '@/text/note-schema/note-types';
import { applyAsOwnStep } from '../../document/changes';
import { depthAround } from '../../document/depth-around';
import { isFoldedToggle } from '../../schema/toggle-block';
import { appendParagraph } from '../../document/append-paragraph';

export function insertPastedSlice(view: EditorView, slice: Slice): void {
  applyAsOwnStep(view, ({ tr, selection, storedMarks }) => {
    // Mere words take on the formats around them.
    const words = isTextOnlySlice(slice);
    const pasted = words ? tr.replaceSelectionWith(words, true) : withVisibleCaret(tr.replaceSelection(slice));
    joinListAbove(pasted, selection.$from);
    keepLook(pasted, storedMarks ?? selection.$from.marks());
    return pasted.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste');
  });
}

/** A list that is pasted right below another one goes on with it, as a typed item does. */
function joinListAbove(tr: Transaction, $from: ResolvedPos): void {
  if ($from.parentOffset > 0 || $from.depth === 0) return;
  const border = $from.before();
  const { nodeBefore, nodeAfter } = tr.doc.resolve(border);
  if (nodeBefore && isList(nodeBefore) && nodeAfter?.type === nodeBefore.type) tr.join(border);
}

const LOOK: ReadonlySet<string> = new Set<MarkName>(['fontFamily', 'fontSize', 'textColor', 'highlight']);

function keepLook(tr: Transaction, before: readonly Mark[]): void {
  const marks = tr.selection.$from.marks();
  const kept = marks.filter((mark) => !LOOK.has(mark.type.name) || mark.isInSet(before));
  if (kept.length < marks.length) tr.setStoredMarks(kept);
}

/** A fold that was pasted last stays closed: the caret, which would open it, goes behind it. */
export function withVisibleCaret(tr: Transaction): Transaction {
  const { doc, selection } = tr;
  const { $head } = selection;
  const toggle = depthAround($head, isFoldedToggle);
  const isInToggle = toggle > 0 && $head.index(toggle) > 0;
  const fold = foldedRanges(doc).find((range) => foldHolds(range, selection));
  const end = fold?.to ?? (isInToggle ? $head.after(toggle) : null);
  if (end === null) return tr;
  if (!Selection.findFrom(doc.resolve(end), 1, true)) appendParagraph(tr);
  const behind = Selection.findFrom(tr.doc.resolve(end), 1, true);
  return behind ? withVisibleCaret(tr.setSelection(behind)) : tr;
}
