import { openNote } from '@dev/testing/editor';
import { expect, test, vi } from 'vitest';

const HEAD = '---\ntags: [a]\n---\n<!--qv-text font=serif size=large spacing=normal-->\n\n';
const BODY = `${[
  'Title #\n=======',
  '+ one\n+ two  ~gone~',
  '<section class="qv-transcription-block" data-quenvarlis-block="transcription">\n\nHi\n\n</section>',
  'Some *stars* and _lines_ & R&D\\\nnext #tag ==x==',
  '[ref]: https://example.org/a_b  "T"\n\n* * *',
  'here is the caret',
  '<div data-qv-collapsed="true" data-qv-fold="1">\n\n## Fold\n\n</div>\n\nfolded',
  '| a |b|\n|---|:-:|\n| 1 |   2 |',
].join('\n\n')}\n`;

test('another text takes the place of a note as it is written, and undo brings the old one back', async () => {
  const changed = vi.fn();
  const note = await openNote(HEAD + BODY, { onChange: changed });
  const { state } = note.view;
  note.handle.setDocumentMarkdown(HEAD + BODY);
  note.handle.setBodyMarkdown(BODY);
  expect(note.view.state).toBe(state);
  expect(changed).not.toHaveBeenCalled();

  const next = `new   first\n\n${BODY.replace('Some', 'Any')}\n\n\nend  \n`;
  note.select('is the');
  await note.type('was a');
  note.select('gone');
  note.handle.setDocumentMarkdown(HEAD + next);
  expect(note.text()).toBe(HEAD + next);
  expect(note.handle.getSelectedText()).toBe('gone');
  await note.type('x');
  note.handle.undo();
  expect(note.text()).toBe(HEAD + next);
  note.handle.undo();
  expect(note.text()).toBe(HEAD + BODY.replace('is the', 'was a'));
  note.handle.redo();
  expect(note.text()).toBe(HEAD + next);
  note.close();
});

test('other reading preferences are a step of the history, between the words before and after them', async () => {
  const changed = vi.fn();
  const note = await openNote(`${HEAD}a\n`, { onChange: changed });
  const text = (spacing: string, body: string) => `${HEAD.replace('normal', spacing)}${body}\n`;
  note.select('a', 'after');
  await note.type('b');
  for (const spacing of ['relaxed', 'compact'] as const) {
    note.handle.setDocTextPrefs({ ...note.handle.getDocTextPrefs(), spacing });
  }
  await note.type('c');
  const texts = [
    text('compact', 'abc'),
    text('compact', 'ab'),
    text('relaxed', 'ab'),
    text('normal', 'ab'),
    text('normal', 'a'),
  ];
  for (const expected of texts) {
    expect(note.text()).toBe(expected);
    note.handle.undo();
  }
  for (const expected of texts.toReversed()) {
    expect(note.text()).toBe(expected);
    note.handle.redo();
  }
  // Also what is hidden in the text is told to the host.
  await vi.waitFor(() => expect(changed.mock.lastCall?.[0]).toBe(texts[0]));
  note.handle.undo();
  note.handle.undo();
  await vi.waitFor(() => expect(changed.mock.lastCall?.[0]).toBe(texts[2]));

  // Another body, and back: the preferences of now stay.
  note.handle.setBodyMarkdown('x\n');
  note.handle.undo();
  expect(note.text()).toBe(texts[2]);
  const prefs = note.handle.getDocTextPrefs();
  note.close();

  const file = await openNote('a\n', { documentFormat: 'txt' });
  expect(() => file.handle.setDocTextPrefs(prefs)).toThrow('plain_text_only');
  expect(file.text()).toBe('a\n');
  file.close();
});

test('the host hears of another text once, and not at all when it asked for that', async () => {
  const changed = vi.fn();
  const note = await openNote(`${HEAD}a\n`, { onChange: changed });
  const told = () => changed.mock.calls.map(([text]) => text as string);
  note.handle.setBodyMarkdown('b\n', { emitChange: false });
  await vi.waitFor(() => expect(note.handle.isSettling()).toBe(false));
  note.handle.setBodyMarkdown('c\n');
  await vi.waitFor(() => expect(told()).toEqual([`${HEAD}c\n`]));
  const head = HEAD.replace('large', 'small');
  note.handle.setDocumentMarkdown(`${head}c\n`);
  expect(note.handle.getDocTextPrefs().size).toBe('small');
  expect(told()).toEqual([`${HEAD}c\n`, `${head}c\n`]);
  note.close();
});

test('a text that the parser cannot take shows as it stands, and is refused as a part of a note', async () => {
  const brackets = '['.repeat(30_000);
  const note = await openNote('a\n');
  expect(() => note.handle.insertMarkdown(brackets)).toThrow('text_unreadable');
  expect(() => note.handle.setBodyMarkdown(brackets)).toThrow('text_unreadable');
  expect(note.handle.normalizeBodyMarkdown(brackets)).toBe(brackets);
  expect(note.text()).toBe('a\n');
  note.handle.setDocumentMarkdown(brackets);
  expect(note.text()).toBe(brackets);
  expect(note.view.editable).toBe(false);
  note.handle.setDocumentMarkdown('b\n');
  expect(note.text()).toBe('b\n');
  expect(note.view.editable).toBe(true);
  note.close();
});

test('any text can be read as a note', async () => {
  const { handle, close } = await openNote('+ x\n');
  expect(handle.normalizeBodyMarkdown('Title\n===\n\n+ a\n\n<br />\n\n_b_')).toBe('# Title\n\n* a\n\n<br />\n\n_b_\n');
  expect(handle.getTextForBodyMarkdown('# A\n\n- b\n- *c* d')).toBe('A\n\nb\n\nc d');
  const key = handle.getBodyStructureKey('# A\n\n- *b*\n- __c__');
  expect(handle.getBodyStructureKey('A\n=\n\n+ _b_\n\n+ **c**\n')).toBe(key);
  for (const other of ['## A\n\n- *b*\n- __c__', '# A\n\n- *b*\n- *c*', '# A\n\n- [ ] *b*\n- __c__']) {
    expect(handle.getBodyStructureKey(other)).not.toBe(key);
  }
  expect(handle.getBodyContextStats()).toEqual({ chars: 4, empty: false });
  close();
});
