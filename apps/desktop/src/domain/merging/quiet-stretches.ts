/**
 * A long text in which little happened is joined as a short one: where at most one side changed a paragraph, or a sentence, and both kept
 * its neighbours, it is known what comes of it. A sign stands for such a stretch meanwhile.
 */
import { compareLines } from './line-changes';
import type { Line } from './text-lines';

type Texts = readonly [base: string, theirs: string, ours: string];

/** `merge` gets the texts without these stretches. */
export function withoutQuietStretches(
  texts: Texts,
  cut: (text: string) => Line[],
  merge: (...texts: Texts) => string | null,
): string | null {
  const { texts: short, restored } = shortened(texts, cut);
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

function shortened(texts: Texts, cut: (text: string) => Line[]): ShortTexts {
  if (texts.some((text) => text.includes(SIGN))) return { texts, restored: (joined) => joined };
  const [base, theirs, ours] = texts.map(cut) as [Line[], Line[], Line[]];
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
  /** As all of them end. */
  const end = base[0]?.breaks.slice(0, 2) ?? '';
  const hidden: string[] = [];
  const stretches: { readonly from: number; readonly to: number }[] = [];
  quiet.forEach((length, index) => {
    if (length <= 2 * NEIGHBOURS || (quiet[index + 1] ?? 0) > length) return;
    const [from, to] = [index + 1 - length + NEIGHBOURS, index + 1 - NEIGHBOURS];
    stretches.push({ from, to });
    hidden.push(
      results
        .slice(from, to)
        .map((result) => (result ? result.text + result.breaks : ''))
        .join(''),
    );
  });
  if (stretches.length === 0) return { texts, restored: (joined) => joined };

  const withSigns = (lines: readonly Line[], placeOf: (index: number) => number) => {
    const parts: string[] = [];
    let place = 0;
    stretches.forEach(({ from, to }, index) => {
      parts.push(
        ...lines.slice(place, placeOf(from)).map(({ text, breaks }) => text + breaks),
        `${SIGN}${index}${SIGN}${end}`,
      );
      place = placeOf(to - 1) + 1;
    });
    return (
      parts.join('') +
      lines
        .slice(place)
        .map(({ text, breaks }) => text + breaks)
        .join('')
    );
  };
  return {
    texts: [
      withSigns(base, (index) => index),
      withSigns(theirs, (index) => inTheirs.get(index) ?? 0),
      withSigns(ours, (index) => inOurs.get(index) ?? 0),
    ],
    restored: (joined) =>
      joined.replace(new RegExp(`${SIGN}(\\d+)${SIGN}${end}`, 'g'), (_, index: string) => hidden[Number(index)] ?? ''),
  };
}

type Pairs = ReadonlyMap<number, number>;

export function paragraphsOf(text: string): Line[] {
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

export function sentencesOf(text: string): Line[] {
  const sentences = text.match(/[^]*?[.!?…:;] +|[^]+$/g) ?? [];
  return sentences.map((sentence) => {
    const words = sentence.trimEnd();
    return { text: words, breaks: sentence.slice(words.length) };
  });
}
