/** When a task reminds of itself: some time before it is due. */
import { numberFrom, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { systemTimeZone } from '../crm/time-zone';
import type { TaskPatch } from './tasks-backend';

const REMINDER_OFFSETS: ReadonlyMap<string, number> = new Map([
  ['1d', 86_400_000],
  ['1h', 3_600_000],
  ['0', 0],
]);

interface Remindable {
  readonly due_at: string | null;
  readonly metadata: UnknownRecord;
}

/** In milliseconds. Null for a reminder that isn't known, and for a task without a time. */
export function reminderTimeFor({ due_at: due, metadata }: Remindable, reminder: string): number | null {
  const offset = REMINDER_OFFSETS.get(reminder.trim());
  const anchor = due === null ? numberFrom(metadata['startedAt']) : Date.parse(due);
  return offset === undefined || anchor === undefined || Number.isNaN(anchor) ? null : anchor - offset;
}

/** When a task that is about to be made reminds; nothing where it has no reminder. */
export function reminderOfNew({ due_at: due = null, metadata = {} }: Pick<TaskPatch, 'due_at' | 'metadata'>) {
  const reminder = textOrNull(metadata['reminder']);
  if (reminder === null) return {};
  return {
    remind_at: reminderTimeFor({ due_at: due === null ? null : new Date(due).toISOString(), metadata }, reminder),
  };
}

export function deviceTimeZone(): string {
  return systemTimeZone() ?? 'UTC';
}
