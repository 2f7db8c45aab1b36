import fc from 'fast-check';
import { expect, onTestFinished, test, vi } from 'vitest';
import { fieldsOf } from '@/domain/unknown-value';
import { leaseOf } from '@dev/cloud/backend/functions/capture-leases';
import { answerForCaptures } from '@dev/host/captures';
import { randomFrom } from '@dev/testing/random';
import { fedCapture, feedSound, loudnessModel } from '@dev/testing/fed-sound';
import { type DiskTrouble, inputs, keepRecordings, pretendedRoute } from '@dev/testing/recorded-life';
import { walkedSeeds, walkedSteps } from '@dev/walk/settings';
import type { LiveSegment } from '@/text/transcript/turns';
import type { GapToFill } from '../transcription/missing-text';
import { isOver, isRecording } from './live-state';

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

/** A word that was said while the person could see that it is recorded. */
interface RecordedWord {
  readonly word: string;
  /** By the date, as segments know when they were written. */
  readonly saidAt: number;
  /** On the monotonic clock. */
  readonly at: number;
  readonly timelineMs: number;
  readonly file: string | undefined;
}

interface Ended {
  readonly words: readonly RecordedWord[];
  readonly segments: readonly LiveSegment[];
  readonly gaps: readonly GapToFill[];
}

async function openRecorder({ seed = 1, isRealtime = false } = {}) {
  vi.resetModules();
  const sound = await feedSound();
  const { cloud, host, pass } = sound;
  const disk = keepRecordings(host);
  inputs.plugIn();
  inputs.beSlow(0);
  const url = cloud.url.replace('cloud.localhost', '127.0.0.1');
  vi.stubEnv('VITE_API_URL', url);
  vi.stubEnv('VITE_BACKEND_URL', url);
  vi.stubEnv('VITE_REALTIME_STREAM', String(isRealtime));
  const enumerateDevices = async () => (inputs.isThere() ? [{ kind: 'audioinput' }] : []);
  vi.stubGlobal('navigator', { onLine: true, mediaDevices: { enumerateDevices } });
  const { setAccountSession } = await import('@/foundation/account/account-session');
  const { backendTokenOwner } = await import('@/foundation/cloud/backend/backend-token');
  const { useSettingsStore } = await import('@/foundation/settings/settings-store');
  const { useLiveStore } = await import('./live-store');
  const { activeLiveStream } = await import('./live-run');
  const { currentLiveBackupTake } = await import('./backup/live-audio-backup');
  const { runDocumentsFlushHooks, tellDocumentsSaveSettled } = await import('@/foundation/storage/documents-flush');
  onTestFinished(() => void vi.unstubAllEnvs());

  const sockets: WebSocket[] = [];
  const Line = WebSocket;
  class Counted extends Line {
    constructor(...about: ConstructorParameters<typeof WebSocket>) {
      super(...about);
      sockets.push(this);
    }
  }
  vi.stubGlobal('WebSocket', Counted);
  const leaseOfAccount = (email: string) => {
    const account = cloud.accounts.byEmail(email);
    return (account && leaseOf(cloud, account)) ?? [];
  };
  const store = useLiveStore.getState;
  const files = new Map<string, number>();
  let words: RecordedWord[] = [];
  const ended: Ended[] = [];
  useLiveStore.subscribe((state, before) => {
    if (!isOver(state) || isOver(before)) return;
    ended.push({ words, segments: state.segments, gaps: state.untranscribedGaps });
    words = [];
  });

  /** The clock runs while one waits. */
  const through = async (work: Promise<unknown>) => {
    let isThrough = false;
    const done = work.finally(() => (isThrough = true));
    await sound.until(() => isThrough);
    await done;
  };
  onTestFinished(() => through(store().stop(null, 'cancel')));
  const signIn = async (email: string) => {
    const account = cloud.accounts.byEmail(email) ?? cloud.accounts.add(email);
    const token = await cloud.accounts.issueToken(account);
    void setAccountSession({ ownerId: backendTokenOwner(token) ?? '', token });
    await pass(10);
    useSettingsStore.setState({ premiumRealtimeEnabled: isRealtime });
    return account;
  };
  const look = () => {
    const { status, stopping } = store();
    const stream = activeLiveStream();
    const take = currentLiveBackupTake();
    if (take) files.set(take.sessionId, take.startedAt);
    const isSeen = isRecording({ status }) && !stopping;
    const timelineMs = stream && 'timelineNowMs' in stream ? stream.timelineNowMs : 0;
    return { isSeen, stream, timelineMs, file: take?.sessionId, at: performance.now(), saidAt: Date.now() };
  };
  /** One word a second. */
  const speak = async (seconds: number) => {
    for (let second = 0; second < seconds; second += 1) {
      const { isSeen, stream, ...about } = look();
      // There are sixteen words, and who says one twice in twenty seconds is written down once.
      vi.setSystemTime(Date.now() + 1000);
      await sound.speak(1);
      const after = look();
      const word = [...sound.said.values()].at(-1) ?? '';
      if (isSeen && after.isSeen && after.stream === stream) words.push({ word, ...about });
    }
  };
  const shell = answerForCaptures(host, 'desk');
  const random = randomFrom(seed);
  return {
    through,
    sound,
    host,
    disk,
    inputs,
    store,
    signIn,
    speak,
    files,
    ended,
    runDocumentsFlushHooks,
    tellDocumentsSaveSettled,
    shell,
    pick: <Item>(items: readonly Item[]) => items[random(items.length)] as Item,
    async sleep(ms: number) {
      shell.setPower({ suspended: true });
      // Some of it runs on until the computer is really off.
      await sound.speak(0.2, { volume: 0 });
      vi.setSystemTime(Date.now() + ms);
      shell.setPower({ suspended: false });
    },
    openLines: () =>
      sockets.filter(({ url, readyState }) => url.includes('/v1/live/') && readyState <= WebSocket.OPEN).length,
    heldLeases: () => ['ana', 'ben'].flatMap((name) => leaseOfAccount(`${name}@example.org`)),
  };
}

