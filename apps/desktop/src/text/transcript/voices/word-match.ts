/**
 * Which heard word each word of a transcript is. Words that the person changed, or that were heard otherwise, have no
 * match; what is known about their neighbours then tells how far a voice can be trusted.
 */
import { alignSpeakerWords, UNMATCHED } from '@/domain/sound/speaker-alignment';
import type { SpeakerWord } from './speaker-words';
import type { TurnWord } from './turn-words';

export interface WordMatch {
  readonly words: readonly TurnWord[];
  readonly heard: readonly SpeakerWord[];
  /** For each word of the transcript the index of the heard word that it is. */
  readonly matches: readonly (number | null)[];
  /** The last match at or before a word, and the first at or after it. */
  readonly before: readonly (number | null)[];
  readonly after: readonly (number | null)[];
  /** How many times the speaker has changed up to a heard word. */
  readonly changes: readonly number[];
  /** All heard words that have a match. */
  readonly matched: ReadonlySet<number>;
}

/** Words from one index up to another: a turn, or a piece of it. */
export interface WordSpan {
  readonly from: number;
  readonly to: number;
}

export interface MatchedWord {
  readonly index: number;
  /** The index of the heard word. */
  readonly heardIndex: number;
  readonly heard: SpeakerWord;
}

export function matchWords(words: readonly TurnWord[], heard: readonly SpeakerWord[]): WordMatch {
  const matches = Array.from(alignSpeakerWords(words, heard), (match) => (match === UNMATCHED ? null : match));
  const before = matches.slice();
  for (let index = 1; index < before.length; index += 1) before[index] ??= before[index - 1] ?? null;
  const after = matches.slice();
  for (let index = after.length - 2; index >= 0; index -= 1) after[index] ??= after[index + 1] ?? null;

  let count = 0;
  const changes = heard.map(({ speaker }, index) => {
    if (index > 0 && heard[index - 1]?.speaker !== speaker) count += 1;
    return count;
  });
  const matched = new Set(matches.filter((match) => match !== null));
  return { words, heard, matches, before, after, changes, matched };
}

export function matchedWords({ matches, heard }: WordMatch, { from, to }: WordSpan): MatchedWord[] {
  const found: MatchedWord[] = [];
  for (let index = from; index < to; index += 1) {
    const heardIndex = matches[index] ?? null;
    const word = heardIndex === null ? undefined : heard[heardIndex];
    if (heardIndex !== null && word) found.push({ index, heardIndex, heard: word });
  }
  return found;
}

/** Whether the words around one without a match belong to one stretch of the same speaker. */
export function isWithinOneVoice({ before, after, changes }: WordMatch, index: number): boolean {
  const [previous, next] = [before[index] ?? null, after[index] ?? null];
  return previous !== null && next !== null && changes[previous] === changes[next];
}

const WORDS_AROUND_CHANGE = 2;

/** Whether all words of the span around a border, where the speaker changes, have their match. */
function isBorderMatched({ matches }: WordMatch, { from, to }: WordSpan, border: number): boolean {
  const around = matches.slice(
    Math.max(border - WORDS_AROUND_CHANGE, from),
    Math.min(border + WORDS_AROUND_CHANGE, to),
  );
  return around.every((match) => match !== null);
}

/** Whether it is certain where the span's voices begin and end, if others speak before and after it. */
export function areEdgesCertain(match: WordMatch, span: WordSpan, first: MatchedWord, last: MatchedWord): boolean {
  const { before, after, changes, heard } = match;
  const isSameVoice = (index: number, word: MatchedWord) => changes[index] === changes[word.heardIndex];
  return (
    (isSameVoice(before[span.from - 1] ?? 0, first) || isBorderMatched(match, span, span.from)) &&
    (isSameVoice(after[span.to] ?? heard.length - 1, last) || isBorderMatched(match, span, span.to))
  );
}

/** Whether it is certain where the speaker changes inside of the span. */
export function areChangesCertain(match: WordMatch, span: WordSpan, words: readonly MatchedWord[]): boolean {
  return words.every(({ index, heardIndex }, order) => {
    const previous = words[order - 1]?.heardIndex ?? heardIndex;
    return match.changes[previous] === match.changes[heardIndex] || isBorderMatched(match, span, index);
  });
}
