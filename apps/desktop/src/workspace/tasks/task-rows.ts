/** Tasks, the time spent on them and what happened to them, as rows. Dates are ISO texts. */
import { fieldsOf, numberFrom, oneOf, textOrNull, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { recordId, rowText, toIsoDate, toIsoDateOrNull } from '@/foundation/cloud/backend/row-values';
import { type CustomFieldValue, normalizeCustomFields } from '../crm/field-configs';

export const TASK_STATUSES = ['inbox', 'today', 'active', 'waiting', 'blocked', 'completed'] as const;
const TASK_PRIORITIES = ['p1', 'p2', 'p3', 'p4'] as const;
const TASK_TYPES = ['task', 'recurring', 'habit', 'vice'] as const;
const ACTIVITY_TYPES = ['call', 'email', 'meeting', 'todo', 'upload', 'note', null] as const;
const MEETING_MODES = ['in_person', 'virtual', null] as const;

export type TaskStatus = (typeof TASK_STATUSES)[number];
export type TaskType = (typeof TASK_TYPES)[number];

export interface TaskRow {
  readonly id: string;
  readonly user_id: string;
  readonly title: string;
  /** Markdown. */
  readonly body: string;
  readonly status: TaskStatus;
  readonly order_index: number;
  /** Reminder, recurrence and whatever features keep with a task. */
  readonly metadata: UnknownRecord;
  readonly origin: string;
  readonly custom_fields: readonly CustomFieldValue[];
  /** "p1" is the highest. */
  readonly priority: (typeof TASK_PRIORITIES)[number];
  readonly task_type: TaskType;
  readonly project_id: string | null;
  readonly due_at: string | null;
  /** The card of a flow whose activity it is. */
  readonly lead_id: string | null;
  readonly activity_type: (typeof ACTIVITY_TYPES)[number];
  readonly meeting_mode: (typeof MEETING_MODES)[number];
  readonly remind_at: string | null;
  readonly reminder_fired_at: string | null;
  readonly archived_at: string | null;
  /** In the trash, which is emptied of it at `purge_at`. */
  readonly deleted_at: string | null;
  readonly purge_at: string | null;
  readonly created_at: string;
  readonly updated_at: string;
  readonly completed_at: string | null;
}

/** A stretch of time that was spent on a task. */
export interface TaskSessionRow {
  readonly id: string;
  readonly task_id: string;
  readonly user_id: string;
  readonly status: string;
  readonly started_at: string;
  readonly last_started_at: string | null;
  readonly paused_at: string | null;
  readonly ended_at: string | null;
  /** Without the stretch since `last_started_at`, while it runs. */
  readonly accumulated_seconds: number;
  readonly note: string | null;
  readonly created_at: string;
  readonly updated_at: string;
}

/** What happened to a task, and the notes that people left there. */
export interface TaskEventRow {
  readonly id: string;
  readonly task_id: string;
  readonly user_id: string;
  readonly event_type: string;
  readonly note: string | null;
  readonly payload: UnknownRecord;
  readonly created_at: string;
}

export function taskFromBackend(value: unknown): TaskRow {
  const record = fieldsOf(value);
  const date = (name: string) => toIsoDateOrNull(record[name]);
  const metadata = fieldsOf(record['metadata']);
  const createdAt = toIsoDate(record['createdAt'] ?? record['_creationTime']);
  return {
    id: recordId(record),
    user_id: rowText(record['userId']),
    title: rowText(record['title']),
    body: rowText(record['body']),
    status: oneOf(TASK_STATUSES, record['status'], 'inbox'),
    order_index: numberFrom(record['orderIndex']) ?? 0,
    metadata,
    origin: trimmedText(record['origin']) || (record['leadId'] ? 'flow' : 'manual'),
    custom_fields: normalizeCustomFields(record['customFields'] ?? metadata['customFields']),
    priority: oneOf(TASK_PRIORITIES, record['priority'], 'p4'),
    task_type: oneOf(TASK_TYPES, record['taskType'], 'task'),
    project_id: textOrNull(record['projectId']),
    due_at: date('dueAt'),
    lead_id: textOrNull(record['leadId']),
    activity_type: oneOf(ACTIVITY_TYPES, record['activityType'], null),
    meeting_mode: oneOf(MEETING_MODES, record['meetingMode'], null),
    remind_at: date('remindAt'),
    reminder_fired_at: date('reminderFiredAt'),
    archived_at: date('archivedAt'),
    deleted_at: date('deletedAt'),
    purge_at: date('purgeAt'),
    created_at: createdAt,
    updated_at: date('updatedAt') ?? createdAt,
    completed_at: date('completedAt'),
  };
}

export function taskSessionFromBackend(value: unknown): TaskSessionRow {
  const record = fieldsOf(value);
  const date = (name: string) => toIsoDateOrNull(record[name]);
  const createdAt = date('createdAt') ?? toIsoDate(record['startedAt']);
  return {
    id: recordId(record),
    task_id: rowText(record['taskId']),
    user_id: rowText(record['userId']),
    status: rowText(record['status']),
    started_at: date('startedAt') ?? createdAt,
    last_started_at: date('lastStartedAt'),
    paused_at: date('pausedAt'),
    ended_at: date('endedAt'),
    accumulated_seconds: numberFrom(record['accumulatedSeconds']) ?? 0,
    note: textOrNull(record['note']),
    created_at: createdAt,
    updated_at: date('updatedAt') ?? createdAt,
  };
}

export function taskEventFromBackend(value: unknown): TaskEventRow {
  const record = fieldsOf(value);
  return {
    id: recordId(record),
    task_id: rowText(record['taskId']),
    user_id: rowText(record['userId']),
    event_type: rowText(record['eventType']),
    note: textOrNull(record['note']),
    payload: fieldsOf(record['payload']),
    created_at: toIsoDate(record['createdAt']),
  };
}

// Lists

interface Ordered {
  readonly id: string;
  readonly order_index: number;
  readonly created_at: string;
}

export function sortRows<Row extends Ordered>(rows: readonly Row[]): readonly Row[] {
  return rows.toSorted((a, b) => a.order_index - b.order_index || a.created_at.localeCompare(b.created_at));
}

/** Puts a row in place of the one with its id, or adds it. */
export function upsertRow<Row extends Ordered>(rows: readonly Row[], row: Row): readonly Row[] {
  return sortRows([...rows.filter(({ id }) => id !== row.id), row]);
}

/** Gives the named rows the places in which they are named, counted from `first`. */
export function reorderRows<Row extends Ordered>(
  rows: readonly Row[],
  ids: readonly string[],
  first: number,
): readonly Row[] {
  const places = new Map(ids.map((id, index) => [id, first + index]));
  return sortRows(rows.map((row) => ({ ...row, order_index: places.get(row.id) ?? row.order_index })));
}

/** One of each; the newest counts, and of equally new ones that of the later list. */
export function mergeNewestTaskRows(...lists: readonly (readonly TaskRow[])[]): readonly TaskRow[] {
  const newest = new Map<string, TaskRow>();
  for (const row of lists.flat()) {
    const known = newest.get(row.id);
    if (!known || row.updated_at >= known.updated_at) newest.set(row.id, row);
  }
  return sortRows([...newest.values()]);
}

interface Dated {
  readonly id: string;
  readonly created_at: string;
}

/** The newest first; what comes in takes the place of what was known. */
export function mergeByDate<Row extends Dated>(known: readonly Row[], incoming: readonly Row[]): readonly Row[] {
  const rows = new Map([...known, ...incoming].map((row) => [row.id, row]));
  return [...rows.values()].toSorted((a, b) => b.created_at.localeCompare(a.created_at));
}
