/** The list of tasks, page by page. */
import { type BackendModule, query } from '../backend-module';
import { type PageRequest, paginate, paginateRows } from '../paginate';
import { isLive, type Task, tasksOf } from '../tasks/stored-tasks';

/**
 * Gives the live tasks in pages, in two ways. One sorts them by orderIndex for the app's list; the
 * other leaves the table's order alone, applies the filters that were asked for, and cuts its
 * pages with paginateRows.
 */
interface ConnectorRequest {
  readonly status?: string;
  readonly dueAfter?: number;
  readonly dueBefore?: number;
  readonly includeCompleted?: boolean;
  readonly paginationOpts: PageRequest;
}

export const taskPages: BackendModule = {
  listActive: query(({ db }, { paginationOpts }: { paginationOpts: PageRequest }) => {
    const live = tasksOf(db).all().filter(isLive);
    return paginate(
      live.toSorted((a, b) => a.orderIndex - b.orderIndex),
      paginationOpts,
    );
  }),
  /** For assistants, which read on while tasks are added and finished. */
  listForConnector: query(({ db }, request: ConnectorRequest) => {
    const { status, dueAfter = -Infinity, dueBefore = Infinity, includeCompleted = true } = request;
    // Without a date in the request, tasks that have no dueAt pass too; with one, they drop out.
    const hasDates = request.dueAfter !== undefined || request.dueBefore !== undefined;
    // A status that is asked for overrides includeCompleted. The first date counts and the last
    // doesn't: from 100 to 200, a task due at 100 passes and one due at 200 doesn't.
    const isMeant = ({ status: own, dueAt }: Task) =>
      (status === undefined ? includeCompleted || own !== 'completed' : own === status) &&
      (!hasDates || (dueAt != null && dueAt >= dueAfter && dueAt < dueBefore));
    const tasks = tasksOf(db).all();
    return paginateRows(
      tasks.filter((task) => isLive(task) && isMeant(task)),
      request.paginationOpts,
    );
  }),
};
