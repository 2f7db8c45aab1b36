/** Joins changes whose passages came to overlap while the person wrote: one conflict holds what all of them proposed. */
import { Transform } from '@milkdown/kit/prose/transform';
import type { Transaction } from '@milkdown/kit/prose/state';
import { reportError } from '@/foundation/failures/report-error';
import { applyTextMinimally, fromLastToFirst } from './landing/minimal-text-apply';
import { type ParseMarkdown, readMarkdown } from './landing/proposal-markdown';
import type { ReviewHunk } from './review-model';

/** `old` are the same changes before the transaction. */
export function mergeOverlapping(
  old: readonly ReviewHunk[],
  mapped: readonly ReviewHunk[],
  transaction: Transaction,
  parse: ParseMarkdown | undefined,
): readonly ReviewHunk[] {
  const groups = overlappingGroups(mapped);
  // As many groups as changes means that none overlaps, so the same array goes back.
  if (groups.length === mapped.length) return mapped;
  const before = new Map(old.map((hunk) => [hunk.id, hunk]));
  return groups.flatMap((group) => {
    // The same changes at their old places, found by id, show whether they already formed one
    // group before the edit.
    const members = group.flatMap(({ id }) => before.get(id) ?? []);
    // Some stand side by side from the start, such as a new word before a changed one.
    if (group.length === 1 || overlappingGroups(members).length === 1) return group;
    try {
      return [mergeHunks(group, members, transaction, parse)];
    } catch (error) {
      // A failed merge must not break the edit of the note: the changes stay separate, each marked
      // as a conflict.
      reportError('assistant.review.merge', error);
      return group.map((hunk) => ({ ...hunk, conflict: true, applyBlocked: true }));
    }
  });
}

/**
 * Sorts by start and joins a change to the last group if it begins before that group's furthest
 * end. Ranges that only touch stay apart, so 2–5 and 5–9 make two groups; but an insertion at 5–5
 * followed by 5–9 makes one, as both claim the same place.
 */
function overlappingGroups(hunks: readonly ReviewHunk[]): ReviewHunk[][] {
  const groups: ReviewHunk[][] = [];
  let end = -1;
  for (const hunk of hunks.toSorted((a, b) => a.from - b.from)) {
    const group = groups.at(-1);
    const isAtInsertion = group?.some(({ from, to }) => from === to && from === hunk.from);
    if (group && (hunk.from < end || isAtInsertion)) group.push(hunk);
    else groups.push([hunk]);
    end = Math.max(end, hunk.to);
  }
  return groups;
}

/** Carries out all of them on the note as it was before the edit, and proposes the outcome. */
function mergeHunks(
  mapped: readonly ReviewHunk[],
  old: readonly ReviewHunk[],
  { before, mapping }: Transaction,
  parse: ParseMarkdown | undefined,
): ReviewHunk {
  const from = Math.min(...mapped.map((hunk) => hunk.from));
  const to = Math.max(...mapped.map((hunk) => hunk.to));
  const back = mapping.invert();
  // `from` and `to` are places in the edited note. The proposals are carried out on the old one,
  // so the range is mapped back and widened until it covers every old member.
  const start = Math.min(back.map(from, -1), ...old.map((hunk) => hunk.from));
  const end = Math.max(back.map(to, 1), ...old.map((hunk) => hunk.to));

  const proposed = new Transform(before);
  const members = fromLastToFirst(old);
  // From the last to the first, so that the old positions of those still to come stay valid.
  for (const hunk of members) writeProposal(proposed, hunk, parse);
  // Mapped outwards, so that text inserted at an edge is included: three letters put in at 5 give
  // the slice 5–8, not an empty one.
  const replacement = proposed.doc.slice(proposed.mapping.map(start, -1), proposed.mapping.map(end, 1));
  const sourceIds = members.flatMap((hunk) => hunk.sourceIds ?? hunk.stableId ?? []);
  // Inner changes and group belong to a single member and would no longer fit the joined range.
  // The id of the first mapped change lives on.
  const { innerChanges: _inner, reviewGroup: _group, ...first } = mapped[0] as ReviewHunk;
  return {
    ...first,
    from,
    to,
    replacement,
    conflict: true,
    sourceIds,
    stableId: sourceIds.join('|') || null,
    newText: replacement.content.textBetween(0, replacement.content.size, '\n'),
  };
}

const MARKDOWN_SYNTAX = /[*_`~[\]()#>|\\<!\n]/;

function writeProposal(transform: Transform, hunk: ReviewHunk, parse: ParseMarkdown | undefined): void {
  const { from, to, newText, replacement } = hunk;
  if (replacement) {
    transform.replace(from, to, replacement);
  } else if (!MARKDOWN_SYNTAX.test(newText)) {
    applyTextMinimally(transform, hunk);
  } else {
    const document = readMarkdown(parse, newText);
    const only = document?.childCount === 1 ? document.firstChild : null;
    // A single paragraph gives only its inline content, so `**b**` goes into the line around it; a
    // list or several blocks go in as blocks. Where nothing could be parsed, the signs go in as
    // letters.
    const content = (only?.isTextblock ? only.content : document?.content) ?? transform.doc.type.schema.text(newText);
    transform.replaceWith(from, to, content);
  }
}
