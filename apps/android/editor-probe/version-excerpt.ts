/** What changed between two versions of a note, as short as a phone's screen needs it. */
import type { WordDiffSegment } from '@/domain/text-compare/word-diff';
import { translateNow } from '@/foundation/i18n/translate';

const MOST_HUNKS = 5;
/** Words around a change that are shown although they are the same. */
const CONTEXT = 6;
/** A longer change shows only its first and last words. */
const LONGEST_CHANGE = 40;
const FIRST_OF_CHANGE = 15;
const LAST_OF_CHANGE = 10;
/** Where a word here and there stayed the same, a single hunk would go on to the end of the note. */
const MOST_SEGMENTS = 60;

/** A few hunks, each with some words around it. Later changes are left out. */
export function compareExcerpt(segments: readonly WordDiffSegment[]): WordDiffSegment[] {
  const excerpt: WordDiffSegment[] = [];
  const addSame = (text: string) => excerpt.push({ type: 'same', text });
  let next = firstChange(segments, 0);
  for (let hunks = 0; hunks < MOST_HUNKS && next >= 0 && excerpt.length < MOST_SEGMENTS; hunks += 1) {
    if (hunks > 0) addSame('\n... ');
    const before = segments[next - 1];
    if (before) addSame(lastWords(before.text, CONTEXT));
    const end = endOfHunk(segments, next);
    excerpt.push(...segments.slice(next, end).map(shortened));
    const behind = segments[end];
    if (behind?.type === 'same') addSame(firstWords(behind.text, CONTEXT));
    next = firstChange(segments, end);
  }
  return excerpt;
}

function firstChange(segments: readonly WordDiffSegment[], from: number): number {
  return segments.findIndex(({ type }, index) => index >= from && type !== 'same');
}

/** A few words that are the same don't end a hunk, but the last segment does. */
function endOfHunk(segments: readonly WordDiffSegment[], from: number): number {
  const end = segments.findIndex(({ type, text }, index) => {
    const isShort = index < segments.length - 1 && wordsOf(text).length <= CONTEXT;
    return index > from && type === 'same' && !isShort;
  });
  return Math.min(end < 0 ? segments.length : end, from + MOST_SEGMENTS);
}

function shortened({ type, text }: WordDiffSegment): WordDiffSegment {
  const count = wordsOf(text).length;
  if (count <= LONGEST_CHANGE) return { type, text };
  const left = ` ... (${count} ${translateNow('txtc.compare.words')}) ... `;
  return { type, text: firstWords(text, FIRST_OF_CHANGE) + left + lastWords(text, LAST_OF_CHANGE) };
}

/** The first words, up to where the next one begins. */
function firstWords(text: string, count: number): string {
  return text.slice(0, wordsOf(text)[count]?.index);
}

/** The last words, from where the one before them ends. */
function lastWords(text: string, count: number): string {
  const before = wordsOf(text).at(-count - 1);
  return before ? text.slice(before.index + before[0].length) : text;
}

function wordsOf(text: string): RegExpExecArray[] {
  return [...text.matchAll(/\S+/g)];
}
