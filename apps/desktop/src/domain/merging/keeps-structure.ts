/**
 * Whether each line of a joined text stands in such a block as somebody made for it: an item one level deeper, or words that came into code,
 * aren't what anybody wrote.
 */
import { isWord } from './word-changes';

/** `sources` are the texts that were joined. */
export function keepsStructure(joined: string, sources: readonly string[]): boolean {
  const places = new Map<string, Set<string>>();
  const ends = new Set(
    sources.map((text) =>
      followLines(text, (line, place) => {
        const known = places.get(line);
        if (known) known.add(place);
        else places.set(line, new Set([place]));
      }),
    ),
  );
  let isKept = true;
  const end = followLines(joined, (line, place) => {
    isKept &&= places.get(line)?.has(place) !== false;
  });
  return isKept && ends.has(end);
}

const FENCE = /^(`{3,}|~{3,})([^`]*)$/;
const MARKER = /^(?:[-*+]|\d{1,9}[.)])(?:[ \t]+|$)/;

/** Tells each line with words, and where it stands: in how many quotes and items, and in code or not. Answers what is open at the end. */
function followLines(text: string, tell: (line: string, place: string) => void): string {
  let fence = '';
  /** Of the items around the line, how far their text is indented. */
  let items: readonly number[] = [];
  const lines = text.split('\n');
  for (const [index, whole] of lines.entries()) {
    const [quotes = ''] = /^(?: {0,3}> ?)+/.exec(whole) ?? [];
    const inside = whole.slice(quotes.length);
    let line = inside.trim();
    if (line === '') continue;
    let indent = inside.length - inside.trimStart().length;
    if (fence === '') {
      items = items.filter((column) => column <= indent);
      for (let [marker] = MARKER.exec(line) ?? []; marker !== undefined; [marker] = MARKER.exec(line) ?? []) {
        indent += marker.length;
        items = [...items, indent];
        line = line.slice(marker.length);
      }
    }
    const [, sign = '', info = ''] = FENCE.exec(line) ?? [];
    const isHeading = fence === '' && isUnderlined(lines.slice(index + 1), quotes.length, items.at(-1) ?? 0);
    const kind = fence !== '' ? 'code' : isHeading ? 'heading' : '';
    if (isWord(line)) tell(line, `${quotes.replace(/\s/g, '')} ${items.length} ${kind}`);
    if (fence === '') fence = sign;
    else if (sign.startsWith(fence) && info.trim() === '') fence = '';
  }
  return fence;
}

/** Whether the lines that follow without an empty one lead to a line of dashes, in the same quote and item. */
function isUnderlined(below: readonly string[], quoted: number, column: number): boolean {
  const texts = below.map((line) => line.slice(quoted));
  const line = texts.find((text) => text.trim() === '' || /^ *(?:=+|-+)[ \t]*$/.test(text) || MARKER.test(text.trim()));
  return line !== undefined && /^ *(?:=+|-+)[ \t]*$/.test(line) && line.length - line.trimStart().length >= column;
}
