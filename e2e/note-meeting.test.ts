/** A meeting runs inside its note, which somebody goes on writing, and can be read and heard there afterwards. */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { notesOf, noteVersionsOf } from '../dev/cloud/backend/notes/stored-notes';
import { startHostProcess } from '../dev/host/server';
import { listen } from '../dev/sound/listen';
import { serveWorkbench, signIn, SOON } from '../dev/testing/workbench';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium';

/**
 * The host process is started on this folder, the first test reads the recording straight from it,
 * and afterAll removes it once browser and workbench are closed.
 */
const folder = mkdtempSync(join(tmpdir(), 'note-meeting-'));
let workbench: Awaited<ReturnType<typeof serveWorkbench>>;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  workbench = await serveWorkbench('Meeting', await startHostProcess(folder));
  // Chromium holds back audio until somebody has made a gesture on the page; with this flag
  // playback doesn't depend on that.
  const args = [...CHROMIUM_FLAGS, '--autoplay-policy=no-user-gesture-required'];
  browser = await chromium.launch({ executablePath: findChromium(), args });
  page = await (await browser.newContext()).newPage();
  // An init script runs before the page's own scripts on a load, so it has to be registered before
  // goto for the first load to find the entry.
  await page.addInitScript(() => localStorage.setItem('workbench.host', 'on'));
  await page.goto(workbench.address);
  await signIn(page, 'Ana');
});
afterAll(async () => {
  await browser.close();
  await workbench.close();
  rmSync(folder, { recursive: true });
});

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

test('what is said stands in the note at once, and afterwards with the pictures, and plays where it was said', async () => {
  await page.getByRole('radio', { name: 'A call' }).click();
  await press('New note');
  const note = page.locator('.ProseMirror');
  await note.click();
  await page.keyboard.type('Plan');
  await press('Start meeting');
  // Focusing sets no new caret position as a click would, so what is typed next goes on behind
  // "Plan". Nothing focuses the note again after Screenshot, so that button must leave the typing
  // in the note too.
  await note.focus();
  const said = page.getByTestId('meeting-turns');
  await expect.poll(() => said.innerText(), SOON).toContain('three');
  await press('Screenshot');
  await page.getByText(/^Meeting · 0:0\d$/).waitFor();
  await page.keyboard.type('s for the week');
  await expect.poll(() => said.innerText(), SOON).toContain('seven');
  await press('End meeting');
  await said.waitFor({ state: 'detached' });

  await page.goto(workbench.address.replace('#Meeting', '#Notes'));
  // Going to an address that differs only in its hash doesn't load the page again. The reload
  // does, so the note has to come from what was kept.
  await page.reload();
  await page
    .getByRole('button', { name: /Untitled/ })
    .first()
    .click();
  const turns = page.locator('.qv-transcription-block .qv-turn');
  const turn = turns.filter({ hasText: 'seven' });
  await turn.waitFor();
  expect(await note.locator('> p').first().innerText()).toBe('Plans for the week');
  const blocks = page.locator('.qv-transcription-block').locator('.qv-turn, img');
  const words = await blocks.evaluateAll((all) => all.map(({ textContent }) => textContent));
  // A picture has an empty textContent, and the list is in document order. An empty entry between
  // the first and the last one therefore means that the screenshot lies among the turns, as it was
  // taken between "three" and "seven".
  expect(words.slice(1, -1)).toContain('');

  // Not awaited yet, because the listener must be in place before the click that starts playback.
  // It listens in the capture phase since media events such as seeked don't bubble up to the
  // document.
  const isPlaying = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const tell = ({ target }: Event) => target instanceof HTMLMediaElement && resolve(target.currentTime);
        document.addEventListener('seeked', tell, { capture: true, once: true });
      }),
  );
  await turn.getByRole('button', { name: /^Play from/ }).click();
  const playedFrom = await isPlaying;
  const recordings = join(folder, '.app/recordings');
  const [file = ''] = readdirSync(recordings).filter((name) => name.endsWith('.webm'));
  const { channels } = await listen(readFileSync(join(recordings, file)));
  // The last line of the turn's text is taken for the spoken words. Its first word must equal a
  // word that listen found in the first channel, and the earliest such word counts; without a
  // match the start is taken as 0.
  const [firstWord] = (await turn.innerText()).split('\n').at(-1)?.split(' ') ?? [];
  const spokenAt = channels[0]?.find(({ word }) => word === firstWord)?.start ?? 0;
  // Both times are in seconds: playback from 7.9 for a word at 8.3 is 0.4 off and passes.
  expect(Math.abs(playedFrom - spokenAt)).toBeLessThan(0.6);
});

test('who writes in a second window while the meeting ends keeps every word, and the note gets what was said', async () => {
  const { accounts, databaseOf } = workbench.cloud;
  const db = databaseOf(accounts.byEmail('ana@example.org') ?? accounts.add('ana@example.org'));
  // Ana's notes from before this test, among them that of the first test, are remembered so that
  // stored() can pick out the new one by its absence here.
  const before = new Set(
    notesOf(db)
      .all()
      .map(({ _id }) => _id),
  );
  await page.goto(workbench.address);
  await page.reload();
  await page.getByRole('radio', { name: 'A call' }).click();
  await press('New note');
  await page.locator('.ProseMirror').click();
  await page.keyboard.type('Plans:');
  const stored = () =>
    notesOf(db)
      .all()
      .find(({ _id }) => !before.has(_id));
  await expect.poll(() => stored()?.content.trim(), SOON).toBe('Plans:');

  const beside = await page.context().newPage();
  await beside.goto(workbench.address.replace('#Meeting', '#Notes'));
  await beside.getByRole('list', { name: 'Notes' }).getByRole('button').first().click();
  const note = beside.locator('.ProseMirror');
  await expect.poll(() => note.innerText(), SOON).toBe('Plans:');
  await press('Start meeting');
  const said = page.getByTestId('meeting-turns');
  await expect.poll(() => said.innerText(), SOON).toContain('three');
  const words = Array.from({ length: 60 }, (_, index) => `w${index}`).join(' ');
  await note.focus();
  await beside.keyboard.press('Control+End');
  // Started without waiting, so that the meeting ends in the middle of it: the text has 230
  // characters, which at 30 ms each take about seven seconds.
  const typing = beside.keyboard.type(` ${words}`, { delay: 30 });
  await press('End meeting');
  await typing;
  await said.waitFor({ state: 'detached' });
  for (const each of [page, beside]) {
    const text = each.locator('.ProseMirror');
    await expect.poll(() => text.innerText(), SOON).toContain(`Plans: ${words}`);
    await expect.poll(() => text.locator('.qv-turn').allInnerTexts(), SOON).not.toEqual([]);
  }
  // [^]* also runs across line breaks, so this asks for the sixty words in one piece and the
  // spoken "three" somewhere behind them.
  await expect.poll(() => stored()?.content, SOON).toMatch(new RegExp(`Plans: ${words}[^]*three`));
  // The match above would also pass if the words had been put in twice; counting one of them rules
  // that out.
  expect(stored()?.content.match(/w7\b/g)).toHaveLength(1);
  const keptAside = noteVersionsOf(db)
    .all()
    .filter(({ entityId, title }) => entityId === stored()?._id && title === undefined);
  expect(keptAside).toEqual([]);
  await beside.close();
});
