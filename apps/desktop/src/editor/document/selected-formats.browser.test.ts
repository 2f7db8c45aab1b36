/*
 * Opens notes in the browser, selects words by their text and compares the formats reported with
 * those in the Markdown. The first two tests ask the note's handle; the last one subscribes to
 * format changes and counts the calls of its listener. Each test opens a note of its own and
 * closes it at the end.
 */
import { openNote } from '@dev/testing/editor';
import { expect, test, vi } from 'vitest';
import { getFormatState, subscribeFormatState } from '../plugins/formats/format-state';
import { DEFAULT_FORMAT_STATE, type EditorFormatState } from './selected-formats';

const RED = '<span style="color:red">red</span>';

// A row names only what differs from the default state. The rest must equal the default, so a
// format too many fails as well.
test.each<[string, string, Partial<EditorFormatState>]>([
  ['half **bold**\n', 'half bold', {}],
  ['half **bold**\n', 'bold', { bold: true }],
  ['**[all *of it*](https://example.org)**\n', 'all of it', { bold: true, link: true }],
  [`${RED} and plain\n`, 'red and', {}],
  [`**${RED}**${RED}\n`, 'redred', { textColor: 'red' }],
  ['- [ ] task\n', 'task', { taskList: true }],
  ['1. one\n   - inner\n', 'inner', { bulletList: true }],
  ['> ## quoted\n', 'quoted', { heading: 2, blockquote: true }],
  ['| a |\n| - |\n| cell |\n', 'cell', { inTable: true }],
  ['```\ncode\n```\n', 'code', { codeBlock: true }],
])('in %j, %j has its formats', async (text, words, expected) => {
  const note = await openNote(text);
  note.select(words);
  expect(note.handle.getActiveFormats()).toEqual({ ...DEFAULT_FORMAT_STATE, ...expected });
  note.close();
});

// Both headings give level 2. Selecting the whole note adds the paragraph with level 0, and no
// level is shared any more.
test('several blocks have only what they share', async () => {
  const note = await openNote('## one\n\n## two\n\ntext\n');
  note.select('one', 'before');
  await note.press('Shift+ArrowDown');
  await note.press('Shift+End');
  expect(note.handle.isActive('heading', { level: 2 })).toBe(true);
  note.handle.selectAll();
  expect(note.handle.isActive('heading')).toBe(false);
  note.close();
});

test('a toolbar hears about a change of formats, and about nothing else', async () => {
  const note = await openNote('one **two** three\n');
  const listener = vi.fn<() => void>();
  const unsubscribe = subscribeFormatState(listener);
  note.select('two', 'after');
  await expect.poll(() => getFormatState(note.view).bold).toBe(true);
  await note.press('ArrowLeft');
  await note.type('x');
  expect(listener).toHaveBeenCalledTimes(1);
  note.handle.toggle('bold');
  expect(getFormatState(note.view).bold).toBe(false);
  note.handle.toggle('italic');
  note.close();
  await expect.poll(() => getFormatState(note.view)).toBe(DEFAULT_FORMAT_STATE);
  // Bold gained, bold switched off, italic switched on, note closed: four changes.
  expect(listener).toHaveBeenCalledTimes(4);
  unsubscribe();
});
