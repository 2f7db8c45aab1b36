/*
 * Opens notes whose tables contain formulas and compares two things: the values drawn beside the
 * cells and the Markdown that is saved. The values are decorations derived from the text, so they
 * must follow every edit without appearing in the note. Further tests compose words next to such
 * values, and ask for the explanation of faulty formulas in a given language.
 */
import { type OpenNote, openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { t } from '@/foundation/i18n/translate';
import { explainCellFormula } from '@/text/tables/table-formula-explain';

const PRICES = `| Item | Price | fx Total = price * 2 |
| ---- | ----- | -------------------- |
| Pen  | $1,50 |                      |
| Book | $12   |                      |
`;

/** What stands behind the texts of the cells, row by row. */
const shown = ({ view }: OpenNote) =>
  Array.from(view.dom.querySelectorAll('tr'), (row) =>
    Array.from(row.cells, (cell) => cell.querySelector('[class*=-value]')?.textContent ?? '').join('|'),
  );

/** The lines of the note, without what only lines the columns up. */
const written = (note: OpenNote) => note.text().trimEnd().replace(/ +/g, ' ').replace(/-+/g, '-').split('\n');

test('a table calculates while it is written, and the note keeps only what was typed', async () => {
  const note = await openNote(`Below\n\n${PRICES}`);
  expect(shown(note)).toEqual(['||', '||$3', '||$24']);

  note.select('Book');
  note.handle.insertTableSumRow();
  expect(shown(note)).toEqual(['||', '||$3', '||$24', '|$13,50|$27']);
  // Typing 0 makes the price 120, so Book gives 240 and the totals become 1.50 + 120 = 121.50 and
  // 3 + 240 = 243.
  note.select('$12', 'after');
  await note.type('0');
  expect(shown(note).slice(2)).toEqual(['||$240', '|$121,50|$243']);
  // This edit shifts the table without changing it, so the values have to move along with their
  // cells.
  note.select('Below', 'after');
  await note.type('!');
  expect(shown(note).slice(2)).toEqual(['||$240', '|$121,50|$243']);
  expect(written(note)).toEqual([
    'Below!',
    '',
    '| Item | Price | fx Total = price * 2 |',
    '| - | - | - |',
    '| Pen | $1,50 | |',
    '| Book | $120 | |',
    '| Σ | | |',
  ]);
  // Opening the note again must yield the same results from the text alone, and must not rewrite
  // that text.
  const saved = note.text();
  const reopened = await note.reopen();
  expect(shown(reopened).at(-1)).toBe('|$121,50|$243');
  expect(reopened.text()).toBe(saved);
  reopened.close();
});

test('a word that is composed in a table that calculates stays whole, wherever a value stands beside it', async () => {
  const note = await openNote(PRICES.replace('| Pen  |', '| Σ | | |\n| Pen  |'));
  // Each list holds the successive states of one composed word, so the last one alone remains: Pen
  // and "cil" give Pencil.
  const composed: [beside: string, steps: string[]][] = [
    ['Pen', ['c', 'ci', 'cil']],
    ['$12', ['5', '50']],
    ['price * 2', ['0', '00']],
    ['Σ', ['t', 'to']],
  ];
  for (const [beside, steps] of composed) {
    note.select(beside, 'after');
    await note.compose(...steps);
  }
  // In an empty cell with a result, and where the word itself begins a formula.
  note.select('$1,50', 'after');
  await note.press('Tab');
  await note.compose('=', '=B', '=B1');
  await note.compose('+', '+1', '+10');
  // B1 is Pen's price although the Σ row stands above it, so =B1+10 gives 11.50, in place of the
  // column's price * 200. Book gives 1250 * 200 = 250,000, and the totals are 1,251.50 and
  // 250,011.50.
  expect(shown(note)).toEqual(['||', '|$1.251,50|$250.011,50', '||$11,50', '||$250.000']);
  expect(written(note)).toEqual([
    '| Item | Price | fx Total = price * 200 |',
    '| - | - | - |',
    '| Σto | | |',
    '| Pencil | $1,50 | =B1+10 |',
    '| Book | $1250 | |',
  ]);
  note.close();
});

test('what is wrong with a formula is said in the reader’s language, and nothing waits for itself', async () => {
  // A1 and B1 refer to each other. Since a formula may use only typed values, both are reported
  // instead of being followed in a circle, and neither shows a value.
  const note = await openNote('| a | b |\n| - | - |\n| =B1 | =A1 |\n| =SUM(7 | 1 |\n');
  expect(shown(note)).toEqual(['|', '|', '|']);
  const explained = (words: string, locale: string) => {
    note.select(words, 'after');
    const table = note.handle.getActiveCellTable();
    // The locale is fixed in the function passed on, so one note can be explained in several
    // languages.
    return table && explainCellFormula(table, (key, params) => t(key, locale, params))?.issues;
  };
  expect(explained('=B1', 'en')).toEqual(['B1 is calculated itself. A formula can only use what is typed.']);
  expect(explained('=A1', 'es')).toEqual(['A1 también se calcula. Una fórmula solo puede usar lo que está escrito.']);
  expect(explained('=SUM(7', 'en')).toEqual(['This formula can’t be read. Check its signs and brackets.']);
  note.close();
});
