/** The time that somebody spends on a task, as each of their devices shows it. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Device, openWorkbench, SOON, type Workbench } from '../dev/testing/workbench';

/**
 * Uses two devices on one workbench: the desk makes the changes, and the phone presses “Look
 * again” to fetch them. The tests build on each other, as the task “Dig” and its one stretch of
 * time from the first test are ticked and exported in the second. The third works on the desk
 * alone.
 */
let workbench: Workbench;
let desk: Device;
let phone: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Tasks');
  desk = await workbench.device();
  phone = await workbench.device();
});
afterAll(() => workbench.close());

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click();
const time = (page: Page) => page.getByRole('list', { name: 'Time' }).getByRole('listitem').allInnerTexts();
const box = (page: Page, title: string) => page.getByRole('checkbox', { name: title });

test('a clock that is started, paused, resumed and stopped shows the same seconds everywhere', async () => {
  await desk.page.getByRole('textbox', { name: 'New task' }).fill('Dig');
  await desk.page.keyboard.press('Enter');
  await press(desk.page, 'Start the clock');
  // Longer than a second, because the pattern below wants a first digit from 1 to 9 and so refuses
  // “0 s”.
  await desk.page.waitForTimeout(1_100);
  for (const step of ['Pause', 'Resume', 'Stop']) await press(desk.page, step);
  // The list must hold exactly one entry: pausing and resuming don't begin a second one.
  await expect.poll(() => time(desk.page), SOON).toEqual([expect.stringMatching(/^completed, [1-9]\d* s$/)]);

  await press(phone.page, 'Look again');
  await press(phone.page, 'Open');
  // The desk's text is read once and the phone's again and again, which works because the clock
  // has stopped.
  await expect.poll(async () => (await time(phone.page)).join(), SOON).toBe((await time(desk.page)).join());
});

test('what one device ticked is ticked on the other, and the export holds all of it', async () => {
  await desk.page.getByRole('textbox', { name: 'New note' }).fill('Clay');
  await desk.page.keyboard.press('Enter');
  await desk.page.getByRole('list', { name: 'What happened' }).getByText('Clay').waitFor();
  await box(desk.page, 'Dig').click();
  await expect.poll(() => box(desk.page, 'Dig').isChecked(), SOON).toBe(true);
  // It is in sight here before the cloud has it.
  const looksAgain = async () => {
    await press(phone.page, 'Look again');
    return box(phone.page, 'Dig').isChecked();
  };
  await expect.poll(looksAgain, SOON).toBe(true);

  // The wait begins before the press, or the download could start unnoticed.
  const [download] = await Promise.all([phone.page.waitForEvent('download'), press(phone.page, 'Export')]);
  const chunks: Buffer[] = [];
  // A chunk can end in the middle of a character, so the bytes are joined before they are read as
  // text.
  for await (const chunk of await download.createReadStream()) chunks.push(chunk as Buffer);
  const exported = JSON.parse(Buffer.concat(chunks).toString());
  // Holds only while “Dig” is the one task, so this has to run before the next test adds more.
  expect([exported.tasks.length, exported.time_sessions.length]).toEqual([1, 1]);
  expect(exported.events).toContainEqual(expect.objectContaining({ note: 'Clay' }));
});

test('the tasks of a deleted project are in sight, and so is the next one that is made', async () => {
  const { page } = desk;
  await page.getByRole('textbox', { name: 'New project' }).fill('Pond');
  await page.keyboard.press('Enter');
  await press(page, 'Pond');
  const enter = async (title: string) => {
    await page.getByRole('textbox', { name: 'New task' }).fill(title);
    await page.keyboard.press('Enter');
    await box(page, title).waitFor(SOON);
  };
  await enter('Buy fish');
  await press(page, 'Delete project');
  // The button to restore is the sign that the deletion went through; only then is the task looked
  // for.
  await page.getByRole('button', { name: 'Restore Pond' }).waitFor(SOON);
  await box(page, 'Buy fish').waitFor(SOON);
  await enter('Fill it');
});
