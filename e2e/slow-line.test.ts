/** What a person sees of their tasks and cards while every answer of the cloud takes 800 ms, or doesn't come. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { cardsOf } from '../dev/cloud/backend/crm/stored-crm';
import { tasksOf } from '../dev/cloud/backend/tasks/stored-tasks';
import { type Device, openWorkbench, SOON, type Workbench } from '../dev/testing/workbench';

/**
 * Runs three tests in order on one workbench, each going on from what the one before left behind.
 * Clicks and keys change the page; done and stageOf read the cloud's own store, so a test can tell
 * what is in sight from what has arrived. The count of completed tasks carries over: ten ticks,
 * nine after Task 2 is unticked, eight after Task 4. The last test closes the first device and
 * goes on with a new one.
 */
let workbench: Workbench;
let desk: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Tasks');
  desk = await workbench.device();
  for (let count = 1; count <= 10; count += 1) await addTask(desk.page, `Task ${count}`);
  await show(desk.page, 'Flows');
  await desk.page.getByRole('button', { name: 'Cases' }).click();
  for (let count = 1; count <= 2; count += 1) {
    await desk.page.getByRole('button', { name: 'New card' }).click();
    await card(desk.page, `Card ${count}`).waitFor(SOON);
  }
  // Comes after the tasks and cards are made, so that the setup isn't slowed; Infinity keeps the
  // delay for all the tests that follow.
  workbench.cloud.order({ call: '*', delayMs: 800, times: Infinity });
});
afterAll(() => workbench.close());

const database = () => workbench.cloud.databaseOf(workbench.cloud.accounts.byEmail('ana@example.org') ?? never());
const never = () => {
  throw new Error('Ana has no account.');
};
const done = () =>
  tasksOf(database())
    .all()
    .filter(({ status }) => status === 'completed').length;
const stageOf = (name: string) =>
  cardsOf(database())
    .all()
    .find((one) => one.name === name)?.stage;
/**
 * Spread into an order for one call. Its errorMessage is what the notices show behind the colon.
 */
const refusal = { status: 560, body: { status: 'error', errorMessage: 'Not now', logLines: [] } };

const show = (page: Page, name: string) => page.getByRole('link', { name, exact: true }).click();
const box = (page: Page, title: string) => page.getByRole('checkbox', { name: title, exact: true });
const ticked = (page: Page) => page.getByRole('list', { name: 'Tasks' }).getByRole('checkbox', { checked: true });
const card = (page: Page, name: string) => page.locator('.board [data-card]').filter({ hasText: name });
const cardIn = (page: Page, stage: string, name: string) =>
  page.getByRole('region', { name: stage, exact: true }).getByRole('button', { name });
const notices = (page: Page) => page.getByRole('list', { name: 'Notices' });

/**
 * Returns once the checkbox is in sight, which says nothing by itself about the cloud's store.
 */
async function addTask(page: Page, title: string): Promise<void> {
  await page.getByRole('textbox', { name: 'New task' }).fill(title);
  await page.keyboard.press('Enter');
  await box(page, title).waitFor(SOON);
}

/** Much less than an answer of the cloud takes. */
const onDisk = (page: Page) => page.waitForTimeout(200);

test('ten ticks and a title are in sight before the cloud has them, in each window and after a reload', async () => {
  const { page, context } = desk;
  await show(page, 'Tasks');
  const beside = await context.newPage();
  await beside.goto(workbench.address);
  // The second window must have its list before the ticks begin; Task 10 was added last.
  await expect.poll(() => box(beside, 'Task 10').count(), SOON).toBe(1);

  for (let count = 1; count <= 10; count += 1) {
    await box(page, `Task ${count}`).click();
    // Asked once, without polling: the tick has to be there as soon as the click returns.
    expect(await box(page, `Task ${count}`).isChecked()).toBe(true);
  }
  // Shows that the ticks were ahead of the cloud. With all ten stored by now, the test would prove
  // nothing about waiting.
  expect(done()).toBeLessThan(10);
  await expect.poll(() => ticked(beside).count()).toBe(10);
  await expect.poll(done, SOON).toBe(10);
  // Asked again after the cloud has everything, since an answer coming in late must not take a
  // tick away.
  expect(await ticked(beside).count()).toBe(10);

  await page.getByRole('button', { name: 'Open', exact: true }).first().click();
  await page.getByRole('textbox', { name: 'Title' }).fill('Dig');
  await page.getByRole('textbox', { name: 'Title' }).blur();
  expect(await box(page, 'Dig').count()).toBe(1);
  await box(page, 'Task 2').click();
  // Gives the page time to keep both changes itself, yet reloads before the 800 ms of an answer
  // are over.
  await onDisk(page);
  await page.reload();
  await box(page, 'Dig').waitFor(SOON);
  expect(await box(page, 'Task 2').isChecked()).toBe(false);
  // Ten were completed, and unticking Task 2 leaves nine.
  await expect.poll(done, SOON).toBe(9);
  await expect.poll(() => tasksOf(database()).all()[0]?.title, SOON).toBe('Dig');
  await beside.close();
});

