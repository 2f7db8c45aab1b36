/*
 * Runs the watch over a meeting's sound against streams whose loudness is a plain number, with
 * fake timers in place of hours of waiting. A test sets levels, starts the watch, lets time pass,
 * and then compares the store, the inbox and the notifications that the host recorded.
 * Dependencies read the current mic, system and standby at the time of the call, so a test may
 * swap a device in the middle of a meeting. What the watch and the warnings remember lives in
 * their modules and outlasts a test; a start with reset forgets it. The last test raises meeting
 * alerts directly, without a watch.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { clearMeetingNotices, useMeetingNoticesStore } from '@/recordings/audio/meeting-notices';
import { closeMeetingAlerts, raiseMeetingAlert } from '@/recordings/capture/meeting-alerts';
import type { MeetingDependencies } from './input-health-dependencies';
import { AUDIBLE, SPEAKS } from './loudness';
import {
  type MeetingHealthOptions,
  dismissOthersUnheard,
  noteSegmentHeard,
  retrySystemAudio,
  snoozeNoVoice,
  startMeetingInputHealth,
  stopMeetingInputHealth,
  testMeetingMic,
} from './meeting-input-health';
import { useMeetingInputHealthStore } from './meeting-input-store';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const host = recordingHost();

/** A stream whose loudness the test sets. */
interface Played {
  /**
   * Also the key by which the fake reader finds the level, so it must be the same object that
   * inputs hands out.
   */
  readonly stream: MediaStream;
  level: number;
}
/**
 * A destination node gives an audio track without asking for a device. Its label is read-only, so
 * an own property covers it. The context must exist before this is called.
 */
function play(label: string, level = 0): Played {
  const track = new MediaStreamAudioDestinationNode(context).stream.getAudioTracks()[0];
  if (!track) throw new Error('There is no sound');
  Object.defineProperty(track, 'label', { value: label });
  track.getSettings = () => ({ deviceId: label });
  return { stream: new MediaStream([track]), level };
}

let context: AudioContext;
let mic: Played;
let system: Played;
let standby: Played | undefined;
const openStandby = vi.fn<MeetingDependencies['standby']['open']>();

const levels = () => [mic, system, standby];
/**
 * Laid over IN_A_MEETING by the start; what isn't named here comes from there.
 */
const dependencies: Partial<MeetingDependencies> = {
  createReader: (stream) => ({
    read: () => levels().find((played) => played?.stream === stream)?.level ?? 0,
    isListening: () => true,
    close: () => undefined,
  }),
  inputs: () => ({ mic: mic.stream, system: system.stream, standby: standby?.stream ?? null }),
  standby: {
    open: openStandby,
    adopt() {
      if (!standby) return false;
      // The right side is read first, so the system becomes the former standby before that one is
      // emptied.
      [system, standby] = [standby, undefined];
      return true;
    },
    drop: () => (standby = undefined),
  },
};

/**
 * A new meeting unless the test says otherwise; reset: false goes on with what was known and told.
 */
const start = (options: Partial<MeetingHealthOptions> = {}) =>
  startMeetingInputHealth({ mode: 'virtual', reset: true, ...options }, dependencies);
const state = useMeetingInputHealthStore.getState;
/** What is awaited gets its turn every second, for the first half minute. */
async function pass(ms: number) {
  // Two minutes, for example, pass as 30 steps of a second and then 90 seconds in one go. Promises
  // that settle in that last part get no turn between its ticks.
  const seconds = Math.min(Math.floor(ms / SECOND), 30);
  for (let second = 0; second < seconds; second += 1) {
    vi.advanceTimersByTime(SECOND);
    for (let turn = 0; turn < 20; turn += 1) await Promise.resolve();
  }
  vi.advanceTimersByTime(ms - seconds * SECOND);
}
/**
 * What is in the inbox now, not a history: a dismissed message is gone from here.
 */
const told = () => useNotificationsStore.getState().items.map(({ message }) => message);
/** The titles of the system's notifications, and the tags of those that were closed. */
const outside = () =>
  host.calls.flatMap(({ member, input: [first] }) => {
    if (member === 'notify') return [(first as { readonly title: string }).title];
    // Tags stay together as an array, because flatMap opens one level only. A warning that came
    // and went reads as its title, then ['meeting.noVoice'].
    return member === 'closeNotices' ? [first] : [];
  });

beforeEach(() => {
  Object.assign(window, { quenvarlis: host.bridge });
  host.calls.length = 0;
  useNotificationsStore.getState().clear();
  clearMeetingNotices();
  // Without focus the warnings also go to the system; tests that want them in the app alone turn
  // this round.
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([]);
  // Must come before the start, or its interval would run on the real clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'] });
  context = new AudioContext();
  mic = play('Desk', SPEAKS);
  system = play('System', AUDIBLE);
  standby = undefined;
  // A reset also drops what an earlier test let it return; false stands for a standby that
  // couldn't be opened.
  openStandby.mockReset().mockResolvedValue(false);
});
afterEach(async () => {
  // Comes before the real timers return, since the interval to be cleared belongs to the fake
  // ones.
  stopMeetingInputHealth();
  vi.useRealTimers();
  vi.restoreAllMocks();
  await context.close();
});

