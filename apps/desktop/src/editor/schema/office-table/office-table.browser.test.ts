/*
 * Follows tables of office documents from their source, HTML or Markdown, through the editor and
 * back into the note. The first tests edit an open note and compare the stored text, in which
 * anchors, merged cells and widths must survive. The later ones call `officeTableFromHtml`
 * directly, to see which HTML it turns down and how it works out column widths.
 */
import { type OpenNote, openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { officeTableFromHtml } from './table-from-html';

/** The text of a source paragraph in HTML. */
const source = (id: number, text: string) =>
  `<a href="quenvarlis-office:p:${id}"></a>${text}<a href="quenvarlis-office:end:${id}"></a>`;
const p = (id: number, text: string) => `<p>${source(id, text)}</p>`;

/**
 * Sums up each cell in one line: tag, colspan, rowspan, alignment and text. The word joiner that
 * gives an empty source paragraph its height is taken out, and line breaks become "/", so "b", "c"
 * and "own" read "b/c/own".
 */
const shape = ({ view }: OpenNote) => {
  const cells = [...view.dom.querySelectorAll<HTMLTableCellElement>('td, th')];
  return cells.map(({ localName, colSpan, rowSpan, style, innerText }) =>
    [
      localName,
      colSpan,
      rowSpan,
      style.textAlign,
      innerText
        .replaceAll('\u2060', '')
        .trim()
        .replace(/\s*\n\s*/g, '/'),
    ].join(' '),
  );
};

test('a table of an office document keeps merged cells, headers, fonts and widths over two saves', async () => {
  const font = `<span style="font-family:&quot;Times New Roman&quot;">old &amp; "new"</span>`;
  const html =
    '<table><colgroup><col style="width:25%"><col width="75%"></colgroup>\n<tbody>' +
    `<tr><td rowspan="2">${p(1, font)}</td><td align="center">${p(2, 'b<br><strong>c</strong><img src="a.png#w=20" alt="A">')}<p>own</p></td></tr>` +
    `<tr><td>${p(3, '')}</td></tr><tr><th colspan="2" style="text-align:right">${p(4, 'Total [[Note]]')}</th></tr>` +
    '</tbody></table>';
  const note = await openNote(`Above\n\n${html}\n\nBelow\n`);
  const shown = ['td 1 2 left old & "new"', 'td 1 1 center b/c/own', 'td 1 1 left ', 'th 2 1 right Total Note'];
  expect(shape(note)).toEqual(shown);
  // Without an edit the source is kept to the letter, even the line break after the colgroup.
  expect(note.text()).toContain(html);

  note.select('old', 'after');
  await note.type('er');
  // The first edit has the table written in the editor's own form. Widths become pixels of a 720
  // px table, so 25% is 180 and 75% is 540; `align` turns into a style, and the quotes around
  // "new" are escaped.
  const stored =
    '<table><colgroup><col style="width:180px"><col style="width:540px"></colgroup><tbody>' +
    `<tr><td rowspan="2">${p(1, font.replace('old', 'older').replaceAll('"new"', '&quot;new&quot;'))}</td>` +
    `<td style="text-align:center">${p(2, 'b<br><strong>c</strong><img src="a.png#w=20" alt="A">')}<p>own</p></td></tr>` +
    `<tr><td>${p(3, '')}</td></tr><tr><th colspan="2" style="text-align:right">${p(4, 'Total [[Note]]')}</th></tr>` +
    '</tbody></table>';
  expect(note.text()).toBe(`Above\n\n${stored}\n\nBelow\n`);

  const again = await note.reopen();
  expect(shape(again)).toEqual([shown[0]?.replace('old', 'older'), ...shown.slice(1)]);
  again.select('own', 'after');
  await again.type('!');
  // This table is already in the written form, and pixel widths are taken over as they are, so the
  // second save differs from the first by the typed "!" alone.
  expect(again.text()).toBe(`Above\n\n${stored.replace('own', 'own!')}\n\nBelow\n`);
  again.close();
});

test('a Markdown table with anchors is stored as one, with the widths that its source names', async () => {
  const anchored = (id: number, text: string) => `[](quenvarlis-office:p:${id})${text}[](quenvarlis-office:end:${id})`;
  // The fractions are shares of 720 px, which gives 180 and 540. The link itself is taken out on
  // reading, so after the edit the widths stand in the colgroup instead.
  const grid = '[](quenvarlis-office:grid:v1:0.25,0.75)';
  const text = `| ${grid}${anchored(1, 'a')} | ${anchored(2, 'b')} |\n| --- | --: |\n| ${anchored(3, 'c')} | ${anchored(4, 'd')} |\n`;
  const note = await openNote(text);
  expect(note.text()).toBe(text);
  note.select('c', 'after');
  await note.type('!');
  // One typed character turns the whole table from Markdown into HTML. The right alignment of the
  // second column is then repeated on each of its cells.
  expect(note.text()).toBe(
    '<table><colgroup><col style="width:180px"><col style="width:540px"></colgroup><tbody>' +
      `<tr><th>${p(1, 'a')}</th><th style="text-align:right">${p(2, 'b')}</th></tr>` +
      `<tr><td>${p(3, 'c!')}</td><td style="text-align:right">${p(4, 'd')}</td></tr></tbody></table>\n`,
  );
  note.close();
});

const table = (inside: string) => `<table>${inside}</table>`;
const row = `<tr><td>${p(1, 'a')}</td><td>b</td></tr>`;

// Apart from the first case, every table here has anchors, so it is the second table or the
// content beside it that leads to null.
test.each([
  ['no anchors', table('<tr><td>a</td></tr>')],
  ['two tables', table(row) + table(row)],
  ['a text beside it', `${table(row)}<p>more</p>`],
  ['an anchor beside it', `<a href="quenvarlis-office:end:7"></a>${table(row)}`],
])('HTML stays HTML with %s', (_name, html) => {
  expect(officeTableFromHtml(html)).toBeNull();
});

// 1% of 720 px would be 7, which is raised to the minimum of 48; widths in pixels are just
// rounded, so 21 stays. Mixed units or a wrong number of columns give equal widths. A share of 0
// makes the link unfit, and the `col` elements decide: 3 of 4 parts is 540.
test.each([
  ['in percent', '<col width="10%"><col style="width: 1%">', [72, 48]],
  ['in pixels', '<col width="100PX"><col width="20.6px">', [100, 21]],
  ['as shares', '<col span="2" width="3">', [360, 360]],
  ['in two units', '<col width="25%"><col width="300px">', [360, 360]],
  ['for more columns', '<col width="1"><col width="1"><col width="1">', [360, 360]],
  ['in a link', '', [540, 180], '0.75,0.25'],
  ['in a link with a column of nothing', '<col width="3"><col width="1">', [540, 180], '0,1'],
])('widths are read %s', (_name, columns, expected, grid = '') => {
  const link = grid && `<a href="quenvarlis-office:grid:v1:${grid}"></a>`;
  const read = officeTableFromHtml(table(`<colgroup>${columns}</colgroup>${link}${row}`));
  // Each cell holds a list with the widths of the columns it covers, so the first row, joined
  // together, gives one width per column.
  expect(read?.children?.[0]?.children?.flatMap((cell) => cell['colwidth'])).toEqual(expected);
});
