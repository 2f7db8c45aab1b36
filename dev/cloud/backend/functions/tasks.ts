/** Tasks, the time that is spent on them, and what happens to them. Rules of a project answer a change of status with tasks. */
import { type BackendCall, type BackendModule, mutation, query } from '../backend-module';
import type { Database, Row } from '../database';
import { editEntity, type EntityEdit } from '../entity-edits';
import { createTask, isLive, projectsOf, removedTasksOf, type Task, tasksOf } from '../tasks/stored-tasks';
import { requireInTrash } from '../trash';
import { linksOf } from './entity-links';

/**
 * Stores tasks along with two records that point to them: work sessions, which add up time, and
 * events, which hold notes and runs of rules. A task moves between live, archived and trashed
 * through its time fields, and is removed only from the trash. An update compares the stored
 * status before and after the edit, and a real change sets off the project's rules. Creating tasks
 * and adding notes recognise a repeated request and answer with what the first one made.
 */
const DAY_MS = 86_400_000;

interface Session {
  readonly taskId: string;
  readonly status: 'running' | 'paused' | 'completed';
  readonly startedAt: number;
  /**
   * The start of the stretch that is running now; null while the session is paused or completed.
   */
  readonly lastStartedAt: number | null;
  readonly pausedAt: number | null;
  readonly endedAt: number | null;
  /**
   * Holds finished stretches only. While the session runs, the time since lastStartedAt comes on
   * top.
   */
  readonly accumulatedSeconds: number;
  readonly note: string | null;
  readonly createdAt: number;
}

interface TaskEvent {
  readonly taskId: string;
  readonly eventType: string;
  readonly note?: string;
  /**
   * Chosen by the client, so that a note sent twice is stored once.
   */
  readonly clientId?: string;
  readonly payload?: object;
  readonly createdAt: number;
  readonly removed?: boolean;
}

interface ById {
  readonly id: string;
}

const sessionsOf = (db: Database) => db.table<Session>('taskSessions');
const eventsOf = (db: Database) => db.table<TaskEvent>('taskEvents');

