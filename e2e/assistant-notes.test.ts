/** What the assistant does to a note that lies open, in the cloud and in a vault, as the person sees and decides it. */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium';
import { startHostProcess } from '../dev/host/server';
import { serveWorkbench, signIn, SOON } from '../dev/testing/workbench';

/**
 * The vault is a real folder, so the tests can read from the disk what was saved. They share it
 * and one page and run in order: the headings that the first test puts into Walks are still there
 * in the later ones.
 */
const base = mkdtempSync(join(tmpdir(), 'assistant-notes-'));
const file = (path: string) => join(base, 'Notes', path);
const textOf = (path: string) => readFileSync(file(path), 'utf8');
/**
 * Gives the same text for the same count, so a test can call it again to compare a whole file. A
 * count of 3 gives days 1 to 3 with a blank line between them.
 */
const paragraphs = (count: number) =>
  Array.from({ length: count }, (_, day) => `On day ${day + 1} we walked to the lake and swam.`).join('\n\n');

let served: Awaited<ReturnType<typeof serveWorkbench>>;
let browser: Browser;
let page: Page;

// The notes are written before the host starts on their folder. Signing in and connecting the
// vault happen once here, and every test relies on both.
beforeAll(async () => {
  mkdirSync(file(''), { recursive: true });
  writeFileSync(file('Walks.md'), paragraphs(3));
  writeFileSync(file('Trips.md'), paragraphs(9));
  writeFileSync(file('Shopping.md'), 'Bread, cheese, apples');
  served = await serveWorkbench('Assistant', await startHostProcess(base));
  browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  const context = await browser.newContext();
  // Runs before the page's own scripts on each load, so the host stays on after the reloads in the
  // tests, too.
  await context.addInitScript(() => localStorage.setItem('workbench.host', 'on'));
  page = await context.newPage();
  // Without a listener Playwright dismisses dialogs, and a prompt would give null. Here each is
  // answered with the text it suggests.
  page.on('dialog', (dialog) => void dialog.accept(dialog.defaultValue()));
  await page.goto(served.address);
  await signIn(page, 'Ana');
  await press('Connect a vault');
});
afterAll(async () => {
  await browser.close();
  await served.close();
  // Comes last, when the page and the server that work with the folder are closed.
  rmSync(base, { recursive: true });
});

const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
/**
 * A function, because the page exists only once beforeAll has run.
 */
const note = () => page.locator('.ProseMirror').first();
const notices = () => page.getByRole('list', { name: 'Notices' });

async function ask(request: string): Promise<void> {
  await page.getByLabel('Your request').fill(request);
  await page.keyboard.press('Enter');
}

/**
 * The list is refreshed on each try, since a note may not be in it yet. Waiting for the title at
 * the end matters: without it, the next step could still act on the note that was open before.
 */
async function open(title: string): Promise<void> {
  const row = page.getByRole('list', { name: 'Notes' }).getByRole('button').filter({ hasText: title }).first();
  await expect
    .poll(async () => {
      await press('Look again');
      return row.count();
    }, SOON)
    .toBe(1);
  await row.click();
  await expect.poll(() => page.getByLabel('Title', { exact: true }).inputValue(), SOON).toBe(title);
}

