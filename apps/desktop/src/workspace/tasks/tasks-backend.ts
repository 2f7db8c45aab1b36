/** Tasks on the reactive backend. */
import { fieldsOf, textOrNull, textsOf, type UnknownRecord } from '@/domain/unknown-value';
import { repeatLostCall } from '@/foundation/cloud/backend/backend-retry';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { recordId, rowText, toIsoDate, withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { withEntityDeletion } from '../entities/drafts/draft-gone-copy';
import { EntityRevisionError } from '../entities/entity-revision-error';
import { propertiesBackend } from '../entities/properties-backend';
import {
  type TaskEventRow,
  taskEventFromBackend,
  taskFromBackend,
  type TaskRow,
  type TaskSessionRow,
  taskSessionFromBackend,
} from './task-rows';

export const TASK_PAGE_SIZE = 200;
const REMINDER_PAGE_SIZE = 100;

type Writable = Omit<TaskRow, 'id' | 'due_at' | 'remind_at' | 'created_at' | 'updated_at'>;

/** Times are in milliseconds here. */
export interface TaskPatch extends Partial<Writable> {
  readonly due_at?: number | null;
  readonly remind_at?: number | null;
}

export interface TaskInput extends TaskPatch {
  /** The note that the new task is linked to. */
  readonly source_note_id?: string;
  /** Sent again with the same id, the task is made once. */
  readonly request_id?: string;
}

export interface TaskRevision {
  /** The task's `updated_at` in milliseconds, as the backend must still have it. */
  readonly expectedUpdatedAt?: number;
  readonly operationId?: string;
}

export interface SessionChange {
  readonly action?: 'pause' | 'resume' | 'stop';
  readonly note?: string;
}

export interface TaskExport {
  readonly exported_at: string;
  readonly tasks: readonly TaskRow[];
  readonly time_sessions: readonly TaskSessionRow[];
  readonly events: readonly TaskEventRow[];
}

export interface FiredTaskReminder {
  readonly id: string;
  readonly title: string;
  readonly body: string;
  readonly reminder_fired_at: string;
}

const call = (name: string, args: object = {}) => backendMutation(`tasks:${name}`, withoutUndefined({ ...args }));
const ask = (name: string, args: object = {}) => backendQuery(`tasks:${name}`, withoutUndefined({ ...args }));
const run = async (name: string, args: object): Promise<void> => {
  await call(name, args);
};

function rowsFrom<Row>(list: unknown, toRow: (value: unknown) => Row): Row[] {
  return Array.isArray(list) ? list.map(toRow) : [];
}

export const tasksBackend = {
  // Lists
  list: async (filter: UnknownRecord = {}) => rowsFrom(await ask('list', filter), taskFromBackend),
  /** A page may be short, or empty, without being the last: cards that were called off have tasks that nobody sees. */
  async listPage(cursor: string | null, numItems = TASK_PAGE_SIZE) {
    const answer = fieldsOf(await backendQuery('taskPages:listActive', { paginationOpts: { cursor, numItems } }));
    const isShown = (row: unknown) => fieldsOf(fieldsOf(row)['metadata'])['crmCanceled'] !== true;
    const page: readonly unknown[] = Array.isArray(answer['page']) ? answer['page'] : [];
    return {
      tasks: page.filter(isShown).map(taskFromBackend),
      continueCursor: textOrNull(answer['continueCursor']),
      isDone: answer['isDone'] === true,
    };
  },
  listArchived: async () => rowsFrom(await ask('listArchived'), taskFromBackend),
  listTrashed: async () => rowsFrom(await ask('listTrashed'), taskFromBackend),
  async listFiredRemindersPage(cursor: string | null, firedSince?: number | null) {
    const paginationOpts = { cursor, numItems: REMINDER_PAGE_SIZE };
    const args = { paginationOpts, firedSince: firedSince ?? undefined };
    const { page, continueCursor, isDone } = fieldsOf(await ask('listFiredRemindersPage', args));
    return {
      reminders: rowsFrom(page, firedReminder),
      continueCursor: textOrNull(continueCursor),
      isDone: isDone === true,
    };
  },

  // One task
  get: async (id: string): Promise<TaskRow> => taskFromBackend(await ask('get', { id })),
  /** Whatever becomes of the line, one task is made. */
  create: async (input: TaskInput): Promise<TaskRow> => {
    const sent = taskPatchToBackend({ request_id: crypto.randomUUID(), ...input });
    return taskFromBackend(await repeatLostCall(() => call('create', sent)));
  },
  async editReceipt(id: string, operationId: string): Promise<TaskRow | null> {
    const record = await propertiesBackend.editReceipt({ type: 'task', id }, operationId);
    return record ? taskFromBackend(record) : null;
  },
  /** Throws `EntityRevisionError` when somebody else was faster. */
  async update(id: string, patch: TaskPatch, revision: TaskRevision = {}): Promise<TaskRow> {
    const { metadata, ...fields } = patch;
    // Tags are kept apart from the task.
    const { tags: _tags, ...kept } = metadata ?? {};
    const sent = taskPatchToBackend({ ...fields, ...(metadata && { metadata: kept }) });
    const answer = fieldsOf(await call('update', { id, ...sent, ...revision }));
    if (answer['editConflict']) throw new EntityRevisionError();
    return taskFromBackend(answer);
  },
  setReminder: async (id: string, remindAt: number | null) =>
    taskFromBackend(await call('setTaskReminder', { id, remindAt })),
  duplicate: async (id: string) => taskFromBackend(await call('duplicate', { id })),
  reorder: (orderedIds: readonly string[]) => run('reorder', { orderedIds }),

  // Archive and trash
  /** For good, with what was just written into it. */
  delete: (id: string) => withEntityDeletion({ type: 'task', id }, () => run('remove', { id })),
  archive: (id: string) => run('archive', { id }),
  trash: (id: string, retentionDays?: number) => call('trash', { id, retentionDays }),
  /** Gives the ids that are in the trash now. */
  trashMany: async (ids: readonly string[], retentionDays?: number) =>
    textsOf(fieldsOf(await call('trashMany', { ids, retentionDays }))['deleted']),
  restore: (id: string) => run('restore', { id }),
  restoreMany: (ids: readonly string[]) => call('restoreMany', { ids }),
  purgeExpiredArchived: (retentionDays: number) => call('purgeExpiredArchived', { retentionDays }),

  // Time
  listSessions: async (taskId: string) => rowsFrom(await ask('listSessions', { taskId }), taskSessionFromBackend),
  async listSessionsSince(after: unknown = 0, limit?: number) {
    const { sessions, cursor, hasMore } = fieldsOf(
      await ask('listSessionsSince', { after, limit: limit || undefined }),
    );
    return {
      sessions: rowsFrom(sessions, taskSessionFromBackend),
      cursor: Number(cursor) || 0,
      hasMore: hasMore === true,
    };
  },
  listRunningSessions: async () => rowsFrom(await ask('listRunningSessions'), taskSessionFromBackend),
  startSession: async (taskId: string, note?: string) =>
    taskSessionFromBackend(await call('startSession', { taskId, note })),
  updateSession: async (taskId: string, sessionId: string, change: SessionChange) =>
    taskSessionFromBackend(await call('updateSession', { taskId, sessionId, ...change })),

  // What happened
  listEvents: async (taskId: string) => rowsFrom(await ask('listEvents', { taskId }), taskEventFromBackend),
  addNote: async (taskId: string, clientId: string, content: string) =>
    taskEventFromBackend(await repeatLostCall(() => call('addNote', { taskId, clientId, content }))),
  removeNote: (eventId: string) => run('removeNote', { eventId }),
  restoreNote: async (eventId: string) => taskEventFromBackend(await call('restoreNote', { eventId })),

  async exportAll(): Promise<TaskExport> {
    const { exportedAt, tasks, timeSessions, events } = fieldsOf(await ask('exportAll'));
    return {
      exported_at: toIsoDate(exportedAt ?? Date.now()),
      tasks: rowsFrom(tasks, taskFromBackend),
      time_sessions: rowsFrom(timeSessions, taskSessionFromBackend),
      events: rowsFrom(events, taskEventFromBackend),
    };
  },
};

function firedReminder(value: unknown): FiredTaskReminder {
  const record = fieldsOf(value);
  return {
    id: recordId(record),
    title: rowText(record['title']),
    body: rowText(record['body']),
    reminder_fired_at: toIsoDate(record['reminderFiredAt']),
  };
}

const BACKEND_NAMES = new Map([
  ['task_type', 'taskType'],
  ['project_id', 'projectId'],
  ['due_at', 'dueAt'],
  ['remind_at', 'remindAt'],
  ['custom_fields', 'customFields'],
  ['lead_id', 'leadId'],
  ['activity_type', 'activityType'],
  ['meeting_mode', 'meetingMode'],
  ['source_note_id', 'sourceNoteId'],
  ['request_id', 'requestId'],
]);

/** The backend names some fields in its own way. */
export function taskPatchToBackend(patch: TaskInput): UnknownRecord {
  return Object.fromEntries(Object.entries(patch).map(([name, value]) => [BACKEND_NAMES.get(name) ?? name, value]));
}
