/** What changed between two texts, word by word, in the places where a person would say that it changed. */
import { commonEdges } from '../text-compare/common-edges';
import { commonPlaces } from './common-places';

/** What stood from `start` to `end` became `text`. */
export interface WordChange {
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

/** In these scripts no blanks part the words, so each letter counts by itself. */
const LETTER_BY_LETTER = String.raw`\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}`;
/** Signs of Markdown, and those around a word. Within one the latter belong to it, as in "3.15" or "don't". */
const SIGNS = String.raw`\s*~|[\]()<>${'`'}${LETTER_BY_LETTER}`;
const EDGES = String.raw`${SIGNS}_"'“”‘’«».,;:!?…#=`;
const TOKEN = new RegExp(
  String.raw`\n(?:[ \t]{0,3}\n)*|[^\S\n]+|[${LETTER_BY_LETTER}]|[^${EDGES}](?:[^${SIGNS}]*[^${EDGES}])?|([^])\1*`,
  'gu',
);

export const tokensOf = (text: string): string[] => text.match(TOKEN) ?? [];
const isBreak = (token: string | undefined) => token?.endsWith('\n') === true;
export const isWord = (token: string) => /[\p{L}\p{N}]/u.test(token);

export const wordsOf = (text: string): string[] => tokensOf(text.toLowerCase()).filter(isWord);

/** A blank where two words would run into each other. */
export function blankBetween(before: string, behind: string): '' | ' ' {
  return WORD_END.test(before) && WORD_START.test(behind) ? ' ' : '';
}

const WORD_END = /[\p{L}\p{M}\p{N}.,;:!?…)\]"”»’*_~`]$/u;
const WORD_START = new RegExp(String.raw`^(?![${LETTER_BY_LETTER}])[\p{L}\p{N}]`, 'u');

/** The tokens of both texts that were replaced by each other. */
interface Replaced {
  readonly from: number;
  readonly to: number;
  readonly start: number;
  readonly end: number;
}

/** The changes that turn `before` into `after`, in order. No two touch. */
export function wordChanges(before: string, after: string): WordChange[] {
  const [old, now] = [tokensOf(before), tokensOf(after)];
  const replaced: Replaced[] = [];
  let [from, start] = [0, 0];
  for (const [to, end] of [...commonPlaces(old, now), [old.length, now.length] as const]) {
    if (to > from || end > start) replaced.push({ from, to, start, end });
    [from, start] = [to + 1, end + 1];
  }
  const offsets = [0];
  for (const token of old) offsets.push((offsets.at(-1) ?? 0) + token.length);
  return withoutChanceMatches(replaced, old, now)
    .map((change, index, all) =>
      atWholeLines(change, old, now, all[index - 1]?.to ?? 0, all[index + 1]?.from ?? old.length),
    )
    .map((change) => ({
      start: offsets[change.from] ?? 0,
      end: offsets[change.to] ?? 0,
      text: now.slice(change.start, change.end).join(''),
    }));
}

/** A sentence that was written anew may hold a word of the old one. Whoever kept such a word kept nothing. */
function withoutChanceMatches(
  changes: readonly Replaced[],
  old: readonly string[],
  now: readonly string[],
): Replaced[] {
  const joined: Replaced[] = [];
  for (const change of changes) {
    const last = joined.at(-1);
    const kept = last && old.slice(last.to, change.from);
    const isSign =
      kept && !kept.some(isWord) && [last, change].some(({ start, end }) => now.slice(start, end).some(isBreak));
    const isChance =
      kept &&
      !kept.some(isBreak) &&
      (isSign ||
        (last.to > last.from &&
          change.to > change.from &&
          (last.end > last.start || change.end > change.start) &&
          kept.filter(isWord).length < Math.min(sizeOf(last), sizeOf(change))));
    if (isChance) joined.splice(-1, 1, withoutCommonEnds({ ...change, from: last.from, start: last.start }, old, now));
    else joined.push(change);
  }
  return joined;
}

/** Takes the tokens out of a replacement with which both sides begin or end. */
function withoutCommonEnds(
  { from, to, start, end }: Replaced,
  old: readonly string[],
  now: readonly string[],
): Replaced {
  const common = commonEdges(old.slice(from, to), now.slice(start, end));
  return { from: from + common.start, to: to - common.end, start: start + common.start, end: end - common.end };
}

/** How many words a change replaces, about: every second token is a blank. */
const sizeOf = ({ from, to, start, end }: Replaced) => Math.max(to - from, end - start) / 2;

/**
 * Where the same was added or taken away between two others, it could stand one token earlier or later: "- x" and a line break behind it,
 * or a line break and "- x". Whole lines are meant, and else the latest place.
 */
function atWholeLines(
  change: Replaced,
  old: readonly string[],
  now: readonly string[],
  first: number,
  last: number,
): Replaced {
  const isAddition = change.from === change.to;
  if (!isAddition && change.start !== change.end) return change;
  const [list, length] = isAddition ? [now, change.end - change.start] : [old, change.to - change.from];
  const at = (shift: number): Replaced => ({
    from: change.from + shift,
    to: change.to + shift,
    start: change.start + shift,
    end: change.end + shift,
  });
  const beginOf = ({ from, start }: Replaced) => (isAddition ? start : from);
  const isWhole = (moved: Replaced) => {
    const begin = beginOf(moved);
    return isBreak(list[begin + length - 1]) && (moved.from === 0 || isBreak(old[moved.from - 1]));
  };
  const begin = beginOf(change);
  let [lowest, highest] = [0, 0];
  while (change.from + lowest > first && list[begin + lowest - 1] === list[begin + length + lowest - 1]) lowest -= 1;
  while (change.to + highest < last && list[begin + highest] === list[begin + length + highest]) highest += 1;
  for (let shift = highest; shift >= lowest; shift -= 1) if (isWhole(at(shift))) return at(shift);
  return at(highest);
}