export const tasks: BackendModule = {
  list: query(({ db }) => tasksOf(db).all().filter(isLive)),
  listArchived: query(({ db }) =>
    tasksOf(db)
      .all()
      .filter(({ archivedAt, deletedAt }) => archivedAt && !deletedAt),
  ),
  listTrashed: query(({ db }) =>
    tasksOf(db)
      .all()
      .filter(({ deletedAt }) => deletedAt),
  ),
  listForLead: query(({ db }, { leadId }: Required<Pick<Task, 'leadId'>>) =>
    tasksOf(db)
      .all()
      .filter((task) => isLive(task) && task.leadId === leadId),
  ),
  get: query(({ db }, { id }: ById) => requireTask(db, id)),
  create: mutation((call, { sourceNoteId, ...input }: Partial<Task> & { sourceNoteId?: string }) => {
    const { db } = call;
    const known =
      input.requestId &&
      tasksOf(db)
        .all()
        .find(({ requestId }) => requestId === input.requestId);
    // Returning here also keeps a repeated request from adding a second link to the note.
    if (known) return known;
    const task = createTask(call, input);
    if (sourceNoteId) linksOf(db).insert({ fromType: 'task', fromId: task._id, toType: 'note', toId: sourceNoteId });
    return task;
  }),
  update: mutation((call, { id, operationId, expectedUpdatedAt, ...changes }: EntityEdit & Partial<Task>) => {
    const { db, cloud } = call;
    // Taken before the edit, since the old status is needed afterwards to see whether it changed.
    const before = requireTask(db, id);
    const edit = {
      id,
      ...(operationId && { operationId }),
      ...(expectedUpdatedAt !== undefined && { expectedUpdatedAt }),
    };
    const isDone = changes.status === 'completed';
    // Without a status in the edit, completedAt is left alone. 'completed' sets it to now, and any
    // other status clears it.
    const done = changes.status === undefined ? {} : { completedAt: isDone ? cloud.now() : null };
    // The computed completedAt is spread last, so it wins over one that the client sent.
    const answer = editEntity<Task & { content?: string }>(call, 'task', tasksOf(db), edit, { ...changes, ...done });
    const after = requireTask(db, id);
    // The stored rows are compared, not what was sent, so an edit that leaves the status as it was
    // runs no rules.
    if (after.status !== before.status) runRules(call, after);
    return answer;
  }),
  setTaskReminder: mutation(({ db }, { id, remindAt }: ById & Pick<Task, 'remindAt'>) =>
    tasksOf(db).patch(id, { remindAt: remindAt ?? null }),
  ),
  duplicate: mutation((call, { id }: ById) => {
    // The copy takes just these fields, so due dates, the reminder and the lead don't come along.
    // 'Report' becomes 'Report 2', and a copy of that 'Report 2 2'.
    const { title, status, metadata, projectId = null, taskType = 'task' } = requireTask(call.db, id);
    return createTask(call, { title: `${title} 2`, status, metadata, projectId, taskType });
  }),
  reorder: mutation(({ db }, { orderedIds }: { orderedIds: readonly string[] }) => {
    // Positions start at 1, so ['b', 'a'] gives b 1 and a 2. Tasks that aren't in the list keep
    // theirs.
    orderedIds.forEach((id, index) => tasksOf(db).patch(id, { orderIndex: index + 1 }));
    return { count: orderedIds.length };
  }),

  remove: mutation(({ db }, { id }: ById) => {
    const task = tasksOf(db).get(id);
    // This must come before the removal, which can't be undone with restore.
    requireInTrash(task);
    if (task) removedTasksOf(db).insert(task);
    tasksOf(db).remove(id);
  }),
  archive: mutation(({ cloud, db }, { id }: ById) => {
    // Clearing deletedAt takes a trashed task out of the trash; otherwise it would be missing from
    // the list of archived ones.
    const { archivedAt } = tasksOf(db).patch(id, { archivedAt: cloud.now(), deletedAt: null });
    return { ok: true, id, archivedAt };
  }),
  trash: mutation((call, { id, retentionDays }: ById & { retentionDays?: number }) => trash(call, id, retentionDays)),
  trashMany: mutation((call, { ids, retentionDays }: { ids: readonly string[]; retentionDays?: number }) => {
    // Unknown ids are left out, so one of them doesn't stop the rest, and the answer names just
    // the tasks that were trashed.
    const deleted = ids.filter((id) => tasksOf(call.db).get(id));
    for (const id of deleted) trash(call, id, retentionDays);
    return { deleted };
  }),
  restore: mutation(({ db }, { id }: ById) => {
    tasksOf(db).patch(id, BACK);
    return { ok: true, id };
  }),
  restoreMany: mutation(({ db }, { ids }: { ids: readonly string[] }) => {
    for (const id of ids) tasksOf(db).patch(id, BACK);
    return { restored: ids };
  }),

  listSessions: query(({ db }, { taskId }: { taskId: string }) => sessionsOfTask(db, taskId)),
  listSessionsSince: query(({ db }, { after, limit = 100 }: { after: number; limit?: number }) => {
    const later = sessionsOf(db)
      .all()
      .filter(({ updatedAt }) => updatedAt > after);
    // The oldest change comes first, so the limit cuts off the newest. With changes at 5, 7 and 9,
    // after 4 and a limit of 2, this gives 5 and 7, a cursor of 7 and hasMore true.
    const sessions = later.toSorted((a, b) => a.updatedAt - b.updatedAt).slice(0, limit);
    // With nothing new, the cursor stays where the client had it.
    return { sessions, cursor: sessions.at(-1)?.updatedAt ?? after, hasMore: later.length > limit };
  }),
  listRunningSessions: query(({ db }) =>
    sessionsOf(db)
      .all()
      .filter(({ status }) => status === 'running'),
  ),
  startSession: mutation(({ cloud, db }, { taskId, note = null }: { taskId: string; note?: string | null }) => {
    const now = cloud.now();
    // Starting work makes the task active, but a completed one isn't reopened. This patch goes
    // past update, so no rules run.
    if (requireTask(db, taskId).status !== 'completed') tasksOf(db).patch(taskId, { status: 'active' });
    const times = { startedAt: now, lastStartedAt: now, pausedAt: null, endedAt: null, createdAt: now };
    return sessionsOf(db).insert({ taskId, note, status: 'running', accumulatedSeconds: 0, ...times });
  }),
  updateSession: mutation(
    ({ cloud, db }, sent: { sessionId: string; action?: 'pause' | 'resume' | 'stop'; note?: string }) => {
      const session = sessionsOf(db).get(sent.sessionId);
      if (!session) throw new Error('Session not found');
      // An absent note keeps the old one, while an empty text replaces it.
      const note = sent.note === undefined ? {} : { note: sent.note };
      // Without an action, sessionAfter adds nothing and only the note changes.
      return sessionsOf(db).patch(sent.sessionId, { ...note, ...sessionAfter(session, sent.action, cloud.now()) });
    },
  ),

  listEvents: query(({ db }, { taskId }: { taskId: string }) => eventsOfTask(db, taskId)),
  addNote: mutation(({ cloud, db }, sent: { taskId: string; clientId: string; content: string }) => {
    const { taskId, clientId, content } = sent;
    // Removed notes are searched as well, so sending one again doesn't bring it back as a new
    // event.
    const known = eventsOf(db)
      .all()
      .find((event) => event.clientId === clientId);
    return known ?? eventsOf(db).insert({ taskId, clientId, eventType: 'note', note: content, createdAt: cloud.now() });
  }),
  removeNote: mutation(({ db }, { eventId }: { eventId: string }) => {
    // The row stays and is only marked, which is what lets restoreNote show it again.
    eventsOf(db).patch(eventId, { removed: true });
  }),
  restoreNote: mutation(({ db }, { eventId }: { eventId: string }) => eventsOf(db).patch(eventId, { removed: false })),
  exportAll: query(({ cloud, db }) => ({
    exportedAt: cloud.now(),
    tasks: tasksOf(db).all(),
    timeSessions: sessionsOf(db).all(),
    events: eventsOf(db)
      .all()
      .filter(({ removed }) => !removed),
  })),
};

