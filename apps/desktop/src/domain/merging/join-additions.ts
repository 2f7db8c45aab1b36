/**
 * Puts two texts beside each other that were added at the same place. Ours comes first: mostly it goes on with what we wrote before, whose
 * end is the place. What stands in both comes once: it was there before, or one text has arrived twice.
 */
import { haveOneText } from './common-additions';
import { commonPlaces, type Places } from './common-places';
import { blankBetween, tokensOf, wordsOf } from './word-changes';

interface Surroundings {
  readonly before: string;
  readonly behind: string;
}

/** Null where both seem to have changed the same words of one text. */
export function joinAdditions(theirs: string, ours: string, { before, behind }: Surroundings): string | null {
  if (theirs === ours) return ours;
  const isEmptyLine = /(^|\n)$/.test(before) && /^(\n|$)/.test(behind);
  const [their, own] = [theirs, ours].map((text) => partsOf(text, isEmptyLine)) as [Parts, Parts];
  const isNewBlock = before.trim() === '' || endsWithEmptyLine(before);
  const parts = [
    joinLines(their.above, own.above, isNewBlock),
    joinInLine(their.words, own.words),
    joinLines(their.below, own.below, false),
  ];
  return parts.includes(null) ? null : parts.join('');
}

interface Parts {
  /** Whole lines, each with the line breaks behind it. */
  readonly above: readonly string[];
  /** In the line itself. */
  readonly words: string;
  /** Whole lines, each with the line breaks before it. */
  readonly below: readonly string[];
}

const LINES_ABOVE = /[^\n]*\n(?:[ \t]{0,3}\n)*/g;
const LINES_BELOW = /\n(?:[ \t]{0,3}\n)*[^\n]*/g;

function partsOf(text: string, isEmptyLine: boolean): Parts {
  if (text.endsWith('\n')) return { above: text.match(LINES_ABOVE) ?? [], words: '', below: [] };
  // Who writes in an empty line begins a paragraph.
  if (isEmptyLine) return { above: `${text}\n\n`.match(LINES_ABOVE) ?? [], words: '', below: [] };
  const end = text.indexOf('\n');
  if (end < 0) return { above: [], words: text, below: [] };
  return { above: [], words: text.slice(0, end), below: text.slice(end).match(LINES_BELOW) ?? [] };
}

const endsWithEmptyLine = (text: string) => /\n[ \t]*\n$/.test(text);

function joinLines(theirs: readonly string[], ours: readonly string[], isNewBlock: boolean): string | null {
  let joined = '';
  let [from, start] = [0, 0];
  for (const [to, end] of [...linesOfBoth(theirs, ours), [theirs.length, ours.length] as const]) {
    const isNew = joined === '' ? isNewBlock : endsWithEmptyLine(joined);
    joined += besideEachOther(theirs.slice(from, to).join(''), ours.slice(start, end).join(''), isNew);
    const [line, other] = [theirs[to], ours[end]];
    const both = line === undefined || other === undefined ? '' : mergeOneText(line, other);
    if (both === null) return null;
    joined += both;
    [from, start] = [to + 1, end + 1];
  }
  return joined;
}

/** The same lines, with signs alone only beside such that say something, and lines that one has gone on with or mended. */
function linesOfBoth(theirs: readonly string[], ours: readonly string[]): Places[] {
  const runs: Places[][] = [];
  for (const places of commonPlaces(theirs, ours)) {
    const last = runs.at(-1)?.at(-1);
    if (last && last[0] + 1 === places[0] && last[1] + 1 === places[1]) runs.at(-1)?.push(places);
    else runs.push([places]);
  }
  const same = runs.filter((run) => run.some(([line]) => wordsOf(theirs[line] ?? '').length > 0)).flat();
  const pairs: Places[] = [];
  let [from, start] = [0, 0];
  for (const [to, end] of [...same, [theirs.length, ours.length] as const]) {
    for (; from < to && start < end; from += 1) {
      const found = ours.findIndex(
        (other, place) => place >= start && place < end && isOneText(theirs[from] ?? '', other),
      );
      if (found < 0) continue;
      pairs.push([from, found]);
      start = found + 1;
    }
    if (to < theirs.length) pairs.push([to, end]);
    [from, start] = [to + 1, end + 1];
  }
  return pairs;
}

/** Joins two additions. The one that belongs to the line above comes first, such as an item before a paragraph. */
function besideEachOther(theirs: string, ours: string, isNewBlock: boolean): string {
  if (theirs === '' || ours === '') return theirs + ours;
  const [first, second] = [ours, theirs].toSorted((one, other) => breaksAtStart(one) - breaksAtStart(other)) as [
    string,
    string,
  ];
  const isParted = endsWithEmptyLine(first) || breaksAtStart(second) > 0;
  return isNewBlock && !isParted ? `${first}\n${second}` : first + second;
}

const breaksAtStart = (text: string) => /^\n*/.exec(text)?.[0].length ?? 0;

function joinInLine(theirs: string, ours: string): string | null {
  if (theirs === '' || ours === '') return theirs + ours;
  return haveOneText(theirs, ours) ? mergeOneText(theirs, ours) : ours + blankBetween(ours, theirs) + theirs;
}

/** Whether most words of one line stand in the other, and the others only look mended: two rows or items may well say much the same. */
function isOneText(one: string, other: string): boolean {
  const [shorter, longer] = [one, other].map(wordsOf).toSorted((a, b) => a.length - b.length) as [string[], string[]];
  const same = commonPlaces(shorter, longer);
  if (shorter.length === 0 || 3 * same.length < 2 * shorter.length - 1) return false;
  const kept = new Set(same.map(([place]) => place));
  const others = longer.filter((_, place) => !same.some(([, there]) => there === place));
  const isMended = (word: string) => others.some((later) => looksLike(word, later));
  return shorter.length > 4 || shorter.every((word, place) => kept.has(place) || isMended(word));
}

/** Whether a word may be another one with a letter or two mended. */
function looksLike(one: string, other: string): boolean {
  const letters = commonPlaces(one.split(''), other.split('')).length;
  return letters > 1 && 4 * letters >= 3 * Math.max(one.length, other.length);
}

/** Null where both have other words at the same place: nobody knows which of them was mended. */
function mergeOneText(theirs: string, ours: string): string | null {
  const [their, own] = [tokensOf(theirs), tokensOf(ours)];
  const places = commonPlaces(their, own);
  const parts: string[] = [];
  let [from, start] = [0, 0];
  for (const [to, end] of [...places, [their.length, own.length] as const]) {
    const [one, other] = [their.slice(from, to).join(''), own.slice(start, end).join('')];
    if (one.trim() !== '' && other.trim() !== '') return null;
    // Of two blanks the one that parts lines.
    const isBlank = one.trim() === '' && (other.trim() !== '' || !one.includes('\n'));
    parts.push((isBlank && other) || one, their[to] ?? '');
    [from, start] = [to + 1, end + 1];
  }
  return parts.join('');
}
