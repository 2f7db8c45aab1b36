/**
 * Puts the words that somebody typed between the old ones of a text, which stay as their author wrote them: `\_`, `&amp;`,
 * `[text][ref]`, two blanks for a line break. Where the words belong is a guess that the caller proves by reading the text again.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { isNode } from '@/text/note-schema/note-types';

/** The texts that the source may be now, the likeliest first; none if more than plain words changed. */
export function withTypedWords(old: Node, now: Node, source: string): string[] {
  const [before, after] = [withoutLineEnds(old), withoutLineEnds(now)];
  const [from, end] = [before.findDiffStart(after), before.findDiffEnd(after)];
  if (from === null || !end) return [source];
  // Beside letters like them, new ones are found from both sides.
  const overlap = Math.max(0, from - Math.min(end.a, end.b));
  const text = textOf(before);
  const removed = text.slice(from, end.a + overlap);
  const typed = textOf(after).slice(from, end.b + overlap);
  if (removed === typed || !PLAIN_WORDS.test(typed)) return [];

  const behind = end.a + overlap;
  const head = text.slice(Math.max(0, from - LONGEST_WORD), from);
  const tail = text.slice(behind, behind + LONGEST_WORD);
  const neighbours = [
    [matchOf(LETTERS_BEFORE, head), matchOf(LETTERS_BEHIND, tail)],
    // Signs stand between the two: a star, or the end of a link.
    ['', matchOf(WORD_BEHIND, tail)],
    [matchOf(WORD_BEFORE, head), ''],
  ] as const;
  const places = PLAIN_WORDS.test(removed)
    ? neighbours.map(([left, right]) => placeIn(source, text, from, left, removed + right))
    : [];
  if (tail === '' && removed === '' && (head !== '' || source === '')) places.push(source.trimEnd().length);
  const written = [...new Set(places)].flatMap((place) => {
    if (place === null) return [];
    const [above, below] = [source.slice(0, place), source.slice(place + removed.length)];
    return typed === '' && isEmptied(above, below) ? [] : above + typed + below;
  });

  // What went may have been written in any way: it lies between the words that stayed.
  const start = head === '' ? 0 : placeIn(source, text, from, matchOf(WORD_BEFORE, head), '');
  const next = tail === '' ? source.trimEnd().length : placeIn(source, text, behind, '', matchOf(WORD_BEHIND, tail));
  const isFound = removed !== '' && start !== null && next !== null && start < next;
  return isFound ? [...written, source.slice(0, start) + typed + source.slice(next)] : written;
}

/** Whether nothing is left between the signs of a link or a tag: nobody sees such a one here, but other programs show it. */
function isEmptied(above: string, below: string): boolean {
  return (above.endsWith('[') && /^\][([]/.test(below)) || (above.endsWith('>') && below.startsWith('</'));
}

/** Whether both say the same, but for the blanks at the ends of lines. */
export function haveSameLines(one: Node, other: Node): boolean {
  return withoutLineEnds(one).eq(withoutLineEnds(other));
}

/** The content without blanks at line ends, which can't be read back. */
function withoutLineEnds({ children }: Node): Fragment {
  const isEdge = (child: Node | undefined) => !child || isNode(child, 'hardbreak');
  return Fragment.from(
    children.flatMap((child, index) => {
      if (!child.isText) return [child];
      const text = child.text ?? '';
      const from = isEdge(children[index - 1]) ? text.length - text.trimStart().length : 0;
      const to = isEdge(children[index + 1]) ? text.trimEnd().length : text.length;
      return from < to ? [child.cut(from, to)] : [];
    }),
  );
}

const PLAIN_WORDS = /^[^\p{Cc}\p{Cs}\\`*_{}[\]<>#+|~$=&@^\uFFFC]*$/u;
const LETTERS_BEFORE = /[\p{L}\p{M}\p{N}]*$/u;
const LETTERS_BEHIND = /^[\p{L}\p{M}\p{N}]*/u;
const WORD_BEFORE = /[\p{L}\p{M}\p{N}]*[ .,;:!?'"()]*$/u;
const WORD_BEHIND = /^[ .,;:!?'"()]*[\p{L}\p{M}\p{N}]*/u;
const LONGEST_WORD = 40;

function matchOf(pattern: RegExp, text: string): string {
  return pattern.exec(text)?.[0] ?? '';
}

/** The text, with one letter for all that is none: a line break, a picture, a footnote. */
function textOf(content: Fragment): string {
  return content.textBetween(0, content.size, '', '\uFFFC');
}

/**
 * The place between two words in the source, for the one at `at` in the text; null if the source has them more or less
 * often.
 */
function placeIn(source: string, text: string, at: number, left: string, right: string): number | null {
  if (!/[\p{L}\p{N}]/u.test(left + right)) return null;
  const [inText, inSource] = [text, source].map((each) => placesOf(left, right, each));
  const place = inText?.length === inSource?.length ? inSource?.[inText?.indexOf(at) ?? -1] : undefined;
  return place ?? null;
}

/** Where the two words stand side by side, each of them whole. */
function placesOf(left: string, right: string, text: string): number[] {
  const words = left + right;
  const places: number[] = [];
  for (let at = text.indexOf(words); at >= 0; at = text.indexOf(words, at + 1)) {
    const end = at + words.length;
    const isCutBefore = LETTER_FIRST.test(left) && LETTER_LAST.test(text.slice(Math.max(0, at - 2), at));
    const isCutBehind =
      right !== '' && LETTER_LAST.test(right.slice(-2)) && LETTER_FIRST.test(text.slice(end, end + 2));
    if (!isCutBefore && !isCutBehind) places.push(at + left.length);
  }
  return places;
}

const LETTER_FIRST = /^[\p{L}\p{M}\p{N}]/u;
const LETTER_LAST = /[\p{L}\p{M}\p{N}]$/u;
