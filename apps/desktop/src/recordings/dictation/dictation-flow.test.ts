/*
 * Runs whole dictation takes through `transcribeDictationTake` against a simulated cloud and a
 * simulated desktop host. A test first orders refusals from the cloud or sets answers of the host,
 * then compares the result, the forms that were sent and the waits between tries. `cloud` and
 * `host` are made anew before each test, and `transcribe` signs in and loads the flow only after
 * that, so it must not be called outside a test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Cloud } from '@dev/cloud/cloud';
import { type RecordingHost, recordingHost } from '@dev/host/recording-host';
import { numbersRecording } from '@dev/sound/recording';
import { cloudForModules, sentForm } from '@dev/testing/cloud-client';

// Vitest moves this call above the imports, which is why the factory loads its replacement by
// itself instead of using an imported name.
vi.mock(
  '@/recordings/audio/speech/voice-model',
  async () => (await import('@dev/testing/recording/fed-sound')).loudnessModel,
);

const DICTATE = '/v1/dictate';
const audio = new Blob([numbersRecording({ seconds: 2 })], { type: 'audio/wav' });

let cloud: Cloud;
let host: RecordingHost;

beforeEach(async () => {
  cloud = await cloudForModules();
  host = recordingHost();
  // A backend on this machine would take a token of its own.
  vi.stubEnv('VITE_ACCOUNT_API_URL', 'https://account.example.org');
});

/** Waits of the schedule pass at once; gives them in seconds. */
function skipWaits(): number[] {
  const waits: number[] = [];
  // Taken before the stub is in place; looked up later, it would be the stub calling itself.
  const { setTimeout: wait } = globalThis;
  vi.stubGlobal('setTimeout', (run: () => void, ms = 0) => {
    // Only waits as long as those of the retry schedule are shortened and noted. Other timers,
    // such as time limits, keep their length.
    if (![1, 3, 9, 27, 60].includes(ms / 1000)) return wait(run, ms);
    waits.push(ms / 1000);
    return wait(run, 0);
  });
  return waits;
}

async function transcribe(request = {}) {
  const { setApiSessionToken } = await import('@/foundation/cloud/api/session-token');
  // A test may call this several times, so an account that is there already is used again.
  const account = cloud.accounts.byEmail('ana@example.org') ?? cloud.accounts.add('ana@example.org');
  setApiSessionToken(await cloud.accounts.issueToken(account));
  // Loaded late, so that the modules find the stubbed address and the token already set.
  const { transcribeDictationTake } = await import('./dictation-flow');
  // Modules that find a window while they load want a page in it, too.
  vi.stubGlobal('window', Object.assign(new EventTarget(), { quenvarlis: host.bridge }));
  const fields = { audio, request_id: 'one', session_id: 'take', destination_class: 'document' };
  return transcribeDictationTake({ ...fields, ...request });
}

/**
 * Compares the whole call, so tidying up under `/v1/dictate/clean` and the jobs for long takes
 * aren't counted.
 */
const sent = async () =>
  Promise.all(
    cloud.requests.filter(({ call }) => call === DICTATE).map(async (one) => Object.fromEntries(await sentForm(one))),
  );
const refusal = (status: number, code = '') => ({ call: DICTATE, status, body: { detail: 'No', error: { code } } });

test('a busy server gets the same request again, until it answers or the waits have ended', async () => {
  const waits = skipWaits();
  // Four refusals use up the waits of 1, 3, 9 and 27 seconds; the fifth try brings the text. All
  // five carry the same id.
  cloud.order({ ...refusal(503), times: 4 });
  await expect(transcribe()).resolves.toEqual({ text: 'zero one', execution: 'cloud' });
  expect((await sent()).map((form) => form['request_id'])).toEqual(Array(5).fill('one'));
  expect(waits).toEqual([1, 3, 9, 27]);

  // Six cut connections are one more than there are waits, so the last failure reaches the caller.
  cloud.order({ call: DICTATE, cutAfterBytes: 0, times: 6 });
  await expect(transcribe({ request_id: 'two' })).rejects.toThrow('Network request failed');
  // The list goes on from the first take: its four waits, then the five of the second.
  expect(waits).toEqual([1, 3, 9, 27, 1, 3, 9, 27, 60]);
});

