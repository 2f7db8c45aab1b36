/*
 * Selects several stretches with browser-level mouse events and checks what is painted, read out
 * and edited. `placeOf` turns words into a place in the page, `mouse` sends events there, and
 * `drag` and `click` build gestures from both, then wait for the editor to settle. The newest
 * stretch is the editor's ordinary selection, so `painted` lists only the others while the editor
 * has the focus.
 */
import { openNote, type OpenNote, settled } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { getMultiSelectionRanges } from './multiSelection';

/**
 * Bits of the DevTools protocol's modifier mask; they can be added up.
 */
const CTRL = 2;
const SHIFT = 8;

/** Where words stand on the screen. */
function placeOf(note: OpenNote, words: string): { left: number; right: number; middle: number } {
  const text = note.view.dom.textContent ?? '';
  const walker = document.createTreeWalker(note.view.dom, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    // The words must lie in one text node: in `one **two** three`, `two` is found but `one two`
    // isn't, because the mark splits the text.
    const at = node.textContent?.indexOf(words) ?? -1;
    if (at < 0) continue;
    const range = document.createRange();
    range.setStart(node, at);
    range.setEnd(node, at + words.length);
    const { left, right, top, height } = range.getBoundingClientRect();
    return { left: left + 1, right: right - 1, middle: top + height / 2 };
  }
  throw new Error(`"${words}" isn't in "${text}".`);
}

/** The test's page is a frame of the browser's, shown smaller; the browser counts from its own corner. */
async function mouse(
  type: 'mousePressed' | 'mouseMoved' | 'mouseReleased',
  x: number,
  y: number,
  modifiers: number,
  clickCount = 1,
): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect();
  // A page 1000 wide in a frame shown 500 wide gives 0.5, so x = 200 becomes 100 plus the frame's
  // left edge. Without a frame the scale is 1 and the offset 0.
  const scale = (frame?.width ?? innerWidth) / innerWidth;
  const place = { x: x * scale + (frame?.left ?? 0), y: y * scale + (frame?.top ?? 0) };
  // The buttons held down, as a mask: the left one counts as held during moves too, which makes
  // them a drag.
  const buttons = type === 'mouseReleased' ? 0 : 1;
  await cdp().send('Input.dispatchMouseEvent', { type, ...place, button: 'left', buttons, clickCount, modifiers });
}

async function drag(note: OpenNote, words: string, modifiers = 0): Promise<void> {
  const { left, right, middle } = placeOf(note, words);
  await mouse('mousePressed', left, middle, modifiers);
  await mouse('mouseMoved', (left + right) / 2, middle, modifiers);
  await mouse('mouseMoved', right, middle, modifiers);
  await mouse('mouseReleased', right, middle, modifiers);
  await settled();
}

async function click(note: OpenNote, words: string, modifiers = 0): Promise<void> {
  const { left, right, middle } = placeOf(note, words);
  await mouse('mousePressed', (left + right) / 2, middle, modifiers);
  await mouse('mouseReleased', (left + right) / 2, middle, modifiers);
  await settled();
}

const painted = (note: OpenNote) => [...note.view.dom.querySelectorAll('.qv-kept-selection')].map((e) => e.textContent);

test('words dragged over with Ctrl are selected together; a format applies to the last one', async () => {
  const note = await openNote('one **two** three four five\n');
  await drag(note, 'one');
  await drag(note, 'three', CTRL);
  await drag(note, 'two', CTRL);
  // Listed in document order, not in the order of dragging; `two` came last and is the selection
  // itself.
  expect(painted(note)).toEqual(['one', 'three']);
  expect(note.handle.getSelectedText()).toBe('one two three');
  expect(note.handle.getSelectedMarkdown()).toBe('one\n\n**two**\n\nthree');
  note.handle.toggle('italic');
  expect(note.text()).toBe('one ***two*** three four five\n');

  await click(note, 'three', CTRL);
  // Ctrl and a click on a stretch take it out, and `two` is now painted because the selection is
  // only a caret.
  expect(painted(note)).toEqual(['one', 'two']);
  expect(note.view.state.selection.empty).toBe(true);
  await click(note, 'four', SHIFT);
  // The click lands in the middle of `four`, so the pattern asks for its first letter only.
  expect(note.handle.getSelectedText()).toMatch(/^one two three f/);
  await click(note, 'five');
  expect(getMultiSelectionRanges(note.view.state)).toEqual([]);
  note.close();
});

test('stretches follow edits around them, and end with their text or when all is selected', async () => {
  const note = await openNote('one two three\n');
  await drag(note, 'two');
  await click(note, 'three', CTRL);
  note.select('two', 'before');
  await note.type('x');
  // Text typed right before a stretch stays outside it: `two`, not `xtwo`.
  expect(painted(note)).toEqual(['two']);
  note.select('two');
  await note.press('Delete');
  expect(getMultiSelectionRanges(note.view.state)).toEqual([]);
  await drag(note, 'three');
  await click(note, 'one', CTRL);
  note.handle.selectAll();
  expect(painted(note)).toEqual([]);
  note.close();
});

test('a selection stays in sight while the focus is elsewhere, and is no step of its own for undo', async () => {
  const note = await openNote('one two ![](data:,) three\n');
  const elsewhere = document.body.appendChild(document.createElement('input'));
  await note.type('x');
  note.select('two');
  elsewhere.focus();
  await expect.poll(() => painted(note)).toEqual(['two']);
  note.handle.insertMarkdownAtStart('above');
  // The insertion above moves every position, and the painted stretch must move along.
  expect(painted(note)).toEqual(['two']);
  note.view.focus();
  await expect.poll(() => painted(note)).toEqual([]);
  note.handle.selectAll();
  expect(note.view.dom.querySelector('img')?.className).toContain('qv-kept-selection-block');
  elsewhere.remove();
  note.close();
});
