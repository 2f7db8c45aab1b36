/** Drawings over a note on the phone, drawn with a finger and with the mouse. */
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterEach, expect, test, vi } from 'vitest';

const HUT = 'https://files.example.org/api/storage/hut';

let hand: PhoneInHand;
// Runs after a failed test too. Every test here puts its own phone into `hand` before it opens a
// page.
afterEach(() => hand.close());

/** What the browser refused or could not do, and every address outside the page's own origin. */
const complaints: string[] = [];

/**
 * Needs `hand` to be set. The listeners are attached once the page is open, so what its first load
 * logs or asks for isn't collected.
 */
async function openNote(): Promise<Page> {
  const page = await hand.open();
  await page.setViewportSize({ width: 390, height: 780 });
  // The list is shared by the whole file, so it is emptied at every opening. In the first test,
  // which opens twice, the check at the end therefore covers the second page alone.
  complaints.length = 0;
  page.on('console', (message) => message.type() === 'error' && complaints.push(message.text()));
  page.on('request', (request) => {
    const url = new URL(request.url());
    // `data:` and `blob:` addresses don't start with `http` and are let through. The page's own
    // origin is read anew at every request.
    if (url.protocol.startsWith('http') && url.origin !== new URL(page.url()).origin) complaints.push(url.href);
  });
  return page;
}

/**
 * Returns only when the canvas is there and the engine has the focus. Without that wait a stroke
 * could meet no canvas, and a key such as Control+y could go to the note behind it.
 */
async function openDrawing(page: Page, fields: object = {}): Promise<void> {
  await command(page, 'drawingOpen', fields);
  await page.locator('.qv-drawing-engine canvas').first().waitFor();
  await page.locator('.excalidraw:focus').waitFor();
}

/**
 * Role names are otherwise matched as parts and without regard to case, so `Insert` would also
 * find the button "Make it smaller and insert".
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const status = (page: Page, text: string) => page.getByTestId('drawing-save-status').getByText(text).waitFor();

/** Draws with a finger from the left to the right. */
async function drawLine(page: Page, y: number): Promise<void> {
  // A drag by touch goes through the browser's debugging protocol, for Playwright's own
  // touchscreen can do no more than tap.
  const browser = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', { x: 80, y });
  // The line zigzags by 20 px: with `y` = 300 it is at 320 for `x` = 100, at 300 for `x` = 120, at
  // 320 again for 140. It stays between `y` and `y` + 20, so strokes 100 px apart don't touch and
  // are counted singly.
  for (let x = 100; x <= 300; x += 20) await touch('touchMove', { x, y: y + (x % 40) });
  await touch('touchEnd');
  await browser.detach();
}

/** The widths of the lines that cross the middle of the paper, from the uppermost one down. */
function lineWidths(page: Page): Promise<number[]> {
  // Reads a single column of pixels, so a line that doesn't reach the middle isn't seen, and two
  // that touch there count as one. Without a canvas the result is an empty list.
  return page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('.excalidraw__canvas.static');
    const { width = 0, height = 0 } = canvas ?? {};
    const { data = [] } = canvas?.getContext('2d')?.getImageData(width / 2, 0, 1, height) ?? {};
    // Every pixel has four bytes, and the first, its red, decides: below 100 is ink. A transparent
    // pixel reads 0 and would count as ink too, so this relies on paper that is painted light.
    const rows = Array.from({ length: height }, (_, row) => ((data[row * 4] ?? 255) < 100 ? '#' : ' ')).join('');
    // A column of `  ##  ### ` gives the runs 2 and 3, which are 1 and 1.5 CSS pixels on a screen
    // with a ratio of 2.
    return (rows.match(/#+/g) ?? []).map((line) => line.length / devicePixelRatio);
  });
}

const countLines = async (page: Page) => (await lineWidths(page)).length;

test('strokes outlive the page, each is a step to undo, and the note gets a picture that can be drawn on again', async () => {
  hand = await phoneWithNote('Above\n\nBelow\n');
  let page = await openNote();
  await openDrawing(page);
  for (const y of [300, 400, 500]) await drawLine(page, y);
  // The kill may come only after this, or the last stroke might not have been kept yet.
  await status(page, 'Kept on this device');
  await hand.kill();

  page = await openNote();
  // The caret is moved to the last paragraph and the note is changed before the drawing is opened
  // again. The picture is still expected below "Above", where the drawing was begun, and not at
  // the caret.
  await page.getByText('Below').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' it');
  await openDrawing(page);
  await page.getByText('Your unfinished drawing is back').waitFor();
  await press(page, 'Continue');
  await vi.waitFor(async () => expect(await countLines(page)).toBe(3));
  // The strokes come from a page that is dead, and yet each goes singly: 3, 2, 1, and then 2 again
  // after the redo.
  await press(page, 'Undo');
  await vi.waitFor(async () => expect(await countLines(page)).toBe(2));
  await press(page, 'Undo');
  await vi.waitFor(async () => expect(await countLines(page)).toBe(1));
  await page.keyboard.press('Control+y');
  await vi.waitFor(async () => expect(await countLines(page)).toBe(2));

  await press(page, 'Insert');
  await page.locator('.qv-phone-drawing').waitFor({ state: 'detached' });
  const picture = /^Above\n\n!\[Drawing\]\(\S+\.png#w=640 "quenvarlis-drawing:[\w-]+"\)\n\nBelow it\n$/;
  expect(await noteText(page)).toMatch(picture);
  // Read without waiting: by the time the drawing has closed, the file has the picture as well as
  // the screen.
  expect(hand.file()).toMatch(picture);

  await page.getByAltText('Drawing').click();
  // Changes the picture's description, which the last check expects to outlast the second saving.
  await command(page, 'AND-198', { value: 'Two lines' });
  // With `image` the selected picture itself is opened. Its two strokes are there, as is the
  // heading for editing, while a picture without strokes of its own gets "Annotate image" in the
  // next test.
  await openDrawing(page, { image: true });
  await page.getByRole('heading', { name: 'Edit drawing' }).waitFor();
  await vi.waitFor(async () => expect(await countLines(page)).toBe(2));
  await drawLine(page, 600);
  await vi.waitFor(async () => expect(await countLines(page)).toBe(3));
  await press(page, 'Save');
  await page.locator('.qv-phone-drawing').waitFor({ state: 'detached' });
  // Takes every piece that begins with an exclamation mark, up to the end of its line. One entry
  // means that saving has replaced the picture and not added a second one.
  expect((await noteText(page))?.match(/!.*/g)).toEqual([
    expect.stringMatching(/^!\[Two lines\]\(\S+ "quenvarlis-drawing:[\w-]+"\)$/),
  ]);
  expect(complaints).toEqual([]);
});

