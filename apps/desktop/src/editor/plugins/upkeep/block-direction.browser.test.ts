import { expect, test } from 'vitest';
import { type OpenNote, openNote } from '@dev/testing/editor';

/** The direction of every list, item and quote, "-" where none is said. */
const directions = ({ view }: OpenNote) =>
  [...view.dom.querySelectorAll('ul, ol, li, blockquote')]
    .map((element) => element.getAttribute('dir') ?? '-')
    .join(' ');

test('lists and quotes follow their own first words once a note holds right-to-left text', async () => {
  const note = await openNote('- one\n  1. 12\n- two\n\n> three\n');
  expect(directions(note)).toBe('- - - - - -');
  note.select('12', 'after');
  await note.compose(' ש', ' שלום');
  expect(note.text()).toBe('- one\n  1. 12 שלום\n- two\n\n> three\n');
  expect(directions(note)).toBe('ltr ltr rtl rtl ltr ltr');

  note.select('three', 'before');
  await note.compose('ל', 'לא');
  expect(directions(note)).toBe('ltr ltr rtl rtl ltr rtl');
  note.select('לא');
  await note.press('Backspace');
  expect(directions(note)).toBe('ltr ltr rtl rtl ltr ltr');
  note.select('שלום');
  await note.type('x');
  expect(directions(note)).toBe('- - - - - -');
  await note.press('Control+z');
  expect(directions(note)).toBe('ltr ltr rtl rtl ltr ltr');
  note.close();
});
