/**
 * Where a query stands in a note. A long note can hold a hundred thousand places, and all of them move with a key stroke: they
 * are plain numbers, and only the blocks that changed are searched again.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { TextRange } from '@/domain/text-ranges';

/** In the order of the note, none over another. */
export interface Matches {
  readonly starts: Int32Array;
  readonly ends: Int32Array;
}

/** Adds the matches in one node of the document, and answers whether to look at the nodes inside it. */
export type MatchRule = (node: Node, position: number, add: (from: number, to: number) => void) => boolean;

export const NO_MATCHES: Matches = { starts: new Int32Array(), ends: new Int32Array() };

/** `range` begins and ends between blocks. */
export function searchDocument(
  doc: Node,
  rule: MatchRule,
  { from, to }: TextRange = { from: 0, to: doc.content.size },
): Matches {
  const starts: number[] = [];
  const ends: number[] = [];
  const add = (start: number, end: number) => {
    starts.push(start);
    ends.push(end);
  };
  doc.nodesBetween(from, to, (node, position) => rule(node, position, add));
  return { starts: Int32Array.from(starts), ends: Int32Array.from(ends) };
}

interface UpdatedMatches {
  readonly matches: Matches;
  /** Where they were looked for anew, in the changed document. */
  readonly searched: TextRange;
}

/** The matches in `after`, from those in `before`. */
export function updateMatches(matches: Matches, before: Node, after: Node, rule: MatchRule): UpdatedMatches {
  const { from, to, grown } = changedBlocks(before, after);
  const searched = { from, to: to + grown };
  const found = searchDocument(after, rule, searched);
  const first = firstIndexFrom(matches, from);
  const next = firstIndexFrom(matches, to);
  const joined = (kept: Int32Array, renewed: Int32Array) => {
    const shift = first + renewed.length - next;
    const all = new Int32Array(kept.length + shift);
    all.set(kept.subarray(0, first));
    all.set(renewed, first);
    for (let index = next; index < kept.length; index += 1) all[index + shift] = (kept[index] ?? 0) + grown;
    return all;
  };
  return {
    matches: { starts: joined(matches.starts, found.starts), ends: joined(matches.ends, found.ends) },
    searched,
  };
}

export function matchAt({ starts, ends }: Matches, index: number): TextRange | null {
  const [from, to] = [starts[index], ends[index]];
  return from === undefined || to === undefined ? null : { from, to };
}

export function allMatches({ starts, ends }: Matches): TextRange[] {
  return Array.from(starts, (from, index) => ({ from, to: ends[index] ?? from }));
}

/** Index of the first match that begins at this position or behind it; their number when none does. */
export function firstIndexFrom({ starts }: Matches, position: number): number {
  let [low, high] = [0, starts.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((starts[middle] ?? 0) >= position) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** The whole textblocks in which two documents differ: their positions in `before`, and by how much they grew. */
function changedBlocks(before: Node, after: Node): TextRange & { readonly grown: number } {
  const start = before.content.findDiffStart(after.content);
  const ends = before.content.findDiffEnd(after.content);
  if (start === null || !ends) return { from: 0, to: 0, grown: 0 };
  // Where a letter was doubled, both searches count it.
  const overlap = Math.max(0, start - Math.min(ends.a, ends.b));
  const [endBefore, endAfter] = [ends.a + overlap, ends.b + overlap];
  const grown = endAfter - endBefore;
  return {
    from: Math.min(textblockAt(before, start).from, textblockAt(after, start).from),
    to: Math.max(textblockAt(before, endBefore).to, textblockAt(after, endAfter).to - grown),
    grown,
  };
}

/** The textblock around a position with its borders; the position itself between blocks. */
function textblockAt(doc: Node, position: number): TextRange {
  const place = doc.resolve(position);
  return place.parent.isTextblock ? { from: place.before(), to: place.after() } : { from: position, to: position };
}
