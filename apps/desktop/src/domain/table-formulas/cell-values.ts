/** Reads what people type into the cells of a table: numbers and days in the Spanish and in the English way. */

export type ColumnType = 'date' | 'currency' | 'number' | 'text';

/** The type of a column, from all of its texts; blank ones don't count. */
export function detectColumnType(texts: readonly string[]): ColumnType {
  const written = texts.filter((text) => text.trim() !== '');
  if (written.length === 0) return 'text';
  if (written.every((text) => readDay(text) !== null)) return 'date';
  if (written.some((text) => CURRENCY.test(text))) return 'currency';
  return written.every((text) => parseCellNumber(text) !== null) ? 'number' : 'text';
}

const CURRENCY = /[$€£]/;

/** The sign of the first amount that has one. */
export function currencySignOf(texts: readonly string[]): string {
  const amount = texts.find((text) => CURRENCY.test(text)) ?? '';
  return CURRENCY.exec(amount)?.[0] ?? '$';
}

/** Whether formulas and totals find the same in both texts: nothing at all in "two boxes" and in "two big boxes". */
export function readsAlike(a: string, b: string): boolean {
  const [first, second] = [a, b].map((text) =>
    [text.trim() === '', parseCellNumber(text), readDay(text) !== null, CURRENCY.exec(text)?.[0]].join(),
  );
  return first === second;
}

/**
 * From the first digit to the last on the same line; what stands on others is another number. A full stop after a word
 * ("Rs. 500") or at the end separates no digits.
 */
const DIGITS = /(?:(?<![\p{L}/])[.,])?\d(?:.*\d)?/u;

/** The number in a text, whatever words stand around it: "12 apples" reads 12. Accounts write "(5)" for -5. */
export function parseCellNumber(text: string): number | null {
  const digits = DIGITS.exec(text)?.[0].replace(/[^\d.,]/g, '');
  if (!digits) return null;
  const point = decimalPoint(digits);
  const magnitude = Number(`${digitsIn(digits.slice(0, point))}.${digitsIn(digits.slice(point))}`);
  if (!Number.isFinite(magnitude)) return null;
  return /-|\(\s*[\d$€£]/.test(text) ? -magnitude : magnitude;
}

/** Where the decimals begin; the end, when there are none. */
function decimalPoint(digits: string): number {
  const last = Math.max(digits.lastIndexOf('.'), digits.lastIndexOf(','));
  const isRepeated = digits.indexOf(digits.charAt(last)) < last;
  const isLoneThousand = /^(?!0*[.,])\d+[.,]\d{3}$/.test(digits);
  return last < 0 || isRepeated || isLoneThousand ? digits.length : last;
}

function digitsIn(text: string): string {
  return text.replace(/[.,]/g, '') || '0';
}

export interface CalendarDay {
  readonly year: number;
  readonly month: number;
  readonly day: number;
}

const DAY = /^\s*(\d{1,4})[/.-](\d{1,2})[/.-](\d{1,4})\s*$/;

/** "2024-03-05", "5/3/2024" or "5.3.24". The day may lie beyond the end of its month. */
export function readDay(text: string): CalendarDay | null {
  const [, first = '', second = '', third = ''] = DAY.exec(text) ?? [];
  const startsWithYear = first.length === 4;
  const year = startsWithYear ? Number(first) : Number(third) + (third.length === 4 ? 0 : 2000);
  const month = Number(second);
  const day = Number(startsWithYear ? third : first);
  return month >= 1 && month <= 12 && day >= 1 && day <= 31 ? { year, month, day } : null;
}

/** Midnight of the day, local time; 31/02 is 2 or 3 March. */
export function parseCellDate(text: string): Date | null {
  const read = readDay(text);
  return read && new Date(read.year, read.month - 1, read.day);
}
