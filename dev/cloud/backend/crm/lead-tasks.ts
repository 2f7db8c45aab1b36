/** The tasks of a card. Of each the card shows an activity, and what is done to the one is done to both. */
import type { BackendCall } from '../backend-module';
import type { Database, Row } from '../database';
import { createTask, type Task, tasksOf } from '../tasks/stored-tasks';
import { activitiesOf, type Activity, addEvent, cardOf } from './stored-crm';

type Planned = Pick<Activity, 'leadId' | 'summary'> & { readonly dueAt?: string };

export function scheduleLeadTask(call: BackendCall, sent: Planned): void {
  const { leadId, summary, dueAt } = sent;
  cardOf(call.db, leadId);
  const task = createTask(call, { title: summary, leadId, ...(dueAt && { dueAt: Date.parse(dueAt) }) });
  addActivity(call, task, sent);
  addEvent(call.db, leadId, 'activity_scheduled', summary);
}

/** Null takes it from its card. */
export function placeTask(call: BackendCall, taskId: string, leadId: string | null): void {
  const { db, cloud } = call;
  const task = taskOf(db, taskId);
  if (findActivity(db, taskId)) changeActivity(db, taskId, { deletedAt: cloud.now() });
  tasksOf(db).patch(taskId, { leadId });
  if (leadId !== null) addActivity(call, task, { leadId: cardOf(db, leadId)._id, summary: task.title });
}

export function taskOf(db: Database, id: string): Row<Task> {
  const task = tasksOf(db).get(id);
  if (!task) throw new Error('Task not found');
  return task;
}

/** By its own id, or that of its task. */
export function changeActivity(db: Database, id: string, changes: Partial<Activity>): void {
  const activity = findActivity(db, id);
  if (!activity) throw new Error('Activity not found');
  activitiesOf(db).patch(activity._id, withTime(changes));
  if (activity.taskId && changes.status === 'done') tasksOf(db).patch(activity.taskId, { status: 'completed' });
}

function findActivity(db: Database, id: string): Row<Activity> | undefined {
  return activitiesOf(db)
    .all()
    .find(({ _id, taskId, deletedAt }) => (_id === id || taskId === id) && !deletedAt);
}

function addActivity({ cloud, db }: BackendCall, { _id: taskId }: Row<Task>, sent: Planned): void {
  activitiesOf(db).insert({ ...withTime(sent), taskId, status: 'planned', createdAt: cloud.now() });
}

/** Clients send dates as texts, and get them as milliseconds. */
function withTime<Fields extends object>({ dueAt, ...fields }: Fields & { readonly dueAt?: unknown }) {
  if (dueAt === undefined) return fields;
  return { ...fields, dueAt: typeof dueAt === 'string' ? Date.parse(dueAt) || null : Number(dueAt) || null };
}
