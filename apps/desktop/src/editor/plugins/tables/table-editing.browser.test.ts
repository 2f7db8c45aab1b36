/*
 * Drives the editor in a browser with keys, typed text and table commands, then compares what the
 * note holds afterwards, mostly as saved Markdown. Where a test types after a command, the place
 * of those letters in the saved lines shows where the caret went. Runs of spaces are collapsed
 * first, so column padding doesn't count. Each test opens its own note and closes it again, and
 * steps within a test build on the caret and text that the previous ones left.
 */
import { type OpenNote, openNote, phoneKeyboard } from '@dev/testing/editor';
import { expect, test } from 'vitest';

/**
 * Text above and a code block below let selections cross the table's border. Of the written lines,
 * index 2 is the header and index 4 the Bread row.
 */
const NOTE = 'above\n\n| Item  | n  |\n| ----- | -- |\n| Bread | 20 |\n\n```\nsome code\n```\n';

/** The note's lines, without what lines columns up. */
const written = (note: OpenNote) => note.text().trimEnd().replace(/ +/g, ' ').split('\n');

test('a new row and a new column take what is typed next', async () => {
  const note = await openNote(NOTE);
  note.select('Bread', 'after');
  note.handle.addTableRow(true);
  await note.type('Tea');
  // The caret is in the Tea row by now, so a row before it puts Rice between Bread and Tea.
  note.handle.addTableRow(false);
  await note.type('Rice');
  note.handle.addTableColumn(true);
  await note.type('new');
  expect(written(note).slice(4, 7)).toEqual(['| Bread | | 20 |', '| Rice | new | |', '| Tea | | |']);
  note.close();
});

test('the caret stays in a table whose last row or column is deleted', async () => {
  const note = await openNote(NOTE.replace('20 |\n', '20 |\n| Tea | 3 |\n'));
  note.select('3', 'after');
  note.handle.deleteTableRow();
  // The mark is absent from the expected lines because it lands in column n, which is deleted
  // next. A caret that had jumped to the first column would cost the Item column instead.
  await note.type('!');
  note.handle.deleteTableColumn();
  await note.type('s');
  expect(written(note).slice(2, 5)).toEqual(['| Item |', '| ------ |', '| Breads |']);
  note.close();
});

test('Tab in the last cell makes a new row, and Shift+Tab in the first one stays in the note', async () => {
  const note = await openNote(NOTE);
  note.select('20', 'after');
  // No next cell exists, so the key falls through to adding a row, with the caret in its first
  // column.
  await note.press('Tab');
  await note.type('Tea');
  note.select('Item', 'after');
  // There is no previous cell either, but the key still counts as handled. Otherwise the focus
  // could leave the note, and the s would not reach Item.
  await note.press('Shift+Tab');
  await note.type('s');
  expect(written(note).slice(2, 6)).toEqual(['| Items | n |', '| ----- | -- |', '| Bread | 20 |', '| Tea | |']);
  note.close();
});

test('only Mod+Enter leads out of a table; Enter before its first letter makes room above it', async () => {
  const note = await openNote('| a | b |\n| - | - |\n| c | d |\n');
  note.select('b', 'after');
  // In a cell with text that isn't the table's first, Enter splits the paragraph, and the split is
  // saved as <br>.
  await note.press('Enter');
  await note.type('!');
  note.select('d', 'after');
  await note.press('Enter');
  await note.type('!');
  // The table ends the note here, so a paragraph has to be made below it for the caret.
  await note.press('Control+Enter');
  await note.type('end');
  note.select('a', 'before');
  // Works because nothing stands before the table and the caret is at its very first letter, four
  // positions in: table, row, cell and paragraph each open with one.
  await note.press('Enter');
  await note.type('above');
  expect(written(note)).toEqual(['above', '', '| a | b<br>! |', '| - | ------ |', '| c | d<br>! |', '', 'end']);
  note.close();
});

/**
 * The last entry is what the action should leave in place of the selection; it is empty for
 * deletions.
 */
type Way = readonly [name: string, act: (note: OpenNote) => Promise<void>, typed: string];

const WAYS_TO_DELETE: readonly Way[] = [
  ['Backspace', (note) => note.press('Backspace'), ''],
  ['a phone’s Backspace', () => phoneKeyboard.erase(), ''],
];

const WAYS_TO_WRITE: readonly Way[] = [
  ['a letter', (note) => note.type('x'), 'x'],
  ['a phone’s word', () => phoneKeyboard.take('word'), 'word'],
  ['a composed word', (note) => note.compose('w', 'word'), 'word'],
];

test.each([...WAYS_TO_DELETE, ...WAYS_TO_WRITE])(
  'what is selected across cells goes, and the rest stays where it is: %s',
  async (_name, act, typed) => {
    const note = await openNote(NOTE);
    note.selectThrough('ead', 'some');
    await act(note);
    expect(written(note).slice(4)).toEqual([`| Br${typed} | |`, '', '```', ' code', '```']);
    // Undo has to bring back 20 as well as the text, since the next selection looks for the 2 and
    // expects the 0 to remain.
    note.handle.undo();
    note.selectThrough('ead', '2');
    await act(note);
    expect(written(note)[4]).toBe(`| Br${typed} | 0 |`);
    note.close();
  },
);

test.each(WAYS_TO_WRITE)(
  'what is written over several cells stands in the first one: %s',
  async (_name, act, typed) => {
    const note = await openNote('| a | b |\n| - | - |\n| c | d |\n| e | f |\n');
    note.select('c', 'after');
    // The first press to the right reaches d, the second finds no further cell and must change
    // nothing, and the one down adds e and f.
    for (const key of ['Shift+ArrowRight', 'Shift+ArrowRight', 'Shift+ArrowDown']) await note.press(key);
    await act(note);
    expect(written(note).slice(2)).toEqual([`| ${typed} | |`, '| | |']);
    note.close();
  },
);

test('who gives a format to text in several cells can write over it, and each cell stays', async () => {
  const note = await openNote(NOTE);
  note.selectThrough('ead', '2');
  // The selection has to outlive the formatting: x then replaces "ead" and "2" together and takes
  // on the bold.
  await note.press('Control+b');
  await note.type('x');
  expect(written(note)[4]).toBe('| Br**x** | 0 |');
  note.close();
});

test('Shift and the arrows select text into a table and out of it', async () => {
  const note = await openNote(NOTE);
  const selected = () => window.getSelection()?.toString().replace(/\s+/g, ' ').trim();
  note.select('20', 'before');
  await note.press('Shift+ArrowDown');
  await note.press('Shift+ArrowRight');
  // Just the beginning is compared, because how far an arrow down reaches depends on how the lines
  // are drawn.
  expect(selected()).toMatch(/^20 s/);
  note.select('above', 'after');
  await note.press('Shift+ArrowDown');
  await note.press('Shift+ArrowDown');
  expect(selected()).toMatch(/^Item/);
  note.close();
});

test('Shift and the arrows stay with the selected cells at the edge of the table', async () => {
  const note = await openNote('| a | b |\n| - | - |\n| c | d |\n\nend\n');
  for (const [cell, key] of [
    ['c', 'Shift+ArrowRight'],
    ['b', 'Shift+ArrowDown'],
  ] as const) {
    note.select(cell, 'after');
    // One press selects the neighbour and two go beyond the edge. If those moved the selection out
    // of the table, Delete could take the wrong text, such as "end".
    for (let presses = 0; presses < 3; presses += 1) await note.press(key);
    await note.press('Delete');
  }
  expect(written(note)).toEqual(['| a | |', '| - | - |', '| | |', '', 'end']);
  note.close();
});
