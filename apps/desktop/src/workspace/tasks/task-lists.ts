/** Asks the cloud for the tasks, and for those in the archive and the trash. */
import { followAccount } from '@/foundation/account/account-action';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { mergeNewestTaskRows, type TaskRow } from './task-rows';
import { tasksBackend } from './tasks-backend';
import { restoredTasks, type TasksPorts } from './tasks-state';

interface ListOptions {
  /** The caller deals with what fails. */
  readonly rethrow?: boolean;
}

export function taskLists({ get, set }: TasksPorts) {
  // Number of the newest `fetchTasks` call. With two under way, the first holds 1 while this is 2,
  // so its pages are dropped.
  let latest = 0;

  const listInto = async (
    field: 'archivedTasks' | 'trashedTasks',
    context: string,
    list: () => Promise<readonly TaskRow[]>,
    { rethrow = false }: ListOptions = {},
  ): Promise<void> => {
    const isOurs = followAccount();
    // Drawn before the cloud is asked, so that it marks where things stood when the request began,
    // not when the rows arrived.
    const ticket = restoredTasks.ticket();
    try {
      const rows = restoredTasks.fresh(await list(), ticket);
      if (isOurs()) set({ [field]: rows });
    } catch (failure) {
      // Comes before the account check: a caller that asked for failures gets them in any case,
      // and nothing is reported or shown here.
      if (rethrow) throw failure;
      if (!isOurs()) return;
      reportError(context, failure);
      set({ error: personFacingMessage(failure) });
    }
  };

  return {
    /** It never fails. Rows in `keep` stay, also when the cloud doesn't list them. */
    async fetchTasks(keep: readonly TaskRow[] = []): Promise<void> {
      const isOurs = followAccount();
      latest += 1;
      const own = latest;
      const isWanted = () => own === latest && isOurs();
      const rowsById = () => new Map(get().tasks.map((row) => [row.id, row]));
      let before = rowsById();
      const fetched: TaskRow[] = [];
      /** The loaded tasks without those that left the list here meanwhile. */
      const stillHere = () => {
        const now = rowsById();
        // A row that was there before and is gone now was removed here while the pages loaded, so
        // the cloud's copy must not bring it back. A row unknown before is simply new.
        return fetched.filter(({ id }) => now.has(id) || !before.has(id));
      };
      set({ loading: true, error: null });
      try {
        const used = new Set<string | null>();
        for (let cursor: string | null = null, isDone = false; !isDone;) {
          // A cursor that comes a second time would make the loop run forever.
          if (used.has(cursor)) throw new Error('Task pagination cursor did not advance.');
          used.add(cursor);
          const page = await tasksBackend.listPage(cursor);
          if (!isWanted()) return;
          fetched.push(...page.tasks);
          ({ continueCursor: cursor, isDone } = page);
          // Only an empty list is filled early, with the first page. `before` is then taken anew,
          // or these rows would later count as made here.
          if (used.size === 1 && !isDone && before.size === 0) {
            set({ tasks: mergeNewestTaskRows(get().tasks, keep, fetched) });
            before = rowsById();
          }
        }
        // What somebody made or changed here meanwhile is newer than the list.
        const listed = new Set(fetched.map(({ id }) => id));
        // Compares the objects themselves, so a row that was replaced counts as changed even if
        // its contents are equal.
        const changed = get().tasks.filter((row) => before.get(row.id) !== row);
        // A changed row that was there before but isn't listed any more is dropped; one made here
        // meanwhile stays, though the cloud's pages may lack it.
        const kept = changed.filter(({ id }) => listed.has(id) || !before.has(id));
        set({ tasks: mergeNewestTaskRows(stillHere(), keep, kept), loading: false, hydrated: true, error: null });
      } catch (failure) {
        if (!isWanted()) return;
        reportError('tasks.fetch', failure);
        // The pages that did arrive are added to what is shown. `hydrated` is left as it was,
        // since the list isn't complete.
        const tasks = mergeNewestTaskRows(get().tasks, keep, stillHere());
        set({ tasks, loading: false, error: personFacingMessage(failure) });
      }
    },
    fetchArchivedTasks: (options?: ListOptions) =>
      listInto('archivedTasks', 'tasks.fetchArchived', tasksBackend.listArchived, options),
    fetchTrashedTasks: (options?: ListOptions) =>
      listInto('trashedTasks', 'tasks.fetchTrashed', tasksBackend.listTrashed, options),
  };
}
