/**
 * Settles changes that the person wrote themselves. Where they changed a passage it is a conflict, until it reads exactly as
 * it was proposed: then there is nothing left to choose.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorState } from '@milkdown/kit/prose/state';
import { Transform } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { reportError } from '@/foundation/failures/report-error';
import { docPosAtSegmentOffset, segmentOffsetAtDocPos } from '@/text/note-text/text-segments';
import { COMPOSITION_CHECK_MS } from '../upkeep-plugin';
import { isFormatOnly } from './landing/apply-hunks';
import { decide, endReview } from './decisions';
import { dispatchReview } from './landing/land-change';
import { holdsProposal } from './map-hunks';
import { applyTextMinimally, fromLastToFirst } from './landing/minimal-text-apply';
import { textOfPassage } from './passage';
import { parserOf, proposedDocument, readNoteText } from './landing/proposal-markdown';
import { heldApply } from './review-hold';
import { type AssistantDiffState, countDecisions, type ReviewHunk, reviewStateOf } from './review-model';
import { sameNote } from './landing/same-content';
import { type ComparedTexts, compareTexts, looksAsProposed, readsTheSame } from './landing/verify-hunks';

const waiting = new WeakSet<EditorView>();

/** Called after each change of the note. A word that is being composed may still become another one. */
export function settleTypedConflicts(view: EditorView): void {
  const state = view.isDestroyed ? undefined : reviewStateOf(view.state);
  if (!state?.hunks.some(({ conflict }) => conflict) || heldApply(view) || state.hunks.some(isFormatOnly)) return;
  if (view.composing) {
    if (!waiting.has(view)) setTimeout(() => waiting.delete(view) && settleTypedConflicts(view), COMPOSITION_CHECK_MS);
    waiting.add(view);
    return;
  }
  try {
    const typed = typedConflicts(view.state, state);
    if (typed.length === 0 || leavesFormats(view.state, state, typed)) return;
    decide(view, state, typed, { decision: 'accepted', alreadyApplied: true });
    dispatchReview(view, { kind: 'resolve-many', ids: typed.map(({ id }) => id) });
    endReview(view, state, 'accepted');
  } catch (error) {
    reportError('assistant.review.settle-typed', error);
  }
}

/** The conflicts whose passage reads, and looks, as proposed. */
export function typedConflicts(editor: EditorState, { hunks, review }: AssistantDiffState): ReviewHunk[] {
  const { doc } = editor;
  const typed = hunks.filter((hunk) => hunk.conflict && !hunk.applyBlocked && holdsProposal(doc, hunk));
  if (typed.every(({ replacement }) => replacement)) return typed;
  const proposed = proposedDocument(editor, review);
  const texts = proposed && compareTexts(doc, proposed);
  return typed.filter((hunk) => hunk.replacement || !texts || looksAsProposed(texts, hunk) === true);
}

/**
 * Whether the note would still lack formats of the proposal once these changes are settled. They belong to no change, so
 * only the whole proposal brings them; it can, as long as the person wrote nothing else.
 */
export function leavesFormats(editor: EditorState, state: AssistantDiffState, typed: readonly ReviewHunk[]): boolean {
  const { review, hunks } = state;
  if (countDecisions(hunks.filter((hunk) => !typed.includes(hunk))) > 0) return false;
  const parse = parserOf(editor);
  const proposed = proposedDocument(editor, review);
  if (!parse || !proposed || !review || review.concurrent || review.excludedHunks > 0) return false;
  if (sameNote(editor.doc, proposed)) return false;

  const conflicts = hunks.filter(({ conflict }) => conflict);
  const original = readNoteText(parse, review.originalMarkdown, review.originalText);
  if (!original || conflicts.some((hunk) => !typed.includes(hunk) || hunk.replacement)) return false;
  const { text, proposedText } = compareTexts(editor.doc, proposed);
  return readsTheSame(text.text, proposedText.text) && isOriginalWith(conflicts, original, editor.doc);
}

/** Whether the note is as it was when the proposal was made, but for these passages. */
function isOriginalWith(conflicts: readonly ReviewHunk[], original: Node, document: Node): boolean {
  const texts = compareTexts(document, original);
  const transform = new Transform(original);
  for (const hunk of fromLastToFirst(conflicts)) {
    const place = placeInOther(texts, hunk);
    if (!place) return false;
    applyTextMinimally(transform, { ...place, newText: textOfPassage(document, hunk) ?? '' });
  }
  return sameNote(transform.doc, document);
}

/** Where the passage lies in the other text; null where a difference reaches over its edge. */
function placeInOther({ text, proposedText, changes }: ComparedTexts, { from, to }: TextRange): TextRange | null {
  const [start, end] = [segmentOffsetAtDocPos(text, from), segmentOffsetAtDocPos(text, to)];
  if (start === null || end === null) return null;
  let [before, within] = [0, 0];
  for (const change of changes) {
    const growth = change.replace.length - (change.end - change.start);
    if (change.start >= start && change.end <= end) within += growth;
    else if (change.end <= start) before += growth;
    else if (change.start < end) return null;
  }
  const [otherFrom, otherTo] = [start + before, end + before + within].map((offset) =>
    docPosAtSegmentOffset(proposedText, offset),
  );
  return otherFrom == null || otherTo == null ? null : { from: otherFrom, to: otherTo };
}
