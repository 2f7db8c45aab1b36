/** When a task reminds of itself: some time before it is due. All times are in milliseconds. */
import type { TaskMetadata } from './habit-checkin';

interface RemindableTask {
  readonly dueAt?: number | null | undefined;
  readonly metadata?: TaskMetadata | undefined;
}

const OFFSETS: ReadonlyMap<string, number> = new Map([
  ['1d', 86_400_000],
  ['1h', 3_600_000],
  ['0', 0],
]);

/**
 * The time of the reminder after an edit, or of a new task: it moves with the time at which the task is due. Undefined where it stays as
 * it is; null for a reminder that was taken away or isn't known, and for a task without a time.
 */
export function reminderAfterEdit(edit: RemindableTask, task: RemindableTask = {}): number | null | undefined {
  const metadata = edit.metadata ?? task.metadata ?? {};
  const { reminder, startedAt } = metadata;
  const isNew = edit.metadata !== undefined && reminder !== task.metadata?.['reminder'];
  if (!isNew && (edit.dueAt === undefined || typeof reminder !== 'string')) return undefined;
  const due = edit.dueAt === undefined ? task.dueAt : edit.dueAt;
  const offset = OFFSETS.get(String(reminder).trim());
  const anchor = due ?? startedAt;
  return offset !== undefined && Number.isFinite(anchor) ? Number(anchor) - offset : null;
}
