/**
 * Cuts a piece of a note further, inside of long paragraphs, quotes, tables and code: to the parser each is one block. Every
 * piece but the first then begins with the rest of that block (`asRest`).
 */
import { linesOf } from '@quenvarlis/connector-core/notes/text-lines';
import { freeLines } from '@/domain/markdown-blocks/split';
import { BEGINS_BLOCK, definitionsOf, STANDS_ALONE } from './cut-markdown';
import { withDefinitions } from './definitions';
import { openStretches } from './open-signs';
import { asRest, ownTextStart, STAND_IN, withoutByteOrderMark } from './own-text';

interface Cut {
  readonly start: number;
  /** How many blocks go on behind it, one in the other. */
  readonly levels: number;
  /** What begins them again. */
  readonly opening: string;
  /** Nothing but text stands between two cuts of the same paragraph or code, and so no definition. */
  readonly text?: string;
}

type Line = ReturnType<typeof linesOf>[number];

/** Each piece but the last has at least `minChars` characters. */
export function cutInside(piece: string, minChars: number): string[] {
  if (piece.length < 2 * minChars) return [piece];
  const own = ownTextStart(piece);
  const text = piece.slice(own);
  if (/\r(?!\n)/.test(text)) return [piece];
  const cuts = cutsIn(withoutByteOrderMark(text), minChars, 0);
  const chosen: Cut[] = [];
  for (const cut of cuts) {
    // At the beginning of a piece it would be taken for the byte-order mark of a file.
    const isMark = text[cut.start] === '\uFEFF';
    if (!isMark && cut.start - (chosen.at(-1)?.start ?? 0) >= minChars) chosen.push(cut);
  }
  if (chosen.length === 0) return [piece];

  const stretches = [{ start: 0, levels: 0, opening: '' } satisfies Cut, ...chosen].map((cut, index, all) => ({
    ...cut,
    stretch: text.slice(cut.start, all[index + 1]?.start),
    isOnlyText: 'text' in cut && cut.text === (all[index + 1] as Cut | undefined)?.text,
  }));
  const holding = stretches.filter(({ isOnlyText }) => !isOnlyText);
  const definitions = definitionsOf([piece.slice(0, own), ...holding.map(({ opening, stretch }) => opening + stretch)]);
  return stretches.map(({ stretch, levels, opening }) => {
    const whole = withDefinitions(stretch, definitions);
    return levels > 0 ? asRest(whole, levels, opening) : whole;
  });
}

/** The cuts in a text that begins with a block. */
function cutsIn(text: string, minChars: number, depth: number): Cut[] {
  const lines = linesOf(text);
  const free = new Set([0, ...freeLines(text).lines.map(({ start }) => start)]);
  const cuts: Cut[] = [];
  for (let index = 0; index < lines.length; index += 1) {
    const first = lines[index];
    if (!first || !free.has(first.start) || !STANDS_ALONE.test(first.line)) continue;
    const fence = /^(`{3,}(?=[^`]*$)|~{3,})/.exec(first.line)?.[0];
    const isEnd = fence ? isFenceEnd(fence) : isBlank;
    let end = index + 1;
    while (end < lines.length && !isEnd(lines[end])) end += 1;
    const block = lines.slice(index, end);
    for (const cut of fence ? cutsInCode(block, minChars) : cutsInBlock(block, text, minChars, depth)) cuts.push(cut);
    index = end;
  }
  return cuts;
}

function isBlank(line: Line | undefined): boolean {
  return /^[ \t\r]*$/.test(line?.line ?? '');
}

function isFenceEnd(fence: string): (line: Line | undefined) => boolean {
  const end = new RegExp(`^ {0,3}${fence.charAt(0)}{${fence.length},}[ \\t\\r]*$`);
  return (line) => end.test(line?.line ?? '');
}

