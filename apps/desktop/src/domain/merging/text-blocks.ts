/** Cuts a note's text into its outermost blocks: a list, a quote, a table or a box is one, with all that stands in it. */
import { type Line, linesOf, textOfLines } from './text-lines';

/** Like `linesOf`, but each block counts as one line. */
export function blocksOf(text: string): Line[] {
  const blocks: Line[][] = [];
  let endsWith: EndOfBox | null = null;
  for (const line of linesOf(text)) {
    const block = blocks.at(-1);
    const last = block?.at(-1);
    const isWithin = block && last && (endsWith !== null || !isParted(last) || goesOn(block[0]?.text ?? '', line.text));
    if (isWithin) block.push(line);
    else blocks.push([line]);
    // What stands in a list is indented.
    if (endsWith !== null) endsWith = endsWith(line.text);
    else if (markerOf(blocks.at(-1)?.[0]?.text ?? '') === '') endsWith = boxAt(line.text);
  }
  return blocks.map((lines) => {
    const breaks = lines.at(-1)?.breaks ?? '';
    const whole = textOfLines(lines);
    return { text: whole.slice(0, whole.length - breaks.length), breaks };
  });
}

/** An empty line stands behind it. */
const isParted = ({ breaks }: Line) => breaks.indexOf('\n') !== breaks.lastIndexOf('\n');

/** Whether a line behind an empty one belongs to the block that begins with `first`: a list, a footnote or indented code. */
function goesOn(first: string, line: string): boolean {
  const kind = markerOf(first);
  if (kind !== '' && kind === markerOf(line)) return true;
  return /^(?: {2}|\t)/.test(line) && (kind !== '' || /^(?:\[\^| {4}|\t)/.test(first));
}

const markerOf = (line: string) => /^ ?(?:([-*+])|\d{1,9}([.)]))(?=[ \t]|$)/.exec(line)?.slice(1).join('') ?? '';

/** Asked about each line, gives what to ask about the next one, or null where the box ends with this one. */
type EndOfBox = (line: string) => EndOfBox | null;

/** A box holds empty lines: a stretch of code, a comment, and what stands between two tags. */
function boxAt(line: string): EndOfBox | null {
  const [, fence] = /^ {0,3}(`{3,}|~{3,})/.exec(line) ?? [];
  if (fence !== undefined) return untilMatch(new RegExp(`^ {0,3}${fence}${fence[0]}*[ \\t]*$`));
  if (/^ {0,3}<!--/.test(line)) return line.includes('-->') ? null : untilMatch(/-->/);
  const [, tag] = /^ {0,3}<([a-z][a-z\d]*)\b(?![^>]*\/>)/i.exec(line) ?? [];
  return tag === undefined ? null : untilClosed(tag, 0)(line);
}

function untilMatch(end: RegExp): EndOfBox {
  const ask: EndOfBox = (line) => (end.test(line) ? null : ask);
  return ask;
}

function untilClosed(tag: string, open: number): EndOfBox {
  return (line) => {
    const opened = line.match(new RegExp(`<${tag}\\b(?![^>]*/>)`, 'gi'))?.length ?? 0;
    const now = open + opened - (line.match(new RegExp(`</${tag}\\s*>`, 'gi'))?.length ?? 0);
    return now > 0 ? untilClosed(tag, now) : null;
  };
}
