/*
 * Pastes texts long enough to come in piece by piece, and checks that the result is the same as if
 * they had come in at once. While a paste runs, the editor is marked with `aria-busy`, and the
 * tests wait for that mark to go before they compare the text. They cover writing during the
 * paste, undo and redo, replaced selections, references across pieces and a note closed halfway.
 */
import { type OpenNote, openNote, pasteData } from '@dev/testing/editor';
import { longNote } from '@dev/testing/long-note';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';

/**
 * Trimmed, so that the expected texts can set the blank lines around it themselves.
 */
const LONG = longNote(101_000).trim();

async function open(text: string): Promise<OpenNote> {
  const note = await openNote(text);
  onTestFinished(note.close);
  return note;
}

const isBusy = ({ view }: OpenNote) => view.dom.getAttribute('aria-busy') === 'true';
const pasted = (note: OpenNote) => vi.waitFor(() => expect(isBusy(note)).toBe(false), 30_000);

test('a long text lands where it was pasted while the person writes on, and one undo takes it back', async () => {
  const note = await open('Above\n\nHere, there\n\nBelow\n');
  note.select('Here,', 'after');
  pasteData(note, { 'text/plain': LONG });
  // Keys come through another process, on a busy machine too late.
  const write = async (letters: string) => document.execCommand('insertText', false, letters);
  // Typed right where the paste is running, this must end up behind the pasted text and not
  // between two pieces.
  await write('!');
  note.select('Above', 'after');
  await write(' all');
  expect(isBusy(note)).toBe(true);
  await pasted(note);
  const whole = `Above all\n\nHere,\n\n${LONG}\n\n! there\n\nBelow\n`;
  expect(note.text()).toBe(whole);

  // One undo removes all the pieces, yet keeps `!` and ` all`, which were written while they came
  // in. Redo puts the text back between them.
  await note.press('Control+z');
  expect(note.text()).toBe('Above all\n\nHere,! there\n\nBelow\n');
  await note.press('Control+y');
  expect(note.text()).toBe(whole);
});

test.each([
  ['what was selected', 'Old **text**\n\n- and more\n\nend\n', `${LONG}\n\nend\n`],
  ['an empty line', 'Old\n\n<br />\n\nand more\n', `Old\n\n${LONG}\n\nand more\n`],
])('a long text takes the place of %s', async (name, before, after) => {
  const note = await open(before);
  // An empty line has no words to select by, so the caret gets there from the line above.
  if (name === 'an empty line') note.select('Old', 'after');
  else note.selectThrough('Old', 'more');
  if (name === 'an empty line') await note.press('ArrowDown');
  pasteData(note, { 'text/plain': LONG });
  await pasted(note);
  expect(note.text()).toBe(after);
  await note.press('Control+z');
  expect(note.text()).toBe(before);
});

test('links find their definition, and lists their numbers, wherever they stand in a long text', async () => {
  const note = await open('');
  // The link stands at the very beginning and its definition at the very end, so a piece read by
  // itself could not resolve it. Both list items say 7, and the second must be saved as 8.
  pasteData(note, { 'text/plain': `[one][a]\n\n${LONG}\n\n7. x\n7. y\n\n[a]: https://a.example` });
  await pasted(note);
  expect(note.text()).toContain('[one](https://a.example)\n\n## Day 1:');
  // A sample from the middle, where a piece that is lost or out of order would show.
  expect(note.text()).toContain(LONG.slice(40_000, 60_000));
  expect(note.text()).toMatch(/\n\n7\. x\n8\. y\n$/);
});

test('a long log keeps its lines', async () => {
  // Each line begins like a link definition and holds what looks like a tag, so reading it as
  // Markdown would swallow parts of it.
  const lines = Array.from({ length: 4_000 }, (_, number) => `[12:30]: <b> line ${number} of a log`);
  const note = await open('');
  pasteData(note, { 'text/plain': lines.join('\r\n') });
  await pasted(note);
  // Compared after reopening, so the lines must survive saving and reading too.
  const { doc } = (await note.reopen()).view.state;
  expect(doc.textBetween(0, doc.content.size, '\n', '\n').trim().split('\n')).toEqual(lines);
});

test('a note that is closed too early says so', async () => {
  const note = await openNote('');
  pasteData(note, { 'text/plain': LONG });
  // Closed right after the paste began, before its pieces can be in.
  note.close();
  await vi.waitFor(() =>
    expect(useNotificationsStore.getState().items[0]?.message).toContain('closed before all of the text was pasted'),
  );
});
