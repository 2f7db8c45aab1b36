/** Pictures of a note on the phone: the app's menu and gallery, and what shows when one can't be loaded. */
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote, tap } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

const HUT = 'https://files.example.org/api/storage/hut';
const LAKE = 'https://files.example.org/api/storage/lake';
const SHOT = 'quenvarlis-meeting-shot:rec:1500';
/**
 * The two pictures differ on purpose: the hut has a width and a caption in front of its marker,
 * the lake has neither and just a marker for a title.
 */
const NOTE = `First

![A hut](${HUT}#w=400 "Hut ${SHOT}")

Between

![A lake](${LAKE} "quenvarlis-drawing:7")

Last
`;

/**
 * One page serves all the tests, so beforeEach puts the same note back, whatever the test before
 * made of it.
 */
let hand: PhoneInHand;
let page: Page;
beforeAll(async () => {
  hand = await phoneWithNote(NOTE);
  page = await hand.open();
});
afterAll(() => hand.close());
beforeEach(async () => {
  await command(page, 'flush');
  await command(page, 'content', { value: NOTE });
  // Pictures that are still loading could change the layout, and a tap would then miss.
  await page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLImageElement>('.qv-image-frame img')].every((image) => image.naturalWidth > 0),
  );
});

/** Selects a picture with a finger. */
async function select(name: string): Promise<void> {
  const picture = page.getByAltText(name);
  // The box is measured within the visible part of the page, so the picture has to be scrolled
  // into view before its middle is worked out.
  await picture.scrollIntoViewIfNeeded();
  const { x = 0, y = 0, width = 0, height = 0 } = (await picture.boundingBox()) ?? {};
  await tap(page, { x: x + width / 2, y: y + height / 2 });
  // The commands that follow act on the selected picture, so the selection must have arrived
  // first.
  await page.locator('.ProseMirror-selectednode').getByAltText(name).waitFor();
}

/** What the page tells the app about a command, all but its edits. */
async function run(id: string, fields: object = {}): Promise<object[]> {
  // The list is emptied in place, so that the page goes on adding to the same one and just the
  // messages of this command are read.
  await page.evaluate(() => void (messagesToApp.length = 0));
  await command(page, id, fields);
  return (await messagesOf(page)).filter(({ kind }) => kind === 'event').map(({ payload }) => payload);
}

/**
 * A dot doesn't match a line break, so this is the picture's Markdown up to the end of its line,
 * or undefined when no picture has that name.
 */
const image = async (name: string) => new RegExp(`!\\[${name}\\].*`).exec((await noteText(page)) ?? '')?.[0];

test('a picture gets another size and a caption, which leaves the markers in its title', async () => {
  await select('A hut');
  await command(page, 'AND-196', { value: 300 });
  await command(page, 'AND-198', { value: 'Our hut' });
  expect(await image('A hut')).toBe(`![A hut](${HUT}#w=300 "Our hut ${SHOT}")`);
  await select('A lake');
  await command(page, 'AND-196');
  await command(page, 'AND-198', { value: 'Our lake' });
  // Without a value the width becomes 320. The lake has no caption in its title, so the new one
  // goes into the alt text, which is why the picture is looked up by its new name.
  expect(await image('Our lake')).toBe(`![Our lake](${LAKE}#w=320 "quenvarlis-drawing:7")`);
});

test('the app copies the selected picture, under the name that people gave it', async () => {
  await select('A hut');
  // The address comes without the width behind "#", and the name is the caption without the
  // marker.
  const file = { type: 'noteFile', url: HUT, name: 'Hut', mime: '', copy: true };
  expect(await run('AND-117')).toContainEqual(file);
});

test("the app's crop leaves the visible part as wide as the picture was, and comes back as it was given", async () => {
  await select('A hut');
  const none = { left: 0, top: 0, right: 0, bottom: 0 };
  const [asked] = await run('imageCrop');
  expect(asked).toMatchObject({ type: 'imageCrop', src: HUT, crop: none });
  const crop = { ...none, left: 0.2, bottom: 0.5 };
  await command(page, 'AND-197', { ...asked, value: crop });
  // The visible part stays 400 wide: with a fifth cut off on the left, the whole picture has to be
  // 400 / 0.8 = 500. The cuts are written in ten-thousandths as left, top, right, bottom, so 0.2
  // becomes 2000 and 0.5 becomes 5000.
  expect(await image('A hut')).toContain('#w=500&h=313&c=2000,0,0,5000 ');
  await expect.poll(() => run('imageCrop')).toContainEqual(expect.objectContaining({ crop }));

  await command(page, 'AND-196', { value: 200 });
  // The size asked for is again that of the visible part: 200 / 0.8 = 250. The height halves along
  // with the width, from 313 to 156.5, written as 157.
  expect(await image('A hut')).toContain('#w=250&h=157&c=2000,0,0,5000 ');
  await command(page, 'AND-197', { ...asked, value: none });
  // Without a crop the whole picture takes the visible width, and the height and the cuts vanish
  // from the address.
  expect(await image('A hut')).toContain('#w=200 ');
  // Position 0 isn't where the hut stands, so the crop is refused with a message.
  const failures = await run('AND-197', { ...asked, pos: 0, value: crop });
  expect(failures).toContainEqual(expect.objectContaining({ message: 'selection_changed' }));
});

