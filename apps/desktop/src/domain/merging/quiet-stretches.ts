/**
 * A long text in which little happened is joined as a short one: where at most one side changed a paragraph, or a sentence, and both kept
 * its neighbours, it is known what comes of it. A sign stands for such a stretch meanwhile.
 */
import { compareLines } from './line-changes';
import { type Line, linesOf, textOfLines } from './text-lines';

type Texts = readonly [base: string, theirs: string, ours: string];

/** `merge` gets the texts without these stretches. */
export function withoutQuietStretches(texts: Texts, merge: (...texts: Texts) => string | null): string | null {
  const { texts: short, restored } = shortened(texts);
  const joined = merge(...short);
  return joined === null ? null : restored(joined);
}

interface ShortTexts {
  readonly texts: Texts;
  readonly restored: (joined: string) => string;
}

/** So many pieces around a change stay, for what belongs together is joined together. */
const NEIGHBOURS = 3;
/** No note holds this sign. */
const SIGN = '\uE000';

function shortened(texts: Texts): ShortTexts {
  if (texts.some((text) => text.includes(SIGN))) return { texts, restored: (joined) => joined };
  const [base, theirs, ours] = texts.map(piecesOf) as [Line[], Line[], Line[]];
  const [inTheirs, inOurs] = [theirs, ours].map(
    (side) => new Map(compareLines(base, side).pairs),
  ) as unknown as readonly [Pairs, Pairs];

  const results = base.map((paragraph, index) => {
    const [their, own] = [theirs[inTheirs.get(index) ?? -1], ours[inOurs.get(index) ?? -1]];
    // Code and boxes begin in one paragraph and end in another.
    if (!their || !own || /[<`~]/.test(paragraph.text)) return null;
    if (paragraph.text === their.text && paragraph.breaks === their.breaks) return own;
    return paragraph.text === own.text && paragraph.breaks === own.breaks ? their : null;
  });
  const isBeside = (pairs: Pairs, index: number) => pairs.get(index) === (pairs.get(index - 1) ?? -1) + 1;
  /** By paragraph, how many before it are known without a break. */
  const quiet: number[] = [];
  results.forEach((result, index) => {
    const goesOn = index === 0 || (isBeside(inTheirs, index) && isBeside(inOurs, index));
    quiet.push(result ? (goesOn ? (quiet[index - 1] ?? 0) : 0) + 1 : 0);
  });
  const hidden: string[] = [];
  const stretches: { readonly from: number; readonly to: number; readonly sign: string }[] = [];
  quiet.forEach((length, index) => {
    if (length <= 2 * NEIGHBOURS || (quiet[index + 1] ?? 0) > length) return;
    const [from, to] = [index + 1 - length + NEIGHBOURS, index + 1 - NEIGHBOURS];
    const lines = results.slice(from, to).flatMap((result) => result ?? []);
    const breaks = lines.at(-1)?.breaks ?? '';
    stretches.push({ from, to, sign: `${SIGN}${hidden.length}${SIGN}${breaks}` });
    const text = textOfLines(lines);
    hidden.push(text.slice(0, text.length - breaks.length));
  });
  if (stretches.length === 0) return { texts, restored: (joined) => joined };

  const withSigns = (lines: readonly Line[], placeOf: (index: number) => number) => {
    const parts: string[] = [];
    let place = 0;
    for (const { from, to, sign } of stretches) {
      parts.push(textOfLines(lines.slice(place, placeOf(from))), sign);
      place = placeOf(to - 1) + 1;
    }
    return parts.join('') + textOfLines(lines.slice(place));
  };
  return {
    texts: [
      withSigns(base, (index) => index),
      withSigns(theirs, (index) => inTheirs.get(index) ?? 0),
      withSigns(ours, (index) => inOurs.get(index) ?? 0),
    ],
    restored: (joined) =>
      joined.replace(new RegExp(`${SIGN}(\\d+)${SIGN}`, 'g'), (_, index: string) => hidden[Number(index)] ?? ''),
  };
}

type Pairs = ReadonlyMap<number, number>;

/** Paragraphs, of long ones the lines, and of long lines the sentences. */
function piecesOf(text: string): Line[] {
  return cutLongOnes(cutLongOnes(paragraphsOf(text), linesOf), sentencesOf);
}

/** In characters. */
const LONG_PIECE = 10_000;

function cutLongOnes(pieces: Line[], cut: (text: string) => Line[]): Line[] {
  if (!pieces.some(({ text }) => text.length > LONG_PIECE)) return pieces;
  return pieces.flatMap((piece) => {
    // The rows of a table belong together.
    if (piece.text.length <= LONG_PIECE || piece.text.includes('|')) return [piece];
    const parts = cut(piece.text);
    const last = parts.pop();
    return last ? [...parts, { text: last.text, breaks: last.breaks + piece.breaks }] : [];
  });
}

function paragraphsOf(text: string): Line[] {
  const paragraphs: Line[] = [];
  let start = 0;
  for (let end = text.indexOf('\n\n'); end >= 0; end = text.indexOf('\n\n', start)) {
    let next = end;
    while (text[next] === '\n') next += 1;
    paragraphs.push({ text: text.slice(start, end), breaks: text.slice(end, next) });
    start = next;
  }
  return start < text.length ? [...paragraphs, { text: text.slice(start), breaks: '' }] : paragraphs;
}

function sentencesOf(text: string): Line[] {
  const sentences = text.match(/[^]*?[.!?…:;] +|[^]+$/g) ?? [];
  return sentences.map((sentence) => {
    const words = sentence.trimEnd();
    return { text: words, breaks: sentence.slice(words.length) };
  });
}
