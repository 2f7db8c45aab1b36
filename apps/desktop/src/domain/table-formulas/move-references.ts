/**
 * Keeps a cell's formula at the same data when rows or columns change places. A range whose cells don't stay together is
 * written as several: "B1:B2" becomes "B1, B3".
 */
import { columnIndexOfLetters, columnLetters } from './cell-addresses';

/** Where rows and columns go. Columns count from 0, data rows from 1. */
export interface TableMove {
  readonly column: (index: number) => number;
  readonly row: (number: number) => number;
}

interface MovedTable extends TableMove {
  readonly columnCount: number;
  readonly rowCount: number;
  /** Whether a column is called so, in small letters. Names move by themselves. */
  readonly isColumnName: (key: string) => boolean;
}

const PART = String.raw`(\$?)([A-Za-z]{1,3})(\$?)(\d*)`;
/** Names in brackets are read over, and so are functions. */
const REFERENCE = new RegExp(
  String.raw`\[[^\]]*\]|(?<![\p{L}\p{N}_$])${PART}(?::${PART})?(?![\p{L}\p{N}_])(?!\s*\()`,
  'gu',
);

export function moveReferences(formula: string, table: MovedTable): string {
  return formula.replace(REFERENCE, (text: string, ...groups: (string | undefined)[]) => {
    const first = readReference(groups.slice(0, 4), table);
    const last = readReference(groups.slice(4, 8), table);
    if (first && last) return movedRange(first, last, table) ?? text;
    const [firstText = '', lastText] = text.split(':');
    const moved = first ? movedReference(first, table) : firstText;
    if (lastText === undefined) return moved;
    return `${moved}:${last ? movedReference(last, table) : lastText}`;
  });
}

interface Reference {
  readonly column: number;
  readonly row: number | null;
  readonly write: (column: number, row: number | null) => string;
}

function readReference(groups: readonly (string | undefined)[], { isColumnName }: MovedTable): Reference | null {
  const [before = '', letters = '', between = '', digits = ''] = groups;
  if (!letters || (!digits && (between || isColumnName(letters.toLowerCase())))) return null;
  const index = columnIndexOfLetters(letters);
  return {
    column: index,
    row: digits ? Number(digits) : null,
    write: (column, row) => `${before}${column === index ? letters : columnLetters(column)}${between}${row ?? ''}`,
  };
}

function movedReference({ column, row, write }: Reference, table: MovedTable): string {
  return write(table.column(column), row && table.row(row));
}

/** Null when the range still holds the same cells. */
function movedRange(first: Reference, last: Reference, table: MovedTable): string | null {
  const { columnCount, rowCount } = table;
  const hasRows = first.row !== null || last.row !== null;
  const columns = movedRuns(first.column, last.column, columnCount - 1, table.column);
  const rows = hasRows ? movedRuns(first.row ?? 1, last.row ?? rowCount, rowCount, table.row) : null;
  if (!columns && !rows) return null;
  const ranges = (columns ?? [[first.column, last.column]]).flatMap(([left, right]) =>
    (rows ?? [[first.row, last.row]]).map(([top, bottom]) => {
      const start = first.write(left, top);
      const end = last.write(right, bottom);
      return start === end ? start : `${start}:${end}`;
    }),
  );
  return ranges.join(', ');
}

type Run = readonly [first: number, last: number];

/** Null when the same places are meant afterwards. What lies beyond the table's end is room for more, and stays. */
function movedRuns(from: number, to: number, end: number, move: (place: number) => number): Run[] | null {
  const [low, high] = from < to ? [from, to] : [to, from];
  const size = Math.max(Math.min(high, end) - low + 1, 0);
  const places = Array.from({ length: size }, (_, offset) => move(low + offset)).sort((a, b) => a - b);
  if (places.every((place, offset) => place === low + offset)) return null;
  const starts = places.filter((place, index) => place - 1 !== places[index - 1]);
  const ends = places.filter((place, index) => place + 1 !== places[index + 1]);
  return starts.map((start, index) => {
    const last = ends[index] ?? start;
    return [start, last === end ? Math.max(high, end) : last];
  });
}
