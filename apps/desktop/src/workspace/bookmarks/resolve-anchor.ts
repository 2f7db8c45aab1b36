/**
 * Finds a bookmark's words in a text that has changed since: first as they were, then by how they begin and end, and at last without
 * regard to capitals, accents and blanks.
 */
import type { FlatText } from '@/text/note-text/flat-text';
import { lazyFoldedText } from '@/text/note-text/fold-text';
import type { BookmarkAnchor } from './anchor';
import { findFoldedAnchor } from './folded-anchor';
import {
  commonPrefix,
  commonSuffix,
  countNeighbours,
  firstWithin,
  hasSameWords,
  isMostlyEqual,
  lastWithin,
  neighbours,
  occurrences,
  type Passage,
  type ProbedPassage,
  probeSizes,
  wordEnd,
  wordStart,
} from './text-matching';

/** Null when the words are gone. */
export function resolveBookmarkAnchor(
  text: string,
  anchor: BookmarkAnchor,
  folded: () => FlatText = lazyFoldedText(text),
): Passage | null {
  const { quote } = anchor;
  const exact = occurrences(text, quote).map((start) => ({ start, end: start + quote.length }));
  return (
    bestOf(exact, text, anchor) ??
    bestOf(changedPassages(text, anchor), text, anchor) ??
    findFoldedAnchor(folded(), anchor)
  );
}

/** The one that stands between the most similar neighbours; among equal ones, the nearest to where it was. */
function bestOf(passages: readonly Passage[], text: string, { prefix, suffix, hint }: BookmarkAnchor): Passage | null {
  let best: Passage | null = null;
  let bestScore = -Infinity;
  for (const passage of passages) {
    const { start, end } = passage;
    const before = commonSuffix(text.slice(Math.max(0, start - prefix.length), start), prefix);
    const after = commonPrefix(text.slice(end, end + suffix.length), suffix);
    const score = (before + after) * 1_000 - Math.abs(start - hint) / Math.max(1, text.length);
    if (score <= bestScore) continue;
    best = passage;
    bestScore = score;
  }
  return best;
}

const SHORTEST_PROBE = 12;
const CONTEXT_PROBE = 16;

/** Passages that begin or end as the quote does, and whose rest is similar. */
function changedPassages(text: string, anchor: BookmarkAnchor): readonly Passage[] {
  const { quote, prefix, suffix } = anchor;
  const near = neighbours(prefix, suffix, 8);
  const wide = neighbours(prefix, suffix, 48);
  const sizes = probeSizes(quote.length, SHORTEST_PROBE);
  const probed = sizes.flatMap((size) => probedPassages(text, anchor, size));
  return probed.filter((passage) => {
    const words = text.slice(passage.cut.start, passage.cut.end);
    if (countNeighbours(text, passage, near, 60) === 0 && !isMostlyEqual(words, quote, 0.85)) return false;
    if (isMostlyEqual(words, quote, 0.6)) return true;
    return hasSameWords(words, quote) && countNeighbours(text, passage, wide, 80) === 2;
  });
}

function probedPassages(
  text: string,
  { quote, prefix, suffix }: BookmarkAnchor,
  size: number,
): readonly ProbedPassage[] {
  const [head, tail] = [quote.slice(0, size), quote.slice(-size)];
  const [lead, trail] = [prefix.slice(-CONTEXT_PROBE), suffix.slice(0, CONTEXT_PROBE)];
  const reach = 2 * quote.length;

  const fromHead = occurrences(text, head).map((start): ProbedPassage => {
    const within = { start: start + size, end: start + reach };
    const tailAt = firstWithin(text, tail, within);
    const end =
      tailAt === undefined
        ? (firstWithin(text, trail, within) ?? Math.min(text.length, start + quote.length))
        : tailAt + size;
    return { start, end: wordEnd(text, end), cut: { start, end } };
  });
  const knownEnds = new Set(fromHead.map(({ cut }) => cut.end));
  const fromTail = occurrences(text, tail).flatMap((tailAt): ProbedPassage[] => {
    const end = tailAt + size;
    if (knownEnds.has(end)) return [];
    const leadAt = lastWithin(text, lead, { start: tailAt - reach - lead.length + 1, end: tailAt + 1 });
    const start = leadAt === undefined ? Math.max(0, end - quote.length) : leadAt + lead.length;
    return [{ start: wordStart(text, start), end, cut: { start, end } }];
  });
  return [...fromHead, ...fromTail];
}
