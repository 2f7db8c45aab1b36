/** What the app does with whole blocks, and that each of it is stored before the page can die. */
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote, tap } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';

/** A block that only the desktop can edit, and one whose text the phone can. */
const CARD = '<div class="qv-processing-block" data-job="7">Two   minutes left</div>';
const CALLOUT = '<aside class="qv-callout"><p>Hello</p></aside>';

let hand: PhoneInHand;
afterEach(() => hand.close());

/**
 * Sets the shared hand, which stored and afterEach use. A test opens one note, because only the
 * latest hand is closed.
 */
async function openNote(text: string): Promise<Page> {
  hand = await phoneWithNote(text);
  return hand.open();
}

/**
 * The flush comes first so that the file holds the latest change; read without it, the file could
 * be a step behind.
 */
const stored = async (page: Page) => {
  await command(page, 'flush');
  return hand.file();
};

/**
 * Collects the errors of the page so far, not just the last one, so two refused commands give two
 * entries.
 */
const errors = async (page: Page) =>
  (await messagesOf(page))
    .filter(({ payload }) => payload['type'] === 'error')
    .map(({ payload }) => payload['message']);

/**
 * Blank lines between blocks and one line break at the end are how the page stores a note. The
 * texts can therefore be compared exactly, down to the three spaces inside the card.
 */
const note = (...blocks: string[]) => `${blocks.join('\n\n')}\n`;

test('the block at the caret moves, is duplicated and deleted as a whole; a crash takes none of it back', async () => {
  const page = await openNote(note('One', CARD, 'Two', CALLOUT, 'End'));
  const card = page.getByRole('note').first();
  // Each step starts from the note that the one before it left. The expected texts show what the
  // ids do: 098 moves up, 099 down, 100 duplicates and 101 deletes. The second 098 finds the card
  // at the top already and changes nothing, without an error.
  const steps = [
    [card, 'AND-098', note(CARD, 'One', 'Two', CALLOUT, 'End')],
    [card, 'AND-098', note(CARD, 'One', 'Two', CALLOUT, 'End')],
    [card, 'AND-100', note(CARD, CARD, 'One', 'Two', CALLOUT, 'End')],
    // The copy has the selection.
    [null, 'AND-099', note(CARD, 'One', CARD, 'Two', CALLOUT, 'End')],
    [page.getByText('Hello'), 'AND-098', note(CARD, 'One', CARD, CALLOUT, 'Two', 'End')],
    [page.getByText('Hello'), 'AND-100', note(CARD, 'One', CARD, CALLOUT, CALLOUT, 'Two', 'End')],
    [page.getByText('One'), 'AND-101', note(CARD, CARD, CALLOUT, CALLOUT, 'Two', 'End')],
    [card, 'AND-101', note(CARD, CALLOUT, CALLOUT, 'Two', 'End')],
  ] as const;
  for (const [block, id, expected] of steps) {
    // The step with null clicks nowhere, so its command acts on what the duplication left
    // selected. Moving that second card down gives card, One, card.
    await block?.click();
    await command(page, id);
    expect(await stored(page)).toBe(expected);
  }
  expect(await errors(page)).toEqual([]);

  await page.getByText('Two', { exact: true }).click();
  await page.keyboard.press('End');
  // The copy of 'Two' takes the caret along, even when it moves above the original. That is why
  // the exclamation mark ends up in the upper one.
  await command(page, 'AND-100');
  await command(page, 'AND-098');
  await page.keyboard.type('!');
  // No flush comes before this, so what is found on reopening is what the page had stored by
  // itself.
  await hand.kill();
  const reopened = await hand.open();
  expect(await stored(reopened)).toBe(note(CARD, CALLOUT, CALLOUT, 'Two!', 'Two', 'End'));
});

