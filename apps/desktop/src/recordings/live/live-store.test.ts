import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { fedCapture, loudnessModel } from '@dev/testing/recording/fed-sound';
import { lostWords, openRecorder, type Recorder } from '@dev/testing/recording/live-recorder';
import { pretendedRoute } from '@dev/testing/recording/recorded-life';
import { walkedSeeds, walkedSteps } from '@dev/walk/settings';
import { fieldsOf } from '@/domain/unknown-value';
import { translateNow } from '@/recordings/translate';
import { isOver } from './live-state';

vi.mock('@/recordings/audio/pcm-capture', async (original) => ({ ...(await original<object>()), ...fedCapture }));
vi.mock('@/recordings/audio/speech/voice-model', () => loudnessModel);
vi.mock('./stream/sound-routes', () => ({ soundRouteOf: () => pretendedRoute }));
vi.mock('@/foundation/appearance/appearance', () => ({}));
// It listens to real devices.
vi.mock('@/recordings/inputs/meeting-input-health', () => ({
  noteSegmentHeard: () => undefined,
  resetMeetingMicState: () => undefined,
  startMeetingInputHealth: () => undefined,
  stopMeetingInputHealth: () => undefined,
}));

async function recordFor(seconds: number): Promise<Recorder> {
  const recorder = await openRecorder();
  await recorder.through(recorder.store().start());
  await recorder.speak(seconds);
  return recorder;
}

test('what is said stands in the text and on the disk, before a pause and after it', async () => {
  const recorder = await recordFor(10);
  const { through, sound, inputs, isKeptAwake, store, speak, ended } = recorder;
  expect(isKeptAwake()).toBe(true);
  await through(store().pause());
  expect([store().status, inputs.isOpen(), isKeptAwake()]).toEqual(['paused', false, false]);
  await sound.speak(20, { volume: 0 });
  await through(store().resume());
  await speak(6);
  await through(store().stop());
  expect([store().status, inputs.isOpen(), isKeptAwake()]).toEqual(['idle', false, false]);
  expect(ended).toMatchObject([{ words: { length: 16 }, gaps: [] }]);
  expect(lostWords(recorder)).toEqual([]);
});

test('a recording writes down what is said a moment after the press', async () => {
  const { sound, store, speak, files } = await openRecorder();
  void store().start();
  await sound.until(() => store().status === 'recording');
  const recordsAt = performance.now();
  await speak(1);
  const [startedAt = 0] = files.values();
  expect(recordsAt - startedAt).toBeLessThan(500);
});

test('what was said without a line stands in its place after the end, and is listed where that can’t be had', async () => {
  const recorder = await recordFor(6);
  const { through, sound, store, speak, ended } = recorder;
  sound.setNetwork(false);
  // The sound of ninety seconds is kept for the next line.
  await speak(120);
  sound.setNetwork(true);
  await speak(10);
  await through(store().stop());
  expect(ended).toMatchObject([{ words: { length: 136 }, gaps: [] }]);
  expect(lostWords(recorder)).toEqual([]);

  await through(store().start());
  await speak(6);
  sound.setNetwork(false);
  await speak(10);
  Object.assign(navigator, { onLine: false });
  await through(store().stop());
  expect(ended[1]?.gaps).toHaveLength(1);
  expect(lostWords(recorder)).toEqual([]);
});

test('who ends a recording without a line and gets all its words is told of none that are missing', async () => {
  const { through, sound, store, speak, ended } = await recordFor(6);
  sound.cloud.order({ call: '/v1/live/stream', status: 503, times: 10 });
  sound.cloud.liveSound.order({ kind: 'cut' });
  await speak(6);
  await through(store().stop());
  expect(ended).toMatchObject([{ words: { length: 12 }, gaps: [] }]);
  const { useNotificationsStore } = await import('@/foundation/failures/notifications');
  const told = useNotificationsStore.getState().items.map(({ message }) => message);
  expect(told).not.toContain(translateNow('liveNotice.savedLocallyUnconfirmed'));
});

test('a host and a server that say nothing hold neither the microphone nor the next recording', async () => {
  const { sound, disk, inputs, store, speak } = await recordFor(5);
  disk.behave('says nothing');
  sound.cloud.liveSound.order({ kind: 'hush' });
  await speak(5);
  const stoppedAt = performance.now();
  void store().stop();
  await sound.until(() => !inputs.isOpen());
  expect(performance.now() - stoppedAt).toBeLessThan(2000);
  void store().start();
  await sound.until(() => inputs.isOpen());
  expect(performance.now() - stoppedAt).toBeLessThan(15_000);
});

