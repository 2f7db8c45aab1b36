/** What the tasks store holds, and how rows come into it. */
import { createRestoreTicket } from '@/domain/restore-ticket';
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

/** Keeps tasks that were restored out of lists that were asked for before that. */
export const restoredTasks = createRestoreTicket();

export function shownTask({ get }: Pick<TasksPorts, 'get'>, id: string): TaskRow | undefined {
  const { tasks, archivedTasks } = get();
  return tasks.find((row) => row.id === id) ?? archivedTasks.find((row) => row.id === id);
}

/** An archived task stays in the archive. */
export function putTask({ get, set }: TasksPorts, task: TaskRow): void {
  const { tasks, archivedTasks } = get();
  if (!archivedTasks.some(({ id }) => id === task.id)) return set({ tasks: upsertRow(tasks, task) });
  return set({ archivedTasks: archivedTasks.map((row) => (row.id === task.id ? task : row)) });
}

/** Out of these lists, and out of sight. */
export function takeOut({ get, set }: TasksPorts, ids: readonly string[], lists: readonly TaskList[]): void {
  const fields = get();
  const left = (rows: readonly TaskRow[]) => rows.filter(({ id }) => !ids.includes(id));
  const { selectedTaskId } = fields;
  set({
    ...Object.fromEntries(lists.map((list) => [list, left(fields[list])])),
    ...(selectedTaskId !== null && ids.includes(selectedTaskId) && { selectedTaskId: null }),
  });
}

export type TaskList = 'tasks' | 'archivedTasks' | 'trashedTasks';

export function withEntry<Value>(
  map: ReadonlyMap<string, Value>,
  key: string,
  value: Value,
): ReadonlyMap<string, Value> {
  return new Map(map).set(key, value);
}
