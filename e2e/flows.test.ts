/** What becomes of a person's cards when two devices move and change them at once, with a network and a server that fail. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addEvent, cardsOf } from '../dev/cloud/backend/crm/stored-crm';
import { notesOf } from '../dev/cloud/backend/notes/stored-notes';
import type { Cloud } from '../dev/cloud/cloud';
import { type Device, openWorkbench, SOON, type Workbench } from '../dev/testing/workbench';

/**
 * All tests share this state and build on one another in the order of the file: "Lamp" is made
 * before the first, "Chair" and "Table" in the test on archiving, and the last one closes both
 * devices. None can be moved or run alone without making its cards first.
 */
let workbench: Workbench;
let cloud: Cloud;
let desk: Device;
let phone: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Flows');
  ({ cloud } = workbench);
  desk = await workbench.device();
  phone = await workbench.device();
  await desk.page.getByRole('button', { name: 'Cases' }).click();
  await addCard(desk.page, 'Lamp');
});
afterAll(() => workbench.close());

const database = () => cloud.databaseOf(cloud.accounts.byEmail('ana@example.org') ?? cloud.accounts.add(''));
/**
 * Reads the server's database and not a page, so it shows what has really arrived. Undefined as
 * long as no card has this name.
 */
const stored = (name: string) =>
  cardsOf(database())
    .all()
    .find((one) => one.name === name);
/**
 * The list of requests grows over the whole file, so a test that wants its own calls counts them
 * before and after.
 */
const callsOf = (name: string) => cloud.requests.filter(({ call }) => call === name);

const column = (page: Page, stage: string) => page.getByRole('region', { name: stage, exact: true });
const card = (page: Page, name: string) => page.locator('.board [data-card]').filter({ hasText: name });
const field = (page: Page, name: string) =>
  page.getByRole('region', { name: 'Card' }).getByRole('textbox', { name, exact: true });
const notices = (page: Page) => page.getByRole('list', { name: 'Notices' });

/** Makes one on this device, and waits until both show it. */
async function addCard(page: Page, name: string): Promise<void> {
  // A new card is called "Card" and a number until it gets its name. Two such cards would make
  // this locator ambiguous, which is why the unnamed one from the test on archiving may only come
  // after the last call of this function.
  const made = page.locator('.board').getByRole('button', { name: /^Card \d/ });
  await page.getByRole('button', { name: 'New card' }).click();
  await made.click();
  await write(page, 'Name', name);
  for (const device of [desk, phone]) await card(device.page, name).waitFor(SOON);
}

/**
 * The card has to be open. `fill` replaces the whole text, and `blur` leaves the field as a person
 * would.
 */
async function write(page: Page, name: string, text: string): Promise<void> {
  await field(page, name).fill(text);
  await field(page, name).blur();
}

test('a card that is moved on one device is moved on the other within a second, and nothing is loaded anew', async () => {
  // Taken before the moves: the other device has to learn of them through `crm:listChangedSince`,
  // without another full list.
  const before = callsOf('crm:list').length;
  await card(desk.page, 'Lamp').focus();
  await desk.page.keyboard.press('ArrowRight');
  await column(phone.page, 'Diagnosis').getByRole('button', { name: 'Lamp' }).waitFor({ timeout: 1_000 });
  await desk.page.keyboard.press('ArrowRight');
  await column(phone.page, 'In progress').getByRole('button', { name: 'Lamp' }).waitFor({ timeout: 1_000 });
  await card(phone.page, 'Lamp').dragTo(column(phone.page, 'Resolved'));
  await column(desk.page, 'Resolved').getByRole('button', { name: 'Lamp' }).waitFor({ timeout: 1_000 });
  expect(callsOf('crm:listChangedSince').length).toBeGreaterThan(0);
  expect(callsOf('crm:list')).toHaveLength(before);
});

test('of what two devices write into one card both parts stay, and of one field both texts', async () => {
  for (const { page } of [desk, phone]) await card(page, 'Lamp').click();
  // From here on the phone's three texts wait on the device while the desk's go through. "Company"
  // is written on both, the other fields on one.
  await phone.context.setOffline(true);
  await write(phone.page, 'Phone', '+34 600 10 20 30');
  await write(phone.page, 'Severity', 'Major');
  await write(phone.page, 'Company', 'Of the phone');
  await write(desk.page, 'Email', 'ana@example.org \n');
  await write(desk.page, 'Priority', 'High');
  await write(desk.page, 'Company', 'Of the desk');
  // The desk's text must be stored before the phone is back, or it would be open which of the two
  // comes second. The blank and the line break behind the address are not stored.
  await expect.poll(() => stored('Lamp'), SOON).toMatchObject({ company: 'Of the desk', email: 'ana@example.org' });
  await phone.context.setOffline(false);
  await expect.poll(() => stored('Lamp'), SOON).toMatchObject({ phone: '+34 600 10 20 30' });
  // The phone wrote second, so it is the phone that is told, with the desk's text and its own. The
  // desk gets no such notice, as is checked below.
  await expect.poll(() => notices(phone.page).textContent(), SOON).toMatch(/Of the desk.*Of the phone/);
  // "Severity" came from the phone and "Priority" from the desk, so neither device's list of
  // fields may replace the other's.
  await expect.poll(() => stored('Lamp')?.customFields, SOON).toHaveLength(2);
  for (const { page } of [desk, phone]) {
    await expect.poll(() => field(page, 'Priority').inputValue(), SOON).toBe('High');
    await expect.poll(() => field(page, 'Severity').inputValue(), SOON).toBe('Major');
  }
  expect(await notices(desk.page).textContent()).not.toContain('Of the');
  await write(phone.page, 'Company', 'Of both');
  await expect.poll(() => stored('Lamp')?.company, SOON).toBe('Of both');
});

