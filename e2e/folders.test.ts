/** How a person keeps their notes in order on one device, and what of it is there on the other one. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { foldersOf } from '../dev/cloud/backend/functions/folders';
import { tagLinksOf } from '../dev/cloud/backend/functions/tags';
import type { Cloud } from '../dev/cloud/cloud';
import { type Device, openWorkbench, SOON, type Workbench } from '../dev/testing/workbench';

/**
 * The tests share these and go on from the folders, notes and favourites that the ones before them
 * left, so they only hold when run in order from the first.
 */
let workbench: Workbench;
let cloud: Cloud;
let desk: Device;
let phone: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Folders');
  ({ cloud } = workbench);
  desk = await workbench.device();
  phone = await workbench.device();
});
afterAll(() => workbench.close());

/**
 * A function and not a value, as the cloud is only there once beforeAll has run.
 */
const database = () => cloud.databaseOf(cloud.accounts.byEmail('ana@example.org') ?? cloud.accounts.add(''));
const folderNamed = (name: string) =>
  foldersOf(database())
    .all()
    .find((folder) => folder.name === name);
/**
 * The count runs on through all tests of the file, so a later test has to compare with the number
 * it began with.
 */
const callsOf = (name: string) => cloud.requests.filter(({ call }) => call === name).length;

const tree = (page: Page) => page.getByRole('navigation', { name: 'Folders' });
/**
 * Without the exact name, "Garden" would also match longer button names that contain it.
 */
const folder = (page: Page, name: string) => tree(page).getByRole('button', { name, exact: true });
const listed = (page: Page, name: string) => page.getByRole('list', { name, exact: true }).getByRole('listitem');
const lookAgain = (page: Page) => page.getByRole('button', { name: 'Look again' }).click();

/** Makes a folder in the one that is open, and goes into it. */
async function addFolder(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'New folder' }).click();
  // The keys go to whatever has the focus, so the click before has to have put it where the name
  // is written.
  await page.keyboard.type(name);
  await page.keyboard.press('Enter');
  await folder(page, name).click();
}

async function addNote(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'New note' }).click();
  await page.getByRole('textbox', { name: 'New tags' }).waitFor();
}

test('folders that are made within a moment find their places on a slow server', async () => {
  const { page } = desk;
  // Each of the three answers is held back for two seconds, so the clicks below are made while the
  // server has not yet confirmed the folders.
  cloud.order({ call: 'folders:create', delayMs: 2_000, times: 3 });
  await addFolder(page, 'Garden');
  await addFolder(page, 'Beds');
  await addFolder(page, 'Peas');
  await page.getByRole('button', { name: 'Favorite Peas' }).click();
  // Three folders are on the page, but only one request is out: Beds needs the id that the server
  // gives to Garden, and Peas needs that of Beds.
  expect(callsOf('folders:create')).toBe(1);
  await addNote(page);
  await expect.poll(() => listed(phone.page, 'Favorites').count()).toBe(0);
  await lookAgain(phone.page);
  await listed(phone.page, 'Favorites').filter({ hasText: 'Peas' }).waitFor();
  // Peas has come to the phone by now, so the server has it, and the parents can be read without
  // polling.
  expect(folderNamed('Peas')?.parentId).toBe(folderNamed('Beds')?._id);
  expect(folderNamed('Beds')?.parentId).toBe(folderNamed('Garden')?._id);
  expect(await listed(page, 'Notes').count()).toBe(1);
});

test('a page that ends while it makes folders leaves nothing that points at them', async () => {
  const { page } = desk;
  // Leaves Peas, which is still open from the test before, or Shed would be made inside it.
  await folder(page, 'All notes').click();
  // No answer comes for Shed, so Tools, which lies in it, and the favourite still depend on it
  // when the page is reloaded.
  cloud.order({ call: 'folders:create', silent: true });
  await addFolder(page, 'Shed');
  await addFolder(page, 'Tools');
  await page.getByRole('button', { name: 'Favorite Tools' }).click();
  await page.reload();
  // Garden shows that the tree has been loaded. A tree that is still empty would pass the count of
  // zero too early.
  await folder(page, 'Garden').waitFor();
  expect(
    await tree(page)
      .getByRole('button', { name: /Shed|Tools/ })
      .count(),
  ).toBe(0);
  const stored = await page.evaluate(() => JSON.stringify(localStorage));
  expect(stored).not.toContain('local-folder-');
  // The queue isn't held up by a folder that never came.
  await page.getByRole('button', { name: 'Favorite Garden' }).click();
  // The two are Peas from the first test and Garden.
  await expect.poll(() => listed(phone.page, 'Favorites').count(), SOON).toBe(2);
});

test('a folder can’t be dragged into itself, and favourites keep one order on all devices', async () => {
  const { page } = desk;
  const moves = callsOf('folders:update');
  // Peas lies in Beds and Beds in Garden, so this move would close a ring.
  await folder(page, 'Garden').dragTo(folder(page, 'Peas'));
  await page.getByText('The folder can’t be moved there.').waitFor();
  expect(callsOf('folders:update')).toBe(moves);

  // Garden became a favourite after Peas, so one step up makes it the first.
  await page.getByRole('button', { name: 'Move Garden up' }).click();
  const first = () => listed(phone.page, 'Favorites').first().textContent();
  await expect.poll(first, SOON).toContain('Garden');
});

test('tags and links of a note are there on the other device', async () => {
  const { page } = desk;
  await folder(page, 'Garden').click();
  await addNote(page);
  // The two words differ only in case and in the space at the end, and have to become one tag with
  // one link to the note.
  await page.getByRole('textbox', { name: 'New tags' }).fill('Work, work ');
  await page.keyboard.press('Enter');
  await expect.poll(() => listed(page, 'Tags of the note').count(), SOON).toBe(1);
  expect(tagLinksOf(database()).all()).toHaveLength(1);
  await page.getByRole('button', { name: 'Recolor' }).click();
  await page.getByRole('button', { name: 'Link to' }).click();
  await page.getByRole('menuitemradio', { name: 'Note 1' }).click();
  await listed(page, 'Linked notes').filter({ hasText: 'Note 1' }).waitFor();

  await lookAgain(phone.page);
  await listed(phone.page, 'Notes').getByRole('button', { name: 'Note 1' }).click();
  // The link was made in Note 2, and Note 1 shows it from its own end.
  await listed(phone.page, 'Linked notes').filter({ hasText: 'Note 2' }).waitFor();
  // The colour is read from the first title in the list that isn't empty.
  const color = (one: Page) => listed(one, 'Tags').getByTitle(/./).first().getAttribute('title');
  await expect.poll(() => color(phone.page), SOON).toBe(await color(page));
  // Two devices that agree would not prove that the colour was changed, so indigo is ruled out as
  // well.
  expect(await color(page)).not.toBe('indigo');
});