test('the gallery walks round the pictures of the note and keeps its zoom in bounds', async () => {
  await select('A lake');
  const shown = async (value: number, fields = {}) => {
    const events = await run('gallery', { value, ...fields });
    return events.find((event) => 'index' in event);
  };
  const width = () => page.locator('.editor-gallery img').evaluate((element) => element.getBoundingClientRect().width);
  // The index counts from 1 and the gallery starts at the selected picture. Going on from 2 of 2
  // leads to 1, and going back from there leads to 2 again.
  expect(await shown(199)).toEqual({ type: 'gallery', index: 2, total: 2, title: 'A lake' });
  expect(await shown(200)).toMatchObject({ index: 1, title: 'Hut' });
  expect(await shown(200, { previous: true })).toMatchObject({ index: 2 });
  await expect.poll(width).toBe(960);
  for (let step = 0; step < 20; step += 1) await shown(201);
  // Twenty steps of enlarging end at five times the first width, 5 × 960 = 4800.
  await expect.poll(width).toBe(4800);
  await shown(203);
  await expect.poll(width).toBe(960);
  expect(await run('AND-1266')).toContainEqual(expect.objectContaining({ type: 'gallery', index: 2 }));
  // The added number changes the address, so the browser has to ask for the picture again.
  expect(await page.locator('.editor-gallery img').getAttribute('src')).toMatch(/&retry=\d+$/);
  await command(page, 'closeGallery');
  expect(await page.locator('.editor-gallery').count()).toBe(0);

  await command(page, 'content', { value: 'No pictures\n' });
  const events = await run('gallery', { value: 199 });
  expect(events).toContainEqual({ type: 'galleryUnavailable' });
  expect(events).toContainEqual(expect.objectContaining({ message: 'This note has no images.' }));
});

test('an attached picture that fails can be loaded again from its tile', async () => {
  await page.route('**/media?*', (route) => route.fulfill({ status: 500 }));
  // An address of its own, so that no picture loaded by an earlier test can show in place of the
  // failing one.
  const attributes = { name: 'Hut', size: '', mime: 'image/png', source: 'upload', url: `${HUT}-3` };
  const data = Object.entries(attributes).map(([name, value]) => ` data-${name}="${value}"`);
  const file = `<div class="qv-attachment" data-quenvarlis-block="attachment"${data.join('')}></div>`;
  await command(page, 'content', { value: `${file}\n` });
  const tile = page.locator('.qv-attachment-tile');
  const retry = tile.getByRole('button', { name: 'Could not load the image. Retry' });
  await retry.waitFor();
  const [around, button] = [await tile.boundingBox(), await retry.boundingBox()];
  // The button's upper edge must lie above the tile's lower edge, so that it isn't pushed out of
  // the tile.
  expect(button?.y).toBeLessThan((around?.y ?? 0) + (around?.height ?? 0));
  // The failure is lifted before the retry, so the second attempt can succeed.
  await page.unroute('**/media?*');
  await retry.click();
  await tile.locator('img').waitFor();
  expect(await retry.count()).toBe(0);
});

test('a picture that fails can be loaded again, but not one of another site', async () => {
  await page.route('**/media?*', (route) => route.fulfill({ status: 500 }));
  const elsewhere = 'https://example.org/x.png';
  await command(page, 'content', { value: `![New](${HUT}-2)\n\n![Elsewhere](${elsewhere})\n` });
  const retry = page.getByRole('button', { name: 'Could not load the image. Retry' });
  await retry.waitFor();
  await page.getByText('This image is outside your account.').waitFor();
  // Counted after both messages have appeared, so the single button can belong only to the picture
  // under the account's own address.
  expect(await retry.count()).toBe(1);
  await page.unroute('**/media?*');
  await retry.click();
  await page.waitForFunction(() => (document.querySelector('img[alt=New]') as HTMLImageElement).naturalWidth > 0);
  expect(await retry.count()).toBe(0);
  // Neither the failure nor the retry may leave a trace in the note: both addresses are as they
  // were given.
  expect(await noteText(page)).toBe(`![New](${HUT}-2)\n\n![Elsewhere](${elsewhere})\n`);
});
