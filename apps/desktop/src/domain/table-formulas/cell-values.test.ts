/*
 * Checks the reading of typed cells and the writing of results against tables of examples, each
 * pairing a text or value with what must come out. Comparing whole lists keeps the input beside
 * its outcome, so a failure shows which example broke. The last test joins both directions: what
 * formatCellValue writes, parseCellNumber must read back as the same number.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { formatCellValue, formatFormulaResult } from './cell-formats';
import { type ColumnType, detectColumnType, parseCellDate, parseCellNumber } from './cell-values';

test('numbers are read in the Spanish and in the English way', () => {
  // A single comma or point before exactly three digits parts thousands, so "1,234" is 1234,
  // unless only zeros stand before it, as in "0,001". With both signs, the last one begins the
  // decimals. Four hundred nines overflow to Infinity and so read as null.
  const cases: [text: string, value: number | null][] = [
    ['1.234', 1234],
    ['1,234', 1234],
    ['1,5', 1.5],
    ['1.234,56', 1234.56],
    ['$1,234.50', 1234.5],
    ['1.234.567', 1_234_567],
    ['1,234,567.89', 1_234_567.89],
    ['0,001', 0.001],
    ['.5', 0.5],
    ['(1,234)', -1234],
    ['( $5)', -5],
    ['-$5', -5],
    ['12 apples', 12],
    ['5%', 5],
    ['1,5 kg.', 1.5],
    ['Rs. 500', 500],
    ['S/. 1,500.00', 1500],
    ['abc', null],
    [' ', null],
    ['...', null],
    ['9'.repeat(400), null],
  ];
  expect(cases.map(([text]) => [text, parseCellNumber(text)])).toEqual(cases);
});

test('days are read with any of the usual signs between', () => {
  const dayOf = (text: string) => parseCellDate(text)?.toDateString();
  expect(['5/3/24', '2024-3-5', ' 05.03.2024 '].map(dayOf)).toEqual(Array(3).fill('Tue Mar 05 2024'));
  // February 2024 has 29 days, so the 31st runs on to 2 March.
  expect(dayOf('31/02/2024')).toBe('Sat Mar 02 2024');
  expect(['13/13/2024', '0/1/24', '5/3', '5/3/24 10:00', 'soon'].map(dayOf)).toEqual(Array(5).fill(undefined));
});

test('a column is what all its texts are', () => {
  // One text that isn't a day spoils a column of days, and "5/3/24" then still counts as a number
  // because it has digits. A single currency sign is enough even beside "free", but one word
  // without digits makes plain numbers text.
  const cases: [texts: string[], type: ColumnType][] = [
    [['5/3/24', '', '2024-01-01'], 'date'],
    [['5/3/24', '7'], 'number'],
    [['€5', 'free'], 'currency'],
    [['12 apples', '3'], 'number'],
    [['12', 'none'], 'text'],
    [['', ' '], 'text'],
  ];
  expect(cases.map(([texts]) => [texts, detectColumnType(texts)])).toEqual(cases);
});

test('results are written with two decimals or none', () => {
  // 1.005 must round up, where toFixed(2) gives "1.00". 1.999 becomes "2,00" first and then loses
  // its zeros.
  const cases: [value: number | null, type: ColumnType, text: string][] = [
    [1234.5, 'number', '1.234,50'],
    [1234.5, 'currency', '$1.234,50'],
    [-5, 'currency', '-$5'],
    [1_234_567.891, 'number', '1.234.567,89'],
    [1.005, 'number', '1,01'],
    [1.999, 'number', '2'],
    [1e21, 'number', '1.000.000.000.000.000.000.000'],
    [null, 'number', ''],
    [Infinity, 'number', ''],
  ];
  expect(cases.map(([value, type]) => [value, type, formatFormulaResult(value, type)])).toEqual(cases);
});

test('a format changes how a number or a day is written, and touches no other text', () => {
  const number = { type: 'number', decimals: 2 };
  const date = { type: 'date', decimals: 0 };
  // Percent only adds the sign and doesn't multiply. "1,5" with three decimals gets a fourth,
  // since "1,500" would read as 1500. Decimals that are NaN count as 0, so 1,5 rounds to 2.
  const cases: [text: string, format: Parameters<typeof formatCellValue>[1], written: string][] = [
    ['1234.5', number, '1.234,50'],
    ['(5)', number, '-5,00'],
    ['-5', { type: 'currency', decimals: 0 }, '-$5'],
    ['€5', { type: 'currency', decimals: 0 }, '€5'],
    ['50', { type: 'percent', decimals: 2 }, '50,00%'],
    ['50%', { type: 'percent', decimals: 2 }, '50,00%'],
    ['1,5', { type: 'number', decimals: 3 }, '1,5000'],
    ['1,5', { type: 'number', decimals: Number.NaN }, '2'],
    ['5/3/24', date, '05/03/2024'],
    ['5/3/24', { ...date, pattern: 'ymd' }, '2024-03-05'],
    ['2024-3-5', { ...date, pattern: 'long' }, '5 mar 2024'],
  ];
  expect(cases.map(([text, format]) => [text, format, formatCellValue(text, format)])).toEqual(cases);

  // Days, several numbers and an unpaired bracket aren't one number. The twenty digits lie beyond
  // the safe integers, where rounding would change them.
  const kept = ['12 apples', '5/3/24', '5.3.24', '3-4', '10 20', '1)', '+34 600 100 200', '12345678901234567890', ''];
  expect(kept.map((text) => formatCellValue(text, number))).toEqual(kept);
  // Year 24 is turned down because Date takes it as 1924.
  const keptDays = ['31/02/2024', '0024-03-05', 'soon', '5'];
  expect(keptDays.map((text) => formatCellValue(text, date))).toEqual(keptDays);
});

test('a formatted number reads as the number that was typed', () => {
  const value = fc.integer({ min: -(10 ** 12), max: 10 ** 12 });
  fc.assert(
    fc.property(value, fc.integer({ min: 0, max: 4 }), fc.integer({ min: 4, max: 10 }), (digits, places, decimals) => {
      // Always four decimals: with three, "1.500" would be read as thousands. The formats keep at
      // least four, so nothing is rounded away.
      const typed = (digits / 10 ** places).toFixed(4);
      for (const type of ['number', 'currency', 'percent']) {
        expect(parseCellNumber(formatCellValue(typed, { type, decimals }))).toBe(Number(typed));
      }
    }),
    { seed: 1 },
  );
});
