/*
 * Puts HTML or plain text on the clipboard, pastes it into a note and compares the table rows that
 * are saved. The cases cover cells pasted over cells, tables pasted into plain text, and content
 * without cells, which joins the text at the caret. An exclamation mark typed after the paste
 * shows where the caret ended up. Other tests cut text across cells and paste it back, or fill
 * selected cells.
 */
import { type OpenNote, openNote, pasteData } from '@dev/testing/editor';
import { CellSelection } from '@milkdown/kit/prose/tables';
import { expect, test } from 'vitest';
import { isTableCell } from '@/text/note-schema/note-types';

/**
 * The paragraph "end" is a place outside the table; a paste there makes a second table, which is
 * why the rows are read from the last one.
 */
const NOTE = '| Item  | n |\n| ----- | - |\n| Bread | 2 |\n| Tea   | 3 |\n\nend\n';

/** As the spreadsheet of an office program and one in the browser put the same cells on the clipboard. */
const OFFICE = `<html xmlns="http://www.w3.org/TR/REC-html40"><head><meta charset="utf-8">
<style><!--table {border: 0} td {color:black; font-size:12.0pt; font-family:Calibri} --></style></head>
<body link="#0563C1"><table border=0 width=174 style='border-collapse:collapse;width:130pt'>
<!--StartFragment-->
 <col width=87 span=2 style='width:65pt'>
 <tr height=21><td height=21 width=87>Milk</td><td align=right>7</td></tr>
 <tr height=21><td height=21 style='font-weight:700'>Eggs</td><td align=right>12</td></tr>
<!--EndFragment-->
</table></body></html>`;
const BROWSER = `<meta charset='utf-8'><style type="text/css"><!--td {border: 1px solid #ccc;}--></style><table
xmlns="http://www.w3.org/1999/xhtml" dir="ltr" border="1" style="font-size:10pt;font-family:Arial;"><colgroup><col
width="100"/><col width="100"/></colgroup><tbody><tr style="height:21px;"><td style="vertical-align:bottom;">Milk</td><td
style="text-align:right;">7</td></tr></tbody></table>`;
/**
 * Three irregularities in one table: a header cell in a later row, a paragraph and a list within a
 * cell, and a row that is one cell short. They should come out as an ordinary cell, lines joined
 * by <br>, and an empty cell at the row's end.
 */
const PAGE = `<table><tr><th>Day</th><th>Food</th></tr><tr><th>Mon</th><td><p>rice</p><ul><li>beans</li></ul></td></tr>
<tr><td>Tue</td></tr></table>`;

/** The rows of the last table as they are saved, without what lines them up. */
const rows = (note: OpenNote) =>
  (
    note
      .text()
      .match(/(?:^\|.*\n?)+/gm)
      ?.at(-1) ?? ''
  )
    .trim()
    .split('\n')
    .filter((_, index) => index !== 1)
    .map((row) => row.replace(/ *\| */g, '|').slice(1, -1));

// Each case gives a name, the clipboard, the words behind which the caret stands, and the rows
// expected. Pasting two by two cells at "3", the bottom right cell, needs one more column and one
// more row, so the rows above gain an empty cell. Tabs make plain lines into cells, and the final
// line break adds no row; without tabs the lines go into the one cell as text.
test.each([
  ['one row', { 'text/html': BROWSER, 'text/plain': 'Milk\t7' }, 'Bread', ['Item|n', 'Milk|7!', 'Tea|3']],
  ['more than the table has', { 'text/html': OFFICE }, '3', ['Item|n|', 'Bread|2|', 'Tea|Milk|7', '|**Eggs**|12!']],
  ['into the header', { 'text/html': OFFICE }, 'Item', ['Milk|7', '**Eggs**|12!', 'Tea|3']],
  ['lines with tabs', { 'text/plain': 'Milk\t7\r\nEggs\t12\r\n' }, 'Bread', ['Item|n', 'Milk|7', 'Eggs|12!']],
  ['lines without tabs', { 'text/plain': 'and\n\n- milk' }, 'Bread', ['Item|n', 'Breadand<br><br>- milk!|2', 'Tea|3']],
  ['blocks', { 'text/html': '<p>and</p><ul><li>milk</li></ul>' }, 'Bread', ['Item|n', 'Breadand<br>milk!|2', 'Tea|3']],
  ['formatted words', { 'text/html': 'and <b>rolls</b>,' }, 'Bread', ['Item|n', 'Breadand **rolls**,!|2', 'Tea|3']],
  ['one cell', { 'text/html': '<table><tr><td>roll</td></tr></table>' }, 'Bread', ['Item|n', 'Breadroll!|2', 'Tea|3']],
  ['where no table is', { 'text/html': OFFICE }, 'end', ['Milk|7', '**Eggs**|12!']],
  ['a web page', { 'text/html': PAGE }, 'end', ['Day|Food', 'Mon|rice<br>beans', 'Tue!|']],
])('cells keep their columns when they are pasted: %s', async (_name, data, place, expected) => {
  const note = await openNote(NOTE);
  note.select(place, 'after');
  pasteData(note, data);
  await note.type('!');
  expect(rows(note)).toEqual(expected);
  // A row may hold header cells exactly when it is the first of its table, whatever kind of cells
  // the clipboard brought.
  expect(Array.from(note.view.dom.querySelectorAll('tr'), (row) => row.querySelector('th') !== null)).toEqual(
    Array.from(note.view.dom.querySelectorAll('tr'), (row) => row === row.parentElement?.firstElementChild),
  );
  note.close();
});

// Start and end of the selection, then the Bread row after the cut: emptied cells stay, so the
// columns don't shift.
test.each([
  ['ead', 'mil', '| Br | k | 2 |'],
  ['mil', 'Te', '| Bread | | |'],
])('text that is cut across cells comes back where it was: from %s to %s', async (first, last, left) => {
  const text = '| Item | of | n |\n| ---- | -- | - |\n| Bread | milk | 2 |\n| Tea | leaves | 3 |\n';
  const note = await openNote(text);
  note.selectThrough(first, last);
  await note.press('Control+x');
  expect(note.text().replace(/ +/g, ' ')).toContain(left);
  await note.press('Control+v');
  // Compared exactly, so the paste has to restore the text down to its spaces.
  expect(note.text()).toBe(text);
  note.close();
});

test('words in several formats fill the selected cells', async () => {
  const note = await openNote(NOTE);
  const { state } = note.view;
  const cells: number[] = [];
  state.doc.descendants((node, position) => {
    if (isTableCell(node)) cells.push(position);
  });
  // The positions were gathered in document order, so with two columns indexes 2 and 3 are
  // neighbours in one row.
  note.view.dispatch(state.tr.setSelection(CellSelection.create(state.doc, cells[2] ?? 0, cells[3])));
  // The clipboard holds words and no cells, so the same content goes into both selected cells,
  // bold included.
  pasteData(note, { 'text/html': 'a <b>b</b>' });
  expect(note.text().replace(/ +/g, ' ')).toContain('| a **b** | a **b** |');
  note.close();
});
