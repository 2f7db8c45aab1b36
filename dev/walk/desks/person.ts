/** What a person does at one window of the workbench, with real keys. Whatever isn't possible just then doesn't happen. */
import type { Locator, Page } from 'playwright-core';
import { marksIn } from './sentences';

/** How long somebody looks for something that isn't there. */
const GLANCE = { timeout: 300 };
/** How long somebody waits for something that is on its way. */
const PATIENCE = { timeout: 2_000 };

const rows = (page: Page) => page.getByRole('list', { name: 'Notes' }).getByRole('button');
const editor = (page: Page) => page.locator('.ProseMirror[contenteditable=true]').first();
const titleField = (page: Page) => page.getByRole('textbox', { name: 'Title' });

/** False when it wasn't possible, such as a click on a button that isn't there. */
async function happens(step: () => Promise<unknown>): Promise<boolean> {
  return step().then(
    () => true,
    () => false,
  );
}

const isThere = (part: Locator) => happens(() => part.waitFor({ state: 'attached', ...GLANCE }));
const press = async (button: Locator) => (await isThere(button)) && happens(() => button.click(PATIENCE));

export async function lookAgain(page: Page): Promise<void> {
  await press(page.getByRole('button', { name: 'Look again' }).first());
}

export async function titlesIn(page: Page): Promise<readonly string[]> {
  return rows(page).locator('strong').allTextContents();
}

/** Waits for the page, as everybody does. */
export async function begin(page: Page): Promise<string> {
  await page.getByRole('list', { name: 'Notes' }).waitFor({ state: 'attached' });
  return '';
}

/** Opens one of the notes that the list shows. Who is hasty doesn't wait until it is there. */
export async function openNote(page: Page, choice: number, isHasty: boolean): Promise<string> {
  const titles = (await titlesIn(page)).toSorted();
  const title = titles[choice % Math.max(1, titles.length)];
  if (title !== undefined) return openTitled(page, title, isHasty);
  await lookAgain(page);
  return 'nothing';
}

export async function openTitled(page: Page, title: string, isHasty = false): Promise<string> {
  const row = rows(page).filter({ has: page.getByText(title, { exact: true }) });
  if (!(await press(row.first()))) return `${title} (gone)`;
  if (isHasty) return title;
  const isOpen = await happens(() => page.waitForFunction(showsTitle, title, PATIENCE));
  // Its file may have another name by now.
  if (!isOpen) await lookAgain(page);
  return isOpen ? title : `${title} (not opened)`;
}

function showsTitle(title: string): boolean {
  const isOpen = document.querySelector<HTMLInputElement>('.open-note input')?.value === title;
  return isOpen && document.querySelector('.ProseMirror[contenteditable=true]') !== null;
}

export async function hasOpenNote(page: Page): Promise<boolean> {
  return (await editor(page).count()) > 0;
}

/** Empty where none is open. */
export async function titleOfOpenNote(page: Page): Promise<string> {
  return (await hasOpenNote(page))
    ? titleField(page)
        .inputValue(GLANCE)
        .catch(() => '')
    : '';
}

/** A line of its own, or the first line of the note, behind what it says. */
export type WritingPlace = 'end' | 'beginning' | 'in the first line';

/** The key goes no further than the line is wide. */
async function goBehindFirstLine(page: Page): Promise<void> {
  await editor(page).evaluate(({ firstElementChild: first }) => {
    if (!first) return;
    getSelection()?.selectAllChildren(first);
    getSelection()?.collapseToEnd();
  });
  // The editor hears of it with the next event.
  await page.waitForTimeout(50);
}

