/**
 * Finds places of the editor in the note's text. The editor writes its text with a marker at each of them; but a block with a
 * marker in it is written anew, and then tables have other widths, signs other escapes, and the text other line ends.
 */

/** Where the markers stand in the text without them. Null when the two differ in more than their layout. */
export function placesOfMarker(marked: string, marker: string, text: string): number[] | null {
  const pieces = marked.split(marker);
  const isWrittenAlike = pieces.join('') === text;
  if (!isWrittenAlike && wordsOf(pieces.join('')) !== wordsOf(text)) return null;
  return pieces.slice(1).map((_, index) => {
    const before = pieces.slice(0, index + 1).join('');
    return isWrittenAlike ? before.length : placeInOtherLayout(before, pieces.slice(index + 1).join(''), text);
  });
}

/**
 * Blanks, line ends, escapes and the lines below table headers; tags and the signs of quotes and callouts, for a callout can
 * be written in either way.
 */
const LAYOUT = /(?:(?<!\\)<\/?[a-z][\w-]*(?:[\s/][^<>]*)?>|\[!\w+\]|[\s\\<>-])+/gi;

function wordsOf(text: string): string {
  return text.replace(LAYOUT, '');
}

/** As many words stand before it as before the marker, and it touches them where the marker does. */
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
