/** Shows how one version of a text became another: its words in order, and which of them came or went. */
import { commonEdges } from './common-edges';
import { commonSubsequence } from './text-diff';

export interface WordDiffSegment {
  readonly type: 'same' | 'del' | 'add';
  readonly text: string;
}

export interface WordDiff {
  /** In order; two that follow each other have different types. */
  readonly segments: readonly WordDiffSegment[];
  /** In words. */
  readonly added: number;
  readonly removed: number;
}

const WORD_DIFF_MAX_TOKENS = 4000;

type DiffPart = readonly [type: WordDiffSegment['type'], tokens: readonly string[]];

/** Where more words and blanks than the cap stand between the first and the last change, all of them are replaced. */
export function wordDiff(before: string, after: string, cap = WORD_DIFF_MAX_TOKENS): WordDiff {
  const parts = diffTokens(tokensOf(before), tokensOf(after), cap);
  const wordsOf = (type: WordDiffSegment['type']) =>
    parts.flatMap(([kind, tokens]) => (kind === type ? tokens : [])).filter((token) => /\S/.test(token)).length;
  return { segments: joined(parts), added: wordsOf('add'), removed: wordsOf('del') };
}

/** Compares lines first and words only where these differ: two changes at the ends of a long text stay two changes. */
export function longTextDiff(before: string, after: string): WordDiffSegment[] {
  const lines = joined(diffTokens(linesOf(before), linesOf(after), WORD_DIFF_MAX_TOKENS));
  const parts = lines.flatMap(({ type, text }, index): DiffPart[] => {
    const [last, next] = [lines[index - 1], lines[index + 1]];
    if (type === 'add' && last?.type === 'del') return [];
    if (type !== 'del' || next?.type !== 'add') return [[type, [text]]];
    return wordDiff(text, next.text).segments.map((segment) => [segment.type, [segment.text]]);
  });
  return joined(parts);
}

/** Compares signs by themselves: in "**word**" the word is the one that stood there without them. */
export function markdownDiff(before: string, after: string, cap: number): WordDiffSegment[] {
  return joined(diffTokens(signsOf(before), signsOf(after), cap));
}

function diffTokens(old: readonly string[], other: readonly string[], cap: number): DiffPart[] {
  const { start, end } = commonEdges(old, other);
  const removed = old.slice(start, old.length - end);
  const added = other.slice(start, other.length - end);
  const pairs = removed.length > cap || added.length > cap ? [] : commonSubsequence(removed, added);
  const parts: DiffPart[] = [['same', old.slice(0, start)]];
  let [removedIndex, addedIndex] = [0, 0];
  for (const [removedMatch, addedMatch] of [...pairs, [removed.length, added.length] as const]) {
    parts.push(['del', removed.slice(removedIndex, removedMatch)], ['add', added.slice(addedIndex, addedMatch)]);
    parts.push(['same', removed.slice(removedMatch, removedMatch + 1)]);
    [removedIndex, addedIndex] = [removedMatch + 1, addedMatch + 1];
  }
  parts.push(['same', old.slice(old.length - end)]);
  return parts;
}

/** Words and the blanks between them. */
function tokensOf(text: string): string[] {
  return text.match(/\s+|\S+/g) ?? [];
}

function signsOf(text: string): string[] {
  return text.match(/\s+|[\p{L}\p{M}\p{N}]+|[^]/gu) ?? [];
}

/** The lines of a text, each with the empty lines behind it. */
function linesOf(text: string): string[] {
  return text.match(/[^\n]*\n+|[^\n]+/g) ?? [];
}

function joined(parts: readonly DiffPart[]): WordDiffSegment[] {
  const segments: WordDiffSegment[] = [];
  for (const [type, tokens] of parts) {
    const text = tokens.join('');
    const last = segments.at(-1);
    if (text === '') continue;
    if (last?.type === type) segments[segments.length - 1] = { type, text: last.text + text };
    else segments.push({ type, text });
  }
  return segments;
}
