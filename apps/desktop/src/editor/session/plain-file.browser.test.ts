import { openNote, type OpenNote, pasteData } from '@dev/testing/editor';
import { undo, undoDepth } from '@milkdown/kit/prose/history';
import { TextSelection } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';

const LINES = [
  '\uFEFF---\r\n',
  'title: x\r\n',
  '---\n',
  '# b * c\n',
  'C:\\temp\\*.txt &amp; <b>no</b>  \r',
  '\t- [ ] one\r\n',
  '  - two \u00a0 three\n',
  '\n',
  '\n',
  '<br />\n',
  '\f\n',
  '<!--qv-text font=mono size=large spacing=normal-->\r\n',
  '[[a]] ![b](c.png) **d** _e_ `f`\n',
  '1) 2\n',
  '===\n',
  '\u2028 \u0001\u200b\n',
  '    code\n',
  '> q\\\n',
  'last',
];

const openFile = (text: string, format = 'txt') => openNote(text, { documentFormat: format });
const shown = (note: OpenNote) => note.view.state.doc.children.map(({ textContent }) => textContent);

test('in a file of plain text every sign is itself, and only what was edited changes', async () => {
  const text = LINES.join('');
  const note = await openFile(text, 'LOG');
  expect(shown(note)).toEqual(text.slice(1).split(/\r\n|\n|\r/));
  expect(note.text()).toBe(text);

  let now = text;
  for (const [words, letters] of [
    ['b * c', ' *d*'],
    ['temp', ' _'],
    ['one', '  '],
    ['last', '# '],
  ] as const) {
    note.select(words, 'after');
    await note.type(letters);
    now = now.replace(words, words + letters);
    expect(note.text()).toBe(now);
  }
  note.close();
});

test('a line is made, joined, indented and copied as in any program for text', async () => {
  const note = await openFile('one\r\ntwo\r\n');
  note.select('one', 'after');
  await note.press('Enter');
  await note.press('Tab');
  await note.type('**a**  b');
  await note.press('Shift+Enter');
  await note.type('- c');
  expect(note.text()).toBe('one\r\n\t**a**  b\r\n- c\r\ntwo\r\n');

  note.selectThrough('one', 'two');
  const copied = new DataTransfer();
  note.view.dom.dispatchEvent(new ClipboardEvent('copy', { clipboardData: copied, cancelable: true, bubbles: true }));
  expect(copied.getData('text/plain')).toBe('one\n\t**a**  b\n- c\ntwo');
  note.select('two', 'before');
  await note.press('Backspace');
  expect(note.text()).toBe('one\r\n\t**a**  b\r\n- ctwo\r\n');

  // Neither Markdown nor a picture comes in, and the person hears of what was left out.
  note.handle.insertMarkdown('<b>d</b>\n*e*');
  pasteData(note, { 'text/html': '<p>f<img src="data:,"></p>', 'text/plain': 'f' });
  expect(note.text()).toBe('one\r\n\t**a**  b\r\n- c\r\n<b>d</b>\r\n*e*\r\nftwo\r\n');
  expect(useNotificationsStore.getState().items[0]?.message).toContain('pictures');
  note.close();
});

test('after any edits the lines that nobody touched end as they did', async () => {
  const note = await openFile('');
  const { view, handle } = note;
  let opened = 0;
  const edit = fc.record({
    from: fc.double({ min: 0, max: 1, noNaN: true }),
    length: fc.nat(12),
    kind: fc.constantFrom('type', 'split', 'delete', 'undo'),
  });
  const apply = ({ from, length, kind }: { from: number; length: number; kind: string }) => {
    const { tr, doc } = view.state;
    const start = 1 + Math.floor(from * (doc.content.size - 2));
    const { from: at, to } = TextSelection.between(
      doc.resolve(start),
      doc.resolve(Math.min(start + length, doc.content.size - 1)),
    );
    if (kind === 'undo') return undoDepth(view.state) > opened && undo(view.state, view.dispatch);
    note.pause();
    if (kind === 'type') view.dispatch(tr.insertText('x', at));
    else if (kind === 'split') view.dispatch(tr.split(at));
    else view.dispatch(tr.delete(at, to));
  };
  fc.assert(
    fc.property(fc.array(fc.constantFrom('\n', '\r\n', '\r'), { maxLength: 10 }), fc.array(edit), (ends, edits) => {
      let lines = ends.map((end, index) => `line ${index}${end}`);
      handle.setDocumentMarkdown(`${lines.join('')}last`);
      expect(note.text()).toBe(`${lines.join('')}last`);
      opened = undoDepth(view.state);
      for (const each of edits) {
        apply(each);
        const text = note.text();
        expect(text.split(/\r\n|\n|\r/)).toEqual(shown(note));
        const ended = shown(note).slice(0, -1);
        lines = lines.filter((line) => ended.includes(line.trimEnd()));
        for (const line of lines) expect(text).toContain(line);
      }
    }),
    { numRuns: 100, seed: 1 },
  );
  note.close();
});

test('what another program wrote comes in line by line, and its line ends, too', async () => {
  const lines = Array.from({ length: 9 }, (_, index) => `line ${index}`);
  const note = await openFile(`${lines.join('\n')}\n`);
  note.select('line 7', 'after');
  await note.type('!');
  await note.give({ content: `\uFEFF${lines.join('\r\n').replace('line 2', '# 2')}\r\n` });
  expect(note.text()).toBe(`\uFEFF${lines.join('\r\n').replace('line 2', '# 2').replace('line 7', 'line 7!')}\r\n`);
  await note.give({ content: `${lines.join('\n')}\n` });
  await note.give({ content: lines.join('\r\n') });
  expect(note.text()).toBe(lines.join('\r\n'));
  note.close();
});

test('a log of 5,000 lines opens whole, and is one for each way back from it', async () => {
  const log = Array.from({ length: 5_000 }, (_, index) => `${index} *warning* [x]: \\${index}\t_`).join('\r\n');
  const note = await openFile(log);
  expect(note.text()).toBe(log);
  note.select('4999 ', 'after');
  await note.type('#');
  expect(note.text()).toBe(log.replace('4999 ', '4999 #'));
  // The same editor shows a note of Markdown, and the file again.
  await note.give({ documentId: 'b', documentFormat: 'md', content: '**b**\n' });
  await expect.poll(() => shown(note)).toEqual(['b']);
  await note.give({ documentId: 'c', documentFormat: 'txt', content: '**b**' });
  await expect.poll(() => [shown(note), note.text()]).toEqual([['**b**'], '**b**']);
  note.close();
});
