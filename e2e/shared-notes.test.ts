/** Two who write in one note of the cloud, at two computers or in two windows, both keep their words, and see each other's. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { notesOf, noteVersionsOf, storedText } from '../dev/cloud/backend/notes/stored-notes';
import { type Device, openWorkbench, SOON, type Workbench } from '../dev/testing/workbench';

let workbench: Workbench;
let desk: Device;
let laptop: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Notes');
  desk = await workbench.device();
  laptop = await workbench.device();
});
afterAll(() => workbench.close());

const database = () => {
  const { accounts, databaseOf } = workbench.cloud;
  return databaseOf(accounts.byEmail('ana@example.org') ?? accounts.add('ana@example.org'));
};

const editor = (page: Page) => page.locator('.ProseMirror[contenteditable=true]');
const notices = (page: Page) => page.getByRole('list', { name: 'Notices' }).getByRole('listitem').allTextContents();

/** Adds a note and opens it in these windows. */
async function share(title: string, content: string, pages: readonly Page[]) {
  const db = database();
  const text = { content, contentHash: '', ...storedText(db, { content }) };
  const { _id: id } = notesOf(db).insert({ title, ...text, userId: '', createdAt: workbench.cloud.now() });
  for (const page of pages) {
    await page.getByRole('button', { name: 'Look again' }).first().click();
    await page.getByRole('list', { name: 'Notes' }).getByRole('button').filter({ hasText: title }).click();
    await expect.poll(() => page.getByRole('textbox', { name: 'Title' }).inputValue(), SOON).toBe(title);
  }
  const versions = () =>
    noteVersionsOf(db)
      .all()
      .filter(({ entityId }) => entityId === id);
  return { id, text: () => notesOf(db).get(id)?.content.trim(), versions };
}

/** Puts the caret behind these words. */
async function goBehind(page: Page, words: string): Promise<void> {
  await editor(page).focus();
  await page.evaluate((sought) => {
    const texts = document.createTreeWalker(document.querySelector('.ProseMirror') ?? document, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const { currentNode: node } = texts;
      const index = (node.textContent ?? '').indexOf(sought);
      if (index >= 0) return getSelection()?.collapse(node, index + sought.length);
    }
    throw new Error(`“${sought}” isn’t there.`);
  }, words);
  await page.waitForTimeout(50);
}

const KEY_MS = 30;

test('taking turns at two computers', async () => {
  const pages = [desk.page, laptop.page];
  const note = await share('Turns', 'Start.', pages);
  let text = 'Start.';
  for (const [index, sentence] of [' One two.', ' Three four.', ' Five six.', ' Seven eight.'].entries()) {
    const page = pages[index % 2] ?? desk.page;
    await goBehind(page, text.split(' ').at(-1) ?? '');
    await page.keyboard.type(sentence, { delay: KEY_MS });
    text += sentence;
    for (const each of pages) await expect.poll(() => editor(each).innerText(), SOON).toBe(text);
  }
  await expect.poll(note.text, SOON).toBe(text);
  console.log(note.versions(), await notices(desk.page), await notices(laptop.page));
});

const words = (name: string, count: number) => Array.from({ length: count }, (_, i) => `${name}${i + 1}`);

test.each([
  ['two paragraphs', 'Left:\n\nRight:'],
  ['one paragraph', 'Left: and Right:'],
  ['two cells', '| Left: | Right: |\n| --- | --- |\n| a | b |'],
  ['two lines of code', '```\nLeft:\nRight:\n```'],
])('both write at once in %s', async (name, content) => {
  const note = await share(name, content, [desk.page, laptop.page]);
  const sides = [
    [desk.page, 'Left:', words('a', 30)],
    [laptop.page, 'Right:', words('b', 30)],
  ] as const;
  for (const [page, place] of sides) await goBehind(page, place);
  await Promise.all(
    sides.map(([page, , all]) => page.keyboard.type(all.map((word) => ` ${word}`).join(''), { delay: KEY_MS })),
  );
  const isThere = async (page: Page) => {
    const text = await editor(page).innerText();
    return sides.every(([, place, all]) => text.includes([place, ...all].join(' ')));
  };
  try {
    for (const [page] of sides) await expect.poll(() => isThere(page), SOON).toBe(true);
  } finally {
    console.log(
      note.text(),
      note.versions().length,
      await editor(desk.page).innerText(),
      '\n',
      await editor(laptop.page).innerText(),
      await notices(desk.page),
      await notices(laptop.page),
    );
  }
});
