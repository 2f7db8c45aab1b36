/** The workspace records a call that goes on in the next tab, until the browser is killed. */
import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { fieldsOf, listOf, parseRecord } from '@/domain/unknown-value';
import type { Heard } from '../dev/meeting-pages/native-port';
import { listen } from '../dev/sound/listen';
import { createEar, NUMBER_WORDS } from '../dev/sound/numbers';
import { openRealCall, type RealCall } from '../dev/testing/recording/real-call';
import { backendCaller } from '../dev/testing/backend-caller';
import { signIn, SOON } from '../dev/testing/workbench';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium';

let real: RealCall;
beforeAll(async () => {
  real = await openRealCall('Meeting');
});
afterAll(() => real?.close());

const PERSON = NUMBER_WORDS.slice(0, 4);
const OTHERS = NUMBER_WORDS.slice(8, 12);

test('the person and the others are told apart in the text, on the disk, and in the note when the browser was killed', async () => {
  const { page, call, cloud, recordings } = real;
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await page.getByLabel('Pretended inputs').uncheck();
  await page.getByRole('radio', { name: 'A call' }).click();
  await press('New note');
  await press('Start meeting');
  const rows = page.getByRole('table', { name: 'Text' }).getByRole('row');
  const textOf = async (speaker: string) =>
    (await rows.filter({ hasText: speaker }).allInnerTexts()).flatMap((row) => row.split('\t')[2]?.split(' ') ?? []);
  await expect.poll(async () => (await textOf('mic0')).length, SOON).toBeGreaterThanOrEqual(6);
  expectRound(await textOf('mic0'), PERSON);
  expectRound(await textOf('sys1'), OTHERS);

  // The add-on in the tab of the call hears the same ones.
  const heardFrom = (source: 'mic' | 'rem') => wordsOf(call.port.sound.played(source)).toSorted();
  await expect.poll(() => [...new Set(heardFrom('mic'))], SOON).toEqual(PERSON.toSorted());
  await expect.poll(() => [...new Set(heardFrom('rem'))], SOON).toEqual(OTHERS.toSorted());

  const name = (await readdir(recordings)).find((one) => one.endsWith('.webm')) ?? '';
  const file = join(recordings, name);
  const before = await listen(await readFile(file));
  for (let slices = 0; slices < 2; slices += 1) {
    const { size } = await stat(file);
    await expect.poll(async () => (await stat(file)).size, SOON).toBeGreaterThan(size);
  }
  // Nothing more comes of what both are saying now.
  const openWords = () => Promise.all(['The person', 'The others'].map(textOf));
  await expect.poll(async () => (await openWords()).flat().length, { ...SOON, interval: 50 }).toBeGreaterThan(1);
  cloud.liveSound.order({ kind: 'hush' });
  const open = await openWords();
  await expect.poll(() => journaledWords(recordings), SOON).toEqual(open.flat().toSorted());
  const said = [await textOf('mic0'), await textOf('sys1')].map((words, side) => words.concat(open[side] ?? []));
  await real.killBrowser();
  const after = await listen(await readFile(file));
  expect(after.seconds).toBeGreaterThan(before.seconds + 1);
  for (const [channel, round] of [PERSON, OTHERS].entries()) {
    const words = after.channels[channel]?.map(({ word }) => word) ?? [];
    expect(words).toEqual(expect.arrayContaining([...round]));
    // At this bit rate one channel shines through the other.
    expect(words.filter((word) => round.includes(word)).length).toBeGreaterThan(words.length / 2);
  }
  expect(await wordsInNote(real)).toEqual(said);
});

/** What isn't said to its end, as the journal of the meeting has it now. */
async function journaledWords(recordings: string): Promise<readonly string[]> {
  const folder = join(recordings, 'meetings');
  const [name = ''] = (await readdir(folder, { recursive: true })).filter((one) => one.endsWith('.jsonl'));
  const lines = (await readFile(join(folder, name), 'utf8')).split('\n').map(parseRecord);
  const { interims } = fieldsOf(lines.findLast((line) => line?.['t'] === 'meta')?.['v']);
  return listOf(interims)
    .map((one) => String(fieldsOf(one)['text']))
    .toSorted();
}

/** Of the person and of the others, once somebody has opened the app again. */
async function wordsInNote({ address, cloud }: RealCall) {
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.addInitScript(() => localStorage.setItem('workbench.host', 'on'));
  await page.goto(address);
  await signIn(page, 'Ana');
  const account = cloud.accounts.byEmail('ana@example.org');
  if (!account) throw new Error('Nobody');
  const { query } = backendCaller(cloud, account);
  const list = await query('documents:listMetaPage', { paginationOpts: { cursor: null, numItems: 1 } });
  const [note] = listOf(fieldsOf(list)['page']).map(fieldsOf);
  const text = async () => String(fieldsOf(await query('documents:get', { id: note?.['_id'] }))['content']);
  await expect.poll(text, SOON).toContain('</section>');
  const turns = (await text()).split('<div class="qv-turn"').slice(1);
  return ['mic', 'system'].map((source) => {
    const own = turns.filter((turn) => turn.includes(`data-audio-source="${source}"`));
    return own.flatMap((turn) => turn.slice(turn.indexOf('>') + 1, turn.indexOf('</div>')).match(/\w+/g) ?? []);
  });
}

/** None is missing, and none comes twice. */
function expectRound(words: readonly string[], round: readonly string[]): void {
  const first = round.indexOf(words[0] ?? '');
  expect(words).toEqual(words.map((_, at) => round[(first + at) % round.length]));
}

function wordsOf(heard: readonly Heard[]): readonly string[] {
  const hear = createEar(16_000);
  return heard
    .flatMap(({ samples }) => hear(Float32Array.from(samples, (one) => one / 32_768)))
    .map(({ word }) => word);
}
