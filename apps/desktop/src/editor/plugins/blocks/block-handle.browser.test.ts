/*
 * Drives the block handle in a real page: pointer and keys act on an opened note, and the tests
 * compare the note's text with what is drawn. `open` fills the shared `note`, `hover` brings up
 * the handle and gives its middle, and `grab` presses there. The pointer stays down after `grab`
 * until a test releases it. Layout and handle follow in later frames, so positions are measured
 * only after `settled`.
 */
import { type OpenNote, openNote, settled } from '@dev/testing/editor';
import { mouse } from '@dev/testing/pointers';
import { undo } from '@milkdown/kit/prose/history';
import { MotionGlobalConfig } from 'motion/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '@/ui/kit.css';
import { startBlockHandleDrag } from '../../drag/block-drag';
import { setBlockHandleEnabled } from './block-handle';

/**
 * Set by `open` and closed after each test, so a test has to call `open` first.
 */
let note: OpenNote;

// One test narrows the window to 400, so the size is set anew each time.
beforeEach(async () => {
  await page.viewport(800, 600);
  // A click on what still moves scrolls the page first, and that closes a menu.
  MotionGlobalConfig.skipAnimations = true;
});
afterEach(async () => {
  await mouse.release(790, 590);
  note.close();
  document.body.style.cssText = '';
});

async function open(text: string, options?: Parameters<typeof openNote>[1]): Promise<void> {
  // Room for the handle beside the note, and below it for the pointer.
  document.body.style.cssText = 'margin: 0; padding: 40px 40px 0';
  note = await openNote(text, options);
  // Until the sheets apply, blocks stand elsewhere.
  await settled();
}

/**
 * Takes the first top-level block that contains the words, so they have to be unique down to the
 * wanted block. Throwing keeps a test from measuring nothing.
 */
const blockWith = (words: string): Element => {
  const block = [...note.view.dom.children].find(({ textContent }) => textContent.includes(words));
  if (!block) throw new Error(`No block holds "${words}".`);
  return block;
};
const boxOf = (words: string): DOMRect => blockWith(words).getBoundingClientRect();
/**
 * A hidden handle stays in the page and only loses this class, so the class decides.
 */
const handle = (): HTMLElement | null => document.querySelector('.qv-block-handle--visible');
const line = (): HTMLElement | null => document.querySelector('.qv-block-drop-indicator:not([hidden])');
const menu = page.getByTestId('editor-block-menu');

/** Moves the pointer over a block, and gives the middle of the handle that appears. */
async function hover(words: string): Promise<{ readonly x: number; readonly y: number }> {
  // The handle is 22 wide and high, so 11 reaches its middle. Without a handle the result is (11,
  // 11), which lies in the page's padding.
  const { left, top } = boxOf(words);
  await mouse.move(left + 30, top + 5);
  await settled();
  const box = handle()?.getBoundingClientRect();
  return { x: (box?.left ?? 0) + 11, y: (box?.top ?? 0) + 11 };
}

async function grab(words: string): Promise<void> {
  const { x, y } = await hover(words);
  await mouse.press(x, y);
}

test('the handle stays beside its block when the window gets narrower', async () => {
  // The long paragraph wraps into more lines at 400, which pushes `two` down while the mouse
  // rests. The handle has to follow without a mouse move.
  await open(`${'many words '.repeat(40)}\n\ntwo\n`);
  await hover('two');
  await page.viewport(400, 600);
  await settled();
  const { top = 0, bottom = 0 } = handle()?.getBoundingClientRect() ?? {};
  const block = boxOf('two');
  // A precision of -1 allows a difference of less than 5 pixels.
  expect((top + bottom) / 2).toBeCloseTo((block.top + block.bottom) / 2, -1);
});

