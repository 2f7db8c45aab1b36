/** The tools of tasks and their projects. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf } from '@quenvarlis/api-client';
import { clampWholeNumber, discoveryPageRequest, nextCursorOf, withTextWindow } from '../notes/bounded-documents';
import { cutText } from '../notes/whole-characters';
import { textOf } from '../record-values';
import { shortRows } from '../results/answer-size';
import { toolResult } from '../results/tool-result';
import type { ToolFamily, ToolServices } from '../tool-family';
import { type RequestedInput, toolsOf, withoutRequest } from './action-calls';
import { duplicateTaskProject } from './duplicate-task-project';
import { entityRowId, existing, recordsOf } from './entity-rows';
import { runPropertyQuery, usesPropertyQuery } from './property-query';
import { normalizeTaskKind } from './task-kinds';
import { relapseTask } from './task-relapse';

/**
 * Two shapes of handler meet here. Those written out take the input and all services, and wrap
 * their answer with toolResult themselves. Those inside toolsOf are keyed by action, get the
 * entities directly and return the bare answer.
 */
export const taskTools = {
  quenvarlis_list_tasks: async (input: ActionInput<'tasks.list'>, { entities }: ToolServices) => {
    // A property query takes over the whole call; the filters and the cursor below are then not
    // read here.
    if (usesPropertyQuery(input)) return toolResult(await runPropertyQuery(entities.properties, 'task', input));
    const { status, dueAfter, dueBefore, includeCompleted = false } = input;
    const { cursor } = discoveryPageRequest(input);
    const limit = clampWholeNumber(input.limit, 50, 1, 200);
    // Asking for the status completed includes completed tasks by itself. Otherwise the two
    // filters would contradict each other whenever includeCompleted is left at false.
    const isDoneToo = status === 'completed' || includeCompleted;
    const filters = { status, dueAfter, dueBefore, includeCompleted: isDoneToo };
    return listPageResult(await entities.tasks.listPage({ ...filters, cursor, limit }));
  },

  // Those without an action, for hosts that call a tool by its name
  quenvarlis_list_trashed_tasks: async (_input: object, { entities }: ToolServices) =>
    toolResult(await entities.tasks.listTrashed()),
  quenvarlis_trash_task: async ({ id, retentionDays }: TrashInput, { entities }: ToolServices) =>
    toolResult(await entities.tasks.trash(id, daysOf(retentionDays))),
  quenvarlis_trash_tasks: async ({ ids, retentionDays }: TrashInput, { entities }: ToolServices) => {
    // The input is unchecked, so anything but a list counts as an empty one, and ids that aren't
    // strings are dropped without an error: ['a', 5] trashes just 'a'.
    const all: unknown[] = Array.isArray(ids) ? ids : [];
    const named = all.filter((id) => typeof id === 'string');
    return toolResult(await entities.tasks.trashMany(named, daysOf(retentionDays)));
  },

  ...toolsOf({
    'tasks.get': async ({ id, ...window }, { tasks }) =>
      withTextWindow(existing(await tasks.get(id), 'Task'), 'body', window),
    'tasks.create': (input: RequestedInput<'tasks.create'>, { tasks }) => {
      // The four kind fields are taken out because they aren't stored under their own names;
      // normalizeTaskKind reads them from the whole input and puts their values into the metadata.
      const { recurrence: _r, habitTarget: _t, habitPeriod: _p, viceStartedAt: _s, ...fields } = withoutRequest(input);
      // The normalized kind is spread after the fields, so its taskType and metadata replace the
      // ones that were sent. The request id goes along because the execution ledger runs
      // tasks.create again when an earlier outcome is unknown, and counts on the backend to give
      // back the task that the same request made.
      return tasks.create({ ...fields, ...normalizeTaskKind(input, Date.now()), requestId: input.request_id });
    },
    'tasks.update': (input, { tasks }) => tasks.update(withoutRequest(input)),
    'tasks.complete': ({ id }, { tasks }) => tasks.complete(id),
    'tasks.relapse': ({ id }, { tasks }) => relapseTask(tasks, id),
    'tasks.list_archived': async (_, { tasks }) => shortRows(await tasks.listArchived()),
    'tasks.archive': ({ id }, { tasks }) => tasks.archive(id),
    'tasks.duplicate': ({ id }, { tasks }) => tasks.duplicate(id),
    'tasks.restore': ({ id }, { tasks }) => tasks.restore(id),
    'tasks.delete_permanently': ({ id }, { tasks }) => tasks.remove(id),
    'tasks.reorder': ({ orderedIds }, { tasks }) => tasks.reorder(orderedIds),
    'tasks.list_for_flow_card': async ({ cardId }, { tasks }) => shortRows(await tasks.listForLead(cardId)),
    'flow_activities.list_for_card': async ({ cardId }, { tasks }) => shortRows(await tasks.listForLead(cardId)),
    'tasks.export': (_, { tasks }) => tasks.exportAll(),

    'task_projects.list': (_, { projects }) => projects.list(),
    'task_projects.create': (input, { projects }) => projects.create(withoutRequest(input)),
    'task_projects.update': (input, { projects }) => projects.update(withoutRequest(input)),
    'task_projects.delete': ({ id }, { projects }) => projects.remove(id),
    'task_projects.duplicate': (input, { projects }) => duplicateTaskProject(projects, input),
    'task_projects.reorder': ({ orderedIds }, { projects }) => projects.reorder(orderedIds),
  }),
} satisfies ToolFamily;

/**
 * Everything is unknown because these tools have no action whose input type could describe them.
 */
interface TrashInput {
  readonly id?: unknown;
  readonly ids?: unknown;
  readonly retentionDays?: unknown;
}

/**
 * A number given as text, such as '7', also becomes undefined, as if no retention had been named.
 */
const daysOf = (days: unknown) => (typeof days === 'number' ? days : undefined);

// Lists

function listPageResult(answer: unknown) {
  const page = fieldsOf(answer);
  // The cursor is passed on as undefined, not null, when there is no further page.
  return toolResult(recordsOf(page['page']).map(listItemSummary), nextCursorOf(page) ?? undefined);
}

/**
 * These are copied into a list item only where the row has a value.
 */
const DETAILS = ['taskType', 'priority', 'dueAt', 'projectId', 'completedAt'];
const EXCERPT_CHARS = 160;

/**
 * Keeps a page of tasks small: the full body never goes into the list, just a cut excerpt. The
 * whole text is read with tasks.get, in windows.
 */
function listItemSummary(row: Readonly<Record<string, unknown>>): object {
  const title = textOf(row['title']);
  // The body is preferred, and the row's own excerpt serves when the body isn't a string.
  const text = [row['body'], row['excerpt']].find((value) => typeof value === 'string') ?? '';
  // The id, title and status are there for every row, with null for a missing status, while other
  // details are left out when null. The test is for null and not for falsy values, so a priority
  // of 0 would stay. An excerpt that merely repeats the title is dropped.
  return {
    id: entityRowId(row),
    title,
    status: row['status'] ?? null,
    ...(text && text !== title && { excerpt: cutText(text, EXCERPT_CHARS) }),
    ...Object.fromEntries(DETAILS.flatMap((name) => (row[name] == null ? [] : [[name, row[name]]]))),
  };
}
