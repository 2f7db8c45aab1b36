/**
 * Compares two versions of a text by their words, so that a person can accept or refuse each change by itself. Sentences
 * are matched first, then lines, then words; each step takes a cheaper way where its table would grow too large.
 */
import { commonEdges } from './common-edges';

/** The text from `start` to `end` of the old version becomes `replace`. */
interface Change {
  readonly start: number;
  readonly end: number;
  readonly replace: string;
}

/** A change, and the hunk that it belongs to: changes of one group only make sense together. */
export interface DiffSpan extends Change {
  readonly group: number;
  readonly hunkStart: number;
  readonly hunkEnd: number;
  readonly hunkReplace: string;
}

interface DiffOptions {
  /** Without it, blanks at the end of a sentence don't count as a change. */
  readonly exactWhitespace?: boolean;
}

export function diffWords(oldText: string, newText: string, { exactWhitespace = false }: DiffOptions = {}): DiffSpan[] {
  return diffSegments(oldText, newText, exactWhitespace)
    .flatMap((hunk) => (hunk.length > 1 && hunk.every((change) => isPlain(oldText, change)) ? hunk.map(only) : [hunk]))
    .flatMap((hunk, group) => closeHunk(oldText, hunk, group));
}

/** The changes of one hunk, in order. None touch each other. */
type Hunk = readonly Change[];

const only = (change: Change): Hunk => [change];

