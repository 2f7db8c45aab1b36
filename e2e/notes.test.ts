/** What happens to notes when two devices of one person, with a network that comes and goes, show and change them. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Cloud } from '../dev/cloud/cloud';
import { notesOf, noteVersionsOf, storedText } from '../dev/cloud/backend/notes/stored-notes';
import { type NotePlace, writtenWords } from '../dev/testing/written-words';
import { type Device, openWorkbench, signIn, SOON, type Workbench } from '../dev/testing/workbench';

let workbench: Workbench;
let cloud: Cloud;
/**
 * Both devices stay open for the whole run and the notes of earlier tests stay in Ana's account,
 * so tests find their rows by titles of their own.
 */
let desk: Device;
let phone: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Notes');
  ({ cloud } = workbench);
  desk = await workbench.device();
  phone = await workbench.device();
});
afterAll(() => workbench.close());

const databaseOf = (name: string) => {
  const email = `${name}@example.org`;
  // An account that is missing is added on the spot, so notes can be stored for Ben before he has
  // signed in.
  return cloud.databaseOf(cloud.accounts.byEmail(email) ?? cloud.accounts.add(email));
};
const notes = () => notesOf(databaseOf('ana'));

/**
 * Writes straight into the cloud's table, past the app. An open page is therefore made to look
 * again before the note is searched for in its list.
 */
function addNote(title: string, content: string, owner = 'ana'): string {
  const db = databaseOf(owner);
  const text = { content, contentHash: '', ...storedText(db, { content }) };
  return notesOf(db).insert({ title, ...text, userId: '', createdAt: cloud.now() })._id;
}

const rows = (page: Page) => page.getByRole('list', { name: 'Notes' }).getByRole('listitem');

/** Adds a note and opens it on these devices. */
async function openNote(title: string, content: string, devices = [desk, phone]): Promise<string> {
  const id = addNote(title, content);
  for (const { page } of devices) {
    await lookAgain(page);
    await rows(page).filter({ hasText: title }).getByRole('button').click();
    // Both devices must show the text before a test goes on, since one of them is often taken
    // offline next and could no longer fetch it.
    await expect.poll(() => shownText(page), SOON).toBe(content);
  }
  return id;
}

const lookAgain = (page: Page) => page.getByRole('button', { name: 'Look again' }).first().click();
/**
 * textContent joins paragraphs without a break, so comparing it with the stored content works for
 * notes of a single paragraph.
 */
const shownText = (page: Page) => page.locator('.ProseMirror').textContent();

/**
 * With Control+End the text is added at the end; with Control+A the whole note is selected and the
 * text replaces it. The selector waits until the editor can be written in.
 */
async function type(page: Page, text: string, where = 'Control+End'): Promise<void> {
  await page.locator('.ProseMirror[contenteditable=true]').click();
  await page.keyboard.press(where);
  await page.keyboard.type(text);
}

describe('in the cloud', () => {
  let own: Device | undefined;
  const place: NotePlace = {
    add: (title, text) => void addNote(title, text),
    async window() {
      // Made for the first window and used again for later ones, so these windows share one
      // browser context, apart from desk and phone.
      own ??= await workbench.device();
      const page = await own.context.newPage();
      await page.goto(workbench.address);
      await page.getByRole('radio', { name: 'Ana', checked: true }).waitFor();
      return page;
    },
    textOf: (title) =>
      notes()
        .all()
        .find((note) => note.title === title)?.content,
    texts: () =>
      [notes(), noteVersionsOf(databaseOf('ana'))]
        .flatMap((table) => table.all().map(({ content }) => content))
        .join('\n'),
  };
  test.each(writtenWords)('%s', async (name, hold) => hold(place, name));
});

test('one device renames a note, the other writes into it offline, and both changes stand', async () => {
  const id = await openNote('Plans', 'Peas');
  // The phone goes offline before it types, so its edit can reach the cloud only after the new
  // title is stored there.
  await phone.context.setOffline(true);
  await type(phone.page, ' and beans');
  await desk.page.getByRole('textbox', { name: 'Title' }).fill('Plans for May');
  await desk.page.keyboard.press('Tab');
  await expect.poll(() => notes().get(id)?.title, SOON).toBe('Plans for May');
  await phone.context.setOffline(false);
  await expect.poll(() => notes().get(id)?.content.trim(), SOON).toBe('Peas and beans');
  // Checked again after the text has arrived, because a save that carried the phone's old title
  // along would undo the renaming.
  expect(notes().get(id)?.title).toBe('Plans for May');
});

