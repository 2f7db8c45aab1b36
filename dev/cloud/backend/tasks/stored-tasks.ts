/** Tasks and their projects, as the backend keeps them. */
import type { CrmAutomationRule } from '../../../../apps/desktop/src/workspace/crm/flow-records';
import type { BackendCall } from '../backend-module';
import type { Database, Row } from '../database';

/**
 * Times are numbers, and both null and a missing field mean that there is none.
 */
export interface Task {
  readonly title: string;
  readonly body?: string;
  readonly status: string;
  readonly orderIndex: number;
  readonly userId: string;
  readonly metadata: Readonly<Record<string, unknown>>;
  readonly taskType?: string;
  readonly projectId?: string | null;
  /** The card of a flow that it belongs to. */
  readonly leadId?: string | null;
  readonly dueAt?: number | null;
  readonly remindAt?: number | null;
  readonly completedAt?: number | null;
  readonly archivedAt?: number | null;
  readonly deletedAt?: number | null;
  readonly purgeAt?: number | null;
  readonly requestId?: string;
}

export interface Project {
  readonly name: string;
  readonly icon?: string | null;
  readonly color?: string | null;
  readonly userId: string;
  readonly orderIndex: number;
  readonly createdAt: number;
  readonly deletedAt?: number | null;
  /** While it is in the trash. */
  readonly taskIds?: readonly string[];
  readonly automations?: readonly CrmAutomationRule[];
}

export const tasksOf = (db: Database) => db.table<Task>('tasks');
/** Tests can still read what was in them. */
export const removedTasksOf = (db: Database) => db.table<Task>('removedTasks');
/**
 * Projects lie in a table of their own; a task points to its project through `projectId`.
 */
export const projectsOf = (db: Database) => db.table<Project>('taskProjects');

/**
 * Neither archived nor in the trash. Null, a missing field and 0 all count as not set.
 */
export const isLive = ({ archivedAt, deletedAt }: Task) => !archivedAt && !deletedAt;

/**
 * Puts the new task after all others: with indexes 3 and 7 it gets 8, and in an empty table 1,
 * thanks to the 0 in the maximum. Archived and deleted tasks that are still in the table count as
 * well.
 */
export function createTask({ account, cloud, db }: BackendCall, input: Partial<Task>): Row<Task> {
  const orderIndex =
    Math.max(
      0,
      ...tasksOf(db)
        .all()
        .map((task) => task.orderIndex),
    ) + 1;
  const defaults = { title: '', status: 'inbox', orderIndex, metadata: {}, createdAt: cloud.now() };
  // The order of the spreads matters: input wins over the defaults, even over `orderIndex`, while
  // the owner comes last, so input can't name another user.
  return tasksOf(db).insert({ ...defaults, ...input, userId: account.id });
}
