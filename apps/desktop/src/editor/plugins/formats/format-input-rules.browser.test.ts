/*
 * Letters are typed, composed or put in as one piece, and the note is then compared as Markdown or
 * as bare text. Backslashes in the expected Markdown stand before signs that stayed text.
 */
import { expect, test } from 'vitest';
import { openNote, phoneKeyboard, textsAfter } from '@dev/testing/editor';

test('delimiters make a format where they stand close at its words', async () => {
  const note = await openNote('x\n');
  note.select('x', 'after');
  // Inside a word the stars of "**g**h" close a format, but the underscore in "_i_j_" doesn't:
  // only the last one ends it.
  await note.type(' *a b* **c** __d__ ~~e~~ 5 * 3 * 2 ** 4 ** ~5 or ~6 2*3*4 *"f."* **g**h _i_j_ end');
  expect(note.text()).toBe(
    'x *a b* **c** __d__ ~~e~~ 5 * 3 * 2 \\*\\* 4 \\*\\* \\~5 or \\~6 2\\*3\\*4 *"f."* **g**h _i\\_j_ end\n',
  );
  await note.type(' [g h](https://a.example/b_(c)) and');
  expect(note.text()).toMatch(/end \[g h\]\(https:\/\/a\.example\/b_\\\(c\\\)\) and\n$/);
  note.close();
});

test.each([
  'self._name = self._first',
  '_name = this._first',
  'src/_base and src/_grid',
  '"*.ts" and "*.tsx"',
  'f(*a,*b)',
  'f[0](x.y) or [1](2)',
])('%s keeps its signs', async (code) => {
  const type = async (letters: string) => {
    const note = await openNote('x\n');
    note.select('x');
    await note.type(letters);
    const { textContent } = note.view.state.doc;
    note.close();
    // The bare text shows whether a rule took signs away; Markdown would add backslashes to those
    // that stayed.
    return textContent;
  };
  expect(await type(code)).toBe(code);
});

// The underscore before "first" must not close a format that began at "_name", while "*a*" stays
// one with "bc" right behind it.
test('a format ends with the word that a phone keyboard composes right behind it', async () => {
  const note = await openNote('x\n');
  note.select('x');
  await note.type('_name = this._');
  await note.compose('f', 'first');
  await note.type(' *a*');
  await note.compose('b', 'bc');
  expect(note.text()).toBe('\\_name = this.\\_first *a*bc\n');
  note.close();
});

test('a text that a keyboard writes in one piece takes nothing away', async () => {
  const texts = await textsAfter('Buy |two apples\n', ['**now** '], (_note, text) => phoneKeyboard.take(text));
  expect(texts).toEqual(['Buy \\*\\*now\\*\\* two apples\n']);
});