test('a block is dragged by its handle, and one undo brings it back', async () => {
  const text = 'one\n\ntwo\n\nthree\n\nfour\n';
  await open(text);
  await grab('three');
  const { top, left, width } = boxOf('one');
  // Three pixels below its upper edge the pointer is in the upper half of `one`, so the place
  // before it counts.
  await mouse.move(60, top + 3);
  expect(line()?.getBoundingClientRect()).toMatchObject({ top, left, width });
  expect([...document.querySelectorAll('.qv-block-drag-source')]).toEqual([blockWith('three')]);
  await mouse.release(60, top + 3);
  expect(note.text()).toBe('three\n\none\n\ntwo\n\nfour\n');
  // The release ends the drag and must not count as a click that opens the menu.
  expect([line(), document.querySelector('.qv-block-drag-source'), menu.query()]).toEqual([null, null, null]);
  await note.press('Control+z');
  expect(note.text()).toBe(text);

  // Over a neighbour there is only one way to go, and Escape takes everything back.
  await grab('three');
  // Above `four` is where `three` stands already, so even at the upper edge of `four` the line
  // goes below it.
  await mouse.move(60, boxOf('four').top + 1);
  expect(line()?.getBoundingClientRect().top).toBe(boxOf('four').bottom);
  await userEvent.keyboard('{Escape}');
  expect([line(), document.querySelector('.qv-block-drag-source')]).toEqual([null, null]);
  await mouse.release(60, boxOf('four').top + 1);
  expect(note.text()).toBe(text);
  // The drop was undone and the cancelled drag left no step, so there is nothing more to undo.
  expect(undo(note.view.state)).toBe(false);
});

test.each(['> [!tip]\n> words\n', '| words |\n| - |\n| b |\n', '> # words\n', '- words\n'])(
  'the handle stands beside the first line: %j',
  async (text) => {
    await open(text);
    const { y } = await hover('words');
    // `words` fits on one line, so the middle of its box is the middle of the first line, and `y`
    // is the middle of the handle.
    const { top, height } = note.view.dom.querySelector('p, h1')?.getBoundingClientRect() ?? new DOMRect();
    expect(Math.abs(y - top - height / 2)).toBeLessThan(1.5);
  },
);

test('nothing is dropped into a fold, nor between a folded heading and what it hides', async () => {
  const fold = '<div data-qv-collapsed="true" data-qv-fold="1">\n\n# Fold\n\n</div>\n\nhidden';
  await open(`one\n\n${fold}\n\ntwo\n\nthree\n`);
  await grab('three');
  // The line shows at the heading's lower edge, yet the block lands behind `hidden`, which belongs
  // to the fold.
  const { bottom } = boxOf('Fold');
  await mouse.move(60, bottom - 1);
  expect(line()?.getBoundingClientRect().top).toBe(bottom);
  await mouse.release(60, bottom - 1);
  expect(note.text()).toBe(`one\n\n${fold}\n\nthree\n\ntwo\n`);
});

test.each(['pane', 'page'])('a %s that is too short scrolls under the dragged block', async (scrolling) => {
  const lines = Array.from({ length: 60 }, (_, index) => `line ${index}`);
  await open(`${lines.join('\n\n')}\n`);
  const pane = note.view.dom.closest<HTMLElement>('.qv-note-editor');
  // The pane cuts off what stands further left, so its padding gives the handle room.
  if (scrolling === 'pane') pane?.setAttribute('style', 'height: 400px; overflow-y: auto; padding-left: 40px');
  const scroller = scrolling === 'pane' ? pane : document.scrollingElement;
  const bottom = scrolling === 'pane' ? (pane?.getBoundingClientRect().bottom ?? 0) : 600;
  await grab('line 1');
  await mouse.move(60, bottom - 5);
  // How far there is still to scroll. Without a scroller it is NaN, which is never less than 1, so
  // the poll fails.
  const end = () => (scroller ? scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop : NaN);
  await expect.poll(end).toBeLessThan(1);
  await mouse.release(60, bottom - 5);
  expect(note.text()).toMatch(/line 0\n\nline 2\n[^]*line 1\n/);
  expect(note.text().indexOf('line 1\n')).toBeGreaterThan(note.text().indexOf('line 50'));
});

