/** The time that people spend on tasks, and the notes that they leave there. */
import { followAccount, runAccountAction } from '@/foundation/account/account-action';
import { isRefusedCall } from '@/foundation/cloud/backend/backend-retry';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { mergeByDate, type TaskEventRow, type TaskSessionRow } from './task-rows';
import { type SessionChange, tasksBackend } from './tasks-backend';
import { type TasksPorts, withEntry } from './tasks-state';

/** Above this many tasks, all that is new is read in one go. */
const SESSION_BULK_THRESHOLD = 20;

export function taskSessions(ports: TasksPorts) {
  const { get, set } = ports;
  /** Tasks whose sessions were asked for. */
  const loaded = new Set<string>();
  let readUntil: number | null = null;
  let hasRunning = false;
  /** How often something was written here. */
  let written = 0;

  const merge = (sessions: readonly TaskSessionRow[], asked: readonly string[] = []) => {
    const sessionsByTask = new Map(get().sessionsByTask);
    const incoming = new Map<string, TaskSessionRow[]>(asked.map((id) => [id, []]));
    for (const row of sessions) {
      const own = incoming.get(row.task_id);
      if (own) own.push(row);
      else incoming.set(row.task_id, [row]);
    }
    for (const [id, own] of incoming) sessionsByTask.set(id, mergeByDate(sessionsByTask.get(id) ?? [], own));
    set({ sessionsByTask });
  };

  const tell = (context: string, failure: unknown) => {
    reportError(context, failure);
    set({ error: personFacingMessage(failure) });
  };

  const readNewSessions = async (isOurs: () => boolean): Promise<readonly TaskSessionRow[]> => {
    const sessions: TaskSessionRow[] = [];
    let cursor = readUntil ?? 0;
    for (let hasMore = true; hasMore && isOurs();) {
      const page = await tasksBackend.listSessionsSince(cursor);
      sessions.push(...page.sessions);
      cursor = Math.max(cursor, page.cursor);
      ({ hasMore } = page);
    }
    if (isOurs()) readUntil = cursor;
    return sessions;
  };

  /** Asks again when something was written meanwhile, because the answer may be older. */
  const readDetails = async (id: string, isOurs: () => boolean) => {
    for (;;) {
      const before = written;
      const details = await Promise.all([tasksBackend.listSessions(id), tasksBackend.listEvents(id)]);
      if (before === written || !isOurs()) return details;
    }
  };

  const fetchTaskDetails = async (
    id: string,
    { rejectOnError = false }: { readonly rejectOnError?: boolean } = {},
  ): Promise<void> => {
    const isOurs = followAccount();
    try {
      const [sessions, events] = await readDetails(id, isOurs);
      if (isOurs()) {
        loaded.add(id);
        merge(sessions, [id]);
        set({ eventsByTask: withEntry(get().eventsByTask, id, events) });
      } else if (rejectOnError) {
        throw new Error('Task context changed while preparing the export.');
      }
    } catch (failure) {
      if (isOurs()) tell('tasks.fetchDetails', failure);
      if (rejectOnError) throw failure;
    }
  };

  /** The caller hears what fails; the store's own error stays as it was. */
  const change = (context: string, run: (isOurs: () => boolean) => Promise<void>) =>
    runAccountAction(context, run, () => undefined);

  /** Tasks whose clock may run, because the answer was lost and so was the look at it. */
  const unheard = new Set<string>();

  const findStarted = async (id: string): Promise<TaskSessionRow | undefined> => {
    const known = new Set(
      get()
        .sessionsByTask.get(id)
        ?.map((row) => row.id),
    );
    return (await tasksBackend.listSessions(id)).find((row) => row.status === 'running' && !known.has(row.id));
  };

  /**
   * Starts a clock. After a lost answer it looks for the one that may run, because a second one would count the same
   * time again.
   */
  const startOnce = async (id: string, note: string | undefined): Promise<TaskSessionRow> => {
    const started = unheard.has(id) ? await findStarted(id) : undefined;
    unheard.delete(id);
    try {
      return started ?? (await tasksBackend.startSession(id, note));
    } catch (failure) {
      if (isRefusedCall(failure)) throw failure;
      unheard.add(id);
      const found = await findStarted(id);
      unheard.delete(id);
      if (!found) throw failure;
      return found;
    }
  };

  /** Who presses twice starts one clock. */
  const starting = new Map<string, Promise<TaskSessionRow>>();

  const start = (id: string, note: string | undefined): Promise<TaskSessionRow> => {
    const run = starting.get(id) ?? startOnce(id, note).finally(() => starting.delete(id));
    starting.set(id, run);
    return run;
  };

  const changeEvents = (id: string, change: (events: readonly TaskEventRow[]) => readonly TaskEventRow[]) => {
    written += 1;
    set({ eventsByTask: withEntry(get().eventsByTask, id, change(get().eventsByTask.get(id) ?? [])) });
  };

  return {
    forget() {
      loaded.clear();
      unheard.clear();
      starting.clear();
      readUntil = null;
      hasRunning = false;
    },
    actions: {
      fetchTaskDetails,
      /** It never fails. */
      async loadSessionsForTasks(ids: readonly string[]): Promise<void> {
        const isOurs = followAccount();
        const asked = ids.filter((id) => !loaded.has(id));
        if (asked.length === 0) return;
        // Nobody else asks for the same meanwhile.
        for (const id of asked) loaded.add(id);
        try {
          const isMany = readUntil !== null || asked.length > SESSION_BULK_THRESHOLD;
          const sessions = isMany
            ? await readNewSessions(isOurs)
            : (await Promise.all(asked.map(tasksBackend.listSessions))).flat();
          if (isOurs()) merge(sessions, asked);
        } catch (failure) {
          if (!isOurs()) return;
          for (const id of asked) loaded.delete(id);
          tell('tasks.loadSessions', failure);
        }
      },
      /** It never fails. */
      async loadRunningSessions(): Promise<void> {
        const isOurs = followAccount();
        if (hasRunning) return;
        hasRunning = true;
        try {
          const sessions = await tasksBackend.listRunningSessions();
          if (isOurs() && sessions.length > 0) merge(sessions);
        } catch (failure) {
          if (!isOurs()) return;
          hasRunning = false;
          tell('tasks.loadRunningSessions', failure);
        }
      },
      startSession: (id: string, note?: string): Promise<void> =>
        change('tasks.startSession', async (isOurs) => {
          const session = await start(id, note);
          if (!isOurs()) return;
          written += 1;
          const { tasks, sessionsByTask } = get();
          const others = (sessionsByTask.get(id) ?? []).filter((row) => row.id !== session.id);
          set({
            tasks: tasks.map((row) =>
              row.id === id && row.status !== 'completed' ? { ...row, status: 'active' } : row,
            ),
            sessionsByTask: withEntry(sessionsByTask, id, [session, ...others]),
          });
          await fetchTaskDetails(id);
        }),
      updateSession: (id: string, sessionId: string, sent: SessionChange): Promise<void> =>
        change('tasks.updateSession', async (isOurs) => {
          const session = await tasksBackend.updateSession(id, sessionId, sent).catch(async (failure: unknown) => {
            // It may be so all the same.
            if (isOurs() && !isRefusedCall(failure)) await fetchTaskDetails(id);
            throw failure;
          });
          if (!isOurs()) return;
          written += 1;
          const { sessionsByTask } = get();
          const replaced = (sessionsByTask.get(id) ?? []).map((row) => (row.id === sessionId ? session : row));
          set({ sessionsByTask: withEntry(sessionsByTask, id, replaced) });
          await fetchTaskDetails(id);
        }),

      async addTaskNote(id: string, clientId: string, text: string): Promise<void> {
        const event = await tasksBackend.addNote(id, clientId, text);
        changeEvents(id, (events) => mergeByDate(events, [event]));
      },
      async removeTaskNote(id: string, eventId: string): Promise<void> {
        await tasksBackend.removeNote(eventId);
        changeEvents(id, (events) => events.filter((event) => event.id !== eventId));
      },
      async restoreTaskNote(id: string, eventId: string): Promise<void> {
        const event = await tasksBackend.restoreNote(eventId);
        changeEvents(id, (events) => mergeByDate(events, [event]));
      },
      exportTasks: () => tasksBackend.exportAll(),
    },
  };
}
