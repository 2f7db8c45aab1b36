/**
 * Fits an answer of the assistant to the words before the caret. It often begins with words that stand there already, and knows
 * little of blanks and capitals.
 */
import { STOP_WORDS } from './completion-language';

const MAX_ANCHOR_CHARS = 32;
/** How far back repeated words are looked for. */
const OVERLAP_CHARS = 160;
const OVERLAP_WORDS = 8;

const UNSPACED =
  /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;
const WORD_CHAR = /^[\p{L}\p{M}\p{N}_]/u;

/** The text as it is shown at the caret; empty when nothing new is left. */
export function ghostDisplayText(answer: string, before: string): string {
  const plain = withoutHtml(answer);
  const fitting = /\s$/.test(before) ? plain.trimStart() : plain;
  return fitGhostSpacing(trimContextOverlap(stripAnchorEcho(fitting, before), before), before);
}

export function isDisplayable(text: string): boolean {
  return /[\p{L}\p{N}]/u.test(text);
}

function withoutHtml(text: string): string {
  return text
    .replace(/<br\s*\/?>/gi, ' ')
    .replace(/<\/?[a-z][^>]*>/gi, '')
    .replace(/&nbsp;/gi, ' ')
    .replace(/&amp;/gi, '&')
    .replace(/&lt;/gi, '<')
    .replace(/&gt;/gi, '>')
    .replace(/[\r\n\t]+/g, ' ')
    .replace(/ {2,}/g, ' ');
}

// Words that the assistant was asked to write once more

/** The one or two words that touch the caret; empty when none does. */
export function cursorAnchor(before: string): string {
  if (trailingWordFragment(before) === '') return '';
  const line = before.slice(-OVERLAP_CHARS).split('\n').at(-1) ?? '';
  const [two = ''] = /(?:\S+\s+)?\S+$/.exec(line) ?? [];
  const [one = ''] = /\S+$/.exec(line) ?? [];
  return [two, one].find((anchor) => anchor.length <= MAX_ANCHOR_CHARS) ?? '';
}

export function trailingWordFragment(before: string): string {
  const [fragment = ''] = /[\p{L}\p{M}\p{N}_]+$/u.exec(before.slice(-OVERLAP_CHARS)) ?? [];
  return UNSPACED.test(Array.from(fragment).at(-1) ?? '') ? '' : fragment;
}

/** A text for comparing: without accents, capitals and the marks that open a phrase. */
export function foldForCompare(text: string): string {
  const plain = text.normalize('NFD').replace(/\p{M}/gu, '').toLocaleLowerCase();
  return plain.replace(/\s+/g, ' ').replace(/^["“”'‘’`«¿¡([]+/, '');
}

/** How much of the text says the same as the target; 0 when it begins otherwise. */
export function foldedPrefixLength(text: string, target: string): number {
  const folded = foldForCompare(target);
  for (let length = Math.min(text.length, target.length * 3 + 8); length > 0; length -= 1) {
    if (foldForCompare(text.slice(0, length)) === folded) return length;
  }
  return 0;
}

export function stripAnchorEcho(answer: string, before: string): string {
  const anchor = cursorAnchor(before);
  if (anchor === '' || answer === '') return answer;
  const rest = answer.trimStart();
  const echoed = foldedPrefixLength(rest, anchor);
  if (echoed > 0) return rest.slice(echoed);
  // A new word
  if (rest !== answer) return answer;
  const fragment = trailingWordFragment(before);
  const [word = ''] = /^[\p{L}\p{N}_]+/u.exec(foldForCompare(rest)) ?? [];
  const folded = foldForCompare(fragment);
  const isFinished = word.length > folded.length && word.startsWith(folded) && isDistinctiveFragment(fragment, before);
  if (word === folded || isFinished) return rest.slice(foldedPrefixLength(rest, fragment));
  return WORD_CHAR.test(answer) && !UNSPACED.test(answer) ? ` ${answer}` : answer;
}

/** Whether it looks like the beginning of a longer word: neither a usual word nor one that stands in the text by itself. */
export function isDistinctiveFragment(fragment: string, before: string): boolean {
  const folded = foldForCompare(fragment);
  if (fragment.length < 3 || STOP_WORDS.has(folded)) return false;
  const words = foldForCompare(before.slice(0, before.length - fragment.length)).match(/[\p{L}\p{N}_]+/gu);
  return !words?.some((word) => word === folded);
}

// Words that it repeated by itself

export function trimContextOverlap(answer: string, before: string): string {
  const rest = answer.trimStart();
  const leading = answer.slice(0, answer.length - rest.length);
  const tail = before.trimEnd().slice(-OVERLAP_CHARS);
  if (rest === '' || tail === '') return rest && answer;
  const overlap = Math.max(charOverlapLength(tail, rest), wordOverlapEnd(tail, rest));
  if (overlap === 0) return answer;
  const left = rest.slice(overlap);
  const spaced = /^[ \t]/.test(left) ? left : leading + left;
  const fitting = /\s$/.test(before) ? spaced.trimStart() : spaced;
  return isDisplayable(fitting) ? fitting : '';
}

/**
 * How many letters the suggestion repeats from the text before it. Fewer than four count only if a word ends with them.
 */
export function charOverlapLength(tail: string, text: string): number {
  const [end, start] = [tail.toLocaleLowerCase(), text.toLocaleLowerCase()];
  for (let length = Math.min(end.length, start.length, OVERLAP_CHARS); length > 0; length -= 1) {
    const isWhole = length >= 4 || !WORD_CHAR.test(start.slice(length));
    if (isWhole && end.endsWith(start.slice(0, length))) return length;
  }
  return 0;
}

export function wordOverlapEnd(tail: string, text: string): number {
  const wordsOf = (from: string) => Array.from(from.toLocaleLowerCase().matchAll(/[\p{L}\p{N}_]+/gu));
  const last = wordsOf(tail).slice(-OVERLAP_WORDS).map(String);
  const first = wordsOf(text).slice(0, OVERLAP_WORDS);
  for (let count = Math.min(last.length, first.length); count > 0; count -= 1) {
    const isSame = last.slice(-count).every((word, index) => word === first[index]?.[0]);
    const end = first[count - 1];
    if (isSame && end) return end.index + end[0].length;
  }
  return 0;
}

// Blanks and capitals

function fitGhostSpacing(text: string, before: string): string {
  if (!isDisplayable(text)) return '';
  const written = before.trimEnd();
  const isSpaced = written !== before;
  const separated = (words: string) => (isSpaced ? words : ` ${words}`);
  if (/[.!?…]$/.test(written)) return separated(capitalized(text.trimStart()));
  if (/[,;:]$/.test(written)) return separated(text.trimStart());
  return !isSpaced && endsPhrase(written) && /^[\p{L}\p{N}]/u.test(text) ? ` ${text}` : text;
}

function capitalized(text: string): string {
  return text.replace(/^([[¿¡("'“‘]*)(\p{Ll})/u, (_, opening: string, letter: string) => {
    return opening + letter.toLocaleUpperCase();
  });
}

/** Whether the text ends with a closing mark or an emoji. */
function endsPhrase(text: string): boolean {
  if (/[)\]}”»]$|(?:\p{Extended_Pictographic}|\p{Emoji_Modifier})\ufe0f?$/u.test(text)) return true;
  const line = text.slice(text.lastIndexOf('\n') + 1);
  return line.endsWith('"') && (line.match(/"/g)?.length ?? 0) % 2 === 0;
}
