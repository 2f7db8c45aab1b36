/** Meetings whose browser is killed at any moment: while they are recorded, end, are put into their notes or are brought back. */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fieldsOf, listOf } from '@/domain/unknown-value';
import { startHostProcess } from '../dev/host/server';
import { NUMBER_WORDS } from '../dev/sound/numbers';
import { backendCaller } from '../dev/testing/backend-caller';
import { randomFrom } from '../dev/testing/random';
import { serveWorkbench } from '../dev/testing/workbench';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium';

/**
 * The host keeps its recordings below this folder, where the test looks for journals that are left
 * over.
 */
const folder = mkdtempSync(join(tmpdir(), 'rescue-'));
let workbench: Awaited<ReturnType<typeof serveWorkbench>>;

beforeAll(async () => {
  workbench = await serveWorkbench('Meeting', await startHostProcess(folder));
});
afterAll(async () => {
  await workbench.close();
  rmSync(folder, { recursive: true });
});

/** By hand, `RESCUE_SEEDS=1-20` kills a hundred. */
const [first = 1, last = first] = (process.env['RESCUE_SEEDS'] ?? '1').split('-').map(Number);
const PEOPLE = 6;
const SOON = { timeout: 60_000, interval: 200 };

/** Without anything that the one before had stored: a browser that is killed loses what it hadn't written. */
async function startBrowser() {
  // A browser started as a server has a process that can be killed outright. Closing it would give
  // the pages time to put things in order, which is what must not happen here.
  const process = await chromium.launchServer({
    executablePath: findChromium(),
    args: [...CHROMIUM_FLAGS, '--autoplay-policy=no-user-gesture-required'],
  });
  const browser = await chromium.connect(process.wsEndpoint());
  return {
    kill: () => process.kill(),
    async open(email: string): Promise<Page> {
      const context = await browser.newContext();
      // The function runs inside the page and can't see the variables around it, so the email is
      // handed over as an argument.
      await context.addInitScript((person) => {
        localStorage.setItem('workbench.host', 'on');
        const { fetch: send } = window;
        // Each of them presses "Ana".
        window.fetch = (input, init) => {
          // Only the request that signs in gets another body; all others pass unchanged. So one
          // button serves as many accounts as the test needs.
          const isSignIn = typeof input === 'string' && input.endsWith('/control/handoff');
          return send(input, isSignIn ? { ...init, body: person } : init);
        };
      }, email);
      const page = await context.newPage();
      await page.goto(workbench.address);
      await page.getByRole('radio', { name: 'Ana' }).click();
      // Shows that the exchanged email has taken effect before anything is recorded under it.
      await page.getByText(`signed in as ${email}`).waitFor();
      return page;
    },
  };
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Finds whole number words in the order of the text, and gives an empty list if there is none.
 */
const numbersIn = (text: string) => text.match(new RegExp(`\\b(?:${NUMBER_WORDS.join('|')})\\b`, 'g')) ?? [];

async function startMeeting(page: Page): Promise<void> {
  await press(page, 'New note');
  await page.locator('.ProseMirror').click();
  // Written before the meeting starts; at the end the note still has to begin with it.
  await page.keyboard.type('Hello');
  await page.getByRole('radio', { name: 'People in a room' }).click();
  await press(page, 'Start meeting');
  await page.getByRole('status', { name: 'Meeting' }).getByText('recording').waitFor();
}

/** Until the page is gone. Gives what tells which numbers stood on the screen at a time. */
async function watch(page: Page) {
  const seen: { readonly at: number; readonly numbers: readonly string[] }[] = [];
  const table = page.getByRole('table', { name: 'Text' });
  for (;;) {
    const text = await table.innerText().catch(() => null);
    // Reading fails once the browser is dead, and that ends the loop. With looks at 100, 200 and
    // 300, asking for 250 gives the numbers seen at 200; before the first look there are none.
    if (text === null) return (time: number) => seen.findLast(({ at }) => at <= time)?.numbers ?? [];
    seen.push({ at: Date.now(), numbers: numbersIn(text) });
    await wait(100);
  }
}

// "3-5" gives the seeds 3, 4 and 5, each a test of its own; a single number gives one test.
test.each(Array.from({ length: last - first + 1 }, (_, index) => first + index))(
  'nothing of a meeting is lost or there twice after two crashes (%i)',
  async (seed) => {
    // All delays come from the seed, so a failing test can be repeated with the same ones, as far
    // as the machine keeps time.
    const random = randomFrom(seed);
    // The seed is part of the email, so each test starts with accounts that have no notes yet.
    const people = Array.from({ length: PEOPLE }, (_, index) => `${seed}-${index}@example.org`);

    const recording = await startBrowser();
    const pages = await Promise.all(people.map(recording.open));
    await Promise.all(pages.map(startMeeting));
    // Not awaited: the pages are watched while the meetings go on, until the kill ends each watch.
    const watching = pages.map(watch);
    const killsIn = 5000 + random(6000);
    // The first person never ends the meeting. The others do so shortly before the kill: with a
    // kill at 8000 and 2000 drawn, the button is pressed at 6000. So the crash meets meetings that
    // are recorded, that end, or that go into their notes. A press that comes too late fails, and
    // may.
    const ending = pages.slice(1).map(async (page) => {
      await wait(killsIn - random(2500));
      await press(page, 'End meeting').catch(() => undefined);
    });
    await wait(killsIn);
    // Taken before the kill, so that no look at the screen from after it can count.
    const killedAt = Date.now();
    await recording.kill();
    const seen = await Promise.all(watching);
    await Promise.all(ending);

    const dying = await startBrowser();
    // The second browser begins to bring the meetings back and is killed over it. Whoever hasn't
    // got in by then fails, which is expected.
    const opening = people.map((person) => dying.open(person).catch(() => undefined));
    // The time runs from the first page that is open, so the kill finds the six at different
    // stages.
    await Promise.race(opening);
    await wait(random(2500));
    await dying.kill();
    await Promise.all(opening);

    const healing = await startBrowser();
    // Nobody presses anything here: opening the app has to be enough to bring a meeting back.
    await Promise.all(people.map(healing.open));
    const { cloud } = workbench;
    for (const [index, person] of people.entries()) {
      const account = cloud.accounts.byEmail(person);
      if (!account) throw new Error('Nobody');
      const { query } = backendCaller(cloud, account);
      const journals = () =>
        readdirSync(join(folder, '.app', 'recordings', 'meetings'), { recursive: true })
          .map(String)
          .filter((name) => name.includes(account.id) && name.endsWith('.jsonl'));
      // Comes before the other checks, for they look only once. When no journal of the account is
      // left, its meeting has been dealt with.
      await expect.poll(journals, SOON).toEqual([]);
      const list = await query('documents:listMetaPage', { paginationOpts: { cursor: null, numItems: 10 } });
      const notes = listOf(fieldsOf(list)['page']).map(fieldsOf);
      expect(notes).toHaveLength(1);
      const id = notes[0]?.['_id'];
      const content = String(fieldsOf(await query('documents:get', { id }))['content']);
      // One section, one note and one transcription: none would mean that the meeting was lost,
      // and two that the second crash made it be put in twice.
      expect(content.match(/<section/g)).toHaveLength(1);
      expect(content).toMatch(/^Hello/);
      expect(await query('documents:listTranscriptions', { documentId: id })).toHaveLength(1);

      // What a section once said stands in its tag, too.
      const words = numbersIn(content.replaceAll(/<[^>]*>/g, ''));
      // The last two seconds before the kill may be missing. All that stood on the screen before
      // them must open the note, in the same order.
      const known = seen[index]?.(killedAt - 2000) ?? [];
      expect(words.slice(0, known.length)).toEqual(known);
      // A busy machine may swallow a number before anybody hears it. Said twice is none.
      const steps = words
        .slice(1)
        .map((word, at) => (NUMBER_WORDS.indexOf(word) - NUMBER_WORDS.indexOf(words[at] ?? '') + 16) % 16);
      // The words count in a circle of 16. From index 15 to 0 is (0 - 15 + 16) % 16 = 1, the
      // normal step. The same word twice gives 0, and one step back gives 15; both are reported.
      // Up to 4 passes, which allows for three swallowed numbers.
      expect(steps.filter((step) => step < 1 || step > 4)).toEqual([]);
    }
    await healing.kill();
  },
  180_000,
);
