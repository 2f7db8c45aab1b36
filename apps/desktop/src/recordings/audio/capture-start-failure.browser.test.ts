/*
 * Follows failed capture starts from the thrown value to what a person reads, what the host's log
 * gets and what is counted, and checks how waits end and when a microphone is tried again. Each
 * test gets a new pretend host and reads back the calls it recorded, while the pretend microphones
 * stay for the whole run. The last test is one long sequence: its later steps use the failure, the
 * stream and the call counts of earlier ones, so their order matters.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import { pretendMicrophones } from '@dev/testing/recording/microphones';
import { countCaptureRejection, countDictationStartFailure } from '@/recordings/capture/dictation-start-diagnostics';
import {
  CaptureStartError,
  captureIssueOf,
  describeCaptureStartIssue,
  logCaptureStartFailure,
  raceCaptureAbort,
  withStartStepTimeout,
} from './capture-start-failure';
import { withAudioCaptureSession } from './capture-session';

const microphones = pretendMicrophones();
afterAll(() => microphones.remove());
const desk = microphones.add('Desk');

let host: ReturnType<typeof recordingHost>;
beforeEach(() => {
  // A new host for each test, so that recorded calls and prepared answers don't reach the next
  // one.
  host = recordingHost();
  Object.assign(window, { quenvarlis: host.bridge });
});
const told = (member: string) => host.calls.filter((call) => call.member === member).map(({ input }) => input);

const named = (name: string, message = '') => Object.assign(new Error(message), { name });
/** The error as the last of so many. */
const behind = (links: number, cause: unknown): unknown =>
  links === 1 ? cause : new Error('Wrapped', { cause: behind(links - 1, cause) });

test('whatever a start throws becomes one thing that a person can act on', () => {
  // The search through causes has an end: a refusal as the third link is found, as the sixth it no
  // longer is. A time-out is put on the microphone only at a sound step, so "lease" keeps the
  // general title. The "constructor" rows hold names that plain objects inherit, which must not
  // pass for known kinds.
  const issues: readonly (readonly [unknown, string, string])[] = [
    [behind(3, new DOMException('', 'NotAllowedError')), 'permission', 'The microphone isn’t allowed'],
    [behind(6, new DOMException('', 'NotAllowedError')), 'unknown', 'Dictation didn’t start'],
    [new Error('MIC_ENDED'), 'busy', 'The microphone is in use'],
    [new Error('MIC_DEVICE_UNAVAILABLE'), 'missing', 'No microphone was found'],
    [named('CaptureLeaseDenied', 'Your phone records.'), 'refused', 'Dictation didn’t start'],
    [new CaptureStartError('timeout', 'lease'), 'timeout', 'Dictation didn’t start'],
    [new CaptureStartError('timeout', 'microphone'), 'timeout', 'The microphone doesn’t answer'],
    ['constructor', 'unknown', 'Dictation didn’t start'],
    [named('constructor', 'toString'), 'unknown', 'Dictation didn’t start'],
  ];
  for (const [error, issue, title] of issues) {
    expect(captureIssueOf(error)).toBe(issue);
    expect(describeCaptureStartIssue('dictation', error).title).toBe(title);
  }
  // A refusal brings its own words; the general detail stands in only when the message is empty.
  expect(describeCaptureStartIssue('dictation', named('CaptureLeaseDenied', 'Your phone records.')).detail).toBe(
    'Your phone records.',
  );
});

test('the log tells where a start failed, and nothing of one that the person stopped', async () => {
  // Returns before anything is logged, which is why the list below has a single entry.
  logCaptureStartFailure('dictation', 'lease', Object.assign(new Error('x'), { byPerson: true }));
  // Never settles, so only the timer of 20 ms can end the race.
  const never = new Promise(() => undefined);
  const late = withStartStepTimeout(never, 20, 'previous-close', 'captureStart.unknown.detail');
  // The error itself keeps the issue "timeout" for the log, while the notice attached for the
  // person says "unknown" and clears the sound of blame.
  await expect(late).rejects.toMatchObject({
    message: 'no answer 20 ms into the previous-close step',
    startIssue: { issue: 'unknown', audio: false, title: 'The meeting isn’t being recorded' },
  });
  expect(told('logs.appendErrorLog')).toEqual([
    [
      'capture.start',
      'meeting did not start: timeout at previous-close',
      'kind=meeting step=previous-close issue=timeout device=default elapsedMs=20 ' +
        'error=CaptureStartError: no answer 20 ms into the previous-close step',
    ],
  ]);

  const stop = new AbortController();
  const release = vi.fn();
  const step = raceCaptureAbort(new Promise((resolve) => setTimeout(resolve, 20, 'microphone')), stop.signal, release);
  // Aborts before the 20 ms are over: the wait rejects at once, and the late result goes to
  // `release` instead of the caller.
  stop.abort();
  await expect(step).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }));
  await vi.waitFor(() => expect(release).toHaveBeenCalledWith('microphone'));
});