test('a selected block is taken as a whole, and the last one leaves an empty line to write in', async () => {
  const page = await openNote(note('- a\n- b', CARD));
  await page.getByText('b', { exact: true }).click();
  // The caret is in 'b', yet the whole list is selected: Backspace then takes both items and
  // leaves the card alone.
  await command(page, 'selectBlock');
  await page.keyboard.press('Backspace');
  expect(await stored(page)).toBe(note(CARD));
  // No letter takes the place of a card that was only tapped.
  await page.getByRole('note').click();
  await page.keyboard.type('x');
  expect(await stored(page)).toBe(note(CARD));
  await command(page, 'AND-101');
  await command(page, 'editable', { value: true });
  await page.keyboard.type('New');
  // The card was the last block. A note of nothing but the typed word shows that an empty
  // paragraph took its place.
  expect(await stored(page)).toBe('New\n');
});

/**
 * The block that follows this heading belongs to the fold, although it stands outside the div. In
 * the tests that is 'Hidden'.
 */
const FOLDED = '<div data-qv-collapsed="true" data-qv-fold="1">\n\n## Folded\n\n</div>';

test('no block moves into a fold, and none leaves it', async () => {
  const text = note('One', FOLDED, 'Hidden', 'Two');
  const page = await openNote(text);
  // Above 'Two' stands 'Hidden', so one step up would put it inside the fold. 'One' going down
  // would get there from the other side. Both are refused and the text stays as it is.
  await page.getByText('Two').click();
  await command(page, 'AND-098');
  await page.getByText('One').click();
  await command(page, 'AND-099');
  expect(await errors(page)).toEqual(Array(2).fill('Expand the heading before moving this block.'));
  expect(await stored(page)).toBe(text);
});

test('the block at the caret follows the finger that the app sees, over folds and past the edge of the screen', async () => {
  const lines = Array.from({ length: 40 }, (_, index) => `Line ${index}`);
  const page = await openNote(note('One', CARD, FOLDED, 'Hidden', 'Two', ...lines));
  // Gives a point inside the block: 0.1 is near its upper edge, 0.5 in the middle, 0.9 near the
  // lower edge. Whether a block lands before or after another depends on that part.
  const at = async (text: string, part: number) => {
    const box = await page.getByText(text, { exact: true }).boundingBox();
    return { x: 60, y: (box?.y ?? 0) + (box?.height ?? 0) * part };
  };
  const line = page.locator('.qv-block-drop-indicator');
  await page.getByText('One', { exact: true }).click();
  // Over the dragged block itself there is nowhere to drop, so no line is shown.
  await command(page, 'previewBlockAt', await at('One', 0.5));
  expect(await line.isVisible()).toBe(false);
  await command(page, 'previewBlockAt', await at('Desktop block', 0.1));
  expect(await line.isVisible()).toBe(true);
  await command(page, 'clearBlockDrop');
  expect(await line.count()).toBe(0);
  await command(page, 'moveBlockAt', await at('Desktop block', 0.1));

  await command(page, 'previewBlockAt', await at('Desktop block', 0.1));
  // The tap goes to another line while a block is being dragged. The move that follows still takes
  // 'One', so the block is settled when the preview begins, not when it ends.
  await tap(page, await at('Line 0', 0.5));
  // The lower part of a folded heading means behind the whole fold: 'One' lands after 'Hidden',
  // not between it and the heading.
  await command(page, 'moveBlockAt', await at('Folded', 0.9));
  expect(await stored(page)).toBe(note(CARD, FOLDED, 'Hidden', 'One', 'Two', ...lines));

  await page.getByText('One', { exact: true }).click();
  // The editor hears of the caret's new place a moment later, before any app could ask.
  await page.waitForTimeout(100);
  // One command is enough: no other is sent during the poll, so the page must keep scrolling by
  // itself while the finger rests near the lower edge.
  await command(page, 'previewBlockAt', { x: 60, y: 715 });
  await expect
    .poll(
      () =>
        page
          .getByText('Line 39')
          .boundingBox()
          .then((box) => box?.y),
      { timeout: 20_000 },
    )
    .toBeLessThan(500);
  // The finger is where it was, but the page has moved beneath it, so the same point now means the
  // end of the note.
  await command(page, 'moveBlockAt', { x: 60, y: 715 });
  await hand.kill();
  expect(await stored(await hand.open())).toBe(note(CARD, FOLDED, 'Hidden', 'Two', ...lines, 'One'));
});