test('of two who change the same word the later one has a version, to which a notice leads', async () => {
  const id = await openNote('Garden', 'Peas');
  const versions = () =>
    noteVersionsOf(databaseOf('ana'))
      .all()
      .flatMap(({ entityId, content }) => (entityId === id ? [content.trim()] : []));
  await phone.context.setOffline(true);
  await type(phone.page, 'Beans', 'Control+A');
  await type(desk.page, 'Leeks', 'Control+A');
  // The phone may come back only once "Leeks" is stored; otherwise it wouldn't be certain which of
  // the two is the later one.
  await expect.poll(() => notes().get(id)?.content.trim(), SOON).toBe('Leeks');
  // So long that the app has given up this save.
  await phone.page.getByRole('list', { name: 'Notices' }).getByText('connection').waitFor(SOON);
  await phone.context.setOffline(false);
  await expect.poll(versions, SOON).toContain('Beans');
  expect(notes().get(id)?.content.trim()).toBe('Leeks');
  // Whoever went on with the version would write into versions only.
  await expect.poll(() => shownText(phone.page), SOON).toBe('Leeks');

  await phone.page.getByRole('button', { name: 'Compare versions' }).click();
  const row = phone.page.getByRole('table', { name: 'Versions' }).getByRole('row').filter({ hasText: 'Beans' });
  await row.getByRole('button', { name: 'Restore' }).click();
  await expect.poll(() => notes().get(id)?.content.trim(), SOON).toBe('Beans');
  await expect.poll(() => shownText(phone.page), SOON).toBe('Beans');
  // Restoring swaps the two: "Beans" becomes the note, and the text it replaced is kept as a
  // version.
  expect(versions()).toContain('Leeks');
  await type(phone.page, ' and more');
  // Typing after a restore has to reach the note itself and not the version that was restored.
  await expect.poll(() => notes().get(id)?.content.trim(), SOON).toBe('Beans and more');
});

test('what was written into a note that is deleted elsewhere lies in a new one', async () => {
  const id = await openNote('Shed', 'Peas');
  await phone.context.setOffline(true);
  await type(phone.page, ' and beans');
  await desk.page.getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => notes().get(id), SOON).toBeUndefined();
  await phone.context.setOffline(false);
  const kept = () => rows(phone.page).filter({ hasText: 'Shed (your unsaved edits)' });
  await kept().waitFor();
  // The title of the new note contains "Shed" as well, so a count of one means that the row of the
  // deleted note is gone.
  expect(await rows(phone.page).filter({ hasText: 'Shed' }).count()).toBe(1);
  await phone.page.getByRole('button', { name: 'Open the note' }).click();
  await expect.poll(() => shownText(phone.page), SOON).toBe('Peas and beans');
});

test('a note that can’t be archived is back in the list, and open with its last words', async () => {
  const { page } = phone;
  await openNote('Well', 'Water', [phone]);
  await type(page, ' and more');
  const answer = { status: 'error', errorMessage: 'Not now', logLines: [] };
  // The refusal comes after half a second. In that gap the first poll can see the row already
  // gone, and the second one then sees it return.
  cloud.order({ call: 'documents:archive', status: 560, body: answer, delayMs: 500 });
  await page.getByRole('button', { name: 'Archive' }).click();
  const row = rows(page).filter({ hasText: 'Well' });
  await expect.poll(() => row.count()).toBe(0);
  await expect.poll(() => row.count(), SOON).toBe(1);
  await expect.poll(() => shownText(page), SOON).toBe('Water and more');
});

test('no store tells its listeners of keys', async () => {
  const { page } = phone;
  await openNote('Pond', 'Water', [phone]);
  // What a save changes in the list is not what this is about.
  cloud.order({ call: 'documents:get', silent: true });
  // The handle points to the list inside the page, and jsonValue reads it afresh, so the same
  // handle shows first that nothing was told and later that something was.
  const told = await page.evaluateHandle(() => window.listenToStores());
  await type(page, ' for the beans and the peas');
  await expect.poll(() => shownText(page)).toBe('Water for the beans and the peas');
  expect(await told.jsonValue()).toEqual([]);
  await lookAgain(page);
  // Shows that the listening works at all; without this the empty list above would prove nothing.
  await expect.poll(() => told.jsonValue()).toContain('useDocumentsStore');
});

test('after a start the notes are there before the cloud has answered anything, and only their owner’s', async () => {
  const { context, page } = desk;
  // Each text has 30 times 29 characters, 870 in all, so Ana's list stands for some 870,000
  // characters of notes.
  for (let i = 0; i < 1_000; i += 1) addNote(`Ana ${i}`, `${'Many words about the garden. '.repeat(30)}`);
  for (let i = 0; i < 5_000; i += 1) addNote(`Ben ${i}`, 'Few words', 'ben');
  const { length } = notes().all();
  await lookAgain(page);
  await expect.poll(() => rows(page).count(), SOON).toBe(length);

  // The desk's page leaves the app first, so the early page can't get its list from there.
  await page.goto('about:blank');
  const early = await context.newPage();
  // A handler that neither continues nor fulfils a request leaves it pending, and a routed socket
  // that isn't connected to its server brings no messages from it. Both routes must stand before
  // goto, so the rows can come only from what the browser has kept.
  await early.route(`${cloud.url}/**`, () => undefined);
  await early.routeWebSocket(new RegExp(new URL(cloud.url).host), () => undefined);
  await early.goto(workbench.address);
  await expect.poll(() => rows(early).count(), SOON).toBe(length);
  await early.close();

  await page.goto(workbench.address);
  await page.getByRole('radio', { name: 'Ana', checked: true }).waitFor();
  // Her own list is whole, so that the next pages are his.
  await page.waitForLoadState('networkidle');
  const call = 'documents:listDisplayPage';
  cloud.order({ call, delayMs: 1 });
  // Ben's first page is answered and the next one isn't, so his list stops at 200 of his 5,000
  // notes.
  cloud.order({ call, silent: true });
  await signIn(page, 'Ben');
  await expect.poll(() => rows(page).count(), SOON).toBe(200);
  // As many rows with "Ben" as rows in all means that none of Ana's is left in his list.
  expect(await rows(page).filter({ hasText: 'Ben' }).count()).toBe(200);
});
