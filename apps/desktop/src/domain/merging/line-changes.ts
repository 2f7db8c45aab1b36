/** Which lines of a text became which lines of a later one. */
import { commonPlaces, type Places } from './common-places';
import type { Line } from './text-lines';

/** The lines from `from` to `to` became those from `start` to `end`. */
export interface LineChange {
  readonly from: number;
  readonly to: number;
  readonly start: number;
  readonly end: number;
}

export interface ComparedLines {
  /** In order, without a line in common. */
  readonly changes: readonly LineChange[];
  /** Lines that go on as each other, as they were or reworded. */
  readonly pairs: readonly Places[];
}

export function compareLines(old: readonly Line[], now: readonly Line[]): ComparedLines {
  const pairs = pairedLines(old, now);
  const changes: LineChange[] = [];
  const add = (change: LineChange) => {
    const last = changes.at(-1);
    // Half of a split line belongs to its other half. Lines that were reworded, one below the other, stay apart.
    const isOneWith =
      last?.to === change.from && last.end === change.start && !(isLineForLine(last) && isLineForLine(change));
    if (isOneWith) changes.splice(-1, 1, { ...change, from: last.from, start: last.start });
    else changes.push(change);
  };
  const isLineForLine = ({ from, to, start, end }: LineChange) =>
    to === from + 1 && end === start + 1 && old[from]?.breaks === now[start]?.breaks;
  let [from, start] = [0, 0];
  for (const [to, end] of [...pairs, [old.length, now.length] as const]) {
    if (to > from || end > start) add({ from, to, start, end });
    const [line, later] = [old[to], now[end]];
    if (line && later && !isSameLine(line, later)) add({ from: to, to: to + 1, start: end, end: end + 1 });
    [from, start] = [to + 1, end + 1];
  }
  return { changes, pairs };
}

const isSameLine = (one: Line, other: Line) => one.text === other.text && one.breaks === other.breaks;

/** First those that are the same, then those that begin alike, end alike, have the same neighbours, or say most of the same. */
function pairedLines(old: readonly Line[], now: readonly Line[]): Places[] {
  const texts = (lines: readonly Line[]) => lines.map(({ text }) => text);
  let pairs = commonPlaces(texts(old), texts(now));
  for (const find of [alike(headOf), alike(tailOf), alikeInOrder, alikeInWords]) {
    pairs = betweenPairs(pairs, [old.length, now.length], ([from, start], [to, end]) => {
      const found = find(texts(old.slice(from, to)), texts(now.slice(start, end)));
      return found.map(([line, later]): Places => [from + line, start + later]);
    });
  }
  return pairs;
}

type Find = (some: readonly string[], others: readonly string[]) => readonly Places[];

function alike(cut: (text: string) => string): Find {
  return (some, others) =>
    commonPlaces(some.map(cut), others.map(cut)).filter(([one, other]) =>
      haveMuchInCommon(some[one] ?? '', others[other] ?? ''),
    );
}

/** The pairs, with those that `find` gives for each stretch between two of them. */
function betweenPairs(pairs: Places[], ends: Places, find: (from: Places, to: Places) => readonly Places[]): Places[] {
  const added: { readonly at: number; readonly places: readonly Places[] }[] = [];
  let [line, place] = [0, 0];
  for (let at = 0; at <= pairs.length; at += 1) {
    const [to, end] = pairs[at] ?? ends;
    const places = to > line && end > place ? find([line, place], [to, end]) : [];
    if (places.length > 0) added.push({ at, places });
    [line, place] = [to + 1, end + 1];
  }
  if (added.length === 0) return pairs;
  let from = 0;
  return [
    ...added.flatMap(({ at, places }) => {
      const before = pairs.slice(from, at);
      from = at;
      return [...before, ...places];
    }),
    ...pairs.slice(from),
  ];
}

const headOf = (text: string) => text.slice(0, Math.max(8, text.length >> 1)).slice(0, 24);
const tailOf = (text: string) => text.slice(-Math.min(24, Math.max(8, text.length >> 1)));

const alikeInOrder: Find = (some, others) =>
  some.length === others.length
    ? some.flatMap((text, place): Places[] => (haveMuchInCommon(text, others[place] ?? '') ? [[place, place]] : []))
    : [];

const MOST_COMPARED = 400;

const alikeInWords: Find = (some, others) => {
  if (some.length * others.length > MOST_COMPARED) return [];
  let next = 0;
  return some.flatMap((text, place): Places[] => {
    const found = others.findIndex((other, index) => index >= next && haveWordsInCommon(text, other));
    if (found < 0) return [];
    next = found + 1;
    return [[place, found]];
  });
};

/** Whether most words of the shorter text are in the other. */
export function haveWordsInCommon(one: string, other: string): boolean {
  const [words, others] = [one, other].map((text) => new Set(text.match(/[\p{L}\p{M}\p{N}]+/gu))) as [
    Set<string>,
    Set<string>,
  ];
  const both = [...words].filter((word) => others.has(word)).length;
  return 2 * both > Math.min(words.size, others.size);
}

/** Whether at least half of the shorter text is left where it was. Codes are compared in half the time that letters take. */
function haveMuchInCommon(old: string, now: string): boolean {
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old.charCodeAt(start) === now.charCodeAt(start)) start += 1;
  let kept = start;
  const [last, lastNow] = [old.length - 1 + start, now.length - 1 + start];
  while (kept < shorter && old.charCodeAt(last - kept) === now.charCodeAt(lastNow - kept)) kept += 1;
  return shorter > 0 && 2 * kept >= shorter;
}
