/** Columns as letters and rows as numbers, as spreadsheets have them. */

/** 0 is "A", 26 is "AA". */
export function columnLetters(index: number): string {
  if (index < 0) return '';
  return columnLetters(Math.floor(index / 26) - 1) + String.fromCharCode(65 + (index % 26));
}

/** "a" is 0, "AA" is 26; -1 when anything else than letters is in it. */
export function columnIndexOfLetters(letters: string): number {
  if (!/^[a-z]+$/i.test(letters)) return -1;
  const digits = Array.from(letters.toUpperCase(), (letter) => letter.charCodeAt(0) - 64);
  return digits.reduce((count, digit) => count * 26 + digit, 0) - 1;
}

export interface CellRectangle {
  /** Rows of the table, the header being 0. */
  readonly top: number;
  /** The row after the last. */
  readonly bottom: number;
  readonly left: number;
  /** The column after the last. */
  readonly right: number;
}

/** "B2", or "B2:D5" for several cells. The header has no number, so a rectangle begins below it. */
export function cellRangeLabel({ top, bottom, left, right }: CellRectangle): string {
  const firstRow = Math.max(top, 1);
  const firstColumn = Math.max(left, 0);
  const first = `${columnLetters(firstColumn)}${firstRow}`;
  const last = `${columnLetters(Math.max(right - 1, firstColumn))}${Math.max(bottom - 1, firstRow)}`;
  return first === last ? first : `${first}:${last}`;
}
