/**
 * Phone keyboards compose nearly every word: they show it, change it letter by letter and take it at the end. Wherever that
 * happens, the saved text, the caret, undo and the journal must be what plain typing would leave.
 */
import { toggleMark } from '@milkdown/kit/prose/commands';
import { undoDepth } from '@milkdown/kit/prose/history';
import { NodeSelection, TextSelection } from '@milkdown/kit/prose/state';
import { expect, test, vi } from 'vitest';
import { type OpenNote, openNote, phoneKeyboard, settled } from '@dev/testing/editor';
import type { CrashJournalTransaction } from '../journal/contract';
import { applyJournalReplay } from '../journal/replay';

const { show, take } = phoneKeyboard;
const IMAGE = '![i](data:,)';
const ATOM = '\ufffc';

/** Shows and takes a word without a pause, as somebody does who types fast. */
async function write(word: string): Promise<void> {
  for (let length = 1; length <= word.length; length += 1) await show(word.slice(0, length));
  await take(word);
}

/** Does something to the note, then types a plain X: `saved` is the text after that. */
async function check(text: string, saved: string, change: (note: OpenNote) => Promise<void>): Promise<void> {
  const transactions: CrashJournalTransaction[] = [];
  const note = await openNote(text, { onCrashJournalTransaction: (transaction) => transactions.push(transaction) });
  const { view } = note;
  const opened = view.state.doc;
  const expectJournalToHold = () => {
    const replay = { generation: transactions[0]?.generation ?? '', baseThroughSeq: 0, transactions };
    expect(applyJournalReplay(opened.type.schema, replay, opened).document.toJSON()).toEqual(view.state.doc.toJSON());
  };

  await change(note);
  await settled();
  await note.type('X');
  expect(note.text()).toBe(saved);
  expect(view.dom.textContent).toBe(view.state.doc.textContent);
  expectJournalToHold();

  while (undoDepth(view.state) > 0) await note.press('Control+z');
  expect(view.state.doc.toJSON()).toEqual(opened.toJSON());
  expectJournalToHold();
  note.close();
}

test.each<[where: string, text: string, place: Parameters<OpenNote['select']>, saved: string]>([
  ['at the start of a heading', '# Title\n', ['Title', 'before'], '# wordXTitle\n'],
  ['before bold text', 'a **bold** c\n', ['bold', 'before'], 'a wordX**bold** c\n'],
  ['at the end of bold text', 'a **bold** c\n', ['bold', 'after'], 'a **boldwordX** c\n'],
  ['behind a link', 'a [link](https://x.org) b\n', ['link', 'after'], 'a [link](https://x.org)wordX b\n'],
  ['behind code in a link', '[a `b` c](https://x.org)\n', ['b', 'after'], '[a `b`wordX c](https://x.org)\n'],
  ['behind a link in a link', '[a [[B]] c](https://x.org)\n', [ATOM, 'after'], '[a [[B]]wordX c](https://x.org)\n'],
  ['over the end of a link', 'a [b c](https://x.org) d\n', ['c'], 'a [b](https://x.org) wordX d\n'],
  ['behind a convention', 'a ==b== c\n', ['==b==', 'after'], 'a ==b==wordX c\n'],
  ['between links to notes', '[[A]][[B]]\n', [ATOM, 'after'], '[[A]]wordX[[B]]\n'],
  ['behind an image at the end', `${IMAGE}\n`, [ATOM, 'after'], `${IMAGE}\n\nwordX\n`],
  ['in an empty task', '- [ ]\n', ['', 'after'], '- [ ] wordX\n'],
  [
    'in an empty cell',
    '|   | b |\n| - | - |\n| c | d |\n',
    ['', 'after'],
    '| wordX | b |\n| ----- | - |\n| c     | d |\n',
  ],
  ['in an empty note', '', ['', 'after'], 'wordX\n'],
  ['over a word that ends alike', 'a ford b\n', ['ford'], 'a wordX b\n'],
  ['over bold text and more', 'a **b** c\n', ['b c'], 'a **wordX**\n'],
  ['over a link to a note', 'a [[B]] c\n', [ATOM], 'a wordX c\n'],
  ['over bold text with a link to a note', 'a **b [[B]]** c\n', [`b ${ATOM}`], 'a **wordX** c\n'],
])('a word composed %s', async (_where, text, place, saved) => {
  await check(text, saved, async (note) => {
    note.select(...place);
    await write('word');
  });
});

test.each<[what: string, text: string, saved: string, from: number, to?: number]>([
  ['text in two paragraphs', 'one two\n\nthree four\n', 'one wordX four\n', 5, 15],
  ['a selected image, which stays', `a\n\n${IMAGE}\n\nb\n`, `a\n\nwordX\n\n${IMAGE}\n\nb\n`, 4],
  ['a selected line', 'a\n\n---\n\nb\n', 'a\n\nwordX\n\nb\n', 3],
])('a word composed over %s', async (_what, text, saved, from, to) => {
  await check(text, saved, async ({ view }) => {
    const { doc, tr } = view.state;
    view.focus();
    view.dispatch(tr.setSelection(to ? TextSelection.create(doc, from, to) : NodeSelection.create(doc, from)));
    await write('word');
  });
});