type Recorder = Awaited<ReturnType<typeof openRecorder>>;

const WORD_MS = 500;

/** Each word stands in the text, once, or in a gap that is listed, and always in a file. */
function expectNothingLost({ ended, files, disk }: Recorder): void {
  for (const { words, segments, gaps } of ended) {
    const written = segments.flatMap(({ text, start_ms: start, end_ms: end, created_at: created }) => {
      const times = start == null || end == null ? undefined : [start, end - WORD_MS];
      const writtenAt = Date.parse(created ?? '');
      return text.split(' ').map((word, index) => ({ word, startMs: times?.[index], writtenAt }));
    });
    const isSame = (said: RecordedWord, { word, startMs, writtenAt }: (typeof written)[number]) => {
      const delay = writtenAt - said.saidAt;
      const isThen =
        startMs === undefined ? delay > 0 && delay < 12_000 : Math.abs(startMs - said.timelineMs - 200) < 500;
      return word === said.word && isThen;
    };
    const lost = words.filter((said) => {
      const { at } = said;
      const times = written.filter((one) => isSame(said, one)).length;
      const isInGap = gaps.some(({ sessionId, fileStartMs, fileEndMs }) => {
        const begin = files.get(sessionId) ?? NaN;
        return begin + fileStartMs <= at + 700 && begin + fileEndMs >= at + 200;
      });
      return times > 1 || (times === 0 && !isInGap);
    });
    expect(lost).toEqual([]);
    const unsaved = words.filter(({ at, file = '' }) => disk.lengthOf(file) < at + 700 - (files.get(file) ?? NaN));
    expect(unsaved).toEqual([]);
  }
}

async function openAndSpeak(seconds: number) {
  const recorder = await openRecorder();
  await recorder.signIn('ana@example.org');
  await recorder.through(recorder.store().start());
  await recorder.speak(seconds);
  return recorder;
}

