/** The list of "/" on the phone, where it is loaded with the first one. */
import { command, noteText, type PhoneInHand, phoneWithNote, tap } from '@dev/testing/phone';
import { afterAll, beforeAll, expect, test } from 'vitest';

let hand: PhoneInHand;
beforeAll(async () => {
  hand = await phoneWithNote('One\n');
});
afterAll(() => hand.close());

test('a finger chooses from the list while a word is composed, and only what this page can insert', async () => {
  const page = await hand.open();
  // So little height is left that the list has to be fitted between the bars, from 56 down to 312.
  await page.setViewportSize({ width: 360, height: 360 });
  await command(page, 'insets', { top: 56, bottom: 48 });
  await page.locator('.ProseMirror p').click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.type('/');
  const list = page.getByTestId('slash-menu');
  await list.waitFor();
  const isBetweenBars = () =>
    list.evaluate((element) => {
      const { top, bottom } = element.getBoundingClientRect();
      return top >= 56 && bottom <= 360 - 48;
    });
  // Polled, as the list may be there before it has found its place.
  await expect.poll(isBetweenBars).toBe(true);
  expect(await list.getByTestId('slash-item-drawing').count()).toBe(1);
  expect(await list.getByTestId('slash-item-image').count()).toBe(0);

  // A composition can't be made with Playwright's keyboard, so it is sent through the browser's
  // debugging protocol.
  const keyboard = await page.context().newCDPSession(page);
  await keyboard.send('Input.imeSetComposition', { text: 'quo', selectionStart: 3, selectionEnd: 3 });
  // The callout doesn't match "quo". Once it is gone the list has been filtered, and the quote can
  // be measured where it will be tapped.
  await list.getByTestId('slash-item-callout').waitFor({ state: 'detached' });
  const { x = 0, y = 0 } = (await list.getByTestId('slash-item-quote').boundingBox()) ?? {};
  await tap(page, { x: x + 20, y: y + 10 });
  await page.keyboard.type('Two');
  // Both the slash and the letters being composed are gone, and the typing goes on inside the
  // quote.
  await expect.poll(() => noteText(page)).toBe('One\n\n> Two\n');
});
