/** Rules for the texts of a live recording: what of it is worth keeping, and what was said already. */
import { commonSubsequence } from '@/domain/text-compare/text-diff';
import type { OutputMode } from '@/foundation/i18n/output-modes';

// Cleaning

const MARKS = String.raw`.,;:!?¿¡'"()[\]{}\-`;
const ONLY_MARKS = new RegExp(String.raw`^[${MARKS}\s]*$`);
/** A digit can be a whole answer, and so can one character of these scripts. */
const WHOLE_WORD = /^[\p{Nd}\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]$/u;

/** Null for a text that says nothing. */
export function cleanSegmentText(text: string): string | null {
  const clean = collapseRepeats(text.trim().split(/\s+/)).join(' ');
  if (ONLY_MARKS.test(clean)) return null;
  return Array.from(clean).length > 1 || WHOLE_WORD.test(clean) ? clean : null;
}

const SHORTEST_REPEAT = 3;
const LONGEST_REPEAT = 18;

const WITH_DIGIT = /\p{Nd}/u;

/** Services say a phrase twice now and then. A number may be so. */
function collapseRepeats(words: readonly string[]): readonly string[] {
  if (words.length < 2 * SHORTEST_REPEAT) return words;
  const forms = words.map(normalizeForCompare);
  const isRepeated = (at: number, length: number) =>
    forms.slice(at, at + length).every((form, index) => {
      return form !== '' && form === forms[at + length + index] && !WITH_DIGIT.test(form);
    });
  const kept: string[] = [];
  for (let at = 0; at < words.length;) {
    let length = Math.min(LONGEST_REPEAT, Math.floor((words.length - at) / 2));
    while (length >= SHORTEST_REPEAT && !isRepeated(at, length)) length -= 1;
    const isFound = length >= SHORTEST_REPEAT;
    kept.push(...words.slice(at, at + (isFound ? length : 1)));
    at += isFound ? 2 * length : 1;
  }
  return kept;
}

// Comparing

const MARK_RUNS = new RegExp(String.raw`[${MARKS}_]+`, 'g');

/** A text for comparing: without case, accents and marks. */
export function normalizeForCompare(text: string): string {
  return text
    .toLocaleLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(MARK_RUNS, ' ')
    .replace(/\s+/g, ' ')
    .trim();
}

function wordsForCompare(text: string): string[] {
  return normalizeForCompare(text).split(' ').filter(Boolean);
}

const SHORTEST_OVERLAP = 3;
const LONGEST_OVERLAP = 24;

/** Drops the words with which the text before ended already. */
export function withoutOverlap(text: string, before: string): string {
  const [earlier, own] = [wordsForCompare(before), wordsForCompare(text)];
  let overlap = Math.min(LONGEST_OVERLAP, earlier.length, own.length);
  const isSame = (length: number) => earlier.slice(-length).every((word, index) => word === own[index]);
  while (overlap >= SHORTEST_OVERLAP && !isSame(overlap)) overlap -= 1;
  if (overlap < SHORTEST_OVERLAP) return text;

  const written = text.trim().split(/\s+/);
  // One written word may be two of those compared: "it's".
  let left = overlap;
  const first = written.findIndex((word) => {
    left -= wordsForCompare(word).length;
    return left < 0;
  });
  return first < 0 ? '' : written.slice(first).join(' ');
}

const SHORTEST_ECHO = 4;
const ECHO_LIKENESS = 0.7;

/** Whether a microphone may have heard the loudspeaker. */
export function isEchoOf(text: string, other: string): boolean {
  const [one, two] = [wordsForCompare(text), wordsForCompare(other)];
  if (Math.min(one.length, two.length) < SHORTEST_ECHO) return false;
  return commonSubsequence(one, two).length / Math.max(one.length, two.length) >= ECHO_LIKENESS;
}

/** Whether two texts are the same but for case and punctuation. Accents count. */
export function sameTextLoose(one: string, other: string): boolean {
  const plain = (text: string) =>
    text
      .toLowerCase()
      .replace(/[\s\p{P}]+/gu, ' ')
      .trim();
  return plain(one) === plain(other);
}

// Showing

/** A missing half leaves the other one alone. */
export function composeText(text: string, translation: string, mode: OutputMode): string {
  const [said, translated] = [cleanSegmentText(text) ?? '', cleanSegmentText(translation) ?? ''];
  if (mode === 'bilingual') return [said, translated].filter(Boolean).join('\n');
  return mode === 'translated' ? translated || said : said || translated;
}

/** The label that transcripts store for a speaker whom nobody has named. */
export function speakerLabel(speaker: number | undefined, channel: number | undefined): string | undefined {
  if (speaker === undefined || !Number.isFinite(speaker)) return undefined;
  if (channel === 0) return `mic${speaker}`;
  return channel === 1 ? `sys${speaker}` : `Hablante ${speaker + 1}`;
}
