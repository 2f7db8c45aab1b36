/*
 * Runs the microphone, system sound and no-voice detectors through minutes and hours of made-up
 * time. A detector here is a state and functions that take it, with a moment and a level, and give
 * the next state, so no test waits or touches a device. `firstTime` feeds such a state tick by
 * tick and stops when a question about it is answered with yes. The state it hands back is often
 * the start of the next stage of the same test.
 */
import { expect, test } from 'vitest';
import { AUDIBLE, SPEAKS } from './loudness';
import {
  type MicHearing,
  beginMicHearing,
  changeMic,
  hearMic,
  hearMicText,
  micSilentSince,
  muteMic,
  trustMic,
} from './mic-detector';
import { isTimeToSayOutside, minutesWithoutVoice, snoozeTimer, startNoVoiceTimer } from './silence-times';
import {
  areOthersUnheard,
  beginSystemHearing,
  dismissOthers,
  hearSystem,
  isSystemSilent,
  systemLostSince,
} from './system-audio-detector';

const TICK = 250;
const SECOND = 1000;
const MINUTE = 60 * SECOND;
/**
 * Above digital zero, so it proves that the microphone gives something, yet a room with only this
 * much still counts as silent.
 */
const FAINT = 0.0001;

/** The first moment up to `until` at which the state answers yes. */
function firstTime<State>(
  { state, from = 0, until }: { state: State; from?: number; until: number },
  next: (state: State, now: number) => State,
  isSo: (state: State, now: number) => boolean,
) {
  // Both ends are included, and the sample of a moment is taken in before the question is asked.
  // When the answer never comes, `at` is undefined and the state is the one after the last tick.
  for (let now = from; now <= until; now += TICK) {
    state = next(state, now);
    if (isSo(state, now)) return { at: now, state };
  }
  return { at: undefined, state };
}

const isSilent = (mic: MicHearing) => micSilentSince(mic) !== undefined;

test.each([
  ['exact zeros in a call', 'virtual', 0, 10 * SECOND],
  ['exact zeros in a room', 'presencial', 0, 10 * SECOND],
  ['a still room', 'presencial', FAINT, 60 * SECOND],
  ['faint noise in a call', 'virtual', FAINT, undefined],
  ['a voice', 'presencial', SPEAKS, undefined],
] as const)('%s', (_, mode, level, expected) => {
  const start = { state: beginMicHearing(mode, 0), until: 5 * MINUTE };
  const { at, state } = firstTime(start, (mic, now) => hearMic(mic, now, level), isSilent);
  expect(at).toBe(expected);
  // Any level above zero passes the preflight, even in the still room that is called silent after
  // a minute.
  expect(state.preflight).toBe(level > 0 ? 'ok' : 'silent');
});

test('a microphone that gave one sample is never called dead again, until another one takes its place', () => {
  const silent = (mic: MicHearing, now: number) => hearMic(mic, now, 0);
  const dead = firstTime({ state: beginMicHearing('virtual', 0), until: MINUTE }, silent, isSilent).state;
  // The closed stretch starts at 0, when the zeros began, and not at ten seconds, when they were
  // noticed.
  const heard = hearMic(dead, MINUTE, FAINT);
  expect([heard.preflight, heard.stretches]).toEqual(['ok', [{ startAt: 0, endAt: MINUTE }]]);
  expect(firstTime({ state: heard, from: MINUTE, until: 9 * MINUTE }, silent, isSilent).at).toBeUndefined();
  // Trust alone does the same as a sample: nine minutes of zeros raise nothing.
  expect(
    firstTime({ state: trustMic(beginMicHearing('virtual', 0)), until: 9 * MINUTE }, silent, isSilent).at,
  ).toBeUndefined();

  const from = 10 * MINUTE;
  // Text that comes just after the change was said into the other one.
  const changed = hearMicText(changeMic(heard, from), from + 2 * SECOND);
  // While muted, zeros aren't held against the microphone; the same state unmuted is called silent
  // ten seconds after the change.
  const muted = muteMic(changed, true, from);
  expect(firstTime({ state: muted, from, until: from + MINUTE }, silent, isSilent).at).toBeUndefined();
  expect(firstTime({ state: changed, from, until: from + MINUTE }, silent, isSilent).at).toBe(from + 10 * SECOND);
});

