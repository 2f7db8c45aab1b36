/** When a task of the list reminds of itself, and in which time zone its days begin. */
import { reminderAfterEdit } from '@quenvarlis/api-client';
import { systemTimeZone } from '../crm/time-zone';
import type { TaskRow } from './task-rows';
import type { TaskPatch } from './tasks-backend';

/** The new reminder of a task that is edited or made; empty when it stays as it is. */
export function reminderOf({ due_at: dueAt, metadata }: TaskPatch, base?: TaskRow): Pick<TaskPatch, 'remind_at'> {
  const before = base && { dueAt: base.due_at === null ? null : Date.parse(base.due_at), metadata: base.metadata };
  const remindAt = reminderAfterEdit({ dueAt, metadata }, before);
  return remindAt === undefined ? {} : { remind_at: remindAt };
}

export function deviceTimeZone(): string {
  return systemTimeZone() ?? 'UTC';
}
