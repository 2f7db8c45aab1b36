/** What a person sees of long work on two devices, also when one of them is killed or has no room left. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Device, fillStorage, openWorkbench, signIn, SOON, type Workbench } from '../dev/testing/workbench';

let workbench: Workbench;
/**
 * Not a constant, for the first test kills the page of the desk and puts a new one in its place,
 * which the last test goes on with.
 */
let desk: Device;
let phone: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Processes');
  desk = await workbench.device();
  phone = await workbench.device();
});
afterAll(() => workbench.close());

/**
 * Several runs can each have a button of this name. The first is pressed, so "Cancel" ends the
 * topmost run.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click();
const dock = (page: Page) => page.getByRole('region', { name: 'Dock' });
const listed = (page: Page, title: string) =>
  page.getByRole('table', { name: 'All processes' }).getByRole('row').filter({ hasText: title });
/**
 * Polls until one row contains all the words at once. A missing text satisfies no word, so the
 * poll goes on.
 */
const isListed = (page: Page, title: string, ...words: readonly string[]) =>
  expect
    .poll(() => listed(page, title).first().textContent(), SOON)
    .toSatisfy((row: string | null) => words.every((word) => row?.includes(word)));

test('after a page was killed everything tells what became of it', async () => {
  await press(phone.page, 'Reading aloud');
  // The phone's run is looked up anew at each attempt, since one look might come before the cloud
  // has heard of it.
  await expect
    .poll(async () => {
      await press(desk.page, 'Look again');
      return listed(desk.page, 'Reading aloud').count();
    }, SOON)
    .toBe(1);
  await press(desk.page, 'Dictation');
  await press(desk.page, 'Transcription');
  // The run must visibly be under way, or the crash would have nothing to interrupt.
  await isListed(desk.page, 'Transcription', 'running', '5 %');

  const killed = desk.page;
  // Listens before the crash is set off, or the event could pass unheard.
  const dead = killed.waitForEvent('crash');
  // This navigation can't end well, as its page dies. Its error is swallowed, for nobody awaits it
  // and an unhandled rejection would fail the run.
  void killed.goto('chrome://crash').catch(() => undefined);
  await dead;
  // The new page belongs to the same context and so has the storage that the dead one left behind.
  const page = await desk.context.newPage();
  desk = { ...desk, page };
  await page.goto(workbench.address);
  await isListed(page, 'Dictation', 'canceled', 'Interrupted');
  await isListed(page, 'Transcription', 'failed', 'Interrupted');
  // The phone is alive, so its run must not be taken for one that the crash ended.
  await isListed(page, 'Reading aloud', 'running');
});

test('the ninth run waits until there is room, and all of them can be paused', async () => {
  const { page } = await workbench.device();
  await signIn(page, 'Ben');
  for (let count = 0; count < 9; count += 1) await press(page, 'Import');
  // The progress of each bar, from the top down.
  const progress = () =>
    dock(page)
      .getByRole('progressbar')
      .evaluateAll((bars) => bars.map((bar) => Number(bar.ariaValueNow)));
  const queue = () => dock(page).getByRole('status').textContent();
  expect(await queue()).toBe('8 at work, 1 waiting');
  await expect.poll(async () => (await progress()).filter((done) => done > 0).length, SOON).toBe(8);

  await press(page, 'Pause all');
  // Counted from zero, so this is the eighth "paused". The numbers are compared only once all
  // eight stand still.
  await dock(page).getByText('paused').nth(7).waitFor();
  const before = await progress();
  await press(page, 'Cancel');
  // A place has become free, yet the waiting run doesn't take it while all are paused. It starts
  // only with "Resume all", which makes 7 and 1 into 8 and 0.
  expect(await queue()).toBe('7 at work, 1 waiting');
  // Leaves out the first run, which was just canceled. The others must stand exactly where they
  // stood.
  expect((await progress()).slice(1)).toEqual(before.slice(1));
  await press(page, 'Resume all');
  expect(await queue()).toBe('8 at work, 0 waiting');
  // The last bar belongs to the ninth run, which had to wait until now.
  await expect.poll(async () => (await progress()).at(-1), SOON).toBeGreaterThan(0);
});

test('on a device without room work starts, ends and is told all the same', async () => {
  const { page } = desk;
  await fillStorage(page);
  await press(page, 'Import');
  await isListed(page, 'Import', 'running', '3 %');
  await press(page, 'Cancel');
  await isListed(page, 'Import', 'canceled');
  await page.getByRole('link', { name: 'Failures' }).click();
  await page.getByText('[note_import] Import: status changed to canceled').waitFor();
  // However many writes found no room, the person is told once.
  expect(await page.getByText('There is no room').count()).toBe(1);
});
