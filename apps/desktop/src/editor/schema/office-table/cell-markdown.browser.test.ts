/*
 * Checks how the lines of a table cell travel between "<br>" in Markdown and paragraphs in the
 * editor. Cells are opened, edited and written again, then compared both as shown paragraphs and
 * as note text. The last test makes sure that sorting and sums still work when cells have several
 * paragraphs.
 */
import { type OpenNote, openNote, phoneKeyboard } from '@dev/testing/editor';
import { expect, test } from 'vitest';

const table = (cell: string) => `| Item | n |\n| ---- | - |\n| ${cell} | 1 |\n`;

/** The paragraphs of the first cell below the header. */
const paragraphs = ({ view }: OpenNote) =>
  Array.from(view.dom.querySelectorAll('td:first-child > p'), ({ textContent }) => textContent);

/** The first row below the header, without what lines it up. */
const row = (note: OpenNote) =>
  note
    .text()
    .split('\n')[2]
    ?.replace(/ *\| */g, '|')
    .slice(1, -1);

// Each case gives the cell's source, its paragraphs and the text written after an edit. Blanks
// around a break are dropped, and a break at the end leaves an empty last paragraph. Inside "<u>"
// a break doesn't part paragraphs, so "a" and "b" share one, and in inline code it is plain text.
test.each([
  ['a<br>b', ['a', 'b'], 'a<br>b'],
  ['a <BR /> **b**<br>', ['a', 'b', ''], 'a<br>**b**<br>'],
  ['<u>a<br>b</u> `<br>`', ['ab <br>'], '<u>a<br>b</u> `<br>`'],
  ['<br />', [''], ''],
])('a cell holds a paragraph for each line: %s', async (cell, shown, written) => {
  const note = await openNote(table(cell));
  // Before any edit, the table comes back exactly as it was given, "<BR />" and blanks included.
  expect(note.text()).toBe(table(cell));
  expect(paragraphs(note)).toEqual(shown);
  note.select('1', 'after');
  // Another line has the whole table written anew.
  await note.press('Enter');
  await note.type('2');
  expect(row(note)).toBe(`${written}|1<br>2`);
  const again = await note.reopen();
  expect(paragraphs(again)).toEqual(shown);
  again.close();
});

test.each([
  ['keys', (note: OpenNote, key: string) => note.press(key)],
  ['a phone', (_: OpenNote, key: string) => (key === 'Enter' ? phoneKeyboard.breakLine() : phoneKeyboard.erase())],
])('Enter makes a second paragraph in a cell, and Backspace joins it with the first: %s', async (_name, press) => {
  const note = await openNote(`above\n\n${table('bread')}`);
  note.select('bread', 'after');
  await press(note, 'Enter');
  await note.compose('ro', 'rolls');
  await press(note, 'Enter');
  await press(note, 'Enter');
  await note.compose('t', 'tea');
  // Enter pressed twice after "rolls" leaves an empty paragraph, hence two breaks in a row.
  expect(note.text()).toContain('| bread<br>rolls<br><br>tea |');
  note.select('rolls', 'before');
  await press(note, 'Backspace');
  // Here the caret is at the start of the cell, with no paragraph before it to join, so the cell's
  // text must stay as it is.
  note.select('bread', 'before');
  await press(note, 'Backspace');
  expect(note.text()).toContain('| breadrolls<br><br>tea |');
  await note.press('Control+Enter');
  await note.type('below');
  expect(note.text()).toMatch(/tea \| 1 \|\n\nbelow\n$/);
  note.close();
});

test('cells of several paragraphs sort and calculate', async () => {
  // The sum is 12,50 + 3 = 15,50: the 21 in the second paragraph doesn't count. The formula names
  // the column in lower case, with a blank where the header has its break.
  const rows = ['| b<br>x | 12,50 €<br>with 21% tax |', '| a | 3 |', '| Σ | =SUM([price (eur)]) |'];
  const note = await openNote(`| Item | Price<br>(EUR) |\n| --- | --- |\n${rows.join('\n')}\n`);
  expect(note.view.dom.querySelector('.qv-sum-value')?.textContent).toBe('€15,50');
  note.select('x', 'after');
  note.handle.reorderTable('sortAsc');
  expect(note.text().replace(/ +/g, ' ').split('\n').slice(2, 4)).toEqual([rows[1], rows[0]]);
  note.close();
});
