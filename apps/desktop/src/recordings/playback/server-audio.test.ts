/*
 * Runs the signing of recording addresses against a local cloud server, from upload to playback,
 * deletion and a change of account. Each test gets fresh modules, so what one learns of signed or
 * gone recordings doesn't reach the next. The number of signing requests shows whether an answer
 * came from memory or from the server.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Cloud } from '@dev/cloud/cloud';
import { startCloud } from '@dev/cloud/server';

let cloud: Cloud;
let here: string;

beforeEach(async () => {
  cloud = await startCloud();
  // Node knows no names below "localhost".
  here = cloud.url.replace('cloud.localhost', '127.0.0.1');
  // The address has to be set before the modules load, which is why openAs imports them inside the
  // test.
  vi.stubEnv('VITE_API_URL', here);
  vi.resetModules();
  // With Date alone faked, expiry can be moved by hand while the timers behind real requests keep
  // running.
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  await cloud.close();
});

const SIGNING = '/v1/transcribe/audio-url';
const signings = () => cloud.requests.filter(({ path }) => path === SIGNING).length;

/**
 * A second call within a test finds the same modules, so it changes the account under functions
 * that were taken earlier.
 */
async function openAs(email: string) {
  const { setApiSessionToken } = await import('@/foundation/cloud/api/session-token');
  setApiSessionToken(await cloud.accounts.issueToken(cloud.accounts.byEmail(email) ?? cloud.accounts.add(email)));
  const { api } = await import('@/foundation/cloud/api/api');
  return { transcribe: api.transcribe, ...(await import('./server-audio')) };
}

async function openWithRecording() {
  const opened = await openAs('ana@example.org');
  const { id } = (await opened.transcribe.createJob({})) as { id: string };
  const answer = await opened.transcribe.uploadOriginalAudio(id, { audio: new Blob(['sound']) });
  return { ...opened, id, recording: (answer as { audio_url: string }).audio_url };
}

test('an address is signed once for all who ask, and again before it runs out', async () => {
  const { resolveServerAudioUrl, recording } = await openWithRecording();
  // The second call finds the first one's request still under way and waits for the same promise.
  const [first, second] = await Promise.all([resolveServerAudioUrl(recording), resolveServerAudioUrl(recording)]);
  expect(second).toBe(first);
  await expect(fetch(first).then((answer) => answer.text())).resolves.toBe('sound');
  // An address is given up 60 seconds before it runs out. For one that lasts 600 seconds that is
  // at 540: 539 still reuses it, 541 doesn't.
  vi.advanceTimersByTime(539_000);
  await expect(resolveServerAudioUrl(recording)).resolves.toBe(first);
  expect(signings()).toBe(1);
  vi.advanceTimersByTime(2_000);
  await resolveServerAudioUrl(recording);
  await resolveServerAudioUrl(recording, { renew: true });
  // One for the first pair, one after expiry, and one forced by renew although the address was
  // still fresh.
  expect(signings()).toBe(3);
});

test('a recording that is gone is told of once, and asked for again by another person only', async () => {
  const { id, transcribe, recording, ...audio } = await openWithRecording();
  const listener = vi.fn();
  audio.onServerAudioGone(listener);
  await transcribe.deleteJob(id);
  for (let attempt = 0; attempt < 2; attempt += 1) {
    const failure = await audio.resolveServerAudioUrl(recording).catch((error: unknown) => error);
    expect(audio.isTranscribeAudioNotFound(failure)).toBe(true);
  }
  expect(listener.mock.calls).toEqual([[recording]]);
  expect(audio.isServerAudioGone(recording)).toBe(true);
  // The first attempt asked the server; the second failed from what was remembered.
  expect(signings()).toBe(1);

  await openAs('bo@example.org');
  expect(audio.isServerAudioGone(recording)).toBe(false);
  // A 404 without the code for a missing recording means that the server signs nothing, so the
  // plain address comes back.
  cloud.order({ call: SIGNING, status: 404, body: {} });
  await expect(audio.resolveServerAudioUrl(recording)).resolves.toBe(recording);
});

test('transcripts keep addresses without their signature, and none that only this page knows', async () => {
  const { storedAudioUrl, resolveServerAudioUrl, isServerAudioUrl } = await openAs('ana@example.org');
  const local = `quenvarlis-media://${'a'.repeat(64)}/${'0'.repeat(64)}`;
  const own = `${here}/v1/transcribe/audio/user/a%20b.mp3`;
  // Order matters below: the last two alone are on our server, and lose exp and sig but keep part.
  const cases: readonly (readonly [url: string, stored: string | null])[] = [
    [local, local],
    [local.toUpperCase(), null],
    ['blob:https://example.org/1', null],
    ['https://example.org/talk.mp3?sig=1', 'https://example.org/talk.mp3?sig=1'],
    [`${own}?exp=1&sig=x&part=2`, `${own}?part=2`],
    [`${own}?exp=1&sig=x`, own],
  ];
  expect(cases.map(([url]) => storedAudioUrl(url))).toEqual(cases.map(([, stored]) => stored));
  expect(cases.map(([url]) => isServerAudioUrl(url))).toEqual([false, false, false, false, true, true]);
  await expect(resolveServerAudioUrl('https://example.org/v1/transcribe/audio/x')).resolves.toContain('example.org');
  expect(cloud.requests).toEqual([]);
});
