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
  const paragraphEnd = paragraphEnds(lines);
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
    const isHeading = fence === '' && paragraphEnd(index, quotes.length) >= (items.at(-1) ?? 0);
    const kind = fence !== '' ? 'code' : isHeading ? 'heading' : '';
    if (isWord(line)) tell(line, `${quotes.replace(/\s/g, '')} ${items.length} ${kind}`);
    if (fence === '') fence = sign;
    else if (sign.startsWith(fence) && info.trim() === '') fence = '';
  }
  return fence;
}

/**
 * Answers how far the line of dashes is indented to which the lines below one lead, in a quote of that width, or -1 where another line ends
 * the paragraph.
 */
function paragraphEnds(lines: readonly string[]) {
  let found = { at: 0, quoted: 0, column: -1 };
  const endBelow = (index: number, quoted: number) => {
    for (let at = index + 1; at < lines.length; at += 1) {
      const line = lines[at]?.slice(quoted) ?? '';
      if (/^ *(?:=+|-+)[ \t]*$/.test(line)) return { at, quoted, column: line.length - line.trimStart().length };
      if (line.trim() === '' || MARKER.test(line.trim())) return { at, quoted, column: -1 };
    }
    return { at: lines.length, quoted, column: -1 };
  };
  return (index: number, quoted: number): number => {
    if (found.at <= index || found.quoted !== quoted) found = endBelow(index, quoted);
    return found.column;
  };
}
