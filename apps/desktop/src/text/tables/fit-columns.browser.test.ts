/*
 * Feeds small HTML tables to `fitColumns` and compares the spans that are left, written in a short
 * notation. The last two tests use huge tables to reach the limits on added cells and on steps.
 */
import { expect, test } from 'vitest';
import { parseHtml } from '../note-text/parse-html';
import { fitColumns } from './fit-columns';

/** Each row as its cells, with how far they reach: "a2" over two columns, "a/2" over two rows. */
function fitted(rows: string): string[] {
  // The parser supplies the missing row and end tags, so the cases can leave them out.
  const table = parseHtml(`<table>${rows}</table>`).querySelector('table')!;
  return Array.from(fitColumns(table).rows, ({ cells }) =>
    Array.from(cells, ({ innerText, colSpan, rowSpan }) =>
      [innerText, colSpan > 1 && colSpan, rowSpan > 1 && `/${rowSpan}`].filter(Boolean).join(''),
    ).join(' '),
  );
}

test.each([
  ['a cell over more columns than there are', '<td colspan="1000">a<tr><td>b<td>c', ['a2', 'b c']],
  ['columns in which nothing begins', '<td colspan="500">a<td colspan="500">b<tr><td colspan="1000">c', ['a b', 'c2']],
  [
    'cells that reach down',
    '<td rowspan="2">a<td colspan="9">b<td>c<tr><td colspan="4">d<td colspan="5">e<td>f',
    ['a/2 b2 c', 'd e f'],
  ],
  [
    'spans that browsers mend',
    '<td colspan="-3" rowspan="0">a<td colspan="1.5">b<tr><td rowspan="9">c',
    ['a/2 b', 'c'],
  ],
  ['a plain table', '<th>a<th>b<tr><td>c<td>', ['a b', 'c ']],
])('%s', (_name, rows, expected) => {
  expect(fitted(rows)).toEqual(expected);
});

// 2,000 cells and 5,000 that may be added, over 1,001 rows, allow 6 columns. The words from the
// seventh cell on move into the sixth.
test('a table that would need a million empty cells loses no word', () => {
  const wide = Array.from({ length: 1_000 }, (_, index) => `<td>w${index}`).join('');
  const [first = '', ...others] = fitted(`${wide}${'<tr><td colspan="1000">x'.repeat(1_000)}`);
  expect(first.match(/w\d+/g)).toHaveLength(1_000);
  expect(new Set(others)).toEqual(new Set(['x6']));
});

// These cells claim five million places below them, more than the step limit. Only the number of
// rows is certain then.
test('who makes a table of nothing but spans waits for no answer', () => {
  const row = '<tr><td colspan="1000" rowspan="60000">'.repeat(5_000);
  expect(fitted(row)).toHaveLength(5_000);
});