test('headings come into a note, also above what has none, unless something would go', async () => {
  await press('An engine of my own');
  await open('Walks');
  await press('Give the open note headings');
  await expect.poll(() => textOf('Walks.md'), SOON).toContain('## Part 2');
  // Takes out each heading with the blank lines after it. What is left has to be the former text
  // to the letter, so headings were added and nothing was lost.
  expect(textOf('Walks.md').replace(/^#.*\n+/gm, '')).toBe(paragraphs(3));
  await expect.poll(() => note().getByRole('heading', { name: 'Part 2' }).count(), SOON).toBe(1);

  await open('Trips');
  await press('Give the open note headings');
  // The longer note is the case in which text would go. The person is told what would be missing,
  // and the file stays as it was.
  await expect.poll(() => notices().textContent(), SOON).toContain('would have left out “On day ');
  expect(textOf('Trips.md')).toBe(paragraphs(9));
});

test('a check list that the assistant proposes is accepted beside the note', async () => {
  await press('The service');
  await open('Shopping');
  await page.getByLabel('Work on the open note, for my review').check();
  await ask('Make a check list of this note.');
  await press('Accept all');
  await expect.poll(() => textOf('Shopping.md').trim(), SOON).toBe('* [ ] Bread\n* [ ] cheese\n* [ ] apples');
  // A single undo has to take back the whole accepted list, and the file has to follow.
  await page.keyboard.press('Control+z');
  await expect.poll(() => textOf('Shopping.md').trim(), SOON).toBe('Bread, cheese, apples');
});

test('an assistant that may only read is given nothing with which it could propose another text', async () => {
  // The newest request to the cloud that holds the question, or undefined before it was first
  // asked.
  const given = () => served.cloud.requests.findLast(({ body }) => body.includes('How many apples?'))?.body;
  for (const [access, isGiven] of [
    ['Read only', false],
    ['Ask before changes', true],
  ] as const) {
    await press(access);
    // Both rounds ask the same question, so the wait below is for a body other than the one known
    // so far. Otherwise the second round could judge the request of the first.
    const before = given();
    await ask('How many apples?');
    await expect.poll(given, SOON).not.toBe(before);
    expect(given()?.includes('"write_document"')).toBe(isGiven);
    // The button is there while an answer is under way. Waiting for it to go keeps the next
    // question from coming in between.
    await page.getByRole('button', { name: 'Stop', exact: true }).waitFor({ state: 'detached' });
  }
});

test('what is proposed for a note waits there until the person has decided', async () => {
  // A locator looks anew each time it is used, so this one stays good across notes and reloads.
  const acceptAll = page.getByRole('button', { name: 'Accept all' });
  await open('Trips');
  await ask('Tidy this note up.');
  await acceptAll.waitFor(SOON);
  await open('Walks');
  // The proposal belongs to Trips and must not be offered beside another note.
  expect(await acceptAll.count()).toBe(0);
  await page.reload();
  await open('Trips');
  await acceptAll.waitFor(SOON);
  await press('Reject all');
  await page.reload();
  await open('Trips');
  await note().getByText('On day 9').waitFor(SOON);
  // That something stays away can't be polled for, as the check would pass at once. So the note's
  // text is awaited first, and then half a second is left for the proposal to come back.
  await page.waitForTimeout(500);
  expect(await acceptAll.count()).toBe(0);
  expect(textOf('Trips.md')).toBe(paragraphs(9));
});

test('a request takes along the words that are selected in the note, and what it names', async () => {
  await open('Walks');
  // Three clicks select the whole paragraph.
  await note().getByText('On day 3').click({ clickCount: 3 });
  await press('Quote the selected words');
  await press('Make notes to find');
  await expect
    .poll(async () => {
      // Emptied and filled again on each try, so that the search runs anew until the notes just
      // made are found.
      await page.getByLabel('Name something').fill('');
      await page.getByLabel('Name something').fill('Answer the');
      return page.getByRole('button', { name: 'Answer the stranger', exact: true }).count();
    }, SOON)
    .toBe(1);
  await press('Answer the stranger');
  await ask('What did I quote?');
  const answer = page.getByLabel('Answer', { exact: true }).last();
  await expect
    .poll(() => answer.textContent(), SOON)
    .toMatch(/^On day 3 .* swam\. and task "Answer the stranger" id=\w+$/);
  // The quote and the named task go along with one request only. The locator means the last
  // answer, so it now points to the new one.
  await ask('What did I quote?');
  await expect.poll(() => answer.textContent(), SOON).toBe('Nothing.');
  await page.reload();
  await open('Walks');
  await expect.poll(() => page.locator('.turns blockquote').allTextContents(), SOON).toContain('@Answer the stranger');
});

test('the words that the guide has for the assistant stand in its line, or are sent', async () => {
  await open('Walks');
  await page.getByRole('link', { name: 'Guide' }).click();
  await press('assistant_tasks');
  const line = page.getByLabel('Your request');
  // Three letters in a row show that some words have come, without tying the test to their
  // wording.
  await expect.poll(() => line.inputValue(), SOON).toMatch(/\w{3}/);
  const words = await line.inputValue();
  // Emptied, so the words of the first entry can't be sent along with the second.
  await line.fill('');
  await page.getByRole('link', { name: 'Guide' }).click();
  await press('summary');
  await expect.poll(() => page.locator('.turns .request').last().textContent(), SOON).toMatch(/\w{3}/);
  // The second entry is sent at once instead of waiting in the line, and it has to be its own
  // text, not that of the first.
  expect(await page.locator('.turns .request').last().textContent()).not.toBe(words);
});