test('a meeting of three hours in which all is well writes a handful of times, and tells nothing', async () => {
  const writes = vi.fn();
  const unsubscribe = useMeetingInputHealthStore.subscribe(writes);
  // The start looks at once, so both sides are heard at the levels of beforeEach before the first
  // silent minute begins. 180 minutes at four looks a second make 43,200 looks.
  start();
  for (let minute = 0; minute < 180; minute += 1) {
    // They take turns.
    [mic.level, system.level] = minute % 2 ? [SPEAKS, 0] : [0, AUDIBLE];
    await pass(MINUTE);
  }
  unsubscribe();
  expect(writes.mock.calls.length).toBeLessThan(10);
  expect([told(), outside()]).toEqual([[], []]);
});

test('who tries their microphone reads how it did, unless it was changed meanwhile', async () => {
  start();
  // The try-out makes its own reader and doesn't ask the watch for one, so it needs the
  // dependencies too.
  const heard = testMeetingMic(dependencies);
  expect(state().check).toBe('testing');
  await vi.advanceTimersByTimeAsync(2 * SECOND);
  expect([await heard, state().check]).toEqual(['ok', 'ok']);

  mic.level = 0;
  const unheard = testMeetingMic(dependencies);
  // The watch puts the new stream into the store while the try-out still listens to the old one,
  // whose result then says nothing about this microphone.
  mic = play('Headset');
  await vi.advanceTimersByTimeAsync(2 * SECOND);
  await unheard;
  expect(state().check).toBe('idle');
});

test('a dead microphone is named after ten seconds, and once, whatever pause or restart comes', async () => {
  mic = play('Default - Headset');
  start();
  await pass(9 * SECOND);
  expect(state()).toMatchObject({ micAlert: false, preflight: 'pending', micLabel: 'Headset', micIsDefault: true });
  await pass(2 * SECOND);
  expect(state()).toMatchObject({ micAlert: true, preflight: 'silent' });
  expect(told()).toEqual(['No sound comes from Headset (default)']);

  // Emptied so that a second telling after a restart would show.
  useNotificationsStore.getState().clear();
  for (const label of ['Headset', 'Default - Headset']) {
    stopMeetingInputHealth();
    await pass(2 * MINUTE);
    // It may be opened by its own name the next time.
    mic = play(label);
    start({ reset: false });
    await pass(MINUTE);
  }
  expect([state().micAlert, told()]).toEqual([true, []]);
  await pass(3 * MINUTE);
  // One minute before and three now make four since the last start; the pauses don't count. The
  // message keeps the number it was written with, at three minutes.
  expect([state().longSilenceMinutes, told()]).toEqual([4, ['No sound has come from Headset (default) for 3 minutes']]);
  expect(outside()).toEqual(['Your microphone is silent']);
  mic.level = SPEAKS;
  await pass(SECOND);
  expect([state().micAlert, outside().at(-1)]).toEqual([false, ['meeting.micLongSilent']]);
  // Heard once, it isn't doubted after a pause either.
  start({ reset: false });
  mic.level = 0;
  await pass(10 * MINUTE);
  expect(state().micAlert).toBe(false);
});

test('the computer’s sound that never comes is noticed, sooner when the person speaks, and a press tries again', async () => {
  system.level = 0;
  // That is -40 dB: a microphone that works, but below SPEAKS at -30 dB, so the longer wait of
  // about 30 seconds applies.
  mic.level = 0.01;
  start();
  await pass(29 * SECOND);
  expect(state().systemAlert).toBe(false);
  await pass(2 * SECOND);
  expect(state().systemAlert).toBe(true);
  expect(told()).toEqual(['Meeting audio is not coming through']);
  expect(outside()).toEqual(['Meeting audio is not coming through']);
  const notice = () => useMeetingNoticesStore.getState().notices.find(({ kind }) => kind === 'computerAudioSilent');
  let finish = (): void => undefined;
  // Held open until finish is called, so that the busy answer can be seen while the retry runs.
  openStandby.mockReturnValue(new Promise((resolve) => (finish = () => resolve(false))));
  const retry = retrySystemAudio();
  await pass(0);
  expect([notice()?.answers?.[0]?.busy, openStandby.mock.lastCall]).toEqual([true, ['retry']]);
  finish();
  await retry;
  expect(notice()?.answers?.[0]).toMatchObject({ label: 'Try again', stays: true });
  // At -60 dB this is below AUDIBLE, yet enough to show that sound arrives, and the warning goes.
  system.level = 0.001;
  await pass(SECOND);
  expect([state().systemAlert, notice(), told()]).toEqual([false, undefined, []]);

  mic.level = SPEAKS;
  // Another stream that gives zeros is doubted from its own beginning; with a speaking person it
  // takes about 12 seconds instead of 30.
  system = play('System 2');
  await pass(11 * SECOND);
  expect(state().systemAlert).toBe(false);
  await pass(2 * SECOND);
  expect(state().systemAlert).toBe(true);
});

