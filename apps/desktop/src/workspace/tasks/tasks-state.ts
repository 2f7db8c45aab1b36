/** What the tasks store holds, and how rows come into it. */
import { createRestoreTicket } from '@/domain/restore-ticket';
import { onUnsentEdits, unsentEdits, withUnsent } from '../entities/drafts/unsent-edits';
import { unsentRows } from '../entities/drafts/unsent-rows';
import { taskDraftView, taskOfDraft } from './task-draft';
import { type TaskEventRow, type TaskRow, type TaskSessionRow, upsertRow } from './task-rows';

export interface TasksFields {
  /** In their order. */
  readonly tasks: readonly TaskRow[];
  readonly archivedTasks: readonly TaskRow[];
  readonly trashedTasks: readonly TaskRow[];
  /** By the ids of tasks, the newest first. */
  readonly sessionsByTask: ReadonlyMap<string, readonly TaskSessionRow[]>;
  readonly eventsByTask: ReadonlyMap<string, readonly TaskEventRow[]>;
  readonly selectedTaskId: string | null;
  readonly loading: boolean;
  /** True once all tasks were loaded. */
  readonly hydrated: boolean;
  /** While a task is made. */
  readonly saving: boolean;
  /** For people. */
  readonly error: string | null;
}

export const NO_TASKS: TasksFields = {
  tasks: [],
  archivedTasks: [],
  trashedTasks: [],
  sessionsByTask: new Map(),
  eventsByTask: new Map(),
  selectedTaskId: null,
  loading: false,
  hydrated: false,
  saving: false,
  error: null,
};

export interface TasksPorts {
  readonly get: () => TasksFields;
  readonly set: (change: Partial<TasksFields>) => void;
}

/**
 * The store as the cloud has it. What is set here is shown with all that people want beside, and what is read is without that:
 * whoever compares or merges with the cloud's rows goes this way.
 */
export function cloudTasks({ get, set }: TasksPorts): TasksPorts {
  const rows = unsentRows(
    () => unsentEdits('task'),
    (task: TaskRow, edits) => taskOfDraft(withUnsent(taskDraftView(task).fields, edits)),
  );
  const cloud: TasksPorts = {
    get() {
      const { tasks, archivedTasks, ...fields } = get();
      return { ...fields, tasks: rows.under(tasks), archivedTasks: rows.under(archivedTasks) };
    },
    set: ({ tasks, archivedTasks, ...change }) =>
      set({
        ...change,
        ...(tasks && { tasks: rows.over(tasks) }),
        ...(archivedTasks && { archivedTasks: rows.over(archivedTasks) }),
      }),
  };
  onUnsentEdits('task', () => {
    const { tasks, archivedTasks } = cloud.get();
    cloud.set({ tasks, archivedTasks });
  });
  return cloud;
}

/** Keeps tasks that were restored, or deleted for good, out of lists that were asked for before that. */
export const restoredTasks = createRestoreTicket();

export function findTask({ get }: Pick<TasksPorts, 'get'>, id: string): TaskRow | undefined {
  const { tasks, archivedTasks } = get();
  return tasks.find((row) => row.id === id) ?? archivedTasks.find((row) => row.id === id);
}

/** An archived task stays in the archive. One that is archived or in the trash isn't among those that are to be done. */
export function putTask({ get, set }: TasksPorts, task: TaskRow): void {
  const { tasks, archivedTasks } = get();
  const isSame = ({ id }: TaskRow) => id === task.id;
  if (archivedTasks.some(isSame)) return set({ archivedTasks: archivedTasks.map((row) => (isSame(row) ? task : row)) });
  const isLive = task.archived_at === null && task.deleted_at === null;
  return set({ tasks: isLive ? upsertRow(tasks, task) : tasks.filter((row) => !isSame(row)) });
}

/** Takes tasks out of these lists, and closes the open one if it is among them. */
export function takeOut({ get, set }: TasksPorts, ids: readonly string[], lists: readonly TaskList[]): void {
  const fields = get();
  const left = (rows: readonly TaskRow[]) => rows.filter(({ id }) => !ids.includes(id));
  const { selectedTaskId } = fields;
  set({
    ...Object.fromEntries(lists.map((list) => [list, left(fields[list])])),
    ...(selectedTaskId !== null && ids.includes(selectedTaskId) && { selectedTaskId: null }),
  });
}

/** The ids of those that this window has moved to the trash, or is about to. What was written there before goes along. */
export const trashedHere = new Set<string>();

export type TaskList = 'tasks' | 'archivedTasks' | 'trashedTasks';

export function withEntry<Value>(
  map: ReadonlyMap<string, Value>,
  key: string,
  value: Value,
): ReadonlyMap<string, Value> {
  return new Map(map).set(key, value);
}
