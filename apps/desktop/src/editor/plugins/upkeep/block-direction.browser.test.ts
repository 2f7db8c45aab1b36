/*
 * Edits notes that mix both writing directions and checks the dir attribute of their blocks, in
 * document order, and then the layout the browser makes of it. The first test follows single edits
 * as directions come, turn and go; the second looks at a whole note that begins in Arabic.
 */
import { expect, test } from 'vitest';
import { type OpenNote, openNote } from '@dev/testing/editor';

/** The direction of every list, item and quote, "-" where none is said. */
const directions = ({ view }: OpenNote, of = 'ul, ol, li, blockquote') =>
  [...view.dom.querySelectorAll(of)].map((element) => element.getAttribute('dir') ?? '-').join(' ');

test('lists and quotes follow their own first words once a note holds right-to-left text', async () => {
  const note = await openNote('- one\n  1. 12\n- two\n\n> three\n');
  expect(directions(note)).toBe('- - - - - -');
  note.select('12', 'after');
  await note.compose(' ש', ' שלום');
  expect(note.text()).toBe('- one\n  1. 12 שלום\n- two\n\n> three\n');
  // Digits give no direction, so the inner list and its item turn with the new word, while the
  // outer list keeps that of "one".
  expect(directions(note)).toBe('ltr ltr rtl rtl ltr ltr');

  note.select('three', 'before');
  await note.compose('ל', 'לא');
  expect(directions(note)).toBe('ltr ltr rtl rtl ltr rtl');
  note.select('לא');
  await note.press('Backspace');
  expect(directions(note)).toBe('ltr ltr rtl rtl ltr ltr');
  note.select('שלום');
  // This replaces the last right-to-left word, and with none left every attribute goes. Undo
  // brings the word back, and the directions with it.
  await note.type('x');
  expect(directions(note)).toBe('- - - - - -');
  await note.press('Control+z');
  expect(directions(note)).toBe('ltr ltr rtl rtl ltr ltr');
  note.close();
});

test('in an Arabic note tables, boxes and empty lines begin at the right, and the arrows go through a table as one reads', async () => {
  const table = '| أ | 12 |\n| --- | --- |\n|  | ب |\n';
  const box = '> [!note]\n> - ب\n';
  const note = await openNote(`من\n\n${table}\n| 1 |\n| --- |\n| 2 |\n\n${box}\nEnglish\n`);
  // The second table holds only digits, so it goes as the note does.
  expect(directions(note, '.tableWrapper, .qv-callout')).toBe('rtl rtl rtl');
  const cells = [...note.view.dom.querySelectorAll('th, td')];
  expect(cells[0]!.getBoundingClientRect().left).toBeGreaterThan(cells[1]!.getBoundingClientRect().left);
  const range = document.createRange();
  // Text more than 20 pixels from the right edge of its cell would be laid out from the wrong
  // side. Empty cells have no text to measure.
  const farFromStart = cells.filter((cell) => {
    range.selectNodeContents(cell);
    return cell.textContent !== '' && cell.getBoundingClientRect().right - range.getBoundingClientRect().right > 20;
  });
  expect(farFromStart).toEqual([]);

  // Left is forward here, so two presses lead from the header into the row below.
  note.select('12', 'before');
  for (const key of ['ArrowLeft', 'ArrowLeft']) await note.press(key);
  const { $head } = note.view.state.selection;
  expect([$head.parent.textContent, $head.node(-1).type.name]).toEqual(['ب', 'table_cell']);
  note.select('من', 'after');
  await note.press('Enter');
  // The new line has no words of its own and has to take the note's direction.
  expect(getComputedStyle(note.view.dom.children[1]!).direction).toBe('rtl');
  note.close();
});
