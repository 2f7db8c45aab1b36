/** The workspace records a call that goes on in the next tab, until the browser is killed. */
import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Heard } from '../dev/meeting-pages/native-port';
import { listen } from '../dev/sound/listen';
import { createEar, NUMBER_WORDS } from '../dev/sound/numbers';
import { openRealCall, type RealCall } from '../dev/testing/recording/real-call';
import { SOON } from '../dev/testing/workbench';

let real: RealCall;
beforeAll(async () => {
  real = await openRealCall('Meeting');
});
afterAll(() => real?.close());

const PERSON = NUMBER_WORDS.slice(0, 7);
const OTHERS = NUMBER_WORDS.slice(8, 15);

test('the person and the others are told apart in the text and on the disk, which has all of it when the browser is killed', async () => {
  const { page, call, recordings } = real;
  await page.getByLabel('Pretended inputs').uncheck();
  await page.getByRole('radio', { name: 'A call' }).click();
  await page.getByRole('button', { name: 'Start', exact: true }).click();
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

  const [name = ''] = await readdir(recordings);
  const file = join(recordings, name);
  const before = await listen(await readFile(file));
  for (let slices = 0; slices < 2; slices += 1) {
    const { size } = await stat(file);
    await expect.poll(async () => (await stat(file)).size, SOON).toBeGreaterThan(size);
  }
  await real.killBrowser();
  const after = await listen(await readFile(file));
  expect(after.seconds).toBeGreaterThan(before.seconds + 1);
  for (const [channel, round] of [PERSON, OTHERS].entries()) {
    const words = after.channels[channel]?.map(({ word }) => word) ?? [];
    expect(words).toEqual(expect.arrayContaining([...round]));
    // At this bit rate one channel shines through the other.
    expect(words.filter((word) => round.includes(word)).length).toBeGreaterThan(words.length / 2);
  }
});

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
