/**
 * Takes the changes of a review along while the note is edited. Where the person changed a passage itself, the change
 * becomes a conflict: both versions are kept until one is chosen.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import type { Mapping } from '@milkdown/kit/prose/transform';
import type { TextRange } from '@/domain/text-ranges';
import { mapRangeInward } from '../../document/changed-ranges';
import { changesOnlyLooks, isFoldReveal } from './change-kinds';
import { mergeOverlapping } from './merge-hunks';
import { editedBlocks, textOfPassage } from './passage';
import type { ParseMarkdown } from './landing/proposal-markdown';
import { type ReviewHunk, type ReviewInnerChange, reviewMetaOf } from './review-model';
import { sameSlice } from './landing/same-content';

export function mapReviewHunks(
  hunks: readonly ReviewHunk[],
  transaction: Transaction,
  parse: ParseMarkdown | undefined,
): readonly ReviewHunk[] {
  const isFollowed = transaction.docChanged && !isFoldReveal(transaction) && !changesOnlyLooks(transaction);
  if (hunks.length === 0 || !isFollowed) return hunks;

  const { before, doc } = transaction;
  const edited = editedBlocks(before, doc);
  const growth = doc.content.size - before.content.size;
  const mapped = hunks.flatMap((hunk) => {
    if (hunk.to < edited.from) return [hunk];
    return hunk.from > edited.to ? [moved(hunk, growth)] : mapHunk(hunk, transaction);
  });
  return reviewMetaOf(transaction) ? mapped : mergeOverlapping(hunks, mapped, transaction, parse);
}

function moved(hunk: ReviewHunk, by: number): ReviewHunk {
  if (by === 0) return hunk;
  const shift = <Range extends TextRange>(range: Range): Range => ({
    ...range,
    from: range.from + by,
    to: range.to + by,
  });
  return { ...shift(hunk), ...(hunk.innerChanges && { innerChanges: hunk.innerChanges.map(shift) }) };
}

/** Follows a change of the review through an edit of the note; empty once nothing is left to change. */
function mapHunk(hunk: ReviewHunk, { before, doc, mapping }: Transaction): ReviewHunk[] {
  const start = mapping.mapResult(hunk.from, 1);
  const end = mapping.mapResult(hunk.to, -1);
  const [from, to] = [start.pos, end.pos];
  const wide = { from: mapping.map(hunk.from, -1), to: mapping.map(hunk.to, 1) };
  const isTouched = start.deleted || end.deleted || (from > to && hunk.from < hunk.to);
  if (isTouched || !isSamePassage(before, hunk, doc, { from, to: Math.max(from, to) })) {
    return [inConflict(hunk, { from: wide.from, to: Math.max(wide.from, wide.to) })];
  }

  const isWider = wide.from < from || wide.to > to;
  if (isWider && !hunk.applyBlocked && holdsProposal(doc, { ...hunk, ...wide })) return [inConflict(hunk, wide)];
  if (isWider && hunk.conflict) return [{ ...hunk, ...ownVersion(doc, hunk.newText, { from, to }, wide) }];
  const innerChanges = hunk.innerChanges?.flatMap((change) => mapInnerChange(change, mapping));
  if (innerChanges?.length === 0 && hunk.innerChanges?.length !== 0) return [];
  return [{ ...hunk, from, to: Math.max(from, to), ...(innerChanges && { innerChanges }) }];
}

const SENTENCE_END = /[.!?…]\s*$/;

/**
 * The passage with what the person goes on to write at its edges: the word before it, and the same sentence behind it. What
 * comes after that is a text of its own, which no choice takes away.
 */
function ownVersion(doc: Node, newText: string, { from, to }: TextRange, wide: TextRange): TextRange {
  const textOf = (start: number, end: number) => doc.textBetween(start, end, '\n');
  const [text, behind] = [textOf(from, to), textOf(to, wide.to)];
  const goesOn = newText.startsWith(text + behind) || !(behind.includes('\n') || SENTENCE_END.test(text));
  return { from: /\s/.test(textOf(wide.from, from)) ? from : wide.from, to: goesOn ? wide.to : to };
}

function isSamePassage(before: Node, old: TextRange, doc: Node, now: TextRange): boolean {
  return sameSlice(before.slice(old.from, old.to), doc.slice(now.from, now.to));
}

function inConflict({ innerChanges: _dropped, ...hunk }: ReviewHunk, range: TextRange): ReviewHunk {
  return { ...hunk, ...range, conflict: true };
}

function mapInnerChange(change: ReviewInnerChange, mapping: Mapping): ReviewInnerChange[] {
  const { isDeleted, ...range } = mapRangeInward(change, mapping);
  return isDeleted ? [] : [{ ...change, ...range }];
}

/** Whether the passage reads as the proposal by now: the person wrote it. */
export function holdsProposal(document: Node, { from, to, newText, replacement }: ReviewHunk): boolean {
  if (replacement) return sameSlice(document.slice(from, to), replacement);
  return textOfPassage(document, { from, to }) === newText;
}
