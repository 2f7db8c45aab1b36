/**
 * Finds a bookmark's words where capitals, accents or blanks have changed, or a few of the words. It is the last resort, because the
 * whole note is folded for it.
 */
import type { FlatText } from '@/text/note-text/flat-text';
import { foldTextForMatch } from '@/text/note-text/fold-text';
import type { BookmarkAnchor } from './anchor';
import {
  commonPrefix,
  commonSuffix,
  countNeighbours,
  firstWithin,
  hasSameWords,
  lastWithin,
  type Neighbours,
  neighbours,
  occurrences,
  type Passage,
  type ProbedPassage,
  probeSizes,
  wordEnd,
  wordStart,
} from './text-matching';

const SHORTEST_PROBE = 8;
const ENOUGH = 0.6;

/** Gives a place in the text that was folded, or null. */
export function findFoldedAnchor(folded: FlatText, { quote, prefix, suffix, hint }: BookmarkAnchor): Passage | null {
  const { text } = folded;
  const words = foldTextForMatch(quote).text.trim();
  if (words === '') return null;
  const near = neighbours(prefix, suffix, 8);
  const wide = neighbours(prefix, suffix, 48);

  let best: Passage | null = null;
  let bestCount = 0;
  for (const { cut, ...passage } of candidates(text, words, near)) {
    const count = passage.end > passage.start ? neighboursHeld(text, passage, near) : 0;
    if (count === 0 || count < bestCount) continue;
    const found = text.slice(cut.start, cut.end);
    const same = Math.max(commonPrefix(found, words), commonSuffix(found, words));
    const isSimilar =
      same >= ENOUGH * Math.max(found.length, words.length) ||
      (hasSameWords(found, words) && countNeighbours(text, passage, wide, 80) === 2);
    if (!isSimilar) continue;
    const place = { start: folded.starts[passage.start] ?? 0, end: folded.ends[passage.end - 1] ?? 0 };
    const isNearer = best === null || Math.abs(place.start - hint) < Math.abs(best.start - hint);
    if (count === bestCount && !isNearer) continue;
    best = place;
    bestCount = count;
  }
  return best;
}

function candidates(text: string, words: string, near: Neighbours): readonly ProbedPassage[] {
  const whole = occurrences(text, words).map((start) => {
    const passage = { start, end: start + words.length };
    return { ...passage, cut: passage };
  });
  if (near.before === '' && near.after === '') return whole;
  const sizes = probeSizes(words.length, SHORTEST_PROBE);
  return [...whole, ...sizes.flatMap((size) => probed(text, words, near, size))];
}

/** Passages that begin or end as the words do. */
function probed(text: string, words: string, near: Neighbours, size: number): readonly ProbedPassage[] {
  const [head, tail] = [words.slice(0, size), words.slice(-size)];
  const reach = 2 * words.length;
  const { first, last } = edgesOf(text);

  const fromHead = occurrences(text, head).map((start): ProbedPassage => {
    const from = start + size;
    const tailAt = firstWithin(text, tail, { start: from, end: start + reach - size + 1 });
    const noteEnd = last >= from && last - start <= reach ? last : undefined;
    const afterAt = near.after ? firstWithin(text, near.after, { start: from, end: start + reach + 1 }) : noteEnd;
    const known = tailAt === undefined ? afterAt : tailAt + size;
    let end = known ?? Math.min(text.length, start + words.length);
    while (end > from && text[end - 1] === ' ') end -= 1;
    return { start, end: known === undefined ? wordEnd(text, end) : end, cut: { start, end } };
  });
  const knownEnds = new Set(fromHead.map(({ cut }) => cut.end));
  const fromTail = occurrences(text, tail).flatMap((tailAt): ProbedPassage[] => {
    const end = tailAt + size;
    if (knownEnds.has(end)) return [];
    const { length } = near.before;
    const noteStart = first <= tailAt && end - first <= reach ? first : undefined;
    const beforeAt = near.before
      ? lastWithin(text, near.before, { start: end - reach - length, end: tailAt - length + 1 })
      : noteStart;
    let start = beforeAt === undefined ? Math.max(0, end - words.length) : beforeAt + length;
    while (start < tailAt && text[start] === ' ') start += 1;
    return [{ start: beforeAt === undefined ? wordStart(text, start) : start, end, cut: { start, end } }];
  });
  return [...fromHead, ...fromTail];
}

/** Where a text with words in it begins and ends without its blanks. */
function edgesOf(text: string): { first: number; last: number } {
  return { first: text.search(/\S/), last: text.trimEnd().length };
}

/** On how many of its two sides the passage still has its neighbours. If none are known, any place will do. */
function neighboursHeld(text: string, { start, end }: Passage, { before, after }: Neighbours): number {
  if (before === '' && after === '') return 1;
  const { first, last } = edgesOf(text);
  const textBefore = text.slice(Math.max(0, start - before.length - 2), start).trimEnd();
  const textAfter = text.slice(end, end + after.length + 2).trimStart();
  const isBefore = before ? textBefore.endsWith(before) : start <= first;
  const isAfter = after ? textAfter.startsWith(after) : end >= last;
  return Number(isBefore) + Number(isAfter);
}
