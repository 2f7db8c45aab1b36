import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

const TABLE = '| a | b |\n| - | - |\n| one | two |\n';
const CODE = '```\none two\n```\n';

test.each([
  ['one two\n', 'X', 'oneX two\n'],
  ['one two\n', ' and', 'one and two\n'],
  ['one two\n', ' ', 'one  two\n'],
  ['one two\n', '', 'one two\n'],
  ['one two\n', ' [a *b*](https://x.org/)\n', 'one [a *b*](https://x.org/) two\n'],
  ['one two\n', 'A\n\nB', 'one\n\nA\n\nB\n\ntwo\n'],
  ['+ one\n+ two\n', '- A\n- B', '+ one\n  + A\n  + B\n+ two\n'],
  ['[a]\n\none\n\n[a]: b\n', '[a]\n\n- x\n\n[a]: c', '[a]\n\none\n\n[a](c)\n\n* x\n\n[a]: b\n'],
  [CODE, '*x* <b>\n\n# y', '```\none*x* <b>\n\n# y two\n```\n'],
  [TABLE, '- X\n- *Y*', '| a           | b   |\n| ----------- | --- |\n| oneX<br>*Y* | two |\n'],
])('into %j comes %j', async (text, markdown, expected) => {
  const note = await openNote(text);
  note.select('one', 'after');
  note.handle.insertMarkdown(markdown);
  expect(note.text()).toBe(expected);
  note.close();
});

test.each([
  ['one two\n', '<b>A</b> <script>x</script>', 'one**A** two\n'],
  ['one two\n', '<p>A</p><p>B</p>', 'oneA\n\nB two\n'],
  ['one two\n', '<table><tr><td>A</td></tr></table>', 'one\n\n| A  |\n| :- |\n\ntwo\n'],
  [CODE, '<p>A<br>B</p><p>C</p>', '```\noneA\nB\nC two\n```\n'],
  [TABLE, '<ul><li>A</li><li>B</li></ul>', '| a         | b   |\n| --------- | --- |\n| oneA<br>B | two |\n'],
])('into %j comes the HTML %j', async (text, html, expected) => {
  const note = await openNote(text);
  note.select('one', 'after');
  note.handle.insertHtmlAtCursor(html);
  expect(note.text()).toBe(expected);
  note.close();
});

test.each([
  ['', 'X\n', 'X\n'],
  ['a\n', 'X\n\na\n', 'a\n\nX\n'],
  ['| a |\n| - |\n', 'X\n\n| a |\n| - |\n', '| a |\n| - |\n\nX\n'],
])('blocks at the start and at the end of %j', async (text, atStart, atEnd) => {
  for (const [method, expected] of [
    ['insertMarkdownAtStart', atStart],
    ['insertMarkdownAtEnd', atEnd],
  ] as const) {
    const note = await openNote(text);
    note.handle[method]('');
    expect(note.text()).toBe(text);
    note.handle[method]('X');
    expect(note.text()).toBe(expected);
    expect(() => note.handle.insertMarkdownAt(1_000, 'X')).toThrow();
    note.close();
  }
});
