/*
 * Drives the usage counters against a cloud server started for each test, and reads what was
 * reported from the bodies of the requests it recorded. Counts, timer and daily total live in
 * module state, so each test imports the module afresh. Timeouts and the date are faked, while
 * `setImmediate` stays real so that requests can travel.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Cloud } from '@dev/cloud/cloud';
import { startCloud } from '@dev/cloud/server';

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

let cloud: Cloud;

beforeEach(async () => {
  cloud = await startCloud();
  // Node knows no names below "localhost".
  vi.stubEnv('VITE_BACKEND_URL', cloud.url.replace('cloud.localhost', '127.0.0.1'));
  vi.resetModules();
  // Noon in local time, because the daily limit goes by the local date: the minutes that pass
  // within a test must not cross midnight unless it wants them to.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: new Date(2027, 0, 1, 12) });
});
afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  await cloud.close();
});

const open = () => import('./product-analytics');
/**
 * Imported only now, after the modules were reset, so that this is the same store the counter
 * reads. An import at the top would change an older one.
 */
const setSharing = async (shareUsageStats: boolean) =>
  (await import('@/foundation/settings/settings-store')).useSettingsStore.setState({ shareUsageStats });

/** The counts of each report that has been sent, once there are so many. */
async function reports(count: number): Promise<Record<string, number>[]> {
  // Waits on real turns of the event loop, since the faked clock stands still. If too few requests
  // come, only the time limit of the test ends this.
  while (cloud.requests.length < count) await new Promise((resolve) => setImmediate(resolve));
  // One too many would follow at once.
  for (let turn = 0; turn < 50; turn++) await new Promise((resolve) => setImmediate(resolve));
  return cloud.requests.map(({ body }) => JSON.parse(body).args[0].counts);
}

test('counts are reported together after a minute, in batches', async () => {
  const { countUsageEvent } = await open();
  countUsageEvent('x');
  countUsageEvent('x', 'a');
  countUsageEvent('x', 'a');
  // 98 more names beside `x` and `x:a` make 100 keys, hence batches of 40, 40 and 20.
  for (let index = 2; index < 100; index++) countUsageEvent(`event${index}`);
  vi.advanceTimersByTime(MINUTE - 1);
  expect(cloud.requests).toEqual([]);
  vi.advanceTimersByTime(1);
  const sent = await reports(3);
  expect(sent.map((counts) => Object.keys(counts).length)).toEqual([40, 40, 20]);
  expect(sent[0]).toMatchObject({ x: 1, 'x:a': 2 });
});

test('what follows a batch that fails is reported with the next counts', async () => {
  const { countUsageEvent } = await open();
  // 81 keys make batches of 40, 40 and 1. The second fails and is given up, as it may have
  // arrived; only `event80`, still waiting behind it, is put back.
  for (let index = 0; index < 81; index++) countUsageEvent(`event${index}`);
  cloud.order({ call: 'analytics:report', status: 200, body: { status: 'success', value: null } });
  cloud.order({ call: 'analytics:report', status: 400, body: {} });
  vi.advanceTimersByTime(MINUTE);
  await reports(2);
  // Putting counts back starts no timer; this new count does, and raises `event80` to 2.
  countUsageEvent('event80');
  vi.advanceTimersByTime(MINUTE);
  expect((await reports(3))[2]).toEqual({ event80: 2 });
});

test('a day has a thousand counts, and one key only one in ten minutes', async () => {
  const { countUsageEvent, countUsageEventThrottled } = await open();
  const editNote = () => countUsageEventThrottled('note 1', 'note_edited');
  editNote();
  vi.advanceTimersByTime(MINUTE);
  await reports(1);
  vi.advanceTimersByTime(4 * MINUTE);
  // Five minutes after the first edit, so still inside the window and not counted. The next edit
  // comes at minute eleven and is.
  editNote();
  vi.advanceTimersByTime(6 * MINUTE);
  editNote();
  // The two edits already took 2 of the day's 1,000 counts, so 998 of these get through.
  for (let index = 0; index < 1_000; index++) countUsageEvent('often');
  vi.advanceTimersByTime(MINUTE);
  await expect(reports(2)).resolves.toEqual([{ note_edited: 1 }, { note_edited: 1, often: 998 }]);
  // The date is compared at the next count, which then starts again from zero.
  vi.advanceTimersByTime(DAY);
  countUsageEvent('often');
  vi.advanceTimersByTime(MINUTE);
  expect((await reports(3))[2]).toEqual({ often: 1 });
});

test('nothing is counted or sent for somebody who shares no statistics', async () => {
  const { countUsageEvent } = await open();
  countUsageEvent('before');
  await setSharing(false);
  countUsageEvent('after');
  // The timer started by `before` still fires. The report sees that sharing is off and drops the
  // counts before its first `await`, so they are gone by the time sharing is on again.
  vi.advanceTimersByTime(MINUTE);
  await setSharing(true);
  countUsageEvent('again');
  vi.advanceTimersByTime(MINUTE);
  await expect(reports(1)).resolves.toEqual([{ again: 1 }]);
});