test('what is said stands in the text and on the disk, before a pause and after it', async () => {
  const recorder = await openAndSpeak(10);
  const { through, sound, inputs, store, speak, ended, host } = recorder;
  const isKeptAwake = () => host.calls.findLast(({ member }) => member === 'setMeetingKeepAwake')?.input[0];
  expect(isKeptAwake()).toBe(true);
  await through(store().pause());
  expect([store().status, inputs.isOpen(), isKeptAwake()]).toEqual(['paused', false, false]);
  await sound.speak(20, { volume: 0 });
  await through(store().resume());
  await speak(6);
  await through(store().stop());
  expect([store().status, inputs.isOpen(), isKeptAwake()]).toEqual(['idle', false, false]);
  expect(ended).toMatchObject([{ words: { length: 16 }, gaps: [] }]);
  expectNothingLost(recorder);
});

test('a host that says nothing holds neither the microphone nor the next recording', async () => {
  const { sound, disk, inputs, store, speak } = await openAndSpeak(5);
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
  ['records', 0],
  ['starts', 0],
  ['pauses', 0],
  ['records', 12],
  ['starts', 12],
  ['pauses', 12],
])('a computer that sleeps while it %s for %i minutes', async (moment, minutes) => {
  const { through, sound, inputs, store, sleep } = await openAndSpeak(3);
  if (moment === 'starts') {
    inputs.beSlow(1000);
    await through(store().pause());
    void store().resume();
  }
  if (moment === 'pauses') void store().pause();
  await sleep(minutes * 60_000 || 300_000);
  await sound.pass(15_000);
  // Who pressed the button themselves isn't recorded again without being asked.
  const isPaused = minutes > 0 || moment === 'pauses';
  expect(store()).toMatchObject({ status: isPaused ? 'paused' : 'recording', autoResuming: false });
  const { useMeetingNoticesStore } = await import('../audio/meeting-notices');
  const notices = useMeetingNoticesStore.getState().notices.map(({ kind }) => kind);
  expect(notices).toEqual(isPaused && moment !== 'pauses' ? ['paused'] : []);
});

test('without any microphone it pauses, and goes on once there is one', async () => {
  const { sound, inputs, store } = await openAndSpeak(3);
  inputs.unplug();
  await sound.pass(30_000);
  expect(store()).toMatchObject({ status: 'paused', autoResuming: true });
  inputs.plugIn();
  await sound.pass(11_000);
  expect(store()).toMatchObject({ status: 'recording', autoResuming: false, captureWarning: null });
});

test('nobody answers for six hours though people talk: the sound goes on, and one press brings the text back', async () => {
  const recorder = await openAndSpeak(5);
  const { through, signIn, shell, sound, store, speak, host } = recorder;
  const HOURS = 3 * 3_600_000;
  for (const _ of [3, 6]) {
    vi.setSystemTime(Date.now() + HOURS);
    // The app renews the session by itself.
    await signIn('ana@example.org');
    await speak(70);
  }
  expect(store().status).toBe('recording');
  await speak(20);
  const [question] = shell.questions();
  question?.answer(true);
  await sound.pass(100);
  await speak(10);
  const written = store().segments.length;
  await through(store().stop());
  expect(written).toBeGreaterThan(0);
  expect(recorder.ended[0]?.gaps).toHaveLength(1);
  expect(host.calls.filter(({ member }) => member === 'requestCapturePrompt')).toHaveLength(3);
  expectNothingLost(recorder);
});

test('an app that quits takes what the disk didn’t, and says so when it stays', async () => {
  const recorder = await openAndSpeak(5);
  const { through, disk, store, speak, host, runDocumentsFlushHooks, tellDocumentsSaveSettled } = recorder;
  disk.behave('full');
  await speak(5);
  await through(runDocumentsFlushHooks({ exporting: true }));
  expect(store().status).toBe('paused');
  const copy = host.calls.findLast(({ member, input }) => {
    return member === 'quitFlush.saveCopy' && fieldsOf(input[0])['kind'] === 'text';
  });
  expect(new TextDecoder().decode(fieldsOf(copy?.input[0])['bytes'] as Uint8Array)).toContain('two three');
  tellDocumentsSaveSettled();
  const { useMeetingNoticesStore } = await import('../audio/meeting-notices');
  expect(useMeetingNoticesStore.getState().notices.at(-1)).toMatchObject({ kind: 'paused' });
  await through(store().stop());
  expectNothingLost(recorder);
});

