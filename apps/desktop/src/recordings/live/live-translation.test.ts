/*
 * Plays short meetings against a cloud server started for each test and reads the outcome from a
 * segment list bound as the sink. `openMeeting` signs in, imports the live modules and then fakes
 * the clock, so the server's address and the module reset must be in place before it runs. Tests
 * can order delays or failures for the translate call, then let real network turns and fake time
 * alternate through `until`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Cloud } from '@dev/cloud/cloud';
import { startCloud } from '@dev/cloud/server';
import { type LiveList, liveList } from '@dev/testing/recording/live-list';

const TRANSLATE = '/v1/translate';

let cloud: Cloud;
let list: LiveList;

beforeEach(async () => {
  cloud = await startCloud();
  list = liveList();
  vi.stubEnv('VITE_API_URL', cloud.url.replace('cloud.localhost', '127.0.0.1'));
  // A fresh import gives each test its own `pause` and `heard`, so a failure in one can't hold
  // back requests in the next.
  vi.resetModules();
});
afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  await cloud.close();
});

async function openMeeting() {
  const { setApiSessionToken } = await import('@/foundation/cloud/api/session-token');
  setApiSessionToken(await cloud.accounts.issueToken(cloud.accounts.add('ana@example.org')));
  const segments = await import('./live-segments');
  segments.bindLiveSegmentSink(list);
  // `setImmediate` stays real: `until` needs it to let the network move while the faked clock
  // waits.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  return { ...segments, ...(await import('./live-translation')), run: segments.nextLiveRunId() };
}

/** Lets what is on its way arrive; the clock all but stands still. */
async function until(condition: () => unknown): Promise<void> {
  while (!condition()) {
    await new Promise((resolve) => setImmediate(resolve));
    await vi.advanceTimersByTimeAsync(1);
  }
}
const isAsked = (count: number) => () => cloud.requests.filter(({ path }) => path === TRANSLATE).length === count;
const statuses = () => list.getSegments().map(({ translation_status: status }) => status);
const meeting = { meetingSessionId: 'm' };

test('while the language changes and one translation fails, what was said stays readable', async () => {
  const { ingestAndTranslate, resetTranslationMemory, run } = await openMeeting();
  const say = (text: string, target: string, translationEpoch: number) =>
    ingestAndTranslate(run, { text, segmentId: text }, target, { ...meeting, translationEpoch });
  cloud.order({ call: TRANSLATE, delayMs: 4000 });
  cloud.order({ call: TRANSLATE, delayMs: 500, status: 503 });
  const slow = say('one two', 'es', 1);
  await until(isAsked(1));
  // Forgetting doesn't stop the request on its way: `slow` is still judged by epoch 1, which its
  // segment keeps, so its answer is taken in the end.
  resetTranslationMemory();
  const failing = say('three four', 'fr', 2);
  await until(isAsked(2));
  expect(list.texts()).toEqual(['one two', 'three four']);
  await vi.advanceTimersByTimeAsync(500);
  await until(() => statuses()[1] === 'failed');
  await failing;
  expect(list.translation.at(-1)).toMatch(/^error: 503/);

  await say('five six', 'fr', 2);
  expect(isAsked(2)()).toBe(true);
  expect(list.getSegments()[2]).toMatchObject({ text: 'five six', translation_error: 'retry_backoff' });

  // About 3.5 seconds after `slow` was asked: past the 3 seconds that make it delayed, short of
  // the 4 its answer takes.
  await vi.advanceTimersByTimeAsync(3000);
  expect(statuses()[0]).toBe('delayed');
  await vi.advanceTimersByTimeAsync(1000);
  await until(() => statuses()[0] === 'final');
  await slow;
  // The answer for `slow` has ended the pause after some 4 seconds instead of 15, so this text is
  // sent.
  await say('seven eight', 'fr', 2);
  expect(list.texts()).toEqual(['[es] one two', 'three four', 'five six', '[fr] seven eight']);
  expect(list.getSegments()[0]).toMatchObject({ source_text: 'one two', target_language: 'es', translation_epoch: 1 });
});

test('the server’s own translation comes with the text, later, or never', async () => {
  const { applyServerTranslation, ingestWithServerTranslation, run } = await openMeeting();
  const say = (text: string, translatedText = '') =>
    ingestWithServerTranslation(run, { text, translatedText, segmentId: text, sourceLanguage: 'en' }, 'es', meeting);
  await say('one two', 'uno dos');
  const later = say('three four');
  applyServerTranslation(run, 'three four', 'tres cuatro', 'es', undefined, 1);
  const never = say('five six');
  // Ends the wait of both. `three four` is final by then, so just `five six` is asked for.
  await vi.advanceTimersByTimeAsync(1500);
  await later;
  await until(isAsked(1));
  await never;
  // The segment carries epoch 1, so a translation for epoch 2 leaves it as it is.
  applyServerTranslation(run, 'five six', 'cinco seis', 'es', undefined, 2);
  expect(list.texts()).toEqual(['uno dos', 'tres cuatro', '[es] five six']);
  await ingestWithServerTranslation(run, { text: 'seven', segmentId: '7', sourceLanguage: 'es' }, 'es', meeting);
  expect(statuses()).toEqual(['final', 'final', 'final', 'same_language']);
});

test('an answer for a text that has changed, or a recording that is over, comes to nothing', async () => {
  const { applySpeakerRevision, ingestAndTranslate, run } = await openMeeting();
  cloud.order({ call: TRANSLATE, delayMs: 10, times: 2 });
  const revised = ingestAndTranslate(run, { text: 'one two', segmentId: 'a', turnOrder: 1 }, 'es', meeting);
  await until(isAsked(1));
  applySpeakerRevision(run, { turnOrder: 1, segments: [{ text: 'one ten', segmentId: 'a' }] });
  const late = ingestAndTranslate(run, { text: 'three four' }, 'es', meeting);
  await until(isAsked(2));
  list.setStatus('paused');
  await vi.advanceTimersByTimeAsync(10);
  let isDone = false;
  // Awaiting the two directly would leave the faked clock still; a flag lets `until` go on moving
  // it.
  void Promise.all([revised, late]).then(() => (isDone = true));
  await until(() => isDone);
  expect(list.texts()).toEqual(['one ten', 'three four']);
});
