/** What happens to notes of a vault while a person writes in them here, and another program in the same files. */
import {
  appendFileSync,
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import type { PreviewServer } from 'vite';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium';
import type { Cloud } from '../dev/cloud/cloud';
import { startCloud } from '../dev/cloud/server';
import { startHostProcess, type HostProcess } from '../dev/host/server';
import { caretBehind, noticesOf, twoWriters, wordsOf } from '../dev/testing/two-writers';
import { type NotePlace, writtenWords } from '../dev/testing/written-words';
import { addressOf, serveBuilt } from '../dev/workbench/built';

/**
 * Sets up a folder of notes on disk, a cloud, a host process for the folder, the built app and a
 * browser, and then works from both sides: keys go to the editor, and the file functions play the
 * other program. One page and one folder serve the whole run, so the order counts: Plan gets its
 * “and peas” before it is deleted, and Sea becomes “Rainbow” before it is renamed to Ocean.
 */
const base = mkdtempSync(join(tmpdir(), 'vaults-'));
const file = (path: string) => join(base, 'Notes', path);
const textOf = (path: string) => readFileSync(file(path), 'utf8');

/**
 * Report.docx gets this text as it is. Swapping “Bread” leaves the markers around it in place.
 */
const OFFICE_TEXT = '<!-- quenvarlis-office:v2 -->\n\n[](quenvarlis-office:p:1)Bread[](quenvarlis-office:end:1)\n';

let cloud: Cloud;
let vaults: HostProcess;
let server: PreviewServer;
let browser: Browser;
let context: BrowserContext;
let address: string;
let page: Page;

beforeAll(async () => {
  mkdirSync(file('Trips'), { recursive: true });
  // Windows line ends, a comment and quotes in the fields: whatever rewrites more of the file than
  // the edited line would show up here.
  writeFileSync(file('Plan.md'), "---\r\n# Ours\r\nstatus: 'open'\r\n---\r\nBeans\r\n");
  writeFileSync(file('Trips/Sea.md'), 'Sun\n');
  writeFileSync(file('Report.docx'), OFFICE_TEXT);
  cloud = await startCloud();
  vaults = await startHostProcess(base);
  // Needs the cloud's address and the running host process, so both are started before it.
  server = await serveBuilt({ cloudUrl: cloud.url, hostProcess: vaults });
  address = `${addressOf(server)}#Notes`;
  browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  context = await browser.newContext();
  // Runs before the page's own scripts, and also in the windows that are opened later in this
  // context.
  await context.addInitScript(() => localStorage.setItem('workbench.host', 'on'));
  page = await context.newPage();
  // Without a listener Playwright dismisses dialogs; this one agrees and keeps the text that is
  // suggested.
  page.on('dialog', (dialog) => void dialog.accept(dialog.defaultValue()));
  await page.goto(address);
  await page.getByRole('radio', { name: 'Ana' }).click();
  await page.getByRole('radio', { name: 'Ana', checked: true }).waitFor();
  await page.getByRole('button', { name: 'Connect a vault' }).click();
  await lookAgain();
});
// The browser goes first, then what it talks to, and the folder last, when no process works in it
// any more.
afterAll(async () => {
  await browser.close();
  await server.close();
  await vaults.close();
  await cloud.close();
  rmSync(base, { recursive: true });
});

const SOON = { timeout: 20_000 };
const lookAgain = () => page.getByRole('button', { name: 'Look again' }).first().click();
const row = (title: string) => page.getByRole('list', { name: 'Notes' }).getByRole('button').filter({ hasText: title });
const editor = () => page.locator('.ProseMirror');
/**
 * Looks again in each round until exactly one row fits. The title may be part of a longer one, so
 * “Sea” would also fit “Sea (other version)” and never come to one. After the click the note
 * before can still be in the editor, hence the wait for the text.
 */
const open = async (title: string, text: string) => {
  await expect
    .poll(async () => {
      await lookAgain();
      return row(title).count();
    }, SOON)
    .toBe(1);
  await row(title).click();
  await expect.poll(() => editor().textContent(), SOON).toContain(text);
};

describe('in a vault', () => {
  // Lets the shared checks for typed words and for two writers run on files of the vault. Only
  // notes directly in the folder count for texts; those in Trips are left out.
  const place: NotePlace = {
    add: (title, text) => writeFileSync(file(`${title}.md`), text),
    async window() {
      const beside = await context.newPage();
      await beside.goto(address);
      await beside.getByRole('list', { name: 'Notes' }).waitFor();
      return beside;
    },
    textOf: (title) => textOf(`${title}.md`),
    texts: () =>
      readdirSync(file(''))
        .flatMap((name) => (name.endsWith('.md') ? textOf(name) : []))
        .join('\n'),
  };
  test.each(writtenWords)('%s', async (name, hold) => hold(place, name));
  test.each(twoWriters)('%s', async (name, hold) => hold(place, name));
});

test('a letter changes one line of the file', async () => {
  await open('Plan', 'Beans');
  await editor().locator('p', { hasText: 'Beans' }).click();
  await page.keyboard.press('End');
  await page.keyboard.type(' and peas');
  // Compares the whole file, so a changed line end or a lost quote in the fields fails as well.
  await expect.poll(() => textOf('Plan.md'), SOON).toBe("---\r\n# Ours\r\nstatus: 'open'\r\n---\r\nBeans and peas\r\n");
});

test('the first save of a Word file goes by the text from before, also after another program changed it', async () => {
  await open('Report', 'Bread');
  // Waits until the words are in the file, so that the next change starts from a finished save.
  const type = async (words: string) => {
    await editor().getByText('Bread').click();
    await page.keyboard.press('End');
    await page.keyboard.type(words);
    await expect.poll(() => textOf('Report.docx'), SOON).toContain(words);
  };
  await type(' and cheese');
  await type(', please');
  // Replaces what was typed so far; the next words have to land behind “no butter”, not bring the
  // old text back.
  writeFileSync(file('Report.docx'), OFFICE_TEXT.replace('Bread', 'Bread, no butter'));
  await expect.poll(() => editor().textContent(), SOON).toContain('no butter');
  await type(' today');
  expect(textOf('Report.docx')).toContain('Bread, no butter today');
});

test('an old file and a protected one can be read, with words that say why, and nothing writes over them', async () => {
  // In latin1 the é is a single byte that isn't valid UTF-8 here. Saved again as UTF-8 it would
  // become two, so the files are compared below as bytes.
  const texts = { Café: Buffer.from('Café con leña\n', 'latin1'), Rules: Buffer.from('Shoes off\n') };
  for (const [name, text] of Object.entries(texts)) writeFileSync(file(`${name}.md`), text);
  chmodSync(file('Rules.md'), 0o444);
  for (const [name, shown] of [
    ['Café', 'Café con leña'],
    ['Rules', 'Shoes off'],
  ] as const) {
    await open(name, shown);
    await page.getByText('This file can be read, but not changed').waitFor();
    await editor().click();
    await page.keyboard.type('x');
    // That nothing is written can't be polled for, so a save gets time to happen before the file
    // is read.
    await page.waitForTimeout(1_500);
    expect(await editor().textContent()).toBe(shown);
    expect(readFileSync(file(`${name}.md`))).toEqual(texts[name]);
  }
});

test('another program is seen, and never overwritten', async () => {
  await open('Sea', 'Sun');
  writeFileSync(file('Trips/Sea.md'), 'Rain\n');
  // Nobody presses “Look again” here: the change has to come by itself, and within two seconds.
  await expect.poll(() => editor().textContent(), { timeout: 2_000 }).toBe('Rain');

  // The other one takes a word back.
  await editor().click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' again');
  await expect.poll(() => textOf('Trips/Sea.md'), SOON).toBe('Rain again\n');
  // The file is back at a text it had before. That still counts as a change, and “ again” has to
  // leave the editor.
  writeFileSync(file('Trips/Sea.md'), 'Rain\n');
  await expect.poll(() => editor().textContent(), { timeout: 2_000 }).toBe('Rain');

  // Both write at once.
  await editor().click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type('bow');
  // Written without waiting for “bow” to be saved, so the two changes cross.
  writeFileSync(file('Trips/Sea.md'), 'Snow\n');
  // Two files are Sea.md with the typed text and the copy with the other program's.
  await expect.poll(() => readdirSync(file('Trips')).length, SOON).toBe(2);
  await expect.poll(() => textOf('Trips/Sea.md'), SOON).toBe('Rainbow\n');
  expect(textOf('Trips/Sea (other version).md')).toBe('Snow\n');
  await page.getByRole('list', { name: 'Notices' }).getByText('Sea (other version).md').waitFor();
});