test('the computer’s sound that stops is called lost after three minutes, unless nothing plays or the standby hears it', async () => {
  start();
  await pass(SECOND);
  system.level = 0;
  await pass(3 * MINUTE - SECOND);
  expect(state().systemLostMinutes).toBeNull();
  await pass(2 * MINUTE);
  // 179 and 120 seconds of zeros are 299, which counts as four full minutes.
  expect([state().systemLostMinutes, outside()]).toEqual([4, ['The others may not be recorded']]);

  // One that hears all devices, and nothing either: nobody speaks.
  openStandby.mockResolvedValue(true);
  await pass(20 * SECOND);
  expect([state().systemLostMinutes, outside().at(-1)]).toEqual([null, ['meeting.othersUnheard']]);

  standby = play('All devices', AUDIBLE);
  // Kept here because adopt empties standby.
  const { stream } = standby;
  await pass(2 * SECOND);
  expect(system.stream).toBe(stream);
});

test('who speaks while the others stay unheard is told once, and again only when they were heard in between', async () => {
  // At -80 dB it is almost nothing but not digital silence, so the others count as unheard and the
  // stream not as lost.
  system.level = 0.0001;
  start();
  await pass(4 * MINUTE);
  expect([state().othersUnheard, outside()]).toEqual([true, ['The others may not be recorded']]);
  dismissOthersUnheard();
  await pass(10 * MINUTE);
  start({ reset: false });
  await pass(10 * MINUTE);
  // Two entries are the notification and its closing after the dismissal; twenty more minutes and
  // a restart add none.
  expect([state().othersUnheard, outside().length]).toEqual([false, 2]);
  system.level = AUDIBLE;
  await pass(SECOND);
  system.level = 0.0001;
  await pass(4 * MINUTE);
  expect([state().othersUnheard, outside().length]).toEqual([true, 3]);
});

test('a quarter of an hour without a voice is told; text counts as a voice, and who goes on is left alone', async () => {
  // At -60 dB the microphone isn't dead and the computer isn't at zero, but neither counts as a
  // voice.
  [mic.level, system.level] = [0.001, 0.001];
  start();
  await pass(14 * MINUTE);
  // Starts the count anew: 28 minutes have passed by the next check, but only 14 since these
  // words.
  noteSegmentHeard(0);
  await pass(14 * MINUTE);
  expect(told()).toEqual([]);
  vi.mocked(document.hasFocus).mockReturnValue(true);
  await pass(2 * MINUTE);
  expect([told(), outside()]).toEqual([['Nobody has spoken for 15 minutes'], []]);
  vi.mocked(document.hasFocus).mockReturnValue(false);
  await pass(8 * MINUTE);
  snoozeNoVoice();
  await pass(14 * MINUTE);
  expect(outside()).toEqual([]);
  await pass(2 * MINUTE);
  // The snooze came 24 minutes after the last words and holds for 15, so the warning returns at
  // 39. The minutes still count from the last voice, not from the snooze.
  expect([told(), outside()]).toEqual([['Nobody has spoken for 39 minutes'], ['Is the meeting over?']]);
  noteSegmentHeard(1);
  // Checked without letting time pass: the words themselves end the warning, not the next look.
  expect([told(), outside().at(-1)]).toEqual([[], ['meeting.noVoice']]);
});

test('an alert behind another window comes once a minute, and goes when it is over', async () => {
  for (let times = 0; times < 10; times += 1) {
    raiseMeetingAlert('diskFull');
    await pass(5 * SECOND);
  }
  raiseMeetingAlert('stopped');
  // Ten alerts within 50 seconds gave one notification, while another kind isn't held back by it.
  expect(outside()).toEqual(['The sound can’t be saved', 'The meeting has stopped']);
  closeMeetingAlerts();
  // Called without names it closes diskFull but leaves stopped open.
  expect(outside().at(-1)).toEqual(['meeting.diskFull']);
  vi.mocked(document.hasFocus).mockReturnValue(true);
  raiseMeetingAlert('diskFull');
  expect(outside()).toHaveLength(3);
  raiseMeetingAlert('hiddenToTray', { evenIfFocused: true });
  vi.mocked(document.hasFocus).mockReturnValue(false);
  raiseMeetingAlert('diskFull');
  // Less than a minute after the first one diskFull is told again, since closing it ended the wait
  // and the alert raised under focus began no new one.
  expect(outside().slice(3)).toEqual(['The meeting is still being recorded', 'The sound can’t be saved']);
  // Named one by one, because stopping the watch in afterEach doesn't close these alerts.
  closeMeetingAlerts(['stopped', 'hiddenToTray', 'diskFull']);
});
