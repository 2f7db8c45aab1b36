/** Joins two texts that grew out of one, word by word. */
import {
  type Addition,
  commonAdditions,
  type Compared,
  haveOneText,
  isMostlyOne,
  withAdditions,
} from './common-additions';
import { commonPlaces } from './common-places';
import { joinAdditions } from './join-additions';
import { blankBetween, tokensOf, type WordChange, wordChanges, wordsOf } from './word-changes';

/** Null where both changed the same words, and where both seem to hold the same addition. `above` is what stands before the text. */
export function mergeWords(before: string, theirs: string, ours: string, above = ''): string | null {
  const [old, their, own] = [before, theirs, ours].map(tokensOf) as [string[], string[], string[]];
  const [inTheirs, inOurs] = [their, own].map((items) => ({
    items,
    pairs: commonPlaces(old, items),
  })) as unknown as readonly [Compared, Compared];
  const additions = commonAdditions(inTheirs, inOurs, isMostlyOne);
  const base = withAdditions(old, their, additions).join('');
  const added = placesOf(additions, old, their);
  const changes = [wordChanges(base, theirs), wordChanges(base, ours)]
    .flat()
    .toSorted((one, other) => one.start - other.start || one.end - other.end);
  const joined: WordChange[] = [];
  for (const change of changes) {
    const last = joined.at(-1);
    const isApart = !last || last.end < change.start || (last.end === change.start && last.start < change.end);
    if (last && isTypedOnAlone(base, last, change)) return null;
    // Whoever has other words there wrote another text, or mended this one.
    if (last && !isApart && last.text !== change.text && isWithin(added, change.start)) return null;
    // One of them may have moved the text of the other by what they took away beside it.
    const isBeside = last && !isSameStretch(last, change) && !/\S/.test(base.slice(last.end, change.start));
    if (isBeside && haveOneText(last.text, change.text)) return null;
    const both = isApart ? [change] : joinTwo(base, last, change, above);
    if (!both) return null;
    if (!isApart) joined.pop();
    joined.push(...both);
  }
  return withChanges(base, joined);
}

const isSameStretch = (one: WordChange, other: WordChange) => one.start === other.start && one.end === other.end;

interface Stretch {
  readonly start: number;
  readonly end: number;
}

/** Where these additions stand in the base that has them. */
function placesOf(additions: readonly Addition[], old: readonly string[], their: readonly string[]): Stretch[] {
  let [text, from] = [0, 0];
  const lengthOf = (tokens: readonly string[]) => tokens.reduce((length, token) => length + token.length, 0);
  return additions.map(({ place, start, end }) => {
    text += lengthOf(old.slice(from, place));
    from = place;
    const begin = text;
    text += lengthOf(their.slice(start, end));
    return { start: begin, end: text };
  });
}

const isWithin = (stretches: readonly Stretch[], place: number) =>
  stretches.some(({ start, end }) => start <= place && place <= end);

function withChanges(base: string, changes: readonly WordChange[]): string {
  let text = '';
  let place = 0;
  for (const change of changes) {
    const isBeside = place > 0 && change.start === place;
    text += base.slice(place, change.start);
    text += (isBeside ? blankBetween(text, change.text) : '') + change.text;
    place = change.end;
  }
  return text + base.slice(place);
}

/** For two changes of the same place. */
function joinTwo(base: string, one: WordChange, other: WordChange, above: string): readonly WordChange[] | null {
  const { start, end } = one;
  if (isSameStretch(one, other)) {
    const text =
      start === end
        ? joinAdditions(one.text, other.text, { before: above + base.slice(0, start), behind: base.slice(end) })
        : longerOne(base.slice(start, end), one.text, other.text);
    return text === null ? null : [{ start, end, text }];
  }
  // A table's cells are as wide as their longest text.
  if (isOnlySpace(base, one)) return [other];
  if (isOnlySpace(base, other)) return [one];
  if (one.text === '' && other.text === '') return [{ start, end: Math.max(end, other.end), text: '' }];
  // Only a blank parts the words that one took away from those that the other added there.
  const isAtBegin = other.start === other.end && one.text === '' && base.slice(start, other.start).trim() === '';
  const blank = base.slice(start, other.start);
  return isAtBegin && !blank.includes('\n') ? [{ start, end: start, text: blank + other.text.trimEnd() }, one] : null;
}

const isOnlySpace = (base: string, { start, end, text }: WordChange) => /^[ \t]*$/.test(base.slice(start, end) + text);

/** Whether words were added at the end of a line that the other took away. */
function isTypedOnAlone(base: string, gone: WordChange, added: WordChange): boolean {
  const isAtEnd = gone.text === '' && gone.start < gone.end && gone.end === added.start && added.start === added.end;
  const isWholeLine = gone.start === 0 || base[gone.start - 1] === '\n';
  return isAtEnd && isWholeLine && base[gone.end - 1] !== '\n' && !/^\r?\n/.test(added.text);
}

/** Where one has gone on with what the other has, too: with several words, or with a word that was begun before. */
function longerOne(before: string, one: string, other: string): string | null {
  if (one === other) return one;
  const [shorter, longer] = one.length < other.length ? [one, other] : [other, one];
  const isBegun = wordsOf(shorter).length > 1 || (before.trim() !== '' && shorter.startsWith(before));
  return isBegun && longer.startsWith(shorter) ? longer : null;
}