test('a card follows five quick presses, and is where the last one put it, also after a reload', async () => {
  const { page } = desk;
  await show(page, 'Flows');
  await card(page, 'Card 1').focus();
  // Five presses, one of them back, move the card three stages on from Received. They come faster
  // than the answers, so an early answer must not pull the card back.
  for (const [key, stage] of [
    ['ArrowRight', 'Diagnosis'],
    ['ArrowLeft', 'Received'],
    ['ArrowRight', 'Diagnosis'],
    ['ArrowRight', 'In progress'],
    ['ArrowRight', 'Waiting'],
  ] as const) {
    // The card is focused once before the loop, so it has to keep the focus while it moves from
    // stage to stage.
    await page.keyboard.press(key);
    expect(await cardIn(page, stage, 'Card 1').count(), stage).toBe(1);
  }
  await onDisk(page);
  await page.reload();
  await show(page, 'Flows');
  await cardIn(page, 'Waiting', 'Card 1').waitFor(SOON);
  await expect.poll(() => stageOf('Card 1'), SOON).toBe('waiting');
});

test('what is refused goes back with a word about why, and what has no line waits for it', async () => {
  // What the other device still sends would meet the refusals.
  await desk.context.close();
  const { page, context } = await workbench.device();
  await show(page, 'Flows');
  await card(page, 'Card 2').waitFor(SOON);
  workbench.cloud.order({ call: 'crm:reorderLeads', ...refusal });
  await card(page, 'Card 2').focus();
  await page.keyboard.press('ArrowRight');
  expect(await cardIn(page, 'Diagnosis', 'Card 2').count()).toBe(1);
  await notices(page).getByText('“Card 2” is back at its place: Not now').waitFor(SOON);
  await cardIn(page, 'Received', 'Card 2').waitFor(SOON);

  await show(page, 'Tasks');
  await box(page, 'Task 3').waitFor(SOON);
  workbench.cloud.order({ call: 'tasks:update', ...refusal });
  await box(page, 'Task 3').click();
  // Task 3 has been ticked since the first test, so this click unticks it, and the refusal has to
  // bring the tick back.
  expect(await box(page, 'Task 3').isChecked()).toBe(false);
  await notices(page).getByText('“Task 3” isn’t saved: Not now').waitFor(SOON);
  await expect.poll(() => box(page, 'Task 3').isChecked(), SOON).toBe(true);

  await context.setOffline(true);
  // Without a line, the change to an existing task is shown and kept, while a new task stays in
  // its field with an alert.
  await box(page, 'Task 4').click();
  const input = page.getByRole('textbox', { name: 'New task' });
  await input.fill('Order the soil');
  await page.keyboard.press('Enter');
  await page.getByRole('alert').getByText('isn’t stored yet').waitFor(SOON);
  expect([await input.inputValue(), await box(page, 'Task 4').isChecked()]).toEqual(['Order the soil', false]);
  await context.setOffline(false);
  // Nine less Task 4 makes eight, with no further click once the line is back.
  await expect.poll(done, SOON).toBe(8);
  // The answer to this one gets lost.
  workbench.cloud.order({ call: 'tasks:create', cutAfterBytes: 0 });
  await addTask(page, 'Order the soil');
  // However often the task is sent after the lost answer, the store may hold it only once.
  const made = tasksOf(database()).all();
  expect(made.filter(({ title }) => title === 'Order the soil')).toHaveLength(1);
});
