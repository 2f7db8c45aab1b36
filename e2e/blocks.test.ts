/** What the app does with whole blocks, and that each of it is stored before the page can die. */
import { command, messagesOf, type PhoneInHand, phoneWithNote } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';

/** A block that only the desktop can edit, and one whose text the phone can. */
const CARD = '<div class="qv-processing-block" data-job="7">Two   minutes left</div>';
const CALLOUT = '<aside class="qv-callout"><p>Hello</p></aside>';

let hand: PhoneInHand;
afterEach(() => hand.close());

async function openNote(text: string): Promise<Page> {
  hand = await phoneWithNote(text);
  return hand.open();
}

const stored = async (page: Page) => {
  await command(page, 'flush');
  return hand.file();
};

const errors = async (page: Page) =>
  (await messagesOf(page))
    .filter(({ payload }) => payload['type'] === 'error')
    .map(({ payload }) => payload['message']);

const note = (...blocks: string[]) => `${blocks.join('\n\n')}\n`;

test('the block at the caret moves, is duplicated and deleted as a whole; a crash takes none of it back', async () => {
  const page = await openNote(note('One', CARD, 'Two', CALLOUT, 'End'));
  const card = page.getByRole('note').first();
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
    await block?.click();
    await command(page, id);
    expect(await stored(page)).toBe(expected);
  }
  expect(await errors(page)).toEqual([]);

  await page.getByText('Two', { exact: true }).click();
  await page.keyboard.press('End');
  await command(page, 'AND-100');
  await command(page, 'AND-098');
  await page.keyboard.type('!');
  await hand.kill();
  const reopened = await hand.open();
  expect(await stored(reopened)).toBe(note(CARD, CALLOUT, CALLOUT, 'Two!', 'Two', 'End'));
});

test('a selected block is taken as a whole, and the last one leaves an empty line to write in', async () => {
  const page = await openNote(note('- a\n- b', CARD));
  await page.getByText('b', { exact: true }).click();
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
  expect(await stored(page)).toBe('New\n');
});

const FOLDED = '<div data-qv-collapsed="true" data-qv-fold="1">\n\n## Folded\n\n</div>';

test('no block moves into a fold, and none leaves it', async () => {
  const text = note('One', FOLDED, 'Hidden', 'Two');
  const page = await openNote(text);
  await page.getByText('Two').click();
  await command(page, 'AND-098');
  await page.getByText('One').click();
  await command(page, 'AND-099');
  expect(await errors(page)).toEqual(Array(2).fill('Expand the heading before moving this block.'));
  expect(await stored(page)).toBe(text);
});