test('a microphone that can’t be opened gets one more try where the host repaired the sound, and tells of the privacy setting', async () => {
  const { signal } = new AbortController();
  const failing = (name: string) => vi.fn(() => Promise.reject(new DOMException('', name)));
  host.answers.set('audioCapture.recover', true);
  host.answers.set('microphoneAccessStatus', 'denied');

  const missing = failing('NotFoundError');
  const blocked: unknown = await withAudioCaptureSession(missing, signal).catch((failure: unknown) => failure);
  expect(blocked).toMatchObject({ name: 'NotAllowedError', privacyBlocked: true, micAccess: 'denied' });
  // No repair is asked for, because a microphone is still listed; the opening is tried once and
  // its failure is annotated as a privacy block.
  expect([missing.mock.calls.length, told('audioCapture.recover').length]).toEqual([1, 0]);

  // With no sound device listed, a failed opening now leads to a repair.
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([]);
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const open = failing('NotReadableError').mockImplementationOnce(failing('NotReadableError'));
  open.mockImplementationOnce(failing('NotReadableError'));
  await expect(withAudioCaptureSession(open, signal)).rejects.toThrow(DOMException);
  // Two openings and one repair: the second try stands outside the catch, so its failure goes
  // straight to the caller.
  expect([open.mock.calls.length, told('audioCapture.recover').length]).toEqual([2, 1]);
  await expect(withAudioCaptureSession(failing('NotAllowedError'), signal)).rejects.toThrow(DOMException);
  // Still one: a refused permission is ruled out before the devices are even looked at.
  expect(told('audioCapture.recover')).toHaveLength(1);
  vi.restoreAllMocks();

  // The session lasts as long as any copy of the sound.
  const ended = () => told('audioCapture.end').length;
  // The three failed openings above have each ended their own session, so only the difference
  // counts.
  const before = ended();
  const [track] = (await withAudioCaptureSession(async () => stream, signal)).getTracks();
  const copy = track?.clone();
  track?.stop();
  // The copy joined the set of live tracks when it was cloned, so one is left after the original
  // stops.
  expect(ended()).toBe(before);
  copy?.stop();
  await vi.waitFor(() => expect(ended()).toBe(before + 1));

  const counters = () => told('countDictationDiagnostic').map(([name, value]) => `${String(name)} ${String(value)}`);
  const failure = { surface: 'note', step: 'lease', deviceId: desk.id, elapsedMs: 3200 } as const;
  // The person's issue is "permission", but the counter for the microphone's error keeps
  // "not_found", with which the opening first failed.
  await countDictationStartFailure({ ...failure, error: behind(2, blocked), step: 'microphone' });
  // The step inside the error, "first-audio", wins over the "lease" that is passed along.
  await countDictationStartFailure({ ...failure, error: new CaptureStartError('noAudio', 'first-audio') });
  // The step's own 450 ms are counted here, as "lt500", and not the 3200 ms of the whole start. A
  // failure at the lease adds no counters about access or inputs.
  await countDictationStartFailure({ ...failure, error: named('ApiError'), stepElapsedMs: 450 });
  expect(counters()).toEqual([
    'dictation_start_failed note_microphone_permission',
    'dictation_mic_error not_found',
    'dictation_start_time microphone_failed_3000_8000',
    'dictation_mic_access denied',
    ...['count_1', 'default_yes', 'chosen_yes'].map((value) => `dictation_mic_inputs ${value}`),
    'dictation_start_failed note_first_audio_no_audio',
    'dictation_mic_error none',
    'dictation_start_time total_failed_3000_8000',
    'dictation_mic_access denied',
    ...['count_1', 'default_yes', 'chosen_yes'].map((value) => `dictation_mic_inputs ${value}`),
    'dictation_start_failed note_lease_unknown',
    'dictation_mic_error other',
    'dictation_start_time lease_failed_lt500',
  ]);
  // Drops the calls so far, so that the next list holds the rejections alone. The 409 gives two
  // counters, its code and its status; the 500 gives none.
  host.calls.length = 0;
  countCaptureRejection({ status: 409, code: 'CAPTURE_CONFLICT' });
  countCaptureRejection({ status: 500, code: 'SERVER' });
  expect(counters()).toEqual(['dictation_capture rejected_capture_conflict', 'dictation_capture rejected_status_409']);
});
