/** What the phone's note suggests: the app asks the assistant for it, and fingers take or refuse what came. */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote, tap } from '../dev/testing/phone';

/**
 * Each test opens the page anew with openAtEnd, which leaves the caret behind the last word, and
 * then calls ask to lay down the assistant's answer and request a suggestion. The tests read the
 * grey text, the toolbar and the messages to the app. The page is killed after each test, while
 * the phone itself lasts until the end.
 */
const SOON = { timeout: 10_000 };
const TEXT = 'Compré pan y\n';

let phone: PhoneInHand;
let page: Page;

beforeAll(async () => {
  phone = await phoneWithNote(TEXT);
});
afterEach(() => phone.kill());
afterAll(() => phone.close());

const calls = async () =>
  (await messagesOf(page)).map(({ payload }) => payload).filter(({ type }) => type === 'assistantCall');
const appends = async () => (await messagesOf(page)).filter(({ kind }) => kind === 'append').length;
/**
 * Without a suggestion the list of elements is empty and the result undefined, which the polls can
 * wait for.
 */
const ghost = () => page.locator('.qv-ghost-text').evaluateAll(([shown]) => shown?.firstChild?.textContent);
const bar = () => page.getByRole('toolbar');

/**
 * The answer has to be in the window before the command goes out, because the command starts the
 * request.
 */
async function ask(answer: object): Promise<void> {
  await page.evaluate((given) => Object.assign(window, { phoneAssistant: given }), answer);
  await command(page, 'autocomplete');
}

async function openAtEnd(): Promise<void> {
  page = await phone.open();
  await page.setViewportSize({ width: 390, height: 780 });
  await command(page, 'autocompleteEnabled', { value: true });
  await page.locator('.ProseMirror p').first().click();
  await page.keyboard.press('End');
}

test('the app asks with the words around the caret alone, and a finger takes the answer', async () => {
  await openAtEnd();
  await ask({ text: 'pan y leche', delayMs: 300 });
  await page.locator('.qv-ghost-loading').waitFor();
  // The answer repeats “pan y”, which already stands before the caret, so only “ leche” is
  // offered.
  await expect.poll(ghost, SOON).toBe(' leche');
  const [call, ...others] = (await calls()).filter(({ path }) => path === '/v1/assistant/chat');
  expect(others).toEqual([]);
  expect(call?.['body']).toEqual({
    request_id: expect.any(String),
    max_tokens: 2_048,
    before: 'Compré pan y',
    after: '',
  });
  // The suggestion is in sight but not yet part of the note.
  expect(await noteText(page)).toBe(TEXT);

  const before = await appends();
  // A missing button gives a height of 0, which fails the check for 48 below.
  const { x, y, width, height } = (await bar().getByRole('button').first().boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  };
  expect(height).toBeGreaterThanOrEqual(48);
  await tap(page, { x: x + width / 2, y: y + height / 2 });
  await expect.poll(() => noteText(page), SOON).toBe('Compré pan y leche\n');
  // Taking the suggestion is one single append, and the toolbar goes with it.
  expect([await appends(), await bar().count()]).toEqual([before + 1, 0]);
});

test('the buttons stand above what the app shows at the bottom', async () => {
  await openAtEnd();
  await page.setViewportSize({ width: 390, height: 420 });
  await command(page, 'insets', { top: 0, bottom: 300 });
  await ask({ text: 'y fruta', delayMs: 0 });
  const bottom = async () => {
    // Without a toolbar the bottom is Infinity, so the poll goes on until there is one.
    const { y, height } = (await bar().boundingBox()) ?? { y: Infinity, height: 0 };
    return y + height;
  };
  // Of 420 pixels the app covers 300, so the toolbar has to end at 120 or higher.
  await expect.poll(bottom, SOON).toBeLessThanOrEqual(420 - 300);
});

test('what was sent away, failed, or has no answer leaves nothing behind', async () => {
  await openAtEnd();
  await ask({ text: 'y queso', delayMs: 0 });
  await bar().getByRole('button').nth(1).click();
  await expect.poll(ghost, SOON).toBeUndefined();
  await ask({ error: 'assistant_unavailable', delayMs: 0 });
  await expect.poll(() => page.locator('.qv-ghost-loading').count(), SOON).toBe(0);

  // With neither text nor error the request stays open, until typing cancels it.
  await ask({ delayMs: 0 });
  await page.locator('.qv-ghost-loading').waitFor();
  await page.keyboard.type('!');
  await expect.poll(async () => (await calls()).some(({ cancel }) => cancel === true), SOON).toBe(true);
  expect(await page.locator('.qv-ghost-loading').count()).toBe(0);
});
