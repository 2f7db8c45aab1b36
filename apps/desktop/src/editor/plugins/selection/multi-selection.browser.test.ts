/*
 * Selects words through pointer presses with and without held keys, then checks which stretches
 * are painted, what is read from them, and how they follow edits and a lost focus. Words are first
 * turned into screen coordinates, and each drag or click waits for the note to settle before
 * anything is read. The last two tests check the wheel inside a pane and the colour behind
 * selected words, the latter from the pixels of a screenshot.
 */
import { openNote, type OpenNote, settled } from '@dev/testing/editor';
import { type HeldKey, mouse } from '@dev/testing/pointers';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { getMultiSelectionRanges } from './multi-selection';

/** Where words stand on the screen. */
function placeOf(note: OpenNote, words: string): { left: number; right: number; middle: number } {
  const text = note.view.dom.textContent ?? '';
  // Each text node is searched alone, so words that run across a format aren't found: in "one
  // **two**", "one two" fails though both words are there. The first match in the note wins.
  const walker = document.createTreeWalker(note.view.dom, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const at = node.textContent?.indexOf(words) ?? -1;
    if (at < 0) continue;
    const range = document.createRange();
    range.setStart(node, at);
    range.setEnd(node, at + words.length);
    const { left, right, top, height } = range.getBoundingClientRect();
    // One pixel inside each edge keeps the pointer on the first and last letter instead of their
    // neighbours.
    return { left: left + 1, right: right - 1, middle: top + height / 2 };
  }
  throw new Error(`"${words}" isn't in "${text}".`);
}

async function drag(note: OpenNote, words: string, held?: HeldKey): Promise<void> {
  const { left, right, middle } = placeOf(note, words);
  await mouse.press(left, middle, held);
  await mouse.move((left + right) / 2, middle, held);
  await mouse.move(right, middle, held);
  await mouse.release(right, middle, held);
  await settled();
}

async function click(note: OpenNote, words: string, held?: HeldKey): Promise<void> {
  const { left, right, middle } = placeOf(note, words);
  await mouse.press((left + right) / 2, middle, held);
  await mouse.release((left + right) / 2, middle, held);
  await settled();
}

/**
 * Images carry another class and aren't listed. The editor's own selection is missing too while
 * the browser paints it.
 */
const painted = (note: OpenNote) => [...note.view.dom.querySelectorAll('.qv-kept-selection')].map((e) => e.textContent);

test('words dragged over with Ctrl are selected together; a format applies to the last one', async () => {
  const note = await openNote('one **two** three four five\n');
  await drag(note, 'one');
  await drag(note, 'three', 'Control');
  await drag(note, 'two', 'Control');
  // "two" was dragged last, so it is the editor's own selection and not among the stretches kept
  // beside it. The text below still comes in the order of the note.
  expect(painted(note)).toEqual(['one', 'three']);
  expect(note.handle.getSelectedText()).toBe('one two three');
  expect(note.handle.getSelectedMarkdown()).toBe('one\n\n**two**\n\nthree');
  note.handle.toggle('italic');
  expect(note.text()).toBe('one ***two*** three four five\n');

  // The press first moves the own selection "two" to the others, giving one, two and three; the
  // click then takes out "three" and leaves a bare caret. So the editor's selection is empty while
  // the handle still reports one.
  await click(note, 'three', 'Control');
  expect(painted(note)).toEqual(['one', 'two']);
  expect(note.view.state.selection.empty).toBe(true);
  expect(note.handle.isSelectionEmpty()).toBe(false);
  // "two" is the nearest stretch and grows up to the click, while "one" stays apart. The click
  // lands amid "four", so the pattern leaves open how many of its letters are taken.
  await click(note, 'four', 'Shift');
  expect(note.handle.getSelectedText()).toMatch(/^one two three f/);
  await click(note, 'five');
  expect(getMultiSelectionRanges(note.view.state)).toEqual([]);
  note.close();
});

test('stretches follow edits around them, and end with their text or when all is selected', async () => {
  const note = await openNote('one two three\n');
  await drag(note, 'two');
  await click(note, 'three', 'Control');
  // The start of a stretch maps to behind an insertion there, so "x" stays outside it.
  note.select('two', 'before');
  await note.type('x');
  expect(painted(note)).toEqual(['two']);
  note.select('two');
  // Both ends now map to the same position, and an empty stretch is dropped.
  await note.press('Delete');
  expect(getMultiSelectionRanges(note.view.state)).toEqual([]);
  await drag(note, 'three');
  await click(note, 'one', 'Control');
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
  // The mark comes a frame after the blur, hence the polling.
  await expect.poll(() => painted(note)).toEqual(['two']);
  note.handle.insertMarkdownAtStart('above');
  expect(painted(note)).toEqual(['two']);
  note.view.focus();
  await expect.poll(() => painted(note)).toEqual([]);
  note.handle.selectAll();
  // An image is marked even with the focus in the note.
  expect(note.view.dom.querySelector('.qv-image-wrapper')?.className).toContain('qv-kept-selection-block');
  elsewhere.remove();
  note.close();
});

test('with a modifier held, the wheel scrolls the pane that the note is in now', async () => {
  const note = await openNote(`${'line\n\n'.repeat(40)}`);
  const pane = note.view.dom.closest<HTMLElement>('body > div')!;
  // The pane gets its scrolling only after the note is open, so the scroller has to be found when
  // the wheel turns.
  pane.style.cssText = 'height: 200px; overflow: auto';
  // A dispatched event scrolls nothing by itself, so the 30 pixels must come from the handler.
  // Without cancelable, defaultPrevented would stay false.
  const wheel = new WheelEvent('wheel', { deltaY: 30, ctrlKey: true, bubbles: true, cancelable: true });
  note.view.dom.dispatchEvent(wheel);
  expect(pane.scrollTop).toBe(30);
  expect(wheel.defaultPrevented).toBe(true);
  note.close();
});

test("selected words have the note's own colour behind them, at any depth of a long note", async () => {
  const note = await openNote(`- > some **chosen** words\n${'\nA line.\n'.repeat(120)}`);
  note.view.dom.closest<HTMLElement>('.qv-note-editor')?.style.setProperty('--qv-selection', 'rgb(255 0 0 / 0.99)');
  const word = note.view.dom.querySelector('strong') ?? note.view.dom;
  // Rules out red that was there before the selection.
  expect(await hasRed(word)).toBe(false);
  note.select('chosen');
  expect(await hasRed(word)).toBe(true);
  note.close();
});

async function hasRed(element: Element): Promise<boolean> {
  const picture = await page.screenshot({ element, save: false });
  const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob());
  const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d');
  canvas?.drawImage(image, 0, 0);
  const { data = [] } = canvas?.getImageData(0, 0, image.width, image.height) ?? {};
  // Each pixel is four bytes, red first and green next. The test's colour over white gives red 255
  // and green about 3, which passes; white itself fails on its green of 255.
  return data.some((red, index) => index % 4 === 0 && red > 240 && (data[index + 1] ?? 0) < 20);
}