test.each<[what: string, text: string, caretBehind: string, saved: string, compose: (note: OpenNote) => Promise<void>]>(
  [
    [
      'words one after another, Enter between them',
      '- a\n',
      'a',
      '- a one two\n- two twoX\n',
      async (note) => {
        for (const word of ['one', 'two']) {
          await take(' ');
          await write(word);
        }
        await note.press('Enter');
        await write('two');
        await take(' ');
        await write('two');
      },
    ],
    [
      'a suggestion for the bold word before the caret',
      'a **tow** b\n',
      'tow',
      'a **twoX** b\n',
      async () => {
        await show('tow', { from: 2, to: 5 });
        await take('two');
      },
    ],
    [
      'a word that is corrected when the blank comes',
      'a\n',
      'a',
      'a the X\n',
      async () => {
        await take(' ');
        for (const word of ['t', 'te', 'teh']) await show(word);
        await take('the');
        await take(' ');
      },
    ],
    [
      'letters taken back, then the whole word',
      'a\n',
      'a',
      'aX\n',
      async () => {
        for (const word of ['b', 'bc', 'b', '']) await show(word);
      },
    ],
    [
      'a format whose last star is composed',
      'a\n',
      'a',
      'a **b** X\n',
      async () => {
        for (const word of [' ', '**b**', ' ']) await write(word);
      },
    ],
    [
      'a format switched on in the middle of a word',
      'a\n',
      'a',
      'a w**orX**\n',
      async ({ view }) => {
        await show(' w');
        toggleMark(view.state.schema.marks['strong']!)(view.state, view.dispatch);
        await settled();
        await write('or');
      },
    ],
    [
      'a format switched off before a word of a link',
      '[a **b** c](https://x.org)\n',
      'b',
      '[a **b**wordX c](https://x.org)\n',
      async ({ view }) => {
        toggleMark(view.state.schema.marks['strong']!)(view.state, view.dispatch);
        await write('word');
      },
    ],
    [
      'a suggestion for a word of a link that ends at code',
      '[tow`b`](https://x.org)\n',
      'tow',
      '[twoX`b`](https://x.org)\n',
      async () => {
        await show('tow', { from: 0, to: 3 });
        await take('two');
      },
    ],
  ],
)('%s', async (_what, text, caretBehind, saved, compose) => {
  await check(text, saved, async (note) => {
    note.select(caretBehind, 'after');
    await compose(note);
  });
});

/** What follows is another word for the keyboard, or it would write the whole one once more. */
test.each<[what: string, command: (handle: OpenNote['handle']) => void, saved: string]>([
  ['a list', (handle) => handle.toggleBlock('bulletList'), '* a Milk\n'],
  ['undo', (handle) => handle.undo(), 'alk\n'],
  ['a link to a note', (handle) => handle.insertMarkdown('[[B]]'), 'a Mi[[B]]lk\n'],
])('%s in the middle of a composed word ends it', async (_what, command, saved) => {
  const note = await openNote('a\n');
  note.select('a', 'after');
  await show(' Mi');
  const ended = vi.fn();
  note.view.dom.addEventListener('compositionend', ended);
  command(note.handle);
  expect(ended).toHaveBeenCalledOnce();
  await write('lk');
  await settled();
  expect(note.text()).toBe(saved);
  note.close();
});

test('one undo takes back a whole word, however slowly it was composed', async () => {
  const note = await openNote('a\n');
  note.select('a', 'after');
  for (const word of [' one', ' two']) {
    await show(word.slice(0, 2));
    note.pause();
    await take(word);
    note.pause();
  }
  const texts = [note.text()];
  for (let times = 0; times < 2; times += 1) {
    await note.press('Control+z');
    texts.push(note.text());
  }
  expect(texts).toEqual(['a one two\n', 'a one\n', 'a\n']);
  note.close();
});

test('who comes back to a word that was never taken writes on behind it', async () => {
  const note = await openNote('a *bc* d\n');
  note.select('b', 'after');
  await show('word');
  const { dom } = note.view;
  dom.blur();
  await settled();
  dom.focus();
  await settled();
  await note.type('X');
  expect(note.text()).toBe('a *bwordXc* d\n');
  note.close();
});

test('a host that gives the text back in the middle of a word disturbs nothing', async () => {
  const told = vi.fn<(content: string) => void>((content) => void note.give({ content }));
  const note = await openNote('# a\n', { onChange: told });
  note.select('a', 'after');
  for (const word of ['w', 'wo']) {
    await show(word);
    await vi.waitFor(() => expect(told.mock.lastCall?.[0]).toBe(`# a${word}\n`));
    await settled();
  }
  await take('word');
  await settled();
  await note.type('X');
  expect(note.text()).toBe('# awordX\n');
  await vi.waitFor(() => expect(told.mock.lastCall?.[0]).toBe('# awordX\n'));
  note.close();
});