const MARKDOWN_SYNTAX = /[*_`~[\]()#>|\\<!\n]/;

/** Whether a change can be taken without its neighbours: half of a link or of a format would break the text. */
function isPlain(oldText: string, { start, end, replace }: Change): boolean {
  const old = oldText.slice(start, end);
  return !MARKDOWN_SYNTAX.test(old + replace) && (old.trim() === '') === (replace.trim() === '');
}

function closeHunk(oldText: string, hunk: Hunk, group: number): DiffSpan[] {
  const hunkStart = hunk[0]?.start ?? 0;
  let hunkEnd = hunkStart;
  let hunkReplace = '';
  for (const { start, end, replace } of hunk) {
    hunkReplace += oldText.slice(hunkEnd, start) + replace;
    hunkEnd = end;
  }
  return hunk.map((change) => ({ ...change, group, hunkStart, hunkEnd, hunkReplace }));
}

// Sentences and lines

/** Consecutive segments cover their text without gaps. */
export interface TextPiece {
  readonly text: string;
  readonly start: number;
}

/** A sentence ends with the blanks behind it, or with a line. */
export function splitSentences(text: string): TextPiece[] {
  return splitBehind(text, /(?<![.!?…])[.!?…]+["»”')\]]*\s+|\n+/g);
}

function splitLines(text: string): TextPiece[] {
  return splitBehind(text, /\n+/g);
}

function splitBehind(text: string, ending: RegExp): TextPiece[] {
  const segments: TextPiece[] = [];
  let start = 0;
  for (const { 0: found, index } of text.matchAll(ending)) {
    const end = index + found.length;
    segments.push({ text: text.slice(start, end), start });
    start = end;
  }
  return start < text.length ? [...segments, { text: text.slice(start), start }] : segments;
}

const MOST_SEGMENT_PAIRS = 4_000_000;

function diffSegments(oldText: string, newText: string, exactWhitespace: boolean): Hunk[] {
  if (oldText === newText) return [];
  const split = [splitSentences, splitLines].find((cut) => {
    return cut(oldText).length * cut(newText).length <= MOST_SEGMENT_PAIRS;
  });
  if (!split) return diffTokens(oldText, newText, 0);

  const [oldSegments, newSegments] = [split(oldText), split(newText)];
  const pairs = commonSubsequence(oldSegments.map(withSingleBlanks), newSegments.map(withSingleBlanks));
  const hunks: Hunk[] = [];
  let [oldIndex, newIndex] = [0, 0];
  for (const [oldMatch, newMatch] of [...pairs, [oldSegments.length, newSegments.length] as const]) {
    const start = oldSegments[oldIndex]?.start ?? oldText.length;
    const [removed, inserted] = [textFrom(oldSegments, oldIndex, oldMatch), textFrom(newSegments, newIndex, newMatch)];
    const before = [oldSegments[oldIndex - 1]?.text ?? '', newSegments[newIndex - 1]?.text ?? ''] as const;
    hunks.push(...(exactWhitespace ? diffBlock : diffStretch)(removed, inserted, start, before));

    const [old, matched] = [oldSegments[oldMatch], newSegments[newMatch]];
    if (old && matched) {
      hunks.push(...diffTokens(comparable(old, exactWhitespace), comparable(matched, exactWhitespace), old.start));
    }
    [oldIndex, newIndex] = [oldMatch + 1, newMatch + 1];
  }
  return hunks;
}

/** A sentence that comes or goes at the end of a line takes the blank before it along, which its neighbours share. */
function diffStretch(
  removed: string,
  inserted: string,
  start: number,
  [oldBefore, newBefore]: readonly [old: string, other: string],
): Hunk[] {
  if (removed === '' && /\S$/.test(oldBefore) && /^\S/.test(inserted)) {
    return diffBlock('', (/(?<!\s)\s+$/.exec(newBefore)?.[0] ?? ' ') + inserted, start);
  }
  const isLast = inserted === '' && /\S$/.test(removed);
  const blanks = isLast ? (/(?<![ \t])[ \t]+$/.exec(oldBefore)?.[0] ?? '') : '';
  return diffBlock(blanks + removed, inserted, start - blanks.length);
}

function textFrom(segments: readonly TextPiece[], from: number, to: number): string {
  return segments
    .slice(from, to)
    .map(({ text }) => text)
    .join('');
}

function comparable({ text }: TextPiece, exactWhitespace: boolean): string {
  return exactWhitespace ? text : text.replace(/(?<![ \t])[ \t]+$/, '');
}

function withSingleBlanks({ text }: TextPiece): string {
  return text
    .split(/\r\n?|\n/)
    .map((line) => line.trim().replace(/\s+/g, ' '))
    .join('\n');
}

// Lines of a changed stretch

function diffBlock(oldText: string, newText: string, offset: number): Hunk[] {
  const [oldLines, newLines] = [splitLines(oldText), splitLines(newText)];
  if (oldLines.length > 1 && oldLines.length === newLines.length) {
    return oldLines.flatMap(({ text, start }, index) => diffTokens(text, newLines[index]?.text ?? '', offset + start));
  }
  const pairs = oldLines.length < 3 || newLines.length < 3 ? [] : similarLines(oldLines, newLines);
  if (pairs.length < 2) return diffTokens(oldText, newText, offset);

  let [oldStart, newStart] = [0, 0];
  return pairs.flatMap(([oldLine, newLine], index) => {
    const isLast = index === pairs.length - 1;
    const oldEnd = (isLast ? undefined : oldLines[oldLine + 1]?.start) ?? oldText.length;
    const newEnd = (isLast ? undefined : newLines[newLine + 1]?.start) ?? newText.length;
    const hunks = diffTokens(oldText.slice(oldStart, oldEnd), newText.slice(newStart, newEnd), offset + oldStart);
    [oldStart, newStart] = [oldEnd, newEnd];
    return hunks;
  });
}

const MOST_LINE_PAIRS = 250_000;
const LEAST_SIMILARITY = 0.28;
/** Prefers many pairs of similar lines to few. */
const PAIR_BONUS = 0.12;

type Pair = readonly [oldIndex: number, newIndex: number];

/** The lines that go on as each other in a new wording. */
function similarLines(oldLines: readonly TextPiece[], newLines: readonly TextPiece[]): Pair[] {
  if (oldLines.length * newLines.length > MOST_LINE_PAIRS) return [];
  const [oldWords, newWords] = [oldLines.map(wordsOf), newLines.map(wordsOf)];
  const width = newLines.length + 1;
  const scores = new Float64Array((oldLines.length + 1) * width);
  const steps = new Uint8Array(scores.length);
  oldWords.forEach((oldLine, row) => {
    newWords.forEach((newLine, column) => {
      const cell = (row + 1) * width + column + 1;
      const [above = 0, left = 0, diagonal = 0] = [scores[cell - width], scores[cell - 1], scores[cell - width - 1]];
      scores[cell] = Math.max(above, left);
      steps[cell] = above >= left ? ABOVE : LEFT;
      const similarity = similarityOf(oldLine, newLine);
      const paired = diagonal + similarity + PAIR_BONUS;
      if (similarity < LEAST_SIMILARITY || paired <= Math.max(above, left)) return;
      scores[cell] = paired;
      steps[cell] = PAIRED;
    });
  });

  const pairs: Pair[] = [];
  let [row, column] = [oldLines.length, newLines.length];
  while (row > 0 && column > 0) {
    const step = steps[row * width + column];
    if (step === PAIRED) pairs.push([row - 1, column - 1]);
    if (step !== LEFT) row -= 1;
    if (step !== ABOVE) column -= 1;
  }
  return pairs.reverse();
}

const [ABOVE, LEFT, PAIRED] = [0, 1, 2];

/** The distinct words of three letters or more; none for a line with fewer than three of them. */
function wordsOf({ text }: TextPiece): ReadonlySet<string> {
  const line = text
    .normalize('NFC')
    .toLocaleLowerCase()
    .replace(/^\s*(?:#{1,6}|\d{1,3}[.)-]|[-*+])\s+/, '');
  const words = line.match(/[\p{L}\p{M}\p{N}]{3,}/gu) ?? [];
  return new Set(words.length < 3 ? [] : words);
}

function similarityOf(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  if (one.size === 0 || other.size === 0) return 0;
  let shared = 0;
  for (const word of one) if (other.has(word)) shared += 1;
  return (0.65 * 2 * shared) / (one.size + other.size) + (0.35 * shared) / Math.min(one.size, other.size);
}

// Words

const MOST_TOKEN_PAIRS = 500_000;

/** Blanks, words (with the apostrophes and hyphens inside them), and punctuation. */
const TOKEN = /\s+|[\p{L}\p{M}\p{N}]+(?:['’-][\p{L}\p{M}\p{N}]+)*|[^\s\p{L}\p{M}\p{N}]+/gu;
const WORD_START = /^[\p{L}\p{M}\p{N}]/u;
/** There one word runs into the next, and a token is a whole clause. */
const WITHOUT_BLANKS =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

/** The changes between two texts as one hunk; none for equal texts. */
function diffTokens(oldText: string, newText: string, offset: number): Hunk[] {
  if (oldText === newText) return [];
  const [oldTokens, newTokens] = [oldText.match(TOKEN) ?? [], newText.match(TOKEN) ?? []];
  if (oldTokens.length * newTokens.length > MOST_TOKEN_PAIRS) return [[trimmedChange(oldText, newText, offset)]];

  const changes: Change[] = [];
  let [oldIndex, newIndex, start] = [0, 0, offset];
  const pairs = commonSubsequence(oldTokens, newTokens);
  for (const [oldMatch, newMatch] of [...pairs, [oldTokens.length, newTokens.length] as const]) {
    const dropped = oldTokens.slice(oldIndex, oldMatch);
    const added = newTokens.slice(newIndex, newMatch);
    if (dropped.length + added.length > 0) changes.push(changeOf(dropped, added, start));
    start += dropped.join('').length + (oldTokens[oldMatch]?.length ?? 0);
    [oldIndex, newIndex] = [oldMatch + 1, newMatch + 1];
  }
  return [changes];
}

/** A word is replaced whole; of punctuation, and where no blanks part the words, only what differs. */
function changeOf(dropped: readonly string[], added: readonly string[], start: number): Change {
  const [old, replace] = [dropped.join(''), added.join('')];
  const isPair = dropped.length === 1 && added.length === 1 && old.trim() !== '' && replace.trim() !== '';
  const areWords = WORD_START.test(old) && WORD_START.test(replace) && !WITHOUT_BLANKS.test(old + replace);
  return isPair && !areWords ? trimmedChange(old, replace, start) : { start, end: start + old.length, replace };
}

/** Leaves out what both texts begin and end with, unless they share so little that it would be a coincidence. */
function trimmedChange(oldText: string, newText: string, offset: number): Change {
  const [old, replace] = [Array.from(oldText), Array.from(newText)];
  let { start: prefix, end: suffix } = commonEdges(old, replace);

  const half = Math.max(1, Math.max(old.length, replace.length) / 2);
  if (WORD_START.test(oldText) && WORD_START.test(newText) && prefix + suffix < half) prefix = suffix = 0;
  const start = offset + old.slice(0, prefix).join('').length;
  return {
    start,
    end: start + old.slice(prefix, old.length - suffix).join('').length,
    replace: replace.slice(prefix, replace.length - suffix).join(''),
  };
}

/** The places of a longest sequence that both lists hold in the same order. One of them has fewer than 65,536 items. */
export function commonSubsequence(old: readonly string[], other: readonly string[]): Pair[] {
  const ids = new Map<string, number>();
  const idOf = (text: string): number => {
    const id = ids.get(text) ?? ids.size;
    ids.set(text, id);
    return id;
  };
  const [oldIds, otherIds] = [Uint32Array.from(old, idOf), Uint32Array.from(other, idOf)];

  // The length of the sequence behind each pair of places.
  const width = other.length + 1;
  const lengths = new Uint16Array((old.length + 1) * width);
  for (let row = old.length - 1; row >= 0; row -= 1) {
    for (let column = other.length - 1; column >= 0; column -= 1) {
      const cell = row * width + column;
      lengths[cell] =
        oldIds[row] === otherIds[column]
          ? (lengths[cell + width + 1] ?? 0) + 1
          : Math.max(lengths[cell + width] ?? 0, lengths[cell + 1] ?? 0);
    }
  }

  const pairs: Pair[] = [];
  let [row, column] = [0, 0];
  while (row < old.length && column < other.length) {
    const cell = row * width + column;
    if (oldIds[row] === otherIds[column]) pairs.push([row++, column++]);
    else if ((lengths[cell + width] ?? 0) >= (lengths[cell + 1] ?? 0)) row += 1;
    else column += 1;
  }
  return pairs;
}