test('in a room text counts as sound for ten seconds', () => {
  const room = beginMicHearing('presencial', 0);
  const speakAt = 50 * SECOND;
  // Without the text the room would be silent at 60 seconds. Text at 50 counts as sound until 60,
  // and the full minute of stillness then ends at 120, which is 70 after the text.
  const next = (mic: MicHearing, now: number) => hearMic(now === speakAt ? hearMicText(mic, now) : mic, now, FAINT);
  expect(firstTime({ state: room, until: 5 * MINUTE }, next, isSilent).at).toBe(speakAt + 70 * SECOND);
});

test('the computer’s sound is missed sooner when the person speaks, and called lost after it was there', () => {
  const miss = (micLevel: number) =>
    firstTime(
      { state: beginSystemHearing(0), until: MINUTE },
      (s, now) => hearSystem(s, now, 0, micLevel),
      isSystemSilent,
    ).at;
  expect([miss(0), miss(SPEAKS)]).toEqual([30 * SECOND, 12 * SECOND]);

  const lost = { state: hearSystem(beginSystemHearing(0), 0, AUDIBLE, 0), from: TICK, until: 9 * MINUTE };
  const isLost = (system: typeof lost.state, now: number) => systemLostSince(system, now) !== undefined;
  const { at, state } = firstTime(lost, (s, now) => hearSystem(s, now, 0, 0), isLost);
  // The first zero comes at 250 ms, so three minutes of them are full at 180,250 ms. The second
  // value is the start of the loss, not the moment it was noticed.
  expect([at, systemLostSince(state, 4 * MINUTE)]).toEqual([3 * MINUTE + TICK, TICK]);
  expect([isSystemSilent(state, 4 * MINUTE), systemLostSince(dismissOthers(state), 4 * MINUTE)]).toEqual([
    false,
    undefined,
  ]);
});

test('others stay unheard after 45 seconds of speech in three minutes, and a dismissal holds until they are heard', () => {
  // Speaks a quarter of the time.
  const talk = (system: ReturnType<typeof beginSystemHearing>, now: number) =>
    hearSystem(system, now, FAINT, now % (4 * SECOND) < SECOND ? SPEAKS : 0);
  // One second of speech in four makes exactly 45 in 180, so the answer can't come before the
  // three minutes are full. The upper bound leaves ten seconds of play instead of naming a tick.
  const told = firstTime({ state: beginSystemHearing(0), until: 9 * MINUTE }, talk, areOthersUnheard);
  expect(told.at).toBeGreaterThanOrEqual(3 * MINUTE);
  expect(told.at).toBeLessThan(3 * MINUTE + 10 * SECOND);
  const dismissed = { state: dismissOthers(told.state), from: 4 * MINUTE, until: 60 * MINUTE };
  expect(firstTime(dismissed, talk, areOthersUnheard).at).toBeUndefined();
  // Also on the next stream.
  const renewed = { ...dismissed, state: beginSystemHearing(4 * MINUTE, dismissed.state) };
  // The new hearing is given the old state, and the dismissal passes over with it.
  expect(firstTime(renewed, talk, areOthersUnheard).at).toBeUndefined();
  const heard = { ...dismissed, state: hearSystem(dismissed.state, 4 * MINUTE, AUDIBLE, 0) };
  // One audible sample at four minutes ends the dismissal and starts the count anew, so the next
  // answer needs three more minutes.
  expect(firstTime(heard, talk, areOthersUnheard).at).toBeGreaterThanOrEqual(7 * MINUTE);
});

test('a meeting without a voice is told of every quarter of an hour, and outside ever more seldom', () => {
  let timer = startNoVoiceTimer(0);
  const [inside, outside]: number[][] = [[], []];
  for (let now = 0; now <= 180 * MINUTE; now += TICK) {
    const minutes = minutesWithoutVoice(timer, now);
    if (minutes === undefined) continue;
    timer = snoozeTimer(timer, now);
    inside?.push(minutes);
    if (isTimeToSayOutside(minutes, outside?.at(-1) ?? 0)) outside?.push(minutes);
  }
  expect(inside).toEqual([15, 30, 45, 60, 75, 90, 105, 120, 135, 150, 165, 180]);
  // 45 is left out because 30 was the last one told outside, and 75 to 105 because 60 was. From 60
  // on, an hour lies between two of them.
  expect(outside).toEqual([15, 30, 60, 120, 180]);
});