test('who lost the right to record sends without it, and who speaks elsewhere is told', async () => {
  await expect(transcribe({ capture_lease_id: 'lost' })).resolves.toMatchObject({ text: 'zero one' });
  const [first, second] = await sent();
  expect(first).toMatchObject({ capture_lease_id: 'lost', session_id: 'take' });
  expect(second).not.toHaveProperty('capture_lease_id');
  expect(second?.['session_id']).toMatch(/^readmit-/);

  // A 423 without a code counts as a lost lease, so the take is sent once more without one. The
  // second 423 ends it.
  cloud.order({ ...refusal(423), times: 2 });
  await expect(transcribe({ request_id: 'two' })).rejects.toThrow('Another device records now');
  cloud.order(refusal(423, 'CAPTURE_CONFLICT'));
  await expect(transcribe({ request_id: 'three' })).rejects.toThrow('Another device records now');
  // Two forms from the first take, two from the second, and one from the third, whose conflict
  // allows no second try.
  expect(await sent()).toHaveLength(5);
});

test('some refusals pass, one leads elsewhere, and all others are final', async () => {
  const waits = skipWaits();
  cloud.order(refusal(409, 'PROVIDER_OPERATION_PENDING'));
  await expect(transcribe()).resolves.toMatchObject({ text: 'zero one' });
  expect(waits).toEqual([1]);
  // Too long for a dictation: the sound goes to the jobs at once, and `waits` stays as it was.
  cloud.order(refusal(413, 'DICTATION_LIMIT'));
  await expect(transcribe({ request_id: 'long' })).resolves.toMatchObject({ text: 'zero one' });
  expect(cloud.requests.map(({ path }) => path)).toContain('/v1/transcribe/jobs');
  cloud.order(refusal(409, 'IDEMPOTENCY_CONFLICT'));
  await expect(transcribe()).rejects.toMatchObject({ status: 409 });
  const end = new AbortController();
  cloud.order(refusal(503));
  const waiting = transcribe({ request_id: 'unwanted', signal: end.signal });
  // Comes before `transcribe` has got past its first `await`, so the take ends without a wait
  // being added.
  end.abort();
  await expect(waiting).rejects.toMatchObject({ name: 'AbortError' });
  expect(waits).toEqual([1]);
});

test('the engine of this computer writes it down, and the cloud tidies up only where it may help', async () => {
  const engine = { enabled: true, cloudFallback: true, admitted: { dictation: true }, dictationBudgetMs: 5_000 };
  host.answers.set('localTranscription.status', { ...engine, dictationLanguage: 'en' });
  host.answers.set('media.registerSource', { id: 'sound' });
  host.answers.set('media.prepareSource', { id: 'sound', leaseId: 'held', chunks: [{ durationSeconds: 2 }] });
  host.answers.set('localTranscription.run', { text: 'um, zero one' });
  await expect(transcribe()).resolves.toEqual({ text: 'zero one', execution: 'local' });
  // A blank answer to words that were heard counts as a failed cleanup, and the engine's own words
  // stay.
  cloud.order({ call: `${DICTATE}/clean`, status: 200, body: { text: ' ' } });
  const untidy = { text: 'um, zero one', execution: 'local', polish_skipped: 'error' };
  await expect(transcribe({ request_id: 'two' })).resolves.toEqual(untidy);

  const before = cloud.requests.length;
  // Without leave to use the cloud, the words stay untidied. In French, which the local path
  // doesn't take, the dictation fails instead. The count of requests below shows that neither
  // reached the cloud.
  host.answers.set('localTranscription.status', { ...engine, cloudFallback: false, dictationLanguage: 'en' });
  await expect(transcribe()).resolves.toEqual({ text: 'um, zero one', execution: 'local' });
  host.answers.set('localTranscription.status', { ...engine, cloudFallback: false, dictationLanguage: 'fr' });
  await expect(transcribe()).rejects.toThrow('You chose not to send recordings to the cloud');
  expect(cloud.requests).toHaveLength(before);
  host.answers.set('localTranscription.status', { ...engine, dictationLanguage: 'fr' });
  await expect(transcribe({ request_id: 'three' })).resolves.toEqual({ text: 'zero one', execution: 'cloud' });
});
