import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

const TEXT = 'see [a **b**](x) and [c](y)\n';

test('the link that the person means', async () => {
  const { handle, select, view, close } = await openNote(TEXT);
  const textOf = () => {
    const { from = 0, to = 0, ...rest } = handle.getLinkContext() ?? {};
    return { text: view.state.doc.textBetween(from, to), ...rest };
  };
  select('b and', 'before');
  expect(textOf()).toEqual({ text: 'a b', href: 'x', hasSelection: false });
  select('a b', 'after');
  expect(textOf()).toEqual({ text: '', href: null, hasSelection: false });
  select('and c');
  expect(textOf()).toEqual({ text: 'and c', href: 'y', hasSelection: true });
  close();
});

test.each([
  ['another address', { from: 5, to: 8 }, 'z', 'see [a **b**](z) and [c](y)\n', 'a b'],
  ['no address', { from: 0, to: 99 }, null, 'see a **b** and c\n', 'see a b and c'],
  ['no words', { from: 5, to: 2 }, 'https://z.org', 'see <https://z.org>[a **b**](x) and [c](y)\n', 'https://z.org'],
  ['neither', { from: 5, to: 5 }, null, TEXT, ''],
])('a link with %s', async (_name, range, href, expected, selected) => {
  const note = await openNote(TEXT);
  note.handle.setLink(range, href);
  expect(note.text()).toBe(expected);
  expect(note.handle.getSelectedText()).toBe(selected);
  note.close();
});
