/** What a person chose on one device, and finds on their others; and what nobody else finds. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Cloud } from '../dev/cloud/cloud';
import { type Device, fillStorage, openWorkbench, signIn, SOON, type Workbench } from '../dev/testing/workbench';

/**
 * The tests share this workbench, its cloud and both devices, and run in order: the first leaves
 * an item "offline" in each of Ana's lists, and the later ones look for it. A test that signs Ben
 * in has to sign Ana in again before it ends.
 */
let workbench: Workbench;
let cloud: Cloud;
let desk: Device;
let phone: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Preferences');
  ({ cloud } = workbench);
  desk = await workbench.device();
  phone = await workbench.device();
});
afterAll(() => workbench.close());

const shown = (page: Page, name: string) => page.getByRole('list', { name, exact: true }).getByRole('listitem');
/**
 * Gives the first word of each item and drops whatever the item shows behind it. So "offline" can
 * be compared as a whole, as long as the items added here are single words.
 */
const textsOf = async (page: Page, name: string) =>
  (await shown(page, name).allTextContents()).map((text) => text.split(' ', 1)[0]);

async function add(page: Page, name: string, item: string): Promise<void> {
  await page.getByRole('textbox', { name: `Add to ${name}` }).fill(item);
  await page.keyboard.press('Enter');
}

/** As the next start of the app. */
async function restart(page: Page): Promise<void> {
  await page.reload();
  // Waits for Ana, so a restart works only while she is the one signed in. With Ben it would run
  // into the timeout.
  await page.getByRole('radio', { name: 'Ana', checked: true }).waitFor();
}

const LISTS = ['Words', 'Prompts', 'Quick styles'];

test('what was added without a connection is kept, and reaches the other device', async () => {
  const { context, page } = desk;
  await add(page, 'Words', 'early');
  // The word has to reach the cloud before any refusal is ordered, or this call would use up the
  // single 503 that is meant for the next word.
  await expect
    .poll(() => cloud.requests.some(({ call }) => call === 'userPreferences:addDictionaryWord'), SOON)
    .toBe(true);
  const calls = ['addDictionaryWord', 'removeDictionaryWord', 'setCustomPrompts', 'setFormatPresets'].map(
    (name) => `userPreferences:${name}`,
  );
  // What came before, such as the call for "early", doesn't count below.
  const since = cloud.requests.length;
  // Gives a function that can be polled. With 2 it holds once each of the four calls was made at
  // least twice since the mark: the refused attempt and another one.
  const haveAllCome = (times: number) => () =>
    calls.every((name) => cloud.requests.slice(since).filter(({ call }) => call === name).length >= times);
  for (const call of calls) cloud.order({ call, status: 503, body: 'away', times: 1 });
  // The three additions and the removal below set off the four calls, and the first attempt of
  // each is refused.
  for (const list of LISTS) await add(page, list, 'offline');
  await page.getByRole('button', { name: 'Remove early' }).click();
  // The restart may come only after all four were tried, or it wouldn't show that a refused change
  // outlives the page.
  await expect.poll(haveAllCome(1), SOON).toBe(true);

  await restart(page);
  for (const list of LISTS) await expect.poll(() => textsOf(page, list), SOON).toContain('offline');
  // The whole list is compared: "early" must stay away too, though the cloud refused its removal
  // at first.
  await expect.poll(() => textsOf(page, 'Words'), SOON).toEqual(['offline']);
  await expect.poll(haveAllCome(2), SOON).toBe(true);
  // The phone starts anew only after the second round of calls, when the cloud can have
  // everything.
  await restart(phone.page);
  for (const list of LISTS) await expect.poll(() => textsOf(phone.page, list), SOON).toContain('offline');
  expect(await textsOf(phone.page, 'Words')).toEqual(['offline']);
  // With a single page on the desk, no other tab can have carried the changes over the restart.
  expect(context.pages()).toHaveLength(1);
});

test('of two changes of a setting the later holds on both devices', async () => {
  const tray = (page: Page) => page.getByRole('checkbox', { name: 'Minimize to the tray' });
  // The test works from either state, as it compares only with what it finds here.
  const before = await tray(desk.page).isChecked();
  await tray(desk.page).click();
  await phone.page.waitForTimeout(300);
  // Setting a box to the state it already has does nothing, so one step might be no change at all.
  // If it was off, the desk turns it on; the phone then sets it on and off again, and its last
  // step is a real change whether or not it had heard of the desk's.
  await tray(phone.page).setChecked(!before);
  await tray(phone.page).setChecked(before);
  await phone.page.waitForTimeout(300);
  for (const { page } of [desk, phone]) {
    await restart(page);
    await expect.poll(() => tray(page).isChecked(), SOON).toBe(before);
  }
});

test('on a device without room, too, each person has their own words, prompts and quick styles', async () => {
  const { page } = desk;
  // It takes more room once it is put away for another account, so Ana's values can't leave their place.
  await page.evaluate(() => localStorage.setItem('quenvarlis-property-schema', JSON.stringify('"'.repeat(20_000))));
  await fillStorage(page, 5_000);
  await signIn(page, 'Ben');
  for (const list of LISTS) expect(await textsOf(page, list)).not.toContain('offline');
  // Shows that the case is the intended one: Ana's word still lies in the storage of the device
  // while Ben, who is signed in, doesn't see it.
  expect(await page.evaluate(() => localStorage.getItem('qv-custom-dictionary'))).toContain('offline');
  for (const list of ['Words', 'Prompts']) {
    await add(page, list, 'Benjamin');
    await expect.poll(() => textsOf(page, list), SOON).toEqual(['Benjamin']);
  }
  await signIn(page, 'Ana');
  for (const list of LISTS) await expect.poll(() => textsOf(page, list), SOON).toContain('offline');
  // Looked at once, and only after Ana's own items are back: before that, a list could lack Ben's
  // word merely because it was still empty.
  for (const list of LISTS) expect(await textsOf(page, list)).not.toContain('Benjamin');
  await restart(page);
  for (const list of LISTS) await expect.poll(() => textsOf(page, list), SOON).toContain('offline');
  // Makes room again for the next test, which uses the same device. The keys are listed before the
  // first is removed, so none is skipped.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.startsWith('full ')) localStorage.removeItem(key);
  });
});

test('another account on the same device sees nothing of the first, which finds all of it again', async () => {
  const { page } = desk;
  // A small piece of the screen serves as a real PNG, so no picture has to be kept beside the
  // test.
  const drawn = await page.screenshot({ clip: { x: 0, y: 0, width: 30, height: 20 } });
  await page.getByLabel('A picture').setInputFiles({ name: 'me.png', mimeType: 'image/png', buffer: drawn });
  await page.getByRole('img', { name: 'You' }).waitFor();

  await signIn(page, 'Ben');
  await expect.poll(() => page.getByRole('img', { name: 'You' }).count(), SOON).toBe(0);
  for (const list of LISTS) expect(await textsOf(page, list)).not.toContain('offline');
  await add(page, 'Words', 'Ben');

  await signIn(page, 'Ana');
  await page.getByRole('img', { name: 'You' }).waitFor();
  for (const list of LISTS) await expect.poll(() => textsOf(page, list), SOON).toContain('offline');
  // Whole words are compared, so this looks for "Ben" alone and wouldn't notice "Benjamin".
  expect(await textsOf(page, 'Words')).not.toContain('Ben');
});
