/**
 * The streak of a habit: completing it checks in for the day, and opening it again on that day takes exactly this back.
 * Days are those of the person's time zone, else the local ones. Records of metadata go in and new ones come out.
 */
import { fieldsOf } from './json';
import { isTimeZone } from './time-zone';

export type TaskMetadata = Readonly<Record<string, unknown>>;

/** Undefined where nothing changes. */
export function toggleHabitCheckIn(
  metadata: TaskMetadata,
  status: string,
  now: number,
  timeZone?: string,
): TaskMetadata | undefined {
  const isDone = isCheckedInToday(metadata, now, timeZone);
  if (status === 'completed') return isDone ? undefined : checkInHabit(metadata, now, timeZone);
  return isDone ? undoHabitCheckIn(metadata) : undefined;
}

export function isCheckedInToday({ lastCheckinAt }: TaskMetadata, now: number, timeZone?: string): boolean {
  return typeof lastCheckinAt === 'number' && daysBetween(lastCheckinAt, now, timeZone) === 0;
}

export function checkInHabit(metadata: TaskMetadata, now: number, timeZone?: string): TaskMetadata {
  const streak = countOf(metadata['streak']);
  const record = countOf(metadata['record']);
  const last = typeof metadata['lastCheckinAt'] === 'number' ? metadata['lastCheckinAt'] : null;
  const days = last === null ? Infinity : daysBetween(last, now, timeZone);
  const newStreak = days === 0 ? streak : days === 1 ? streak + 1 : 1;
  // A second check-in of a day keeps what was before the first.
  const before = (days === 0 && lastSnapshot(metadata)) || { streak, record, lastCheckinAt: last };
  return {
    ...metadata,
    streak: newStreak,
    record: Math.max(record, newStreak),
    lastCheckinAt: now,
    previousCheckin: { ...before, at: now },
  };
}

export function undoHabitCheckIn(metadata: TaskMetadata): TaskMetadata {
  const { lastCheckinAt, ...rest } = metadata;
  const before = lastSnapshot(metadata);
  if (before) {
    const { previousCheckin: _, ...others } = rest;
    return {
      ...others,
      streak: before.streak,
      ...(typeof before.record === 'number' && { record: before.record }),
      ...(before.lastCheckinAt !== null && { lastCheckinAt: before.lastCheckinAt }),
    };
  }
  const streak = Math.max(0, countOf(metadata['streak']) - 1);
  const isRunning = streak > 0 && typeof lastCheckinAt === 'number';
  return { ...rest, streak, ...(isRunning && { lastCheckinAt: lastCheckinAt - DAY_MS }) };
}

/** What changes when somebody who quits something relapses: the clean run ends, and may have been the longest. */
export function quitRelapseMetadata(metadata: TaskMetadata, createdAt: number | string, now: number) {
  const start = cleanSince(metadata, createdAt);
  const run = start === undefined ? 0 : Math.max(0, now - start);
  const recordMs = Math.max(countOf(metadata['recordMs']), countOf(metadata['record']) * DAY_MS, run);
  return { streak: 0, record: Math.floor(recordMs / DAY_MS), recordMs, lastRelapseAt: now };
}

const DAY_MS = 24 * 60 * 60 * 1_000;

function cleanSince({ lastRelapseAt, startedAt }: TaskMetadata, createdAt: number | string): number | undefined {
  const started = countOf(startedAt);
  const created = typeof createdAt === 'string' ? Date.parse(createdAt) : createdAt;
  const relapsed = countOf(lastRelapseAt);
  return [relapsed >= started ? relapsed : 0, started, created].find((time) => time > 0);
}

interface Snapshot {
  readonly streak: number;
  readonly record: unknown;
  readonly lastCheckinAt: number | null;
}

/** The values before the last check-in, if that is the one they were kept for. */
function lastSnapshot({ previousCheckin, lastCheckinAt: last }: TaskMetadata): Snapshot | undefined {
  const { streak, record, lastCheckinAt, at } = fieldsOf(previousCheckin);
  if (typeof streak !== 'number' || at !== last) return undefined;
  return lastCheckinAt === null || typeof lastCheckinAt === 'number' ? { streak, record, lastCheckinAt } : undefined;
}

function countOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}

/** Rounded, because a local day may have 23 or 25 hours. */
function daysBetween(from: number, to: number, timeZone?: string): number {
  return Math.round((habitDayStart(to, timeZone) - habitDayStart(from, timeZone)) / DAY_MS);
}

/** Only days of the same zone can be compared: with one, this is the date's midnight in UTC. */
export function habitDayStart(ms: number, timeZone?: string): number {
  if (!timeZone || !isTimeZone(timeZone)) return new Date(ms).setHours(0, 0, 0, 0);
  const format = new Intl.DateTimeFormat('en-US', { timeZone, year: 'numeric', month: 'numeric', day: 'numeric' });
  const parts = new Map(format.formatToParts(ms).map(({ type, value }) => [type, Number(value)]));
  return Date.UTC(parts.get('year') ?? 0, (parts.get('month') ?? 1) - 1, parts.get('day'));
}
