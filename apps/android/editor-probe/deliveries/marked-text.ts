/**
 * Finds places of the editor in the note's text. The editor writes its text with a marker at each of them; but a block with a
 * marker in it is written anew, and then tables have other widths, signs other escapes, and the text other line ends.
 */
import { commonEdges } from '@/domain/text-compare/common-edges';

/** Where the markers stand in the text without them. Null when that isn't certain for each. */
export function placesOfMarker(marked: string, marker: string, text: string): number[] | null {
  const pieces = marked.split(marker);
  const unmarked = pieces.join('');
  const differsInLayout = unmarked !== text && wordsOf(unmarked) === wordsOf(text);
  const places = pieces.slice(1).map((_, index) => {
    const before = pieces.slice(0, index + 1).join('');
    if (differsInLayout) return placeInOtherLayout(before, unmarked.slice(before.length), text);
    return placeBesideOtherWords(before.length, unmarked, text);
  });
  const known = places.filter((place) => place !== null);
  return known.length > 0 && known.length === places.length ? known : null;
}

/** A link or a character can be written in several ways. All words before the place must be the same, or all behind it. */
function placeBesideOtherWords(place: number, unmarked: string, text: string): number | null {
  if (unmarked === text) return place;
  const [words, others] = [unmarked, text].map((each) => each.split(/(?<=\s)/)) as [string[], string[]];
  const { start, end } = commonEdges(words, others);
  if (place <= words.slice(0, start).join('').length) return place;
  const behind = unmarked.length - place;
  return behind <= words.slice(words.length - end).join('').length ? text.length - behind : null;
}

/**
 * Blanks, line ends, escapes and the lines below table headers; tags and the signs of quotes and callouts, for a callout can
 * be written in either way.
 */
const LAYOUT = /(?:(?<!\\)<\/?[a-z][\w-]*(?:[\s/][^<>]*)?>|\[!\w+\]|[\s\\<>-])+/gi;

function wordsOf(text: string): string {
  return text.replace(LAYOUT, '');
}

/** The place in `text` behind the same words, and on the same side of the blanks and signs there. */
function placeInOtherLayout(before: string, after: string, text: string): number {
  const gap = gapBehind(text, wordsOf(before).length);
  const [layoutBefore] = new RegExp(`${LAYOUT.source}$`, 'i').exec(before) ?? [''];
  if (layoutBefore === '') return gap.from;
  if (after.search(LAYOUT) !== 0) return gap.to;
  const layout = text.slice(gap.from, gap.to);
  let length = 0;
  while (length < layout.length && layout[length] === layoutBefore[length]) length += 1;
  return gap.from + length;
}

/** The layout behind this many characters of words. */
function gapBehind(text: string, count: number): { readonly from: number; readonly to: number } {
  let rest = count;
  let end = 0;
  for (const { 0: layout, index } of text.matchAll(LAYOUT)) {
    const word = index - end;
    if (rest < word) break;
    rest -= word;
    end = index + layout.length;
    if (rest === 0) return { from: index, to: end };
  }
  return { from: end + rest, to: end + rest };
}
