/** What the app writes into the open note: once, at its place, beside the person who types, and taken back when asked. */
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';

let hand: PhoneInHand;
afterEach(() => hand.close());

async function openNote(text: string): Promise<Page> {
  hand = await phoneWithNote(text);
  return hand.open();
}

const events = async (page: Page, type: string) =>
  (await messagesOf(page)).filter(({ payload }) => payload['type'] === type).map(({ payload }) => payload);
const lastEvent = async (page: Page, type: string) => (await events(page, type)).at(-1) ?? {};

/** Puts the caret at "|" in the first place that holds the words, or selects them. */
async function select(page: Page, words: string): Promise<void> {
  await page.evaluate((wanted) => {
    const view = window.__quenvarEditor?.handle()?.view;
    const text = wanted.replace('|', '');
    let from = -1;
    view?.state.doc.descendants((node, position) => {
      const at = node.isTextblock && from < 0 ? node.textBetween(0, node.content.size, '', '\ufffc').indexOf(text) : -1;
      if (at >= 0) from = position + 1 + at;
    });
    const caret = wanted.indexOf('|');
    const range = caret < 0 ? { from, to: from + text.length } : { from: from + caret, to: from + caret };
    view?.focus();
    return window.__quenvarEditor?.command({ id: 'restoreView', ...range });
  }, words);
}

test('a text that comes twice stands there once, also when the page was killed before it could answer', async () => {
  let page = await openNote('Start\n');
  const text = { deliveryId: 'a', text: 'Heard' };
  await Promise.all([command(page, 'insert', text), command(page, 'insert', text)]);
  await command(page, 'insert', text);
  expect(await events(page, 'inserted')).toEqual(Array(3).fill({ type: 'inserted', deliveryId: 'a' }));

  hand.phone.setFaults({ receiptsMissing: true });
  await page.evaluate(() => void window.__quenvarEditor?.command({ id: 'insert', deliveryId: 'b', text: 'again' }));
  await hand.kill();
  hand.phone.setFaults({});
  page = await hand.open();
  await command(page, 'insert', text);
  await command(page, 'insert', { deliveryId: 'b', text: 'again' });
  expect(await events(page, 'inserted')).toHaveLength(2);
  expect(await noteText(page)).toBe('Start Heard again\n');
});

test('texts for one remembered place stand in their order, whatever is typed before them', async () => {
  const page = await openNote('xy\n\nEnd\n');
  await select(page, 'x|y');
  await command(page, 'captureContext');
  const { slot } = await lastEvent(page, 'captureContext');
  await command(page, 'insert', { deliveryId: '1', slot, text: 'one' });
  await select(page, '|x');
  await page.keyboard.type('Typed ');
  await command(page, 'insert', { deliveryId: '2', slot, text: 'two\r\nlines\n\nthree' });
  expect(await noteText(page)).toBe('Typed x one two lines\n\nthree y\n\nEnd\n');
  await command(page, 'insert', { deliveryId: '3', slot, text: '- four', markdown: true });
  await command(page, 'insert', { deliveryId: '4', slot, text: '**five**', markdown: true });
  await command(page, 'insert', { deliveryId: '5', slot, text: 'six' });
  expect(await noteText(page)).toBe('Typed x one two lines\n\nthree y\n\n* four\n\n**five**\n\nsix\n\nEnd\n');
});