test('the menu opens by click, right click and key, and acts on its block alone', async () => {
  await open('one\n\ntwo\n\nthree\n');
  const choose = (name: string) => userEvent.click(page.getByRole('menuitem', { name }));

  const { x, y } = await hover('two');
  // Press and release at the same point stay below the drag threshold, so this is a click.
  await mouse.press(x, y);
  await mouse.release(x, y);
  await choose('Move up');
  expect(note.text()).toBe('two\n\none\n\nthree\n');
  expect(note.view.hasFocus()).toBe(true);

  await hover('three');
  await userEvent.click(handle() ?? document.body, { button: 'right' });
  await expect.element(page.getByRole('menuitem', { name: 'Move down' })).toBeDisabled();
  await choose('Duplicate');
  expect(note.text()).toBe('two\n\none\n\nthree\n\nthree\n');

  // Focus from the keyboard moves the handle to the caret's block, so the caret has to be in
  // `one`.
  note.select('one', 'after');
  await hover('one');
  handle()?.focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(menu).toBeVisible();
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Tab}{Enter}');
  expect(note.text()).toBe('two\n\nthree\n\nthree\n');

  // The note changes while the menu is open.
  await hover('two');
  handle()?.click();
  // Typing replaces the block's node, so the menu's block no longer counts as the same one. Delete
  // then leaves the note as it is.
  note.view.dispatch(note.view.state.tr.insertText('new ', 1));
  await choose('Delete');
  expect(note.text()).toBe('new two\n\nthree\n\nthree\n');
});

test('undo on the handle leads back into the note', async () => {
  await open('one\n\ntwo\n');
  note.select('one', 'after');
  await note.type('!');
  await hover('two');
  // The key now reaches the handle and not the text, so the handle has to pass the undo on.
  handle()?.focus();
  await note.press('Control+z');
  expect(note.text()).toBe('one\n\ntwo\n');
  expect(note.view.hasFocus()).toBe(true);
});

test('blocks with controls of their own have no handle, nor has a note that is read only', async () => {
  await open(
    'text\n\n![](data:,)\n\n![](data:,) with text\n\n---\n\n<div data-qv-collapsed="true">\n\n# Folded\n\n</div>\n',
  );
  // Points at the block's middle height and waits, since the handle is shown or hidden in the
  // frame after a mouse move.
  const hasHandle = async (block: Element | undefined) => {
    const { left = 0, top = 0, height = 0 } = block?.getBoundingClientRect() ?? {};
    await mouse.move(left + 50, top + height / 2);
    await settled();
    return handle() !== null;
  };
  const found = [];
  for (const block of [...note.view.dom.children].slice(0, 6)) found.push(await hasHandle(block));
  expect(found).toEqual([true, false, false, true, true, false]);

  // The switch alone redraws nothing. The next mouse move finds the handle off and hides it.
  setBlockHandleEnabled(note.view, false);
  expect(await hasHandle(blockWith('text'))).toBe(false);
  setBlockHandleEnabled(note.view, true);
  expect(await hasHandle(blockWith('with text'))).toBe(true);
  await note.give({ readOnly: true });
  expect(await hasHandle(blockWith('text'))).toBe(false);
});

test('a list item is dragged within its list, whose numbers follow in the same step', async () => {
  const text = 'before\n\n1. one\n2. two\n3. three\n';
  await open(text);
  const item = note.view.dom.querySelectorAll('li')[2];
  // The handle is for top-level blocks only, so the test starts the drag of the item itself.
  const press = (event: MouseEvent) =>
    startBlockHandleDrag(note.view, () => note.view.posAtDOM(item?.firstElementChild ?? document.body, 0), event);
  // Capturing runs this before the handlers further in, and `once` keeps later presses out.
  item?.addEventListener('mousedown', press, { capture: true, once: true });
  const { left = 0, top = 0 } = item?.getBoundingClientRect() ?? {};
  await mouse.press(left + 20, top + 5);
  // Above the list there is nothing of it, so its first place counts.
  await mouse.move(left + 20, boxOf('before').top);
  await mouse.release(left + 20, boxOf('before').top);
  expect(note.text()).toBe('before\n\n1. three\n2. one\n3. two\n');
  // The number is also stored in the item, so the label has to change along with the order.
  expect(note.view.state.doc.child(1).child(0).attrs['label']).toBe('1.');
  undo(note.view.state, note.view.dispatch);
  expect(note.text()).toBe(text);
});
