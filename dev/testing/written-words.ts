/**
 * What holds for the words that a person writes on the workbench's Notes page, wherever the note lies. The tests of each place run all
 * of these.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { SOON } from './workbench';

export interface NotePlace {
  /** Adds a note; its title is that of no other one. */
  add(title: string, text: string): void;
  /** Opens a window of the person's device, with the notes listed. */
  window(): Promise<Page>;
  /** The text in which the person would look first. */
  textOf(title: string): string | undefined;
  /** Everything that can still be found of what was written: notes, versions and kept copies. */
  texts(): string;
}

const SENTENCE = 'Thirty words that somebody writes in one go, without a pause.';
const KEY_MS = 60;

export const writtenWords: readonly (readonly [string, (place: NotePlace, title: string) => Promise<void>])[] = [
  [
    'a window that is reloaded in the middle of a sentence loses nothing of it',
    async (place, title) => {
      place.add(title, 'Start.');
      const page = await openNote(place, title);
      await write(page, ` ${SENTENCE}`);
      await page.reload();
      await expect.poll(() => place.textOf(title)?.trim(), SOON).toBe(`Start. ${SENTENCE}`);
      await page.close();
    },
  ],
  [
    'a window that is closed in the middle of a sentence loses nothing of it',
    async (place, title) => {
      place.add(title, 'Start.');
      const page = await openNote(place, title);
      await write(page, ` ${SENTENCE}`);
      await page.close({ runBeforeUnload: true });
      const next = await place.window();
      await expect.poll(() => place.textOf(title)?.trim(), SOON).toBe(`Start. ${SENTENCE}`);
      await next.close();
    },
  ],
  [
    'a window that crashes in the middle of a sentence costs its last seconds',
    async (place, title) => {
      place.add(title, 'Start.');
      const page = await openNote(place, title);
      await write(page, ` ${SENTENCE}`);
      // The address ends the page's process.
      const crashed = page.waitForEvent('crash');
      page.goto('chrome://crash').catch(() => undefined);
      await crashed;
      await page.close();
      const next = await place.window();
      await expect.poll(() => place.textOf(title), SOON).toContain(SENTENCE.slice(0, 20));
      await next.close();
    },
  ],
  [
    'who leaves the notes and comes back goes on behind the last word',
    async (place, title) => {
      place.add(title, 'Start.');
      const page = await openNote(place, title);
      await write(page, ' One,');
      await page.getByRole('link', { name: 'Tasks' }).click();
      await page.getByRole('link', { name: 'Notes', exact: true }).click();
      await expect.poll(() => shownText(page), SOON).toBe('Start. One,');
      await write(page, ' two.');
      await expect.poll(() => place.textOf(title)?.trim(), SOON).toBe('Start. One, two.');
      await page.close();
    },
  ],
  [
    'two windows go on with each other’s words, and what both write at once is found',
    async (place, title) => {
      place.add(title, 'Start.');
      const windows = [await openNote(place, title), await openNote(place, title)] as const;
      const [left, right] = windows;
      await write(left, ' One,');
      await expect.poll(() => shownText(right), SOON).toBe('Start. One,');
      await write(right, ' two.');
      await expect.poll(() => shownText(left), SOON).toBe('Start. One, two.');
      await Promise.all([write(left, ' Left.', 5), write(right, ' Right.', 5)]);
      await Promise.all(windows.map((page) => page.close({ runBeforeUnload: true })));
      const next = await place.window();
      for (const words of ['Left.', 'Right.']) await expect.poll(place.texts, SOON).toContain(words);
      await next.close();
    },
  ],
];

export async function openNote(place: NotePlace, title: string): Promise<Page> {
  const page = await place.window();
  await showNote(page, title);
  return page;
}

async function showNote(page: Page, title: string): Promise<void> {
  const row = page.getByRole('list', { name: 'Notes' }).getByRole('button').filter({ hasText: title });
  await expect
    .poll(async () => {
      await page.getByRole('button', { name: 'Look again' }).first().click();
      return row.count();
    }, SOON)
    .toBe(1);
  await row.click();
  await expect.poll(() => shownText(page), SOON).toContain('Start.');
}

export const shownText = (page: Page) => page.locator('.ProseMirror').textContent();

async function write(page: Page, words: string, delay = KEY_MS): Promise<void> {
  await page.locator('.ProseMirror[contenteditable=true]').click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(words, { delay });
}