test.each([
  { presses: ['resume', 'stop'], then: 'idle' },
  { presses: ['stop', 'resume'], then: 'idle' },
  { presses: ['resume', 'ben'], then: 'idle' },
  { presses: ['stop', 'start'], then: 'recording' },
  { presses: ['stop', 'start', 'stop'], then: 'idle' },
])('a paused recording that closes for a quit, and then $presses: $then', async ({ presses, then }) => {
  const recorder = await recordFor(3);
  const { sound, through, inputs, store, quit } = recorder;
  await through(store().pause());
  void quit();
  for (const press of presses) void EVENTS[press]?.(recorder);
  await sound.pass(20_000);
  expect([store().status, store().stopping, inputs.isOpen()]).toEqual([then, false, then === 'recording']);
});

const MINUTE = 60_000;

test.each([
  { moment: 'records', minutes: 5, then: 'recording' },
  { moment: 'starts', minutes: 5, then: 'recording' },
  { moment: 'records', minutes: 12, then: 'paused' },
  { moment: 'starts', minutes: 12, then: 'paused' },
  // By the person, who is asked nothing.
  { moment: 'is paused', minutes: 5, then: 'paused' },
])('a computer that sleeps for $minutes minutes while it $moment finds it $then', async ({ moment, minutes, then }) => {
  const { through, sound, inputs, store, sleep, notices } = await recordFor(3);
  if (moment === 'is paused') void store().pause();
  if (moment === 'starts') {
    inputs.beSlow(1000);
    await through(store().pause());
    void store().resume();
  }
  await sleep(minutes * MINUTE);
  await sound.pass(15_000);
  expect(store()).toMatchObject({ status: then, autoResuming: false });
  expect(await notices()).toEqual(minutes > 10 ? ['paused'] : []);
});

test('a start that stands still fails, but not while the system asks whether the app may hear', async () => {
  const { sound, inputs, host, store } = await openRecorder();
  inputs.beSlow(100_000);
  host.answers.set('microphoneAccessPending', true);
  void store().start();
  await sound.pass(60_000);
  expect(store().status).toBe('starting');
  host.answers.set('microphoneAccessPending', false);
  await sound.pass(31_000);
  expect(store()).toMatchObject({ status: 'error', startIssue: { issue: 'timeout' } });
  // The file that was begun for it has its end, too.
  const asked = (member: string) => host.calls.flatMap((call) => (call.member === member ? call.input : []));
  expect(asked('beginRecoveryRecording')).toMatchObject([{ sessionId: asked('finalizeLiveStream')[0] }]);
  inputs.beSlow(0);
  void store().start();
  await sound.until(() => store().status === 'recording');
});

test('without any microphone it pauses, and goes on once there is one', async () => {
  const { sound, inputs, store } = await recordFor(3);
  inputs.unplug();
  await sound.pass(30_000);
  expect(store()).toMatchObject({ status: 'paused', autoResuming: true });
  inputs.plugIn();
  await sound.until(() => store().status === 'recording');
  expect(store()).toMatchObject({ autoResuming: false, captureWarning: null });
});

test('nobody answers for six hours though people talk: the sound goes on, and one press brings the text back', async () => {
  const recorder = await recordFor(5);
  const { through, shell, sound, store, speak, withoutText } = recorder;
  for (const _ of ['after three hours', 'after six']) {
    vi.setSystemTime(Date.now() + 180 * MINUTE);
    await speak(70);
  }
  expect(store().status).toBe('recording');
  await speak(20);
  const written = store().segments.length;
  shell.questions()[0]?.answer(true);
  await sound.pass(100);
  await speak(10);
  expect(store().segments.length).toBeGreaterThan(written);
  expect(withoutText()).toHaveLength(1);
  await through(store().stop());
  expect(lostWords(recorder)).toEqual([]);
});