/** Writes into the open note. True when it stood there. */
export async function write(
  page: Page,
  sentence: string,
  { where, msPerKey }: { readonly where: WritingPlace; readonly msPerKey: number },
): Promise<boolean> {
  if (!(await isThere(editor(page))) || !(await happens(() => editor(page).focus(PATIENCE)))) return false;
  await page.keyboard.press(where === 'end' ? 'Control+End' : 'Control+Home');
  if (where === 'end') await page.keyboard.press('Enter');
  if (where === 'in the first line') await goBehindFirstLine(page);
  await page.keyboard.type(where === 'in the first line' ? ` ${sentence}` : sentence, { delay: msPerKey });
  if (where === 'beginning') await page.keyboard.press('Enter');
  const marks = marksIn(sentence);
  return page.evaluate((wanted) => wanted.every((mark) => window.marksShown?.has(mark)), marks);
}

export async function rename(page: Page, title: string): Promise<string> {
  if (!(await isThere(titleField(page)))) return 'not possible';
  const isDone = await happens(async () => {
    await titleField(page).fill(title, PATIENCE);
    await page.keyboard.press('Tab');
  });
  return isDone ? title : 'not possible';
}

/** Presses the row of the open note, as who doesn't know whether it is open. */
export async function openAgain(page: Page): Promise<string> {
  return pressed(rows(page).and(page.locator('[aria-current]')));
}

async function pressed(button: Locator): Promise<string> {
  return (await press(button)) ? 'done' : 'not possible';
}

export const archiveNote = (page: Page) => pressed(page.getByRole('button', { name: 'Archive' }));
export const undoMove = (page: Page) => pressed(page.getByRole('button', { name: 'Undo the move' }));

export async function newNote(page: Page, title: string): Promise<string> {
  if (!(await press(page.getByRole('button', { name: 'New note' })))) return 'not possible';
  await happens(() => page.waitForFunction(showsTitle, '', PATIENCE));
  return rename(page, title);
}

/** Into the cloud, or into one of the vault's folders. */
export async function moveNote(page: Page, choice: number): Promise<string> {
  const folders = page.getByRole('combobox', { name: 'Move to' });
  if (!(await isThere(folders))) return 'not possible';
  const places = await folders.locator('option').allTextContents();
  const place = places[1 + (choice % Math.max(1, places.length - 1))] ?? '';
  return (await happens(() => folders.selectOption({ label: place }, PATIENCE))) ? place : 'not possible';
}

/** Answers the text that went with the note, as it was at the click: another note may be open by now. */
export async function removeNote(page: Page): Promise<string> {
  await page.evaluate(() => (window.textAtClick = ''));
  await press(page.getByRole('button', { name: 'Delete' }));
  return page.evaluate(() => window.textAtClick ?? '');
}

/** All that this device keeps for the page, whatever it is. */
export async function storedText(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const resultOf = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error ?? new Error('Nothing can be read.'));
      });
    const stored: unknown[] = Object.values(localStorage);
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await resultOf(indexedDB.open(name));
      for (const store of database.objectStoreNames) {
        stored.push(await resultOf(database.transaction(store).objectStore(store).getAll()));
      }
      database.close();
    }
    return JSON.stringify(stored);
  });
}

/** Looks at another page of the workbench, and comes back. */
export async function leaveAndReturn(page: Page): Promise<string> {
  await page.getByRole('link', { name: 'Tasks' }).click();
  await page.getByRole('link', { name: 'Notes', exact: true }).click();
  return '';
}

/** Ends when notes are listed. */
export async function connectVault(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Connect a vault' }).click();
  await lookAgain(page);
  await happens(() => rows(page).first().waitFor(PATIENCE));
}

/** Ana goes away from the desk and Ben comes, or the reverse. Each of them connects the vault for themselves. */
export async function changePerson(page: Page, hasVault: boolean): Promise<string> {
  const name = (await signedIn(page)) === 'Ana' ? 'Ben' : 'Ana';
  await signIn(page, name);
  if (hasVault) await connectVault(page);
  return name;
}

export async function signedIn(page: Page): Promise<string> {
  return page.getByRole('radio', { checked: true }).evaluate((radio) => radio.closest('label')?.textContent ?? '');
}

export async function signIn(page: Page, name: string): Promise<void> {
  await page.getByRole('radio', { name }).click();
  await page.getByRole('radio', { name, checked: true }).waitFor();
}