function cutsInCode([fence, first, ...others]: readonly Line[], minChars: number): Cut[] {
  if (!fence || !first) return [];
  const opening = `${fence.line}\n${STAND_IN}`;
  // Code that ends early loses the empty lines at its end.
  const below = others.filter((_, index) => !isBlank(index > 0 ? others[index - 1] : first));
  const lines = below.map(({ start }) => ({ start, levels: 1, opening: `${opening}\n`, text: String(fence.start) }));
  const parts = [first, ...others].flatMap((line) =>
    placesIn(line, /[^\s\uD800-\uDFFF](?=[!-~])/g, minChars).map((start) => ({
      start,
      levels: 1,
      opening,
      text: String(fence.start),
    })),
  );
  return parts.length > 0 ? [...lines, ...parts].sort((one, other) => one.start - other.start) : lines;
}

/** Lines without an empty one between: a table, or text that a quote may follow. */
function cutsInBlock(lines: readonly Line[], text: string, minChars: number, depth: number): Cut[] {
  const [first, second] = lines;
  if (first && second && isColumnRule(second.line) && cellsIn(first.line) === cellsIn(second.line)) {
    return cutsInTable(lines);
  }
  const raw = lines.findIndex(({ line }) => OPENS_RAW.test(line));
  const known = raw < 0 ? lines : lines.slice(0, raw);
  const ends = [...known.keys()].filter((index) => ENDS_ALL.test(known[index]?.line ?? ''));
  return [...ends, lines.length].flatMap((end, index) => {
    const part = lines.slice(index > 0 ? (ends[index - 1] ?? 0) + 1 : 0, end);
    // A line below it makes a heading of a text, or a table.
    const isOther = /^[-=]/.test(lines[end]?.line.trim() ?? '') || part.some(({ line }) => UNDERLINE.test(line));
    return isOther ? [] : cutsInPart(part, text, minChars, depth);
  });
}

