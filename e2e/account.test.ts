/** Signing in as people do it: through the mail box and the browser, with pages that start anew in between. */
import { type Browser, chromium, type Page } from 'playwright-core';
import type { PreviewServer } from 'vite';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Cloud } from '../dev/cloud/cloud';
import { startCloud } from '../dev/cloud/server';
import { addressOf, serveBuilt } from '../dev/workbench/built';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium';

/**
 * The browser is shared by all tests, while the cloud, the workbench and the page are new for
 * each. A test has to call openWorkbench, because the cleanup closes the page and the workbench
 * that it sets.
 */
let browser: Browser;
let cloud: Cloud;
let workbench: PreviewServer;
let page: Page;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
});
beforeEach(async () => {
  cloud = await startCloud();
});
afterEach(async () => {
  // A page made by the browser itself has a context of its own. Closing that drops its
  // localStorage, so no sign-in reaches the next test.
  await page.context().close();
  await workbench.close();
  await cloud.close();
});
afterAll(() => browser.close());

async function openWorkbench(cloudUrl?: string, search = ''): Promise<void> {
  workbench = await serveBuilt({ cloudUrl });
  page = await browser.newPage();
  // The search has to stand before the hash, or the page would not see it as its query: “?code=1”
  // gives “?code=1#Account”.
  await page.goto(`${addressOf(workbench)}${search}#Account`);
}

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const fill = (label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);

/** Waits until the store's table says so. */
async function expectStore(field: string, value: unknown): Promise<void> {
  const cell = page.getByRole('row', { name: field }).locator('code').first();
  // The value is compared as JSON, so a text is looked for with its quotes, and null as the bare
  // word. One reading may take 5 seconds, all of them together 15.
  await expect.poll(() => cell.textContent({ timeout: 5_000 }), { timeout: 15_000 }).toContain(JSON.stringify(value));
}

test('whoever signs up is let in after the mail’s link, with the password, and stays in until the sign-out', async () => {
  await openWorkbench(cloud.url);
  await expectStore('loading', false);
  // The space and the capitals are there on purpose: the store has to end up with the address
  // trimmed and in small letters.
  await fill('E-mail', ' Eva@Example.org');
  await fill('Password', 'correct horse');
  await press('Sign up');
  await expectStore('signUpEmail', 'eva@example.org');
  await press('Look for mails');
  await press('Follow');
  await expectStore('verifiedEmail', 'eva@example.org');
  // Following the link confirms the address but signs nobody in; that still takes the password.
  await expectStore('user', null);

  await press('Sign in');
  await expectStore('user', cloud.accounts.byEmail('eva@example.org')?.id);
  await page.reload();
  await expectStore('user', cloud.accounts.byEmail('eva@example.org')?.id);

  await press('Sign out');
  await expectStore('user', null);
  await page.reload();
  // Before loading has ended, an empty user would prove nothing about the session.
  await expectStore('loading', false);
  await expectStore('user', null);
});

test('a link from the browser signs in once, and only somebody who asked for it or pastes it', async () => {
  await openWorkbench(cloud.url);
  await expectStore('loading', false);
  // This page has not asked for a sign-in yet, so even a link that is good in itself must be
  // refused.
  await press('Get Ana’s link');
  await press('Open the link');
  await expectStore('error', 'This sign-in was not started here. Start it again in the app.');

  await press('Ask for a sign-in');
  // Kept to be tried a second time below.
  const used = await page.getByLabel('Link').inputValue();
  await press('Open the link');
  await expectStore('user', 'ana@example.org');
  const stored = () => page.evaluate(() => Object.values(localStorage).join('\n'));
  await expect.poll(stored).toContain('You are signed in as ana@example.org.');

  await press('Sign out');
  await expectStore('user', null);
  // With a new request under way, the refusal that follows can only be due to the link having been
  // used.
  await press('Ask for a sign-in');
  await fill('Link', used);
  await press('Open the link');
  await expectStore('handoffProblem', 'used');

  // Sets the stored time of the request back by 121 minutes, which is 7,260,000 ms, instead of
  // waiting. The link opened next is then refused as if nobody had asked.
  await page.evaluate((ms) => {
    const key = 'qv.auth.browserSignInAt';
    localStorage.setItem(key, String(Number(localStorage.getItem(key)) - ms));
  }, 121 * 60_000);
  await press('Get Ana’s link');
  // The field still holds the used link until the new one arrives, and opening too early would try
  // the old one.
  await expect.poll(() => page.getByLabel('Link').inputValue()).not.toBe(used);
  await press('Open the link');
  await expectStore('error', 'This sign-in was not started here. Start it again in the app.');
  // The same link works when it is pasted, so the refusal before has not used it up.
  await press('Paste the link');
  await expectStore('user', 'ana@example.org');
});

test('a code in the page’s own address signs nobody in', async () => {
  cloud.accounts.add('eva@example.org');
  const credentials = { email: 'eva@example.org', password: 'correct horse', flow: 'signUp' };
  // Signs up directly at the cloud, so the code is real, but this browser has never asked for it.
  await cloud.auth.signIn({ provider: 'password', params: credentials });
  const code = new URL(cloud.auth.mails[0]?.link ?? '').searchParams.get('code');
  await openWorkbench(cloud.url, `?code=${code}`);
  await expectStore('loading', false);
  await expectStore('user', null);
  // More than staying signed out: the page must not even have sent the code to the cloud.
  expect(cloud.requests).toEqual([]);
});

test('without the address of a cloud people work signed out, and signing in says why it can’t be', async () => {
  await openWorkbench();
  const { host } = new URL(page.url());
  const sent: string[] = [];
  // Listening starts before the reload, so what the page sends while it starts counts as well.
  // Only GET requests to its own host are let pass, as they fetch the page itself.
  page.on('request', (request) => {
    if (request.method() !== 'GET' || new URL(request.url()).host !== host) sent.push(request.url());
  });
  // Sockets are announced by an event of their own and would be missed by the listener above.
  page.on('websocket', (socket) => {
    if (new URL(socket.url()).host !== host) sent.push(socket.url());
  });
  await page.reload();
  await expectStore('loading', false);
  await fill('E-mail', 'eva@example.org');
  await fill('Password', 'correct horse');
  for (const name of ['Sign in', 'Sign up']) {
    await press(name);
    await expectStore('error', 'Signing in is not possible right now. The service is not set up completely.');
  }
  expect(sent).toEqual([]);
});