test('a card that can’t be archived is back at its place, and another one that was made meanwhile stays', async () => {
  const { page } = desk;
  const names = () => column(page, 'Received').getByRole('listitem').allTextContents();
  await addCard(page, 'Chair');
  await addCard(page, 'Table');
  await card(page, 'Chair').click();
  const answer = { status: 'error', errorMessage: 'Not now', logLines: [] };
  // The refusal comes after 1.5 s. In that time the card is already gone from the desk's column,
  // and the phone makes another one.
  cloud.order({ call: 'crm:archiveLead', status: 560, body: answer, delayMs: 1_500 });
  await page.getByRole('button', { name: 'Archive', exact: true }).click();
  await expect.poll(names).toEqual(['Table']);
  await phone.page.getByRole('button', { name: 'New card' }).click();
  // "Chair" is back above "Table", where it was. Putting back the whole list as it was before
  // would have lost the phone's new card.
  await expect.poll(names, SOON).toEqual(['Chair', 'Table', expect.stringContaining('Card')]);
});

test('what was written without a network is sent once after the next start', async () => {
  const { context, page } = phone;
  await card(page, 'Chair').click();
  await context.setOffline(true);
  await write(page, 'Note', 'One leg is loose.');
  await page.waitForTimeout(500);
  // The window ends while this one is still being written.
  await field(page, 'Company').fill('Chairs and');
  // The page is left while there is still no network, and the network returns while no page is
  // open. What reaches the server must therefore come from what the device has kept.
  await page.goto('about:blank');
  await context.setOffline(false);
  const before = callsOf('crm:updateLead').length;
  await page.goto(workbench.address);
  await expect.poll(() => stored('Chair'), SOON).toMatchObject({ note: 'One leg is loose.', company: 'Chairs and' });
  await expect.poll(() => callsOf('properties:editReceipt').length, SOON).toBeGreaterThan(0);
  // One call carries both fields, the finished note and the company that was being written.
  expect(callsOf('crm:updateLead')).toHaveLength(before + 1);
});

test('what was written into a card that is deleted elsewhere lies in a new note', async () => {
  const { context, page } = phone;
  await card(page, 'Table').click();
  await context.setOffline(true);
  await write(page, 'Note', 'It needs paint.');
  await card(desk.page, 'Table').click();
  await desk.page.getByRole('button', { name: 'Delete', exact: true }).click();
  // The card has to be deleted on the server before the phone is back; otherwise its text would
  // still find a living card.
  await expect.poll(() => stored('Table')?.deletedAt, SOON).toBeTruthy();
  await context.setOffline(false);
  // The list must have exactly one entry, so the text isn't put into a second note when it is sent
  // again.
  await expect.poll(() => notesOf(database()).all(), SOON).toMatchObject([{ content: 'It needs paint.' }]);
});

test('a server of an older version is asked for automations, and everything is loaded after one that worked', async () => {
  // Neither `desk` nor `phone` can be used after this, so this test has to stay the last. A device
  // that is opened later meets the missing function from its start.
  for (const { context } of [desk, phone]) await context.close();
  const missing = {
    status: 'error',
    errorMessage: "Could not find public function for 'crm:syncHead'",
    logLines: [],
  };
  cloud.order({ call: 'crm:syncHead', status: 560, body: missing, times: Infinity });
  const { page } = await workbench.device();
  await card(page, 'Lamp').waitFor(SOON);
  const cardId = stored('Lamp')?._id ?? '';
  // Counted once the card is shown, so that the device's own first loading is left out.
  const before = callsOf('crm:list').length;
  // Changed in the database directly, as an automation would do it, and not through a call of any
  // device.
  cardsOf(database()).patch(cardId, { stage: 'waiting' });
  addEvent(database(), cardId, 'automation_run', '', { ruleId: 'a', status: 'success' });
  await column(page, 'Waiting').getByRole('button', { name: 'Lamp' }).waitFor({ timeout: 5_000 });
  expect(callsOf('crm:list')).toHaveLength(before + 1);
  addEvent(database(), cardId, 'automation_run', '', { ruleId: 'a', status: 'failed', error: 'No such stage' });
  const told = notices(page).getByText('An automation failed');
  await told.waitFor({ timeout: 5_000 });
  addEvent(database(), cardId, 'automation_run', '', { ruleId: 'a', status: 'success' });
  // Of the three runs the two that worked cause one loading each, and the failed one adds none:
  // `before` + 2.
  await expect.poll(() => callsOf('crm:list').length, SOON).toBe(before + 2);
  // The failure is told once, though the device has asked again since.
  expect(await told.count()).toBe(1);
});