test('a picture of the note is drawn on without asking any other server, and the app’s back command closes once', async () => {
  hand = await phoneWithNote(`![A hut](${HUT})\n`);
  const page = await openNote();
  await page.getByAltText('A hut').click();
  await openDrawing(page, { image: true });
  await page.getByRole('heading', { name: 'Annotate image' }).waitFor();
  await drawLine(page, 400);
  await press(page, 'Save');
  await page.locator('.qv-phone-drawing').waitFor({ state: 'detached' });
  expect(await noteText(page)).toMatch(/^!\[A hut\]\(https:\S+\.png\S* "quenvarlis-drawing:\S+"\)\n$/);
  expect(complaints).toEqual([]);

  await openDrawing(page);
  // Drops what opening the drawing has sent, so that the answers below stem from the back command
  // alone.
  await page.evaluate(() => void (messagesToApp.length = 0));
  await command(page, 'drawingBack');
  // `count` doesn't wait, so the drawing has to be gone as soon as the command is done. A second
  // closing would make the list below `[false, false]`.
  expect(await page.locator('.qv-phone-drawing').count()).toBe(0);
  const answers = (await messagesOf(page)).filter(({ payload }) => payload['type'] === 'drawing');
  expect(answers.map(({ payload }) => payload['open'])).toEqual([false]);

  // It would open nothing.
  const toDrawing = page.locator('.qv-image-drawing');
  await toDrawing.waitFor();
  await command(page, 'editable', { value: false });
  await toDrawing.waitFor({ state: 'hidden' });
});

test('a drawing that is too wide is refused, and can be inserted smaller', async () => {
  hand = await phoneWithNote('Note\n');
  const page = await openNote();
  await openDrawing(page);
  await page.mouse.move(200, 400);
  await page.keyboard.down('Control');
  // Zooms out until the page shows 10 %. At that scale the 600 px of the stroke below are about
  // 6000 px of the drawing.
  for (let turn = 0; turn < 12; turn += 1) await page.mouse.wheel(0, 100);
  await page.keyboard.up('Control');
  await page.getByText('10 %').waitFor();
  // The phone's 390 px would leave no room for a stroke that ends at 700.
  await page.setViewportSize({ width: 800, height: 780 });
  await page.mouse.move(100, 400);
  await page.mouse.down();
  await page.mouse.move(700, 410, { steps: 5 });
  await page.mouse.up();
  await press(page, 'Insert');
  await press(page, 'Make it smaller and insert');
  await page.locator('.qv-phone-drawing').waitFor({ state: 'detached' });
  expect(await noteText(page)).toContain('quenvarlis-drawing:');
});

test('a finger draws as the mouse does, also with the hand on the paper, and what was pushed away comes back', async () => {
  hand = await phoneWithNote('Note\n');
  const page = await openNote();
  await openDrawing(page);
  await page.mouse.move(80, 300);
  await page.mouse.down();
  // As fast as the finger: a slower line is wider.
  await page.mouse.move(300, 300, { steps: 22 });
  await page.mouse.up();
  await vi.waitFor(async () => expect(await countLines(page)).toBe(1));

  const browser = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints });
  const finger = (x: number) => ({ id: 1, x, y: 450, force: 1 });
  const palm = (x: number) => ({ id: 2, x, y: 600, force: 1 });
  await touch('touchStart', finger(80));
  for (let x = 100; x <= 180; x += 10) await touch('touchMove', finger(x));
  // The palm comes down in the middle of the stroke. The finger is listed again under its own id
  // at 180, where the last move left it, so the palm alone is new.
  await touch('touchStart', finger(180), palm(200));
  for (let x = 190; x <= 300; x += 10) await touch('touchMove', finger(x), palm(x));
  await touch('touchEnd', palm(300));
  await touch('touchEnd');
  // The middle of the paper, 195, lies just past the place where the palm came down. A second line
  // there shows that the finger's stroke went on.
  await vi.waitFor(async () => expect(await countLines(page)).toBe(2));
  // The uppermost comes first: the mouse drew at 300, the finger at 450.
  const [byMouse = 0, byFinger = 0] = await lineWidths(page);
  expect(Math.abs(byFinger - byMouse)).toBeLessThanOrEqual(2);

  await page.mouse.move(200, 400);
  await page.mouse.wheel(0, 3000);
  await vi.waitFor(async () => expect(await countLines(page)).toBe(0));
  await press(page, '100 %');
  await vi.waitFor(async () => expect(await countLines(page)).toBe(2));
});