/**
 * Clears the marks of the archive and the trash together, so one restore serves both. With purgeAt
 * gone, no date for purging is left on the task.
 */
const BACK = { archivedAt: null, deletedAt: null, purgeAt: null };

function requireTask(db: Database, id: string): Row<Task> {
  const task = tasksOf(db).get(id);
  if (!task) throw new Error('Task not found');
  return task;
}

function trash({ cloud, db }: BackendCall, id: string, retentionDays = 30) {
  // Read once, so that the two times lie exactly the retention apart: 30 days are 2,592,000,000
  // ms.
  const now = cloud.now();
  return tasksOf(db).patch(id, { deletedAt: now, purgeAt: now + retentionDays * DAY_MS });
}

function sessionAfter(session: Row<Session>, action: 'pause' | 'resume' | 'stop' | undefined, now: number) {
  if (action === undefined) return {};
  // Resuming starts a new stretch and leaves the seconds so far untouched.
  if (action === 'resume') return { status: 'running' as const, lastStartedAt: now, pausedAt: null };
  // Only a running session adds time. Started at 10,000 and stopped at 72,400, it adds 62 seconds.
  // One that is paused adds 0, so stopping it later doesn't count the break.
  const running = session.status === 'running' ? Math.round((now - (session.lastStartedAt ?? now)) / 1_000) : 0;
  const accumulatedSeconds = session.accumulatedSeconds + running;
  return action === 'pause'
    ? { status: 'paused' as const, accumulatedSeconds, pausedAt: now, lastStartedAt: null }
    : { status: 'completed' as const, accumulatedSeconds, endedAt: now, lastStartedAt: null };
}

function sessionsOfTask(db: Database, taskId: string) {
  return sessionsOf(db)
    .all()
    .filter((session) => session.taskId === taskId);
}

function eventsOfTask(db: Database, taskId: string) {
  return eventsOf(db)
    .all()
    .filter((event) => event.taskId === taskId && !event.removed);
}

/** Rules that say nothing of a status mean the last one. */
function runRules(call: BackendCall, task: Row<Task>): void {
  const { cloud, db } = call;
  // A task without a project, or one whose project is gone, simply has no rules to run.
  const project = task.projectId ? projectsOf(db).get(task.projectId) : undefined;
  for (const { enabled, status, trigger, action } of project?.automations ?? []) {
    const isMeant = (trigger.stageIds ?? ['completed']).includes(task.status);
    // A rule has to be switched on and also have the status 'active'; kinds of action other than
    // making a task are passed over.
    if (!enabled || status !== 'active' || action.type !== 'create_task' || !isMeant) continue;
    // The new task comes from createTask, not from update, so this function isn't run for it and
    // one rule doesn't set off the next. Without a title of its own, the rule reuses that of the
    // task.
    const made = createTask(call, { title: action.title ?? task.title, projectId: task.projectId ?? null });
    const payload = { taskId: made._id };
    // The event belongs to the task whose status changed, and its payload points to the one that
    // was made.
    eventsOf(db).insert({ taskId: task._id, eventType: 'automation_run', payload, createdAt: cloud.now() });
  }
}
