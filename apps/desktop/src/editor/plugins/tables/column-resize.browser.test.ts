/*
 * Drags and double-clicks the borders of a real table in the browser and compares the header
 * widths measured before and after. Each test opens a fresh note in a viewport of fixed size, so
 * no width carries over. Where the Markdown is compared as well, it shows that widths don't reach
 * the text.
 */
import { type OpenNote, openNote } from '@dev/testing/editor';
import { mouse, touch } from '@dev/testing/pointers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';

const TEXT = 'top\n\n|Item|Price|Q|\n|-|-:|-|\n|Ferry to the island|1|3|\n|Hut|10|2|\n';

let note: OpenNote;
beforeEach(async () => {
  await page.viewport(800, 600);
  note = await openNote(TEXT);
});
afterEach(async () => {
  await mouse.release(5, 5);
  note.close();
});

const headers = () => Array.from(note.view.dom.querySelectorAll('th'), (cell) => cell.getBoundingClientRect());
const widths = () => headers().map(({ width }) => Math.round(width));
const borderOf = (column: number) => {
  const { right = 0, top = 0 } = headers()[column] ?? {};
  return [right, top + 8] as const;
};

test('a border is dragged with the mouse; Escape gives the column back, and no column gets lost', async () => {
  const [item, price, qty] = widths();
  const [x, y] = borderOf(1);
  // Four pixels past the border is still within the mouse's reach of 6. From x + 4 to x - 26 makes
  // -30, which this column alone loses.
  await mouse.press(x + 4, y);
  await mouse.move(x - 26, y);
  expect(widths()).toEqual([item, (price ?? 0) - 30, qty]);
  await note.press('Escape');
  expect(widths()).toEqual([item, price, qty]);
  await mouse.release(x, y);

  await mouse.press(x + 4, y);
  // The pull is longer than the column is wide, so the width stops at the minimum of 25.
  await mouse.move(5, y);
  await mouse.release(5, y);
  expect(widths()).toEqual([item, 25, qty]);
  expect(note.text()).toBe(TEXT);
  note.handle.undo();
  expect(widths()).toEqual([item, price, qty]);
  expect(note.text()).toBe(TEXT);
});

test('a finger taps at a border and then drags it', async () => {
  const [item = 0] = widths();
  const [x, y] = borderOf(0);
  // The tap, 8 pixels off, is within a finger's reach of 16 and brings the handle. The drag then
  // runs from x + 3 to x + 43, which makes 40.
  await touch('touchStart', { x: x - 8, y });
  await touch('touchEnd');
  await touch('touchStart', { x: x + 3, y });
  await touch('touchMove', { x: x + 13, y });
  await touch('touchMove', { x: x + 43, y });
  await touch('touchEnd');
  expect(widths()[0]).toBe(item + 40);
});

test('columns are fitted to what they hold or made equal, and the text of the note stays as it is', async () => {
  note.select('Hut');
  note.handle.setUniformTableColumns();
  expect(new Set(widths()).size).toBe(1);
  const [, equal] = widths();
  const border = note.view.dom.querySelectorAll('td')[0]?.getBoundingClientRect() ?? new DOMRect();
  const doubleClick = (x: number) =>
    note.view.dom
      .querySelector('td')
      ?.dispatchEvent(new MouseEvent('dblclick', { bubbles: true, cancelable: true, clientX: x, clientY: border.top }));
  // A double click counts up to 10 pixels inside the right border: at 11 nothing changes, at 9 the
  // column is fitted.
  doubleClick(border.right - 11);
  expect(widths()[0]).toBe(equal);
  doubleClick(border.right - 9);
  expect(widths()[0]).toBeLessThan(equal ?? 0);
  note.handle.autoFitTableColumns();
  expect(widths().slice(1)).toEqual([expect.any(Number), 56]);
  expect(note.text()).toBe(TEXT);

  note.select('Hut', 'after');
  await note.type('s');
  expect(widths()[2]).toBe(56);
  expect(note.text()).toContain('| Huts ');
});