test('a program that writes lines and fields into a note takes no word out of it in which somebody writes, and makes no copy', async () => {
  writeFileSync(file('Log.md'), '---\nstatus: open\ntags: [a]\n---\nStart.\n\nLog:\n');
  // Earlier tests left notices behind, so the end is compared with this list and not with an empty
  // one.
  const known = await noticesOf(page);
  await open('Log', 'Start.');
  await caretBehind(page, 'Start.');
  const words = wordsOf('w');
  let isWriting = true;
  const writing = page.keyboard.type(` ${words}`, { delay: 60 }).then(() => (isWriting = false));
  let lines = 0;
  // Adds lines for as long as the typing lasts. The pauses alternate between 100 and 700 ms, so
  // that two lines come close together and then a gap follows.
  for (; isWriting; lines += 1) {
    appendFileSync(file('Log.md'), `\nline${lines}\n`);
    await page.waitForTimeout(lines % 2 === 0 ? 100 : 700);
    // Reads the file afresh, so that lines and words already in it stay. The pauses before this
    // round add up to 900 ms, so at 60 ms a key the typing has to be longer than 15 letters to get
    // here.
    if (lines === 3) writeFileSync(file('Log.md'), textOf('Log.md').replace('status: open', 'status: done'));
  }
  await writing;
  const all = Array.from({ length: lines }, (_, line) => `line${line}`);
  // Each line was added with a break before and after it, so two of them give “Log:”, an empty
  // line, “line0”, an empty line and “line1”.
  const text = `---\nstatus: done\ntags: [a]\n---\nStart. ${words}\n\nLog:\n\n${all.join('\n\n')}\n`;
  await expect.poll(() => textOf('Log.md'), SOON).toBe(text);
  // The text of the editor has no breaks between paragraphs, so the parts follow each other
  // directly.
  await expect.poll(() => editor().textContent(), SOON).toBe(`Start. ${words}Log:${all.join('')}`);
  expect(readdirSync(file('')).filter((name) => name.startsWith('Log'))).toEqual(['Log.md']);
  expect(await noticesOf(page)).toEqual(known);
});

