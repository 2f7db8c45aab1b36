/*
 * Plays looks at the sound levels through `standbyStep` on a made-up clock and checks which tasks
 * come out, and when. `run` feeds the state from each look into the next, so a test can take up
 * where an earlier run ended, or change a field in between. No sound and no timers are involved.
 */
import { expect, test } from 'vitest';
import type { StandbyMode } from '@/recordings/audio/meeting/standby-sound';
import { AUDIBLE } from './loudness';
import { NO_STANDBY, type Standby, isSilenceCovered, standbyStep } from './standby-step';

const TICK = 250;
/**
 * An empty object is enough, as the steps only compare streams by identity. Each call gives a
 * different one.
 */
const stream = () => ({}) as MediaStream;
const system = stream();

interface Look {
  readonly systemLevel?: number;
  readonly zerosSince?: number;
  readonly stream?: MediaStream | null;
  readonly level?: number | null;
  readonly hasEnded?: boolean;
}

/** What is asked for within that time, with the moment of it. */
function run(standby: Standby, from: number, until: number, look: (now: number) => Look) {
  const tasks: (readonly [number, 'adopt' | 'drop' | StandbyMode])[] = [];
  for (let now = from; now <= until; now += TICK) {
    const defaults = { systemLevel: 0, zerosSince: undefined, stream: null, level: null, hasEnded: false };
    // What a test returns wins over the defaults, which describe silence without a second
    // recorder.
    const step = standbyStep(standby, { now, system, isOpening: false, ...defaults, ...look(now) });
    standby = step.standby;
    if (step.task) tasks.push([now, typeof step.task === 'string' ? step.task : step.task.open]);
  }
  return { standby, tasks };
}

test('one is opened beside the first recorder, again for a silence, and sooner after a change of devices', () => {
  const own = stream();
  const quiet = (now: number): Look => ({ zerosSince: 0, stream: now > 0 ? own : null, level: 0 });
  const { standby, tasks } = run(NO_STANDBY, 0, 60_000, quiet);
  expect(tasks).toEqual([
    [0, 'beside'],
    [10_000, 'silent'],
  ]);
  const plugged = { ...standby, devicesChangedAt: 60_000 };
  // The change at 60,000 is later than the last opening at 10,000, so the same silence counts
  // anew, two seconds after the change.
  expect(run(plugged, 60_250, 120_000, quiet).tasks).toEqual([[62_000, 'devices']]);
});

test('it takes over within two seconds when it hears clearly more, at once when the first one is at zero', () => {
  const look = { stream: stream(), level: 5 * AUDIBLE };
  // Looks at 0, 250, 500 and 750 are the four that are needed at zero; below, the eighth comes at
  // 1750.
  expect(run(NO_STANDBY, 0, 1000, () => ({ ...look, zerosSince: 0 })).tasks[0]).toEqual([750, 'adopt']);
  expect(run(NO_STANDBY, 0, 2000, () => ({ ...look, systemLevel: AUDIBLE })).tasks[0]).toEqual([1750, 'adopt']);
  // Five times is less than four times two, so it isn't clearly louder.
  expect(run(NO_STANDBY, 0, 9000, () => ({ ...look, systemLevel: 2 * AUDIBLE })).tasks).toEqual([]);
});

test('one that ends three times isn’t opened again until the devices change', () => {
  let isOpen = false;
  const { tasks, standby } = run(NO_STANDBY, 0, 120_000, () => {
    // Every other look finds a recorder that has just ended.
    isOpen = !isOpen;
    return { zerosSince: 0, stream: isOpen ? stream() : null, hasEnded: isOpen };
  });
  expect(tasks.filter(([, task]) => task === 'drop').length).toBeGreaterThanOrEqual(3);
  expect(run({ ...standby, ends: 3 }, 200_000, 300_000, () => ({ zerosSince: 0 })).tasks).toEqual([]);
  expect(run({ ...standby, ends: 0 }, 200_000, 200_000, () => ({ zerosSince: 0 })).tasks).toHaveLength(1);
});

test('a silence that one shares which hears all devices is no loss, unless that one never hears anything', () => {
  const own = stream();
  const covering = { ...NO_STANDBY, stream: own, hearsAllDevices: true, coveredSince: 5000 };
  expect([isSilenceCovered(covering, 5000), isSilenceCovered(covering, 9000)]).toEqual([true, false]);
  // Thirteen looks without a sound while the first recorder hears something: more than the eight
  // misses allowed.
  const deaf = run(covering, 0, 3000, () => ({ stream: own, level: 0, systemLevel: AUDIBLE })).standby;
  expect(isSilenceCovered(deaf, 5000)).toBe(false);
  // The faintest sound marks it as heard, and after that misses no longer count against it.
  const good = run(covering, 0, 250, () => ({ stream: own, level: 0.0001, systemLevel: AUDIBLE })).standby;
  expect(isSilenceCovered({ ...good, misses: 8 }, 5000)).toBe(true);
});
