/*
 * Presses keys in a note where "|" marks the caret, and compares the whole text after each key.
 */
import { phoneKeyboard, textsAfter } from '@dev/testing/editor';
import { expect, test } from 'vitest';

test.each([
  [
    'tasks',
    '- [ ] a\n  - [x] |b\n- [ ] c\n',
    ['- [ ] a\n- [x] b\n- [ ] c\n', '- [ ] a\n\nb\n\n- [ ] c\n', '- [ ] ab\n- [ ] c\n'],
  ],
  ['bullets', '- a\n- |b\n- c\n', ['- a\n\nb\n\n- c\n', '- ab\n- c\n']],
  ['numbers', '3. |a\n4. b\n', ['a\n\n3. b\n', 'a\n\n3. b\n']],
])('Backspace leads out of %s step by step, also on a phone keyboard', async (_kind, marked, steps) => {
  // One press for each expected text. For numbers the last two are equal, as a second Backspace
  // finds nothing before the first line.
  const keys = steps.map(() => 'Backspace');
  expect(await textsAfter(marked, keys)).toEqual(steps);
  expect(await textsAfter(marked, keys, phoneKeyboard.erase)).toEqual(steps);
});

test.each(['- [ ] ', '- '])('Tab stays in the note where an item "%s" can’t be indented', async (sign) => {
  // The first Tab indents; "!" proves the second kept the caret.
  const texts = await textsAfter(`${sign}a\n${sign}b|\n`, ['Tab', 'Tab', '!']);
  expect(texts.at(-1)).toBe(`${sign}a\n  ${sign}b!\n`);
});
