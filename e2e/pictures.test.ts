/** Pictures pasted on the phone, through the browser's own clipboard. The page can't reach the cloud: they stay in the note. */
import { messagesOf, noteText, type PhoneInHand, phoneWithNote } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterEach, expect, test, vi } from 'vitest';

let hand: PhoneInHand;
afterEach(() => hand.close());

/** Copies a picture of this many pixels a side and pastes it. Each pixel takes three bytes, for none is like another. */
async function pastePicture(page: Page, side: number): Promise<void> {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(async (size) => {
    const canvas = new OffscreenCanvas(size, size);
    const pixels = new ImageData(size, size);
    for (let at = 0; at < pixels.data.length; at += 1) pixels.data[at] = at % 4 === 3 ? 255 : Math.random() * 256;
    canvas.getContext('2d')?.putImageData(pixels, 0, 0);
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': canvas.convertToBlob() })]);
  }, side);
  await page.keyboard.press('Control+v');
}

test('a picture that is too large for the note is refused in words', async () => {
  hand = await phoneWithNote('Start\n');
  const page = await hand.open();
  await page.keyboard.press('Control+End');
  await pastePicture(page, 500);
  const errors = async () => (await messagesOf(page)).filter(({ payload }) => payload['type'] === 'error');
  await vi.waitFor(async () => expect(JSON.stringify(await errors())).toMatch(/max 600 KB without upload/));
  expect(await noteText(page)).toBe('Start\n');
});

test('however soon the page dies, the note holds the whole picture or none', async () => {
  hand = await phoneWithNote('Start\n');
  let widths: readonly number[] = [];
  for (const delay of [150, 300, 2_000]) {
    const page = await hand.open();
    await page.keyboard.press('Control+End');
    await pastePicture(page, 300);
    await new Promise((resolve) => setTimeout(resolve, delay));
    await hand.kill();
    widths = await widthsOfPictures(await hand.open());
    expect(widths.filter((width) => width !== 300)).toEqual([]);
    await hand.kill();
  }
  expect(widths).not.toEqual([]);
}, 60_000);

/** Fails for a picture that lacks a part. */
function widthsOfPictures(page: Page): Promise<number[]> {
  return page.evaluate(async () => {
    const pictures = [...document.querySelectorAll<HTMLImageElement>('.ProseMirror img[src]')];
    await Promise.all(pictures.map((picture) => picture.decode()));
    return pictures.map(({ naturalWidth }) => naturalWidth);
  });
}
