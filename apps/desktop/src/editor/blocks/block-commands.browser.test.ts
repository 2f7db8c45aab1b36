/*
 * Drives the block commands in a live editor and compares the note's text, the selection and the
 * running animations afterwards. Each test opens its own note into the shared `note`, which the
 * hook after it closes. Texts are compared as Markdown, so a fold that hides too much or too
 * little shows up as a wrong number in its wrapper.
 */
import { type OpenNote, openNote, settled } from '@dev/testing/editor';
import { undo } from '@milkdown/kit/prose/history';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { deleteTopLevelBlock, duplicateBlock, moveBlockByOne } from './block-commands';

let note: OpenNote;

// The table of deletions below presses this very combination, as Control+Shift+K.
beforeEach(() => useSettingsStore.setState({ hotkeys: { 'editor.deleteLine': 'Mod+Shift+K' } }));
afterEach(() => {
  note.close();
  useSettingsStore.setState({ hotkeys: {} });
  delete document.documentElement.dataset['motion'];
});

/**
 * A folded heading; `size` counts the blocks after it that it hides.
 */
const fold = (size: number): string => `<div data-qv-collapsed="true" data-qv-fold="${size}">\n\n# Fold\n\n</div>`;
const lines = (...blocks: string[]): string => `${blocks.join('\n\n')}\n`;

/** Where the text block with these words begins. */
function placeOf(words: string): number {
  // The first match wins, so of a block and its copy the upper one is found. Words that aren't
  // there give -1, which the commands clamp to the first block instead of failing.
  let place = -1;
  note.view.state.doc.descendants((node, pos) => {
    if (place < 0 && node.isTextblock && node.textContent === words) place = pos;
  });
  return place;
}

test('a cursor stays in its words when they move, are copied, or others pass them', async () => {
  note = await openNote(lines('one', 'two', 'three'));
  note.select('on', 'after');
  expect(moveBlockByOne(note.view, placeOf('one'), 1)).toBe(true);
  await note.type('X');
  expect(note.text()).toBe(lines('two', 'onXe', 'three'));
  // Here the block without the cursor moves. Only that block is taken out and put in again, so the
  // cursor stays in "onXe".
  expect(moveBlockByOne(note.view, placeOf('three'), -1)).toBe(true);
  await note.type('Y');
  expect(note.text()).toBe(lines('two', 'three', 'onXYe'));
  expect(duplicateBlock(note.view, placeOf('onXYe'))).toBe(true);
  await note.type('Z');
  expect(note.text()).toBe(lines('two', 'three', 'onXYe', 'onXYZe'));

  // Typing right after a move is another step than the move.
  const { view } = note;
  const steps = [];
  // Six changes were made, so six undos succeed before `undo` answers false and ends the loop. The
  // state has to be read anew on each pass.
  while (undo(view.state, view.dispatch)) steps.push(note.text());
  expect(steps).toEqual([
    lines('two', 'three', 'onXYe', 'onXYe'),
    lines('two', 'three', 'onXYe'),
    lines('two', 'three', 'onXe'),
    lines('two', 'onXe', 'three'),
    lines('two', 'one', 'three'),
    lines('one', 'two', 'three'),
  ]);
});

test('deleting leaves folds as they were, and the cursor where it can be seen', async () => {
  note = await openNote(lines(fold(2), 'a', 'b', 'c'));
  // "a" is one of the two hidden blocks. The size must drop to 1, or the fold would swallow "c".
  expect(deleteTopLevelBlock(note.view, placeOf('a'))).toBe(true);
  expect(note.text()).toBe(lines(fold(1), 'b', 'c'));
  expect(deleteTopLevelBlock(note.view, placeOf('c'))).toBe(true);
  expect(note.text()).toBe(lines(fold(1), 'b'));
  // No text follows "c", so the search turns back and finds "b", which is hidden; the cursor then
  // moves on to the folded heading.
  expect(note.view.state.selection.$head.parent.textContent).toBe('Fold');

  await note.give({ documentId: 'other', content: lines('only') });
  expect(deleteTopLevelBlock(note.view, 0)).toBe(true);
  expect(note.view.state.doc.toString()).toBe('doc(paragraph)');
});

test.each([
  ['a paragraph', lines('one', 'two'), 'one', lines('two')],
  ['an item', lines('- one\n- two'), 'one', lines('- two')],
  ['the only item of a list', lines('- one', 'two'), 'one', lines('two')],
  ['the only item of an inner list', lines('- one\n  - two\n- three'), 'two', lines('- one\n- three')],
  ['the only item in a quote', lines('> - one', 'two'), 'one', lines('> <br />', 'two')],
  ['one of two lines in a quote', lines('> one\n>\n> two'), 'one', lines('> <br />\n>\n> two')],
  ['code, which the key leaves alone', lines('```\none\n```'), 'one', lines('```\none\n```')],
])('the chosen key deletes %s', async (_, text, words, expected) => {
  note = await openNote(text);
  note.select(words);
  await note.press('Control+Shift+K');
  expect(note.text()).toBe(expected);
  // One undo must restore everything. In code the key changed nothing, so there the text is merely
  // still the same.
  undo(note.view.state, note.view.dispatch);
  expect(note.text()).toBe(text);
});

// "two" and "one" change places while "three" stays, and a block that moves less than a pixel gets
// no animation. Reduced motion only fades in the block that was moved.
test.each([
  ['full', { one: 'transform', two: 'transform' }],
  ['reduce', { two: 'opacity' }],
  ['off', {}],
])('with motion "%s" a move shows where blocks went', async (motion, expected) => {
  note = await openNote(lines('one', 'two', 'three'));
  await settled();
  document.documentElement.dataset['motion'] = motion;
  moveBlockByOne(note.view, placeOf('two'), -1);
  // The animation starts from a ResizeObserver, which reports after the frame callbacks of the
  // same frame. Only the second frame is sure to come after it.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  const moving = document.getAnimations().flatMap(({ id, effect }) => {
    if (id !== 'qv-block-reorder' || !(effect instanceof KeyframeEffect)) return [];
    return [[effect.target?.textContent, 'transform' in (effect.getKeyframes()[0] ?? {}) ? 'transform' : 'opacity']];
  });
  expect(Object.fromEntries(moving)).toEqual(expected);
});