const TROUBLES: readonly DiskTrouble[] = ['full', 'says nothing', 'writes too little'];
const LONG_SLEEP_MS = 12 * 60_000;

/** What can happen while people talk. */
const EVENTS: Readonly<Record<string, (recorder: Recorder) => unknown>> = {
  start: ({ store }) => store().start(),
  pause: ({ store }) => store().pause(),
  resume: ({ store }) => store().resume(),
  stop: ({ store }) => store().stop(),
  cut: ({ sound }) => sound.cloud.liveSound.order({ kind: 'cut' }),
  forget({ sound }) {
    sound.cloud.liveSound.order({ kind: 'forget' });
    sound.cloud.liveSound.order({ kind: 'cut' });
  },
  hush: ({ sound }) => sound.cloud.liveSound.order({ kind: 'hush' }),
  leave: ({ sound }) => sound.setNetwork(false),
  return: ({ sound }) => sound.setNetwork(true),
  slowCloud: ({ sound }) => sound.cloud.order({ call: '*', delayMs: 20, times: 3 }),
  slowInput: ({ inputs }) => inputs.beSlow(3000),
  quickInput: ({ inputs }) => inputs.beSlow(0),
  unplug: ({ inputs }) => inputs.unplug(),
  plugIn: ({ inputs }) => inputs.plugIn(),
  badDisk: ({ disk, pick }) => disk.behave(pick(TROUBLES)),
  goodDisk: ({ disk }) => disk.behave('none'),
  sleep: ({ sleep }) => sleep(60_000),
  sleepLong: ({ sleep }) => sleep(LONG_SLEEP_MS),
  async quitAndStay({ runDocumentsFlushHooks, tellDocumentsSaveSettled }) {
    await runDocumentsFlushHooks({ exporting: true }).catch(() => undefined);
    tellDocumentsSaveSettled();
  },
  ben: ({ signIn }) => signIn('ben@example.org'),
  ana: ({ signIn }) => signIn('ana@example.org'),
};
const PRESSES = ['start', 'start', 'pause', 'resume', 'resume', 'stop'];
const MENDING = ['return', 'return', 'plugIn', 'plugIn', 'goodDisk', 'quickInput', 'ana'];

const anyStep = fc.record({
  /** A press can come at any moment of a start or a close. */
  ms: fc.constantFrom(0, 0, 50, 400, 1200),
  seconds: fc.integer({ min: 0, max: 9 }),
  event: fc.constantFrom(...Object.keys(EVENTS), ...PRESSES, ...PRESSES, ...MENDING),
});

test.each(walkedSeeds(1, 2))('whatever happens, what was recorded is kept (seed %i)', async (seed) => {
  const recorder = await openRecorder({ seed, isRealtime: seed % 3 === 0 });
  const { sound, inputs, disk, store, speak, signIn, host } = recorder;
  await signIn('ana@example.org');
  const trace: string[] = [];
  try {
    for (const { ms, seconds, event } of fc.sample(anyStep, { numRuns: walkedSteps(30), seed })) {
      // Most of the time somebody should be recorded.
      if (isOver(store()) && recorder.pick([true, false])) void store().start();
      trace.push(`${(performance.now() / 1000).toFixed(1)} ${store().status}${store().stopping ? '!' : ''} ${event}`);
      void Promise.resolve(EVENTS[event]?.(recorder)).catch((failure: unknown) => trace.push(String(failure)));
      await sound.speak(ms / 1000, { volume: 0 });
      await speak(seconds);
    }
    disk.behave('none');
    inputs.plugIn();
    inputs.beSlow(0);
    sound.setNetwork(true);
    await speak(10);
    void store().stop();
    await sound.until(() => isOver(store()));
    await sound.pass(40_000);
    expect(inputs.isOpen()).toBe(false);
    expect(recorder.openLines()).toBe(0);
    expect(recorder.heldLeases()).toEqual([]);
    expect(host.calls.findLast(({ member }) => member === 'setMeetingKeepAwake')?.input).toEqual([false]);
    expectNothingLost(recorder);
  } catch (failure) {
    console.log(trace.join('\n'));
    throw failure;
  }
});
