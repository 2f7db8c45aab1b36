/*
 * Opens small Markdown notes, edits their lists by keys, typing or paste, and compares the
 * Markdown written afterwards. The first two tests also reopen the note, since text that looks
 * right could still be read as a different list. Each test opens its own notes, so none depends on
 * another.
 */
import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';

test('an edit in a list changes nothing else in it', async () => {
  const lists = [
    '7. Seven\n8. X\n9.\n10. Ten',
    '- [ ]\n- [x]\n  - X\n- [ ]\n- \\[ ]',
    '- A\n\n  7. X\n\n     -',
    '- - - X\n- # B',
    '- A\n\n  <br />\n\n  B\n- X',
  ];
  for (const list of lists) {
    const note = await openNote(list);
    note.select('X', 'after');
    await note.type('y');
    // A new sample needs exactly one capital X: `replace` changes the first one, and the caret has
    // to stand at the same one.
    expect(note.text()).toBe(list.replace('X', 'Xy'));
    const reopened = await note.reopen();
    expect(reopened.view.state.doc.firstChild?.toJSON()).toEqual(note.view.state.doc.firstChild?.toJSON());
    reopened.close();
  }
});

test('a list put beside one of the same kind stays a list of its own', async () => {
  // Markdown joins neighbouring lists that share a marker, so the second is written with "*" or
  // "1)". Two top-level nodes after reopening show that they stayed apart.
  const cases = [
    { key: '8', before: '- a\n- b\n\nnext\n', after: '- a\n- b\n\n* next\n' },
    { key: '7', before: '1. a\n2. b\n\nnext\n', after: '1. a\n2. b\n\n1) next\n' },
  ];
  for (const { key, before, after } of cases) {
    const note = await openNote(before);
    note.select('next');
    await note.press(`Control+Alt+${key}`);
    expect(note.text()).toBe(after);
    const reopened = await note.reopen();
    expect(reopened.view.state.doc.childCount).toBe(2);
    reopened.close();
  }
});

test('a list grows as it is written, and can be saved at any moment', async () => {
  const note = await openNote('- [x] a\n');
  const saved: string[] = [];
  const save = () => saved.push(note.text());
  note.select('a', 'after');
  await note.press('Enter');
  save();
  await note.press('Tab');
  save();
  await note.compose('b', 'bc');
  save();
  await note.press('Shift+Enter');
  save();
  note.select('a');
  await note.press('Backspace');
  save();
  // The third and fourth texts are equal because a line break at the end of an item isn't written.
  // In the last one, the box stays although its text is gone.
  expect(saved).toEqual([
    '- [x] a\n- [ ]\n',
    '- [x] a\n  - [ ]\n',
    '- [x] a\n  - [ ] bc\n',
    '- [x] a\n  - [ ] bc\n',
    '- [x]\n  - [ ] bc\n',
  ]);
  note.close();
});

test('Backspace takes back an item that was begun by mistake', async () => {
  const note = await openNote('- a\n- b\n');
  note.select('a', 'after');
  await note.press('Enter');
  await note.press('Backspace');
  await note.type('!');
  expect(note.text()).toBe('- a!\n- b\n');
  note.close();
});

test('a pasted list begins with a number that Markdown can write', async () => {
  const note = await openNote('a\n');
  note.select('a');
  // "-3" isn't one to nine digits, so that list starts at 1, while 12 is kept.
  note.view.pasteHTML('<ol start="-3"><li>x</li></ol><p>y</p><ol start="12"><li>z</li></ol>');
  expect(note.text()).toBe('1. x\n\ny\n\n12. z\n');
  note.close();
});
