/** Writes numbers and days into the cells of a table, always as "1.234,50", whatever the language of the page. */
import { clamp } from '../numbers';
import { type ColumnType, currencySignOf, parseCellDate, parseCellNumber, readDay } from './cell-values';

/** A computed value as the page shows it; empty when there is none. */
export function formatFormulaResult(value: number | null, type: ColumnType, currency = '$'): string {
  if (value === null || !Number.isFinite(value)) return '';
  resultFormat ??= numberFormat(2);
  const digits = resultFormat.format(Math.abs(value)).replace(/,00$/, '');
  return `${value < 0 ? '-' : ''}${type === 'currency' ? currency : ''}${digits}`;
}

/** Made on first use, as it takes a while. */
let resultFormat: Intl.NumberFormat | undefined;

export interface CellFormat {
  /** "date", "currency" or "percent"; anything else is a plain number. */
  readonly type: string;
  readonly decimals: number;
  /** For days: "ymd" or "long"; anything else is day/month/year. */
  readonly pattern?: string;
}

/**
 * Rewrites a text that is one number or one day, and nothing else: "12 apples" and "31/02/2024" stay as they are, for
 * what the person typed would be lost.
 */
export function formatCellValue(text: string, format: CellFormat): string {
  if (format.type === 'date') return formatDay(text, format.pattern) ?? text;
  const value = isOneNumber(text) && readDay(text) === null ? parseCellNumber(text) : null;
  if (value === null || Math.abs(value) > Number.MAX_SAFE_INTEGER) return text;
  const digits = keepDecimals(numberFormat(format.decimals).format(Math.abs(value)));
  const sign = value < 0 ? '-' : '';
  if (format.type === 'currency') return `${sign}${currencySignOf([text])}${digits}`;
  return `${sign}${digits}${format.type === 'percent' ? '%' : ''}`;
}

/** German grouping, because Spanish leaves four digits together. */
function numberFormat(decimals: number): Intl.NumberFormat {
  const count = clamp(Math.trunc(decimals) || 0, 0, 10);
  return new Intl.NumberFormat('de', { minimumFractionDigits: count, maximumFractionDigits: count });
}

/** "1,500" would read as one thousand five hundred, so it becomes "1,5000". */
function keepDecimals(digits: string): string {
  return /^[1-9]\d{0,2},\d{3}$/.test(digits) ? `${digits}0` : digits;
}

const SIGNED_NUMBER = '[-+]?[$€£]?[-+]?0[%$€£]?';
const ONE_NUMBER = new RegExp(`^(?:${SIGNED_NUMBER}|\\(${SIGNED_NUMBER}\\))$`);

function isOneNumber(text: string): boolean {
  const shape = text.replace(/[.,]?\d+(?:[.,]\d+)*/g, '0').replace(/\s/g, '');
  return ONE_NUMBER.test(shape);
}

const MONTHS = ['ene', 'feb', 'mar', 'abr', 'may', 'jun', 'jul', 'ago', 'sep', 'oct', 'nov', 'dic'];

function formatDay(text: string, pattern: string | undefined): string | null {
  const read = readDay(text);
  const date = parseCellDate(text);
  if (!read || date?.getDate() !== read.day || date.getFullYear() !== read.year) return null;
  const [day, month] = [read.day, read.month].map((value) => String(value).padStart(2, '0'));
  if (pattern === 'ymd') return `${read.year}-${month}-${day}`;
  if (pattern === 'long') return `${read.day} ${MONTHS[read.month - 1]} ${read.year}`;
  return `${day}/${month}/${read.year}`;
}
