/*
 * Takes one .txt note through typing, a composed word, a paste, shortcuts and handle commands, and
 * checks that its document stays bare paragraphs with the letters kept. The steps share that one
 * note, so each expected list of lines builds on what the steps before it left.
 */
import { openNote, pasteData } from '@dev/testing/editor';
import { expect, test } from 'vitest';

test('a plain text file takes letters and lines, and loses none of them', async () => {
  const note = await openNote('one', { documentFormat: 'txt' });
  const lines = () => note.view.state.doc.children.map(({ textContent }) => textContent);
  note.select('one', 'after');
  for (const line of ['# a', '- b', '**c**', '```', '---']) {
    await note.press('Enter');
    await note.type(line);
  }
  await note.press('Enter');
  await note.compose('_d', '_d_');
  const typed = ['one', '# a', '- b', '**c**', '```', '---', '_d_'];
  expect(lines()).toEqual(typed);

  pasteData(note, { 'text/html': '<h1>e</h1><b>f</b>', 'text/plain': 'e\r\nf' });
  // The caret stood behind '_d_', so the pasted 'e' joins that line and 'f' gets its own; the
  // heading and bold of the HTML are left out.
  expect(lines()).toEqual([...typed.slice(0, -1), '_d_e', 'f']);
  note.select('one');
  for (const key of ['Control+b', 'Control+Alt+1', 'Control+Alt+8']) await note.press(key);
  note.handle.toggleBlock('heading');
  note.handle.toggle('bold');
  note.handle.transformCase();
  const { doc } = note.view.state;
  expect(doc.children.every(({ type }) => type.name === 'paragraph')).toBe(true);
  expect(doc.firstChild?.firstChild?.marks).toEqual([]);
  expect(lines()[0]).toBe('One');
  await note.press('Control+z');
  expect(lines()[0]).toBe('one');
  note.close();
});
