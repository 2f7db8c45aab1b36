/*
 * Checks that there is a place to write around blocks that offer none, and how the keys lead in
 * and out of them. Two views of a note are compared: the types of its top-level blocks, which
 * include an empty last paragraph, and the saved Markdown, which leaves that paragraph out.
 * Tables, quotes, folded headings and transcripts serve as the blocks at the edge.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type OpenNote, openNote, textsAfter } from '@dev/testing/editor';

const TABLE = '| a |\n| - |\n| b |\n';
const blocks = (note: OpenNote) => note.view.state.doc.children.map(({ type }) => type.name);

test('behind a last block without an end to write at there is always a place to write', async () => {
  const note = await openNote(`x\n\n${TABLE}`);
  // Opening alone adds nothing; the paragraph comes with the first edit, even one far from the
  // end.
  expect(blocks(note)).toEqual(['paragraph', 'table']);
  note.select('x', 'after');
  await note.type('yz');
  expect(blocks(note)).toEqual(['paragraph', 'table', 'paragraph']);
  expect(note.text()).toBe(`xyz\n\n${TABLE}`);
  // A single undo takes back the letters and the added paragraph together.
  await note.press('Control+z');
  expect(blocks(note)).toEqual(['paragraph', 'table']);
  note.close();
});

test.each(['- a\n', '> a\n'])(
  'Enter leads out of %j at the end, and only what is written there is saved',
  async (text) => {
    const note = await openNote(text);
    note.select('a', 'after');
    await note.press('Enter');
    await note.press('Enter');
    // The line that left the list or quote is itself the place to write, so a second empty one
    // behind it would make three blocks.
    expect(blocks(note)).toHaveLength(2);
    expect(note.text()).toBe(text);
    await note.type('b');
    expect(note.text()).toBe(`${text}\nb\n`);
    await note.press('Enter');
    await note.press('Enter');
    await note.type('c');
    // An empty line between two written ones is saved as `<br />`, unlike an empty one at the end.
    expect(note.text()).toBe(`${text}\nb\n\n<br />\n\nc\n`);
    note.close();
  },
);

test('a folded end gets a paragraph that the fold does not hide, and one only', async () => {
  const note = await openNote('x\n\n<div data-qv-collapsed="true">\n\n# A\n\n</div>\n\nhidden\n');
  note.select('x', 'after');
  await note.type('yz');
  expect(blocks(note)).toEqual(['paragraph', 'heading', 'paragraph', 'paragraph']);
  // The fold still covers one block, `hidden`, so the added paragraph stands outside it and shows.
  expect(note.view.state.doc.child(1).attrs).toMatchObject({ collapsed: true, foldSize: 1 });
  note.close();
});

test('the arrow key and a click lead out of the last block', async () => {
  const note = await openNote(TABLE);
  note.select('a', 'after');
  await note.press('ArrowDown');
  // There is still a row below the header, so the arrow has not left the table.
  expect(blocks(note)).toEqual(['table']);
  note.select('b', 'after');
  await note.press('Shift+ArrowDown');
  expect(blocks(note)).toEqual(['table']);
  note.select('b', 'after');
  await note.press('ArrowDown');
  await note.compose('b', 'below');
  expect(note.text()).toBe(`${TABLE}\nbelow\n`);
  note.close();

  const other = await openNote('> quote\n');
  // Makes room below the quote; the click, 9 pixels above the lower edge, falls into it.
  other.view.dom.style.paddingBlockEnd = '100px';
  const { height } = other.view.dom.getBoundingClientRect();
  await userEvent.click(other.view.dom, { position: { x: 9, y: height - 9 } });
  await other.type('below');
  expect(other.text()).toBe('> quote\n\nbelow\n');
  other.close();
});

// The callout, the code and the quote below a comment get a new line above. The list keeps the
// caret in its item, and in the last row the arrow just moves up to `b`.
test.each([
  ['> [!tip] |a\n> b\n', 'x\n\n> [!tip] a\n> b\n'],
  ['```\n|a\n```\n', 'x\n\n```\na\n```\n'],
  ['<!-- c -->\n\n> |a\n', 'x\n\n<!-- c -->\n\n> a\n'],
  ['- |a\n', '- xa\n'],
  ['b\n\n> |a\n', 'bx\n\n> a\n'],
])('ArrowUp makes a line above the first block only where there is none: %j', async (marked, saved) => {
  const texts = await textsAfter(marked, ['ArrowUp', 'x']);
  // The first text is the one after the arrow, the second the one after the letter.
  expect(texts[1]).toBe(saved);
});

const turn = (text: string) => `<div class="qv-turn" data-quenvarlis-block="turn">\n\n${text}\n\n</div>\n\n`;
const transcript = (...turns: string[]) =>
  `<section class="qv-transcription-block" data-quenvarlis-block="transcription">\n\n${turns.map(turn).join('')}</section>\n`;

test('Enter in an empty last line leaves a transcript', async () => {
  const note = await openNote(`${transcript('one', 'two')}\n${TABLE}`);
  note.select('one', 'after');
  await note.type('!');
  // One edit inside the transcript brings both paragraphs: one between it and the table, and one
  // behind the table.
  expect(blocks(note)).toEqual(['transcription_block', 'paragraph', 'table', 'paragraph']);
  note.select('two', 'after');
  await note.press('Enter');
  await note.press('Enter');
  await note.type('out');
  expect(note.view.state.doc.child(1).textContent).toBe('out');
  // Leaving the transcript adds no turn to it.
  expect(note.view.state.doc.firstChild?.lastChild?.childCount).toBe(2);
  note.close();
});

test('Backspace in an empty turn takes it away, and the transcript with its last turn', async () => {
  const note = await openNote(transcript('one', 'x'));
  note.select('x');
  await note.press('Backspace');
  // The first press deletes the selected letter, and only this one meets an empty turn.
  await note.press('Backspace');
  expect(note.view.state.doc.firstChild?.childCount).toBe(1);
  note.select('one');
  await note.press('Backspace');
  await note.press('Backspace');
  await note.type('free');
  // Nothing of the transcript's markup may remain once its last turn is gone.
  expect(note.text()).toBe('free\n');
  note.close();
});