test('an app that quits takes what the disk didn’t, and says that it is paused when it stays', async () => {
  const recorder = await recordFor(5);
  const { through, disk, store, speak, host, quit, stayAfterAll, notices } = recorder;
  disk.behave('full');
  await speak(5);
  await through(quit());
  expect(store().status).toBe('paused');
  const copies = host.calls
    .filter(({ member }) => member === 'quitFlush.saveCopy')
    .map(({ input }) => fieldsOf(input[0]));
  const text = copies.find(({ kind }) => kind === 'text');
  expect(new TextDecoder().decode(text?.['bytes'] as Uint8Array)).toContain('two three');
  stayAfterAll();
  expect(await notices()).toContain('paused');
  await through(store().stop());
  expect(lostWords(recorder)).toEqual([]);
});

test('an app that stays after all still makes the text that is missing', async () => {
  const recorder = await recordFor(6);
  const { through, sound, store, speak, quit, stayAfterAll, ended } = recorder;
  sound.setNetwork(false);
  await speak(120);
  sound.setNetwork(true);
  await speak(5);
  await through(quit());
  stayAfterAll();
  await through(store().stop());
  expect(ended).toMatchObject([{ words: { length: 131 }, gaps: [] }]);
  expect(lostWords(recorder)).toEqual([]);
});

test('beside another window of this computer that records, the text follows at the end, and no other device is blamed', async () => {
  const recorder = await openRecorder();
  const { through, sound, shell, store, speak, ended } = recorder;
  const { captureBackendMutationSession } = await import('@/foundation/cloud/backend/backend-client');
  const other = { kind: 'meeting', sessionId: 'other window', deviceId: 'desk' };
  await through(Promise.resolve(captureBackendMutationSession()?.mutation('captureLeases:acquire', other)));
  await through(store().start());
  await speak(10);
  expect([store().textDeferred, shell.questions()]).toEqual([true, []]);
  await through(store().stop());
  await sound.pass(10);
  expect(ended).toMatchObject([{ words: { length: 10 }, gaps: [] }]);
  expect(lostWords(recorder)).toEqual([]);
});

test('a meeting whose text another device has says so for as long as that is so', async () => {
  const { through, speak, notices } = await recordFor(3);
  const { captureBackendMutationSession } = await import('@/foundation/cloud/backend/backend-client');
  const phone = { kind: 'meeting', sessionId: 'walk', deviceId: 'phone', takeover: true };
  await through(Promise.resolve(captureBackendMutationSession()?.mutation('captureLeases:acquire', phone)));
  await speak(3);
  expect(await notices()).toEqual(['textPaused']);
});

test('behind a slow backend, too, a person hears that another device has the text, and takes it back', async () => {
  const { through, sound, shell, store, speak } = await openRecorder();
  const { captureBackendMutationSession } = await import('@/foundation/cloud/backend/backend-client');
  const phone = { kind: 'meeting', sessionId: 'walk', deviceId: 'phone' };
  await through(Promise.resolve(captureBackendMutationSession()?.mutation('captureLeases:acquire', phone)));
  sound.cloud.order({ call: 'captureLeases:acquire', delayMs: 6000 });
  await through(store().start());
  await speak(10);
  for (const message of ['Another device records now', 'the other device pauses']) {
    await sound.until(() => shell.questions().length > 0);
    const [question] = shell.questions();
    expect(question?.message).toContain(message);
    question?.answer(true);
  }
  await speak(10);
  expect(store().segments.length).toBeGreaterThan(0);
  expect([store().textDeferred, shell.questions()]).toEqual([false, []]);
  await through(store().stop());
});

test.each([
  { reason: 'the backend was slow to give it', answer: { call: 'captureLeases:acquire', delayMs: 6000 } },
  { reason: 'it was long on its way', answer: { call: 'captureLeases:acquire', pauseMs: 80 } },
  {
    reason: 'a window that crashed still had it',
    crashed: { kind: 'meeting', sessionId: 'crashed', deviceId: 'desk' },
  },
])('the text goes on under a lease that comes late, because $reason', async ({ answer, crashed }) => {
  const recorder = await openRecorder();
  const { through, sound, shell, store, speak } = recorder;
  const { captureBackendMutationSession } = await import('@/foundation/cloud/backend/backend-client');
  if (crashed)
    await through(Promise.resolve(captureBackendMutationSession()?.mutation('captureLeases:acquire', crashed)));
  if (answer) sound.cloud.order(answer);
  await through(store().start());
  await speak(crashed ? 130 : 10);
  const written = store().segments.length;
  await speak(10);
  expect(store().segments.length).toBeGreaterThan(written);
  expect([store().textDeferred, shell.questions()]).toEqual([false, []]);
  await through(store().stop());
  expect(lostWords(recorder)).toEqual([]);
});

