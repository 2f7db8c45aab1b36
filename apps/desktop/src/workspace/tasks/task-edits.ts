/** Saves edits of tasks by way of drafts, with all that follows from an edit: reminders, time zones and what projects want. */
import { textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { isRefusedCall } from '@/foundation/cloud/backend/backend-retry';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import { refusalNotice } from '../entities/drafts/draft-failures';
import { isWrittenUnawares } from '../entities/drafts/draft-staging';
import { withEntityDesiredState } from '../entities/drafts/draft-state';
import { isEntityGone } from '../entities/drafts/draft-gone-copy';
import { EntityRevisionError } from '../entities/entity-revision-error';
import { type ProjectTracking } from './task-projects-backend';
import { draftPatch, taskDraftView, taskOfDraft, wantedFields } from './task-draft';
import { projectCreatesFollowUpTasks, trackingForTask } from './task-projects';
import { deviceTimeZone, reminderOf } from './task-reminders';
import type { TaskRow } from './task-rows';
import { type TaskPatch, type TaskRevision, tasksBackend } from './tasks-backend';
import { putTask, findTask, takeOut, type TasksPorts, trashedHere } from './tasks-state';

export interface TaskUpdateOptions {
  /** Members of `metadata` to set, beside all others. */
  readonly metadataPatch?: UnknownRecord;
  readonly metadataRemove?: readonly string[];
  /** Reminds of logging the time when the task is done, where its project wants that. */
  readonly completionReminder?: boolean;
  /** In place of what the task's project says. */
  readonly completionTracking?: ProjectTracking | null;
  /** The text that the writer had before them, where it isn't what the list shows now: a form may have been open for long. */
  readonly basis?: Pick<TaskPatch, 'body'>;
}

/** What the drafts add: the task on which the edit is based. */
interface TaskWrite extends TaskUpdateOptions, TaskRevision {
  readonly baseTask?: TaskRow;
}

/**
 * `ports` hold the tasks as the cloud has them, `shown` gives one as the person sees it. `followUp` runs after a change of status that
 * rules of the project may have answered.
 */
export function taskEdits(
  ports: TasksPorts,
  shown: (id: string) => TaskRow | undefined,
  followUp: (task: TaskRow) => void,
) {
  const write = async (id: string, patch: TaskPatch, options: TaskWrite = {}): Promise<void> => {
    try {
      await applyTaskUpdate(ports, id, patch, options, followUp);
    } catch (failure) {
      // The drafts merge what somebody else changed, and tell of a task that is gone.
      const isTheirs = failure instanceof EntityRevisionError || isEntityGone(failure, 'task');
      if (!isTheirs) reportError('tasks.update', failure, refusalNotice(failure, { ...patch }, { ...shown(id) }));
      throw failure;
    }
  };

  const save = withEntityDesiredState('task', write, {
    current: (id) => taskDraftView(findTask(ports, id)),
    async read(id, channel) {
      const task = await tasksBackend.get(id);
      if (task.deleted_at !== null && isWrittenUnawares(channel, 'body', trashedHere.has(id))) {
        throw new Error('Task not found');
      }
      return taskDraftView(task);
    },
    async acknowledge(id, operationId) {
      const row = await tasksBackend.editReceipt(id, operationId);
      return row && taskDraftView(row);
    },
    patch: (id, [patch, options]) => wantedFields(shown(id), patch, options),
    basis: (id, [, options]) => ({ ...shown(id), ...options?.basis }),
    take: (_, { fields }) => putTask(ports, taskOfDraft(fields)),
    isRefusal: isRefusedCall,
    isCounted: (field) => COUNTED_FIELDS.has(field),
    arguments(changed, [, options], remote, operationId) {
      const baseTask = taskOfDraft(remote.fields);
      const { metadataPatch: _set, metadataRemove: _removed, basis: _basis, ...rest } = options ?? {};
      return [
        draftPatch(changed, baseTask),
        { ...rest, operationId, baseTask, ...(remote.revision !== null && { expectedUpdatedAt: remote.revision }) },
      ];
    },
  });
  return async (id: string, patch: TaskPatch, options: TaskUpdateOptions = {}): Promise<void> => {
    const isOurs = followAccount();
    try {
      await save(id, patch, options);
    } catch (failure) {
      if (isOurs() && isEntityGone(failure, 'task')) takeOut(ports, [id], ['tasks', 'archivedTasks']);
      throw failure;
    }
  };
}

/** What follows from the days on which a habit was done, or a bad one came back. Two devices that tell of one day mean the same. */
const COUNTED_FIELDS: ReadonlySet<string> = new Set(
  ['streak', 'record', 'recordMs', 'lastCheckinAt', 'previousCheckin', 'lastRelapseAt'].map(
    (name) => `metadata.${name}`,
  ),
);

async function applyTaskUpdate(
  ports: TasksPorts,
  id: string,
  given: TaskPatch,
  options: TaskWrite,
  followUp: (task: TaskRow) => void,
): Promise<void> {
  const isOurs = followAccount();
  const { expectedUpdatedAt, operationId } = options;
  const base = options.baseTask ?? findTask(ports, id) ?? (await tasksBackend.get(id));
  const zoned = withRecurrenceZone(given, base);
  const patch = { ...zoned, ...reminderOf(zoned, base) };
  const revision = {
    ...(expectedUpdatedAt !== undefined && { expectedUpdatedAt }),
    ...(operationId && { operationId }),
  };
  const task = await tasksBackend.update(id, patch, revision);

  const isDone = patch.status === 'completed' && base.status !== 'completed';
  if (isDone) countUsageEvent('task_completed', task.task_type);
  if (!isOurs()) return;
  putTask(ports, task);
  if (patch.status !== undefined && patch.status !== base.status && projectCreatesFollowUpTasks(task)) followUp(task);
  const tracking = options.completionTracking === undefined ? trackingForTask(base) : options.completionTracking;
  if (isDone && options.completionReminder && tracking?.trackTime && tracking.remindOnComplete) {
    const notice = { message: translateNow('tasks.logTime'), detail: base.title, context: 'tasks.time' };
    useNotificationsStore.getState().push(notice, 'info');
  }
}

/** The backend makes the next one of a recurring task, and must know in which zone its days begin. */
function withRecurrenceZone(patch: TaskPatch, base: TaskRow): TaskPatch {
  const metadata = patch.metadata ?? base.metadata;
  const isRecurring = (patch.task_type ?? base.task_type) === 'recurring';
  const matters = patch.status === 'completed' || patch.metadata !== undefined;
  if (!isRecurring || !matters || textOrNull(metadata['recurrenceTimeZone'])) return patch;
  return { ...patch, metadata: { ...metadata, recurrenceTimeZone: deviceTimeZone() } };
}

/** The change that turns one metadata into the other, for callers that edit a whole object. */
export function diffTaskMetadata(
  before: UnknownRecord,
  after: UnknownRecord,
): Required<Pick<TaskUpdateOptions, 'metadataPatch' | 'metadataRemove'>> {
  const changed = Object.entries(after).filter(
    ([name, value]) => JSON.stringify(value) !== JSON.stringify(before[name]),
  );
  return {
    metadataPatch: Object.fromEntries(changed),
    metadataRemove: Object.keys(before).filter((name) => !(name in after)),
  };
}
