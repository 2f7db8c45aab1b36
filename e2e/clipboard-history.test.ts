/** What the history of the clipboard shows on two devices of a person, and to the next person on one of them. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openWorkbench, signIn, SOON, type Workbench } from '../dev/testing/workbench';

let workbench: Workbench;
let desk: Page;
let laptop: Page;

beforeAll(async () => {
  workbench = await openWorkbench('Clipboard');
  // The devices are opened one after the other, and both belong to Ana when the tests begin.
  [desk, laptop] = [await deviceWithHost(), await deviceWithHost()];
});
afterAll(() => workbench.close());

async function deviceWithHost(): Promise<Page> {
  const { page } = await workbench.device();
  await page.getByLabel('Desktop host').click();
  // Waits until the host shows Ana as the person, so that nothing is copied before it is clear
  // whose it is.
  await page.getByRole('radio', { name: 'Ana', checked: true }).waitFor();
  return page;
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click();
async function copyElsewhere(page: Page, text: string): Promise<void> {
  await page.getByLabel('Text to copy').fill(text);
  await press(page, 'Copy in another program');
}
/**
 * Compares the whole list in its order, so a text too many fails as well. Without texts it expects
 * an empty list.
 */
const shows = (page: Page, ...texts: readonly string[]) =>
  expect.poll(() => page.locator('.clipboard-text').allTextContents(), SOON).toEqual(texts);

/** Also after the next look at the clipboard. */
async function showsNothing(page: Page): Promise<void> {
  // An empty list would pass at once. The pause gives a text that shouldn't come the time to
  // appear.
  await page.waitForTimeout(2_500);
  await shows(page);
}

test('what is copied on one device comes to the other, and nothing of it to the next person', async () => {
  await desk.getByLabel('Share with other devices').click();
  await copyElsewhere(desk, 'plan');
  await shows(laptop, 'plan');
  await press(laptop, 'Pin');
  await copyElsewhere(laptop, 'my secret');
  // The laptop needs time to look at the clipboard while the secret is in it. If 'letter' followed
  // at once, its absence from both lists would prove nothing.
  await laptop.waitForTimeout(2_500);
  await copyElsewhere(laptop, 'letter');
  await shows(laptop, 'plan', 'letter');
  // The pin counts on the laptop alone: there 'plan' stays on top, while the desk has the newest
  // first.
  await shows(desk, 'letter', 'plan');

  // Copied just before Ana leaves. It must not show up for whoever comes next, and it isn't in her
  // own list later either.
  await copyElsewhere(laptop, 'the last of Ana');
  await signIn(laptop, 'Nobody');
  await showsNothing(laptop);
  // After a reload the page remembers nothing, but the clipboard may still hold Ana's text, which
  // must not be taken for a new one.
  await laptop.reload();
  await showsNothing(laptop);
  await signIn(laptop, 'Ben');
  await showsNothing(laptop);
  await copyElsewhere(laptop, 'the first of Ben');
  await shows(laptop, 'the first of Ben');
  await signIn(laptop, 'Nobody');
  await signIn(laptop, 'Ana');
  await shows(laptop, 'plan', 'letter');
});

test('the history is emptied at once, and only after a question where pinned texts would go, too', async () => {
  const page = await deviceWithHost();
  await signIn(page, 'Nobody');
  await signIn(page, 'Ben');
  // Ben copied a text on the laptop in the test before; it isn't shown on this device.
  await showsNothing(page);
  const question = page.getByRole('dialog');
  await copyElsewhere(page, 'letter');
  await shows(page, 'letter');
  // Nothing is pinned yet, so no question comes and the list is empty straight away.
  await press(page, 'Clear');
  await shows(page);

  await copyElsewhere(page, 'plan');
  await shows(page, 'plan');
  await press(page, 'Pin');
  await press(page, 'Clear');
  await question.getByRole('button', { name: 'Keep everything' }).click();
  // The next click on Clear has to wait until the dialog is gone.
  await question.waitFor({ state: 'hidden' });
  await shows(page, 'plan');
  await press(page, 'Clear');
  await question.getByRole('button', { name: 'Clear all' }).click();
  await shows(page);
});