/** Headings and rules, whatever they stand in. */
const ENDS_ALL = /^(?:#{1,6}[ \t]| {0,3}([-*_])(?:[ \t]*\1){2,}[ \t\r]*$)/;
/** Code and HTML take what follows as it stands. */
const OPENS_RAW = /^[ \t>]*(?:<|`{3}|~{3})/;
const UNDERLINE = /^[ \t]*[|:=-][\s|:=-]*$/;

function cutsInPart(lines: readonly Line[], text: string, minChars: number, depth: number): Cut[] {
  let end = 0;
  while (end < lines.length && IS_TEXT.test(lines[end]?.line ?? '')) end += 1;
  const isPlain = !NOT_PLAIN.test(lines[0]?.line ?? '');
  const ofText = isPlain
    ? cutsInText(lines.slice(0, end), text.slice(lines[0]?.start, lines.at(-1)?.end), minChars)
    : [];
  let quoteEnd = end;
  while (quoteEnd < lines.length && IS_QUOTE.test(lines[quoteEnd]?.line ?? '')) quoteEnd += 1;
  if (quoteEnd === end || !isPlain || depth === DEEPEST) return ofText;
  return [...ofText, ...cutsInQuote(lines.slice(end, quoteEnd), quoteEnd < lines.length, minChars, depth)];
}

/** Surely no other block begins with it, wherever it stands in a paragraph. */
const IS_TEXT =
  /^[ \t]*(?![-+*](?:[ \t\r]|$)|\d{1,9}[.)](?:[ \t\r]|$)|#{1,6}(?:[ \t\r]|$)|`{3}|~{3}|\$\$|\[\^|([-*_=])(?:[ \t]*\1)*[ \t\r]*$)[^\s<>|:]/;
/** Code, or a definition. */
const NOT_PLAIN = /^(?:[ \t]*\t| {4}| {0,3}\[(?:\\.|[^\\\]])*\]:)/;
const IS_QUOTE = /^ {0,3}>(?! ?\t)/;

function isColumnRule(line: string): boolean {
  return /^ {0,3}[|:-][\s|:-]*$/.test(line) && line.includes('-');
}

function cellsIn(line: string): number {
  const row = line.replace(/\\./g, '').trim().replace(/^\|/, '').replace(/\|$/, '');
  return row.split('|').length;
}

/** Rows that reach further than the header make all others longer. */
function cutsInTable([header, rule, first, ...rows]: readonly Line[]): Cut[] {
  if (!header || !rule || !first) return [];
  const columns = cellsIn(header.line);
  const isPlain = [first, ...rows].every(
    ({ line }) => line.includes('|') && IS_ROW.test(line) && cellsIn(line) <= columns,
  );
  const opening = `${header.line}\n${rule.line}\n`;
  return isPlain ? rows.map(({ start }) => ({ start, levels: 1, opening })) : [];
}

const IS_ROW = /^ {0,3}(?:\||[\p{L}\p{N}"'(])/u;

/** `whole` is all that may belong to the same paragraph. */
function cutsInText(lines: readonly Line[], whole: string, minChars: number): Cut[] {
  const [first] = lines;
  // Pictures and comments become blocks of their own.
  if (!first || whole.length < minChars || /!\[|<!--/.test(whole)) return [];
  const open = openStretches(whole).values();
  let stretch = open.next().value;
  const isClosed = (place: number) => {
    while (stretch && first.start + stretch.to <= place) stretch = open.next().value;
    return !stretch || first.start + stretch.from >= place;
  };
  const cuts: Cut[] = [];
  for (const [index, line] of lines.entries()) {
    const above = lines[index - 1];
    const isBreak = !above || /(?: {2}|\t|\\)\r?$/.test(above.line);
    if (!isBreak && isClosed(line.start)) {
      cuts.push({ start: line.start, levels: 1, opening: `${STAND_IN}\n`, text: String(first.start) });
    }
    for (const start of placesIn(line, /[\p{L}\p{N}.,;)](?= [\p{L}\p{N}[(])/gu, minChars)) {
      if (isClosed(start)) cuts.push({ start, levels: 1, opening: STAND_IN, text: String(first.start) });
    }
  }
  return cuts;
}

/** Places behind what a pattern finds in a line that is long itself. */
function placesIn({ line, start }: Line, pattern: RegExp, minChars: number): number[] {
  const places: number[] = [];
  // Many of them may turn out to lie inside of something.
  const step = Math.ceil(minChars / 10);
  pattern.lastIndex = minChars;
  while (line.length > 2 * minChars && pattern.test(line)) {
    places.push(start + pattern.lastIndex);
    pattern.lastIndex += step;
  }
  return places;
}

const DEEPEST = 10;
const HOLDS_ITEM = /^[ \t>]*(?:[-*+]|\d{1,9}[.)])(?:\s|$)/m;

/** `goesOn` when a line follows that may belong to its last paragraph. */
function cutsInQuote(lines: readonly Line[], goesOn: boolean, minChars: number, depth: number): Cut[] {
  const signs = lines.map(({ line }) => /^ {0,3}> ?/.exec(line)?.[0] ?? '');
  const inner = lines.map(({ line }, index) => line.slice(signs[index]?.length)).join('\n');
  const free = freeLines(inner).lines;
  const alone = free.filter(
    ({ line, start }) => STANDS_ALONE.test(line) && BEGINS_BLOCK.test(inner.slice(start, start + 1_000)),
  );
  // What follows a list in a quote tells how loose that is.
  const ownBlocks = alone.filter(({ start }, index) => {
    const above = inner.slice(alone[index - 1]?.start ?? 0, start);
    return above.trim() !== '' && !HOLDS_ITEM.test(above);
  });
  const cuts: Cut[] = [
    ...cutsIn(inner, minChars, depth + 1),
    ...ownBlocks.map(({ start }) => ({ start, levels: 0, opening: '' })),
  ];
  cuts.sort((one, other) => one.start - other.start);
  const last = goesOn ? (free.at(-1)?.start ?? 0) : Infinity;

  const innerLines = linesOf(inner);
  let index = 0;
  return cuts.flatMap(({ start, levels, opening, text }) => {
    while (index + 1 < innerLines.length && (innerLines[index + 1]?.start ?? Infinity) <= start) index += 1;
    const [line, sign = ''] = [lines[index], signs[index]];
    const column = start - (innerLines[index]?.start ?? 0);
    if (!line || start > last) return [];
    return {
      start: line.start + (column === 0 ? 0 : sign.length + column),
      levels: levels + 1,
      opening: opening.replace(/^(?=.)/gm, '> '),
      ...(text !== undefined && { text: `${lines[0]?.start}>${text}` }),
    };
  });
}