test('tasks are ticked in a note that is only read, with a finger and with keys', async () => {
  const page = await openNote('* [ ] one\n* [x] two\n* [ ] three\n');
  await command(page, 'editable', { value: false });
  const [one, two, three] = await page.getByRole('checkbox').all();
  const box = await one?.boundingBox();
  // Eight pixels inside the corner hits the box itself and not the words beside it.
  await tap(page, { x: (box?.x ?? 0) + 8, y: (box?.y ?? 0) + 8 });
  await expect.poll(() => noteText(page)).toBe('* [x] one\n* [x] two\n* [ ] three\n');
  // Tab brings the focus to the first box, and Space takes back the tick that the finger has just
  // set.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Space');
  expect(await noteText(page)).toBe('* [ ] one\n* [x] two\n* [ ] three\n');
  await two?.press('Enter');
  await three?.press('Enter');
  // The letter has to go nowhere. The last comparison would show it if it had got into the text.
  await page.keyboard.type('x');
  expect(await page.locator('.ProseMirror').getAttribute('contenteditable')).toBe('false');
  await hand.kill();
  expect(await stored(await hand.open())).toBe('* [ ] one\n* [ ] two\n* [x] three\n');
});

test('the handle of a block asks the app for the menu', async () => {
  const page = await openNote(note('One', '## Two', '---', 'Three'));
  // Beside the button that folds a heading there must be room for the handle.
  await command(page, 'pageWidth', { value: 'narrow' });
  // Positions count as in ProseMirror: a paragraph takes its letters plus one at each end. 'One'
  // fills 0 to 5, so the heading starts at 5 and, being as long, ends at 10, where the rule
  // starts.
  for (const [block, expected] of [
    [page.getByText('Two'), { node: 'heading', level: 2, start: 5 }],
    [page.locator('hr'), { node: 'hr', level: 0, start: 10 }],
  ] as const) {
    await block.hover();
    await page.getByTestId('editor-block-handle').click();
    // Both rounds send a message of this type, so the latest one is the answer to this click.
    const menu = (await messagesOf(page)).findLast(({ payload }) => payload['type'] === 'context');
    expect(menu?.payload).toMatchObject({
      kind: 'block',
      top: expect.any(Number),
      bottom: expect.any(Number),
      ...expected,
    });
  }
  // No block is clicked before this. The command takes the rule, because the click on its handle
  // has selected it.
  await command(page, 'AND-101');
  expect(await stored(page)).toBe(note('One', '## Two', 'Three'));
});

test('on a phone the margin holds what a finger needs: a block’s handle, and room to hit a fold button', async () => {
  const page = await openNote(note('# One', 'Two', 'Three'));
  // The size and the touch screen are set through Chromium's own protocol, since the page is
  // already open.
  const browser = await page.context().newCDPSession(page);
  await browser.send('Emulation.setDeviceMetricsOverride', {
    width: 390,
    height: 780,
    deviceScaleFactor: 2,
    mobile: true,
  });
  await browser.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  await page.getByText('Two').hover();
  const handle = await page.getByTestId('editor-block-handle').boundingBox();
  const text = await page.getByText('Two').boundingBox();
  expect(handle?.x).toBeGreaterThanOrEqual(0);
  // The handle has to fit between the left edge of the screen and the first letter, or it would
  // cover the text.
  expect((handle?.x ?? 0) + (handle?.width ?? 0)).toBeLessThanOrEqual(text?.x ?? 0);

  const heading = await page.getByText('One').boundingBox();
  const middle = (heading?.y ?? 0) + (heading?.height ?? 0) / 2;
  // Both taps miss the middle of the heading by 18 pixels, one above and one below, at different
  // distances from the edge. The first folds the heading and hides 'Three'; the second opens it
  // again, which is what y > middle stands for.
  for (const [x, y] of [
    [3, middle - 18],
    [25, middle + 18],
  ] as const) {
    await tap(page, { x, y });
    await expect.poll(() => page.getByText('Three').isVisible()).toBe(y > middle);
  }
});
