import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import type { FormatOperation } from '@/text/format-presets/preset';

const RED = '<span style="color:red">';
const YELLOW: FormatOperation = { key: 'highlight', value: 'yellow' };

test('a quick style leaves exactly its own formats, and one undo brings the others back', async () => {
  const text = `before *${RED}red</span>* H<sup>2</sup>O\n`;
  const note = await openNote(text);
  note.select('red');
  expect(note.handle.applyFormatPreset({ operations: [{ key: 'bold' }, YELLOW] })).toBe(true);
  expect(note.text()).toBe('before **<mark style="background-color:yellow">red</mark>** H<sup>2</sup>O\n');
  expect(note.handle.applyFormatPreset({ operations: [{ key: 'bold' }, YELLOW] })).toBe(false);
  note.select('2');
  note.handle.applyFormatPreset({ operations: [{ key: 'subscript' }] });
  expect(note.text()).toContain('H<sub>2</sub>O');
  note.handle.undo();
  note.handle.undo();
  expect(note.text()).toBe(text);
  note.close();
});

test('at a caret it holds for what is typed next, and on a block for all of it', async () => {
  const note = await openNote('one *two*\n');
  note.select('two', 'after');
  note.handle.applyFormatPreset({ operations: [{ key: 'bold' }] });
  await note.type('x');
  expect(note.text()).toBe('one *two*__x__\n');
  note.handle.applyFormatPreset({ operations: [{ key: 'strike' }] }, 'block');
  expect(note.text()).toBe('~~one twox~~\n');
  note.close();
});

test.each([
  ['## one **two**\n', 'one two\n'],
  ['> quoted\n>\n> - twice\n', 'quoted\n\n- twice\n'],
  [`${RED}one</span> **two**\n`, 'one two\n'],
])('clearing %j gives plain text', async (text, plain) => {
  const note = await openNote(text);
  note.handle.selectAll();
  expect(note.handle.clearFormatPreset()).toBe(true);
  expect(note.text()).toBe(plain);
  expect(note.handle.clearFormatPreset()).toBe(false);
  note.close();
});

test('what is selected can become a quick style, and one knows how far it is there', async () => {
  const note = await openNote('**<mark style="background-color:yellow">one</mark>** **two *three*** four\n');
  const operations: FormatOperation[] = [{ key: 'bold' }, YELLOW];
  const coverage = (words: string) => {
    note.select(words);
    return note.handle.getFormatPresetCoverage({ operations });
  };
  expect(['one', 'two', 'four'].map(coverage)).toEqual(['all', 'mixed', 'none']);
  note.select('two three');
  expect(note.handle.captureFormatPresetOperations()).toEqual([{ key: 'bold' }]);
  expect(note.handle.getFormatPresetCoverage({ operations: [{ key: 'bold' }] })).toBe('mixed');
  note.close();
});
