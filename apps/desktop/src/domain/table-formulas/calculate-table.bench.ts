/** The largest tables in which people type: every key stroke calculates the whole of them. */
import { bench } from 'vitest';
import { calculateTable } from './calculate-table';

const headers = ['Item', 'Day', 'Price', 'Qty', 'Note', 'Weight', 'Paid', 'fx Total = price * qty', 'Share', 'Left'];
const rows = Array.from({ length: 200 }, (_, index) => {
  const row = index + 1;
  const typed = [`Thing ${row}`, '5/3/24', `$1.${100 + index},50`, `${row}`, 'two boxes', '12,5 kg', '$20'];
  return [...typed, '', `=C${row} / SUM(C) * 100`, `=SUM(C1:D${row}) - MAX(G)`];
});
const table = [headers, ...rows, ['Σ', ...headers.slice(1).map(() => '')]];

bench('calculate a table of 200 rows and 10 columns, 3 of them formulas', () => {
  calculateTable(table);
});