/** What can happen while people talk. */
const EVENTS: Readonly<Record<string, (recorder: Recorder) => unknown>> = {
  start: ({ store }) => store().start(),
  pause: ({ store }) => store().pause(),
  resume: ({ store }) => store().resume(),
  stop: ({ store }) => store().stop(),
  cancel: ({ cancel }) => cancel(),
  cut: ({ sound }) => sound.cloud.liveSound.order({ kind: 'cut' }),
  forget({ sound }) {
    sound.cloud.liveSound.order({ kind: 'forget' });
    sound.cloud.liveSound.order({ kind: 'cut' });
  },
  handOver: ({ sound }) => sound.cloud.liveSound.order({ kind: 'handOver', retryAfterMs: 200 }),
  hush: ({ sound }) => sound.cloud.liveSound.order({ kind: 'hush' }),
  leave: ({ sound }) => sound.setNetwork(false),
  return: ({ sound }) => sound.setNetwork(true),
  slowCloud: ({ sound }) => sound.cloud.order({ call: '*', delayMs: 20, times: 3 }),
  slowInput: ({ inputs }) => inputs.beSlow(3000),
  quickInput: ({ inputs }) => inputs.beSlow(0),
  unplug: ({ inputs }) => inputs.unplug(),
  plugIn: ({ inputs }) => inputs.plugIn(),
  fullDisk: ({ disk }) => disk.behave('full'),
  silentDisk: ({ disk }) => disk.behave('says nothing'),
  lyingDisk: ({ disk }) => disk.behave('writes too little'),
  goodDisk: ({ disk }) => disk.behave('none'),
  sleep: ({ sleep }) => sleep(MINUTE),
  sleepLong: ({ sleep }) => sleep(12 * MINUTE),
  quitAndStay: ({ quit, stayAfterAll }) => quit().finally(stayAfterAll),
  ben: ({ signIn }) => signIn('ben@example.org'),
  ana: ({ signIn }) => signIn('ana@example.org'),
};
const PRESSES = ['start', 'start', 'pause', 'resume', 'resume', 'stop'];
const MENDING = ['return', 'return', 'plugIn', 'plugIn', 'goodDisk', 'goodDisk', 'quickInput', 'ana'];

const anyStep = fc.record({
  /** Most of the time somebody should be recorded. */
  startsAnew: fc.boolean(),
  event: fc.constantFrom(...Object.keys(EVENTS), ...PRESSES, ...PRESSES, ...MENDING),
  /** The next press may come at any moment of a start or a close. */
  ms: fc.constantFrom(0, 0, 50, 400, 1200),
  words: fc.integer({ min: 0, max: 9 }),
});

test.each(walkedSeeds(1, 2, 3))('whatever happens, what was recorded is kept (seed %i)', async (seed) => {
  const recorder = await openRecorder({ isRealtime: seed % 3 === 0 });
  const { sound, inputs, disk, store, speak, lines, leases, isKeptAwake } = recorder;
  for (const { startsAnew, event, ms, words } of fc.sample(anyStep, { numRuns: walkedSteps(30), seed })) {
    if (startsAnew && isOver(store())) void store().start();
    // A quit may fail: the disk is full.
    void Promise.resolve(EVENTS[event]?.(recorder)).catch(() => undefined);
    await sound.speak(ms / 1000, { volume: 0 });
    await speak(words);
  }
  disk.behave('none');
  inputs.reset();
  sound.setNetwork(true);
  await speak(10);
  void store().stop();
  await sound.until(() => isOver(store()));
  // The disk gets what it couldn't take before.
  await sound.pass(40_000);
  // A busy machine may not have sent all of it by then.
  for (let turns = 0; turns < 2000 && leases().length > 0; turns += 1) await sound.pass(1);
  expect({ isOpen: inputs.isOpen(), lines: lines(), leases: leases(), isKeptAwake: isKeptAwake() }).toEqual({
    isOpen: false,
    lines: 0,
    leases: [],
    isKeptAwake: false,
  });
  expect(lostWords(recorder)).toEqual([]);
});
