/*
 * Runs a `CaptureGuard` on a fake clock and checks the order in which it calls back. `watch` hands
 * it callbacks that only write their names to `told`, and the host's bridge hands its questions to
 * the test, which answers them or lets them lapse. Speech comes from a mocked watcher, through
 * `ear`. The guard runs on a tick of a second, so moving the clock is what makes it ask, mute or
 * end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type RecordingHost, recordingHost } from '@dev/host/recording-host';
import { CaptureGuard } from './capture-guard';

/**
 * `vi.mock` is lifted above the imports, so what its factory uses is lifted as well. A test calls
 * `hearVoice` to speak to the guard that watches last.
 */
const ear = vi.hoisted(() => ({ hearVoice: (): void => undefined }));
vi.mock('./speech-activity', () => ({
  // The guard's third argument, its callback for silence, is ignored here, so no test pauses
  // through a long silence.
  watchSpeechActivity(_: MediaStream, onVoice: () => void) {
    ear.hearVoice = onVoice;
    return { reset: () => undefined, stop: () => undefined };
  },
}));

const MINUTE = 60_000;

let host: RecordingHost;
/**
 * Only the guard made last is disposed of after a test. A test that makes two disposes of the
 * first by itself.
 */
let guard: CaptureGuard | undefined;
let told: string[];

beforeEach(() => {
  vi.useFakeTimers();
  host = recordingHost();
  // Has to be there before `watch`, for the guard looks once, as it is made, whether its host can
  // ask.
  vi.stubGlobal('window', { quenvarlis: host.bridge });
  told = [];
});
afterEach(() => {
  // Goes first, while the stubbed window and the fake clock that holds its interval are still in
  // place.
  guard?.dispose();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * The argument follows the name: `pauseTransmission('absent')` becomes "mute absent", and without
 * a reason it is just "mute".
 */
const tell = (name: string) => (detail?: string | number) =>
  void told.push(detail === undefined ? name : `${name} ${detail}`);

function watch(kind: 'meeting' | 'dictation'): CaptureGuard {
  guard = new CaptureGuard({
    kind,
    pauseCapture: tell('pause'),
    pauseTransmission: tell('mute'),
    resumeTransmission: tell('send'),
    wake: tell('wake'),
    stop: tell('stop'),
    absent: tell('absent'),
    limit: tell('limit'),
  });
  return guard;
}

/** Questions stay open until they are answered, or until their deadline. */
function keepAsking() {
  const asked: { readonly notice?: boolean; readonly message: string; answer: (answer: unknown) => void }[] = [];
  host.answers.set('requestCapturePrompt', (prompt: { deadline?: number; notice?: boolean; message: string }) => {
    return new Promise((answer) => {
      asked.push({ ...prompt, answer });
      // Only the question whether somebody is there has a deadline. The notice that follows has
      // none and stays open. An answer given before the deadline stands, as a promise settles
      // once.
      if (prompt.deadline) setTimeout(() => answer(undefined), prompt.deadline - Date.now());
    });
  });
  return asked;
}

// Asked at minute 20, unanswered at 21, which mutes it and starts the ten minutes, so the limit
// comes at 31.
test('a dictation that nobody answers for goes silent, and ends ten minutes later', async () => {
  const asked = keepAsking();
  watch('dictation');
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  expect(asked.map(({ message }) => message)).toEqual(['You have been dictating for 20 min.']);
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(told).toEqual(['mute absent']);
  expect(asked[1]?.notice).toBe(true);
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(told).toEqual(['mute absent', 'limit']);
});

test('where no host can ask, a capture goes on for as long as somebody speaks', async () => {
  vi.stubGlobal('window', {});
  watch('dictation').watchVoice(new EventTarget() as MediaStream);
  for (let minute = 0; minute < 60; minute += 1) {
    ear.hearVoice();
    await vi.advanceTimersByTimeAsync(MINUTE);
  }
  expect(told).toEqual([]);
  // The last voice was at minute 59. The guard mutes at 79 and ends at 89, just within these 30
  // minutes.
  await vi.advanceTimersByTimeAsync(30 * MINUTE);
  expect(told).toEqual(['mute absent', 'limit']);
  guard?.dispose();

  // Whoever records the meeting knows whether words come.
  told = [];
  watch('meeting');
  // Without a host each check ends at once, at hours 3, 6 and 9. It never mutes, however many go
  // unanswered.
  await vi.advanceTimersByTimeAsync(9 * 60 * MINUTE);
  expect(told).toEqual(['absent', 'absent', 'absent']);
});

test('who comes back goes on, and "stop" in a question saves at once', async () => {
  const asked = keepAsking();
  watch('dictation');
  await vi.advanceTimersByTimeAsync(21 * MINUTE);
  asked[1]?.answer(true);
  // The return at minute 21 starts a new 20 minutes, so the third question opens at 41. This stops
  // a millisecond before its deadline at 42.
  await vi.advanceTimersByTimeAsync(21 * MINUTE - 1);
  expect(told).toEqual(['mute absent', 'send']);
  asked[2]?.answer('stop');
  await vi.advanceTimersByTimeAsync(0);
  expect(told).toEqual(['mute absent', 'send', 'stop']);
});

test('a meeting is asked every three hours, and only the second silence counts', async () => {
  keepAsking();
  watch('meeting');
  await vi.advanceTimersByTimeAsync(181 * MINUTE);
  expect(told).toEqual(['absent']);
  // The first round ends at minute 181, and the next three hours count from there: asked at 361,
  // muted at 362.
  await vi.advanceTimersByTimeAsync(181 * MINUTE);
  expect(told).toEqual(['absent', 'mute absent']);
});

test('a question that fails mutes the capture rather than letting it run unwatched', async () => {
  host.answers.set('requestCapturePrompt', () => {
    throw new Error('No window');
  });
  watch('dictation');
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  // No "absent" here, for the question failed before anybody could leave it unanswered.
  expect(told).toEqual(['mute']);
  // The next question comes a minute later.
  const asked = keepAsking();
  await vi.advanceTimersByTimeAsync(MINUTE);
  asked[0]?.answer(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(told).toEqual(['mute', 'send']);
});

test('sleep pauses every capture, and a locked screen only a dictation', async () => {
  const asked = keepAsking();
  const awake = { suspended: false, locked: false };
  watch('meeting');
  host.report('onCapturePowerState', { ...awake, locked: true });
  expect(told).toEqual([]);
  host.report('onCapturePowerState', { ...awake, suspended: true });
  // Waking is told, but the guard stays paused until the capture itself says that it goes on.
  host.report('onCapturePowerState', { ...awake, sleptMs: 5000 });
  expect(told).toEqual(['pause', 'wake 5000']);

  // The lease is another device's now, and the person takes it back.
  guard?.setCapturePaused(false);
  guard?.pauseForLease();
  await vi.advanceTimersByTimeAsync(0);
  // A lost lease skips the question whether somebody is there, so the first prompt is already the
  // notice to resume.
  asked[0]?.answer(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(told.slice(2)).toEqual(['mute', 'mute absent', 'send']);
  guard?.dispose();

  told = [];
  watch('dictation');
  host.report('onCapturePowerState', { ...awake, locked: true });
  expect(told).toEqual(['pause']);
  // Nobody comes back.
  await vi.advanceTimersByTimeAsync(30 * MINUTE);
  // While paused it asks nothing. A paused dictation has 30 minutes instead of ten.
  expect(told).toEqual(['pause', 'limit']);
});
