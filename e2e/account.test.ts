/** Signing in as people do it: through the mail box and the browser, with pages that start anew in between. */
import { type Browser, chromium, type Page } from 'playwright-core';
import { createServer, type InlineConfig, type ViteDevServer } from 'vite';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Cloud } from '../dev/cloud/cloud';
import { startCloud } from '../dev/cloud/server';
import { workbenchConfig, workbenchWithCloud } from '../dev/workbench/server';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium';

let browser: Browser;
let cloud: Cloud;
let workbench: ViteDevServer;
let page: Page;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
});
beforeEach(async () => {
  cloud = await startCloud();
});
afterEach(async () => {
  await page.context().close();
  await workbench.close();
  await cloud.close();
});
afterAll(() => browser.close());

async function openWorkbench(config: InlineConfig): Promise<void> {
  workbench = await createServer({ ...config, logLevel: 'error', server: { port: 0 } });
  await workbench.listen();
  page = await browser.newPage();
  await open();
}

const open = (search = '') => page.goto(`${workbench.resolvedUrls?.local[0]}${search}#Account`);
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const fill = (label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);

/** Waits until the store's table says so. */
async function expectStore(field: string, value: unknown): Promise<void> {
  const cell = page.getByRole('row', { name: field }).locator('code').first();
  await expect.poll(() => cell.textContent({ timeout: 5_000 }), { timeout: 15_000 }).toContain(JSON.stringify(value));
}

test('whoever signs up is let in after the mail’s link, with the password, and stays in until the sign-out', async () => {
  await openWorkbench(workbenchWithCloud(cloud.url));
  await expectStore('loading', false);
  await fill('E-mail', ' Eva@Example.org');
  await fill('Password', 'correct horse');
  await press('Sign up');
  await expectStore('signUpEmail', 'eva@example.org');
  await press('Look for mails');
  await press('Follow');
  await expectStore('verifiedEmail', 'eva@example.org');
  await expectStore('user', null);

  await press('Sign in');
  await expectStore('user', cloud.accounts.byEmail('eva@example.org')?.id);
  await page.reload();
  await expectStore('user', cloud.accounts.byEmail('eva@example.org')?.id);

  await press('Sign out');
  await expectStore('user', null);
  await page.reload();
  await expectStore('loading', false);
  await expectStore('user', null);
});
