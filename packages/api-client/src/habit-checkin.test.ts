/*
 * Checks the streak rules with a fixed moment and zone, so the day borders never depend on when
 * the tests run. Metadata is passed from one function into the next, because undoing a check-in
 * relies on the snapshot that the check-in left in it.
 */
import { expect, test } from 'vitest';
import {
  checkInHabit,
  isCheckedInToday,
  quitRelapseMetadata,
  toggleHabitCheckIn,
  undoHabitCheckIn,
} from './habit-checkin';

const ZONE = 'America/New_York';
/** Late in the evening there, and the next day in UTC. */
const now = Date.parse('2026-03-08T04:30:00Z');
const HOUR = 3_600_000;
const DAY = 24 * HOUR;

test('a check-in continues the streak of yesterday, and undoing it restores everything', () => {
  const before = { streak: 4, record: 4, lastCheckinAt: now - DAY, note: 'kept' };
  const once = checkInHabit(before, now, ZONE);
  expect(once).toMatchObject({ streak: 5, record: 5, lastCheckinAt: now, note: 'kept' });
  // The second check-in is of the same day, so the streak stays 5 and the snapshot from before the
  // first one is carried over. That is why a single undo leads back to `before`.
  const twice = checkInHabit(once, now + 1_000, ZONE);
  expect(twice).toMatchObject({ streak: 5, lastCheckinAt: now + 1_000 });
  expect(undoHabitCheckIn(twice)).toEqual(before);

  const missed = { ...before, lastCheckinAt: now - 3 * DAY };
  expect(checkInHabit(missed, now, ZONE)).toMatchObject({ streak: 1, record: 4 });
  expect(undoHabitCheckIn(checkInHabit({}, now, ZONE))).toEqual({ streak: 0, record: 0 });
});

test('a check-in without its earlier values is undone by a day', () => {
  // The snapshot's `at` of 1 doesn't match `lastCheckinAt`, so its streak of 9 is ignored and the
  // undo counts 2 down to 1.
  const old = { streak: 2, lastCheckinAt: now, previousCheckin: { streak: 9, lastCheckinAt: null, at: 1 } };
  expect(undoHabitCheckIn(old)).toEqual({ ...old, streak: 1, lastCheckinAt: now - DAY });
  expect(undoHabitCheckIn({ streak: 1, lastCheckinAt: now })).toEqual({ streak: 0 });
});

test('days are those of the zone, also where a clock is changed', () => {
  const checkedIn = { lastCheckinAt: now };
  // `now` is 23:30 in New York: a quarter of an hour later is still that day, a full hour later is
  // 00:30 of the next.
  expect(isCheckedInToday(checkedIn, now + HOUR / 4, ZONE)).toBe(true);
  expect(isCheckedInToday(checkedIn, now + HOUR, ZONE)).toBe(false);
  expect(isCheckedInToday(checkedIn, now + HOUR, 'UTC')).toBe(true);
  // The day after has 23 hours there, so this is the one after it.
  expect(checkInHabit({ streak: 1, lastCheckinAt: now }, now + DAY, ZONE)).toMatchObject({ streak: 1 });
  expect(isCheckedInToday(checkedIn, now, 'Nowhere')).toBe(true);
});

test('a status that changes nothing about today changes nothing', () => {
  const today = checkInHabit({}, now, ZONE);
  expect(toggleHabitCheckIn(today, 'completed', now, ZONE)).toBeUndefined();
  expect(toggleHabitCheckIn({}, 'pending', now, ZONE)).toBeUndefined();
  expect(toggleHabitCheckIn({}, 'completed', now, ZONE)).toEqual(today);
  expect(toggleHabitCheckIn(today, 'pending', now, ZONE)).toMatchObject({ streak: 0 });
});

// The run counts from the last relapse unless the habit was started after it, else from the start,
// else from creation five days ago. A start in the future gives 0, not a negative run.
test.each([
  [{ lastRelapseAt: now - 2 * DAY, startedAt: now - 9 * DAY }, 2],
  [{ lastRelapseAt: now - 9 * DAY, startedAt: now - 3 * DAY }, 3],
  [{}, 5],
  [{ record: 7 }, 7],
  [{ recordMs: 8.5 * DAY, record: 8 }, 8],
  [{ startedAt: now + DAY }, 0],
])('a relapse after %o leaves a record of %i days', (metadata, record) => {
  const created = new Date(now - 5 * DAY).toISOString();
  const change = quitRelapseMetadata(metadata, created, now);
  expect(change).toMatchObject({ streak: 0, record, lastRelapseAt: now });
  expect(Math.floor(change.recordMs / DAY)).toBe(record);
});