test('a pasted picture lies in the vault, and is shown from there', async () => {
  await open('Plan', 'Beans');
  await editor().click();
  await page.keyboard.press('Control+End');
  // Draws a picture in the page and hands it over in a paste event, without using the system's
  // clipboard.
  await editor().evaluate(async (note) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 20 });
    canvas.getContext('2d')?.fillRect(0, 0, 20, 20);
    const bytes = await new Promise<Blob | null>((drawn) => canvas.toBlob(drawn));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([bytes ?? ''], 'Our house.png', { type: 'image/png' }));
    note.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  await expect.poll(() => textOf('Plan.md'), SOON).toContain('](attachments/Our%20house.png');
  const widthOf = (image: SVGElement | HTMLElement) => (image as HTMLImageElement).naturalWidth;
  // The natural width is 0 until a picture has loaded, so 30 shows that it really came from the
  // vault.
  await expect.poll(() => editor().getByAltText('Our house').evaluate(widthOf), SOON).toBe(30);
});

test('a note whose file is gone stays on screen, and who writes there hears that their text goes on in a new file', async () => {
  await open('Plan', 'Beans');
  rmSync(file('Plan.md'));
  // Gives the page time to notice the deletion; the text must still be there afterwards.
  await page.waitForTimeout(1_000);
  expect(await editor().textContent()).toContain('Beans and peas');
  await editor().click();
  await page.keyboard.type('x');
  await page
    .getByRole('list', { name: 'Notices' })
    .getByText('“Plan” was deleted or moved elsewhere')
    .first()
    .waitFor();
  expect(await editor().textContent()).toContain('x');
  // Typed after the notice, and yet it has to end up in the same new file as the “x” before it.
  await page.keyboard.type('yz');
  const kept = 'Plan (your unsaved edits)';
  await expect.poll(() => textOf(`${kept}.md`), SOON).toContain('xyz');
  // Goes to another note first, so that the text is opened anew and not just still on screen.
  await open('Sea (other version)', 'Snow');
  await open(kept, 'xyz');
});

test('a file that another program renamed keeps its place in lists', async () => {
  // Changes the folder and the name at once, from Trips/Sea.md to Ocean.md, and one row has to
  // remain for it.
  renameSync(file('Trips/Sea.md'), file('Ocean.md'));
  await open('Ocean', 'Rainbow');
});

test('what was written just before a note moves into the vault, or back, moves with it', async () => {
  await page.getByRole('button', { name: 'New note' }).click();
  // Until then the fields are those of the note before.
  await expect.poll(() => editor().textContent(), SOON).not.toContain('Rainbow');
  await page.getByRole('textbox', { name: 'Title' }).fill('Shopping');
  await editor().click();
  await page.keyboard.type('Apples and pears');
  const folder = page.getByRole('combobox', { name: 'Move to' });
  await folder.selectOption(await folder.locator('option').nth(2).getAttribute('value'));
  // Typed straight after the choice, while the move may be going on. These words may arrive whole
  // or not at all, as the pattern below allows, but never in part.
  await page.keyboard.type(' and more');
  await expect.poll(() => readdirSync(base, { recursive: true }).join(), SOON).toContain('Shopping.md');
  // The note has to be open for writing again before its text is judged.
  await expect.poll(() => editor().getAttribute('contenteditable'), SOON).toBe('true');
  expect(await editor().textContent()).toMatch(/^Apples and pears( and more)?$/);
  expect(textOf('Shopping.md')).toMatch(/Apples and pears/);

  await editor().click();
  await page.keyboard.press('Control+End');
  // A mark on the editor's element. It is gone once another element has taken its place, which
  // tells that the note has moved back.
  await editor().evaluate((shown) => shown.setAttribute('title', 'before'));
  await page.keyboard.type(' and plums');
  await page.getByRole('button', { name: 'Undo the move' }).click();
  await expect.poll(() => editor().getAttribute('title'), SOON).toBeNull();
  // Typed just before the move was undone, with no wait for a save, and still there afterwards.
  expect(await editor().textContent()).toContain('and plums');
});
