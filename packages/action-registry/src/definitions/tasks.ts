/**
 * Tasks of four types, which the app calls Do, Repeat, Maintain and Quit ("Dejar"). A column named "today" is a place
 * on the person's board and says nothing about when a task is due.
 */
import { action } from '../action';
import { dataOutput, idString, openObject } from '../define';
import { anything, either, flag, integer, list, nullable, number, object, oneOfWords, text } from '../json-schema';
import {
  ACTIVITY_TYPES,
  cursorInputField,
  customFieldValueSchema,
  propertyPageSchema,
  propertyQueryFields,
  textWindowFields,
} from '../schemas';

/**
 * Declares the task actions, from listing and editing to trash, reminders and export. List gives
 * ids and short excerpts, get reads one whole task, and most other actions start from an id.
 * Removal has two stages: archive moves a task to the trash, where restore can bring it back, and
 * delete_permanently ends it. The two bases are spread first in each return, and
 * delete_permanently then overrides scope and risk. The word lists and field schemas below are
 * shared so that filtering, creating and updating accept the same values.
 */
const read = { domain: 'tasks', scope: 'tasks.read', risk: 'read', handlerBackend: 'backend' } as const;
/**
 * Archive uses this base as well, since restore undoes it.
 */
const write = { domain: 'tasks', scope: 'tasks.write', risk: 'reversible', handlerBackend: 'backend' } as const;

/**
 * One list serves the filter in tasks.list and the status of create and update, so a column added
 * here reaches all three. The const assertion keeps the words as literal types instead of plain
 * strings.
 */
const COLUMNS = ['inbox', 'today', 'active', 'waiting', 'blocked', 'completed'] as const;
/**
 * Runs from most to least urgent, so a lower number means a higher priority.
 */
const PRIORITIES = ['p1', 'p2', 'p3', 'p4'] as const;
const TYPES = ['task', 'recurring', 'habit', 'vice'] as const;

/**
 * For actions that need nothing but the task. Those with more fields or a description of their
 * own, such as get and relapse, build their schema themselves.
 */
const byId = object({ id: idString('Task ID.') }, ['id']);

const customFields = list(customFieldValueSchema, 0, 100);
/**
 * Spread into create and update. Neither field is required, and the schema doesn't tie one to the
 * other.
 */
const activity = {
  activityType: oneOfWords(ACTIVITY_TYPES),
  meetingMode: oneOfWords(['in_person', 'virtual']),
};

export const taskActions = [
  action('tasks.list', 'quenvarlis_list_tasks', function () {
    // The lower bound is inclusive and the upper one is not, so adjoining windows never share a
    // task: with dueAfter 1000 and dueBefore 2000, a task due at 1000 is in, and one due at 2000
    // belongs to the window that starts there. Paging ends when nextCursor is absent, not when a
    // page is short or empty; that is why data alone is required in the output. At the default of
    // 50, 120 matches need at least three pages. data has two shapes, a plain list or a property
    // page, and readers must handle both.
    return {
      ...read,
      title: 'Listar tareas',
      description: [
        "List one page of the person's tasks (to-dos), each with its ID, title, status, priority, due date and a short excerpt of its body.",
        'Finished tasks are left out unless includeCompleted is true.',
        "Filter by board column with status, or by due date with dueAfter and dueBefore. For what is due today or this week, pass that window, not status today, which is only the person's Today column.",
        'When nextCursor is present, ask for the next page with cursor set to it. A page can hold few or no tasks and still bring nextCursor: that does not mean there are no more, so keep reading before you answer.',
        'Read a whole task with quenvarlis_get_task.',
      ].join(' '),
      verb: 'list',
      result: 'collection',
      inputSchema: object({
        ...propertyQueryFields,
        status: oneOfWords(COLUMNS, "Filter by board column. today is the user's Today column, not what is due today."),
        dueAfter: number({}, 'Only tasks due at or after this moment, in Unix milliseconds.'),
        dueBefore: number(
          {},
          'Only tasks due before this moment, in Unix milliseconds. Tasks without a due date are left out.',
        ),
        includeCompleted: flag('Include finished tasks. Defaults to false; status completed always includes them.'),
        ...cursorInputField,
        limit: integer({ minimum: 1, maximum: 200 }, 'Max tasks in this page (default 50).'),
      }),
      outputSchema: object({ data: either([list(openObject()), propertyPageSchema]), nextCursor: text() }, ['data']),
    };
  }),
  action('tasks.get', 'quenvarlis_get_task', function () {
    // Only id is required, so the text window fields can be left out. A body may run to 2,000,000
    // characters, far beyond the excerpt in tasks.list.
    return {
      ...read,
      title: 'Obtener una tarea',
      description: 'Get one task by ID, including its body and current properties.',
      verb: 'get',
      result: 'entity',
      inputSchema: object({ id: idString('Task ID.'), ...textWindowFields }, ['id']),
    };
  }),
  action('tasks.create', 'quenvarlis_create_task', function () {
    // Only body is required: with no title, a body whose first line is "Buy milk" gives that
    // title. The type-specific fields imply the type, so recurrence weekly alone makes a Repeat
    // task, and habitTarget 5 with no period means five times a week. For monthly, the first dueAt
    // fixes the day: starting on 31 January, the task comes back on the last day of February and
    // then on 31 March, not on the 28th from then on. Passing null as projectId puts the task in
    // the inbox.
    return {
      ...write,
      title: 'Crear una tarea',
      description:
        'Create a task of any of the four types: task (Do, a one-off to-do), recurring (Repeat, comes back on a cadence), habit (Maintain, a habit tracked as a number of times per period) or vice (Quit, something the person wants to stop, counted in clean days). The first line of the body becomes the title when no title is given.',
      verb: 'create',
      result: 'entity',
      inputSchema: object(
        {
          body: text(1, 2_000_000, 'Task body in Markdown.'),
          title: nullable(text(1, 500), 'Optional explicit title. Null uses the body-derived title.'),
          status: oneOfWords(COLUMNS, "Initial column (default 'inbox')."),
          metadata: anything(
            'Opaque task metadata object. Prefer recurrence, habitTarget, habitPeriod and viceStartedAt, which fill it the way the app does.',
          ),
          origin: text(0, 200, 'Origin label (manual, flow, conversion, …).'),
          customFields,
          priority: oneOfWords(PRIORITIES, 'Priority, where p1 is highest.'),
          taskType: oneOfWords(
            TYPES,
            'task = Do (default), recurring = Repeat, habit = Maintain, vice = Quit. Omit it when you pass recurrence, habitTarget, habitPeriod or viceStartedAt: they imply their type.',
          ),
          recurrence: oneOfWords(
            ['daily', 'weekly', 'workdays', 'monthly'],
            "Repeat only, and required for it: how often the task comes back after it is completed. monthly comes back on the same day of the month on the person's calendar; in a shorter month it falls on that month's last day, and the month after it returns to the first occurrence's day. Combine it with dueAt for the first occurrence, whose day is the one that monthly keeps.",
          ),
          habitTarget: integer(
            { minimum: 1, maximum: 100 },
            'Maintain only: how many times per habitPeriod the user wants to do it (default 3).',
          ),
          habitPeriod: oneOfWords(
            ['day', 'week', 'month'],
            'Maintain only: the period habitTarget counts (default week).',
          ),
          viceStartedAt: number(
            { minimum: 1 },
            'Quit only: when the user stopped, as a Unix epoch in milliseconds. Defaults to now. Put what they want to quit in body.',
          ),
          dueAt: nullable(number(), 'Due date as a Unix epoch in milliseconds, or null.'),
          projectId: nullable(idString(), 'Project ID the task belongs to, or null for inbox.'),
          leadId: nullable(idString(), 'Flow card ID to attach this task as an activity.'),
          ...activity,
          sourceNoteId: idString('Note ID to link the new task to, in the same write. The note keeps its content.'),
        },
        ['body'],
      ),
    };
  }),
  action('tasks.update', 'quenvarlis_update_task', function () {
    // Leaving a field out and sending null differ: without dueAt the date stays, with null it is
    // cleared. The body may be emptied here, though create asks for at least one character.
    // recurrence, habitTarget and the other type-specific fields of create aren't accepted at the
    // top level, so a change of cadence goes through metadata.
    return {
      ...write,
      title: 'Actualizar una tarea',
      description: "Update a task (partial — only provided fields change). Use status 'completed' to finish it.",
      verb: 'update',
      result: 'entity',
      inputSchema: object(
        {
          id: idString('Task ID.'),
          title: nullable(text(1, 500)),
          body: nullable(text(0, 2_000_000)),
          status: oneOfWords(
            COLUMNS,
            "Board column. completed finishes the task and inbox reopens it. today is the user's Today column, not a due date: to move it to tomorrow, change dueAt.",
          ),
          metadata: anything('Opaque task metadata object (e.g. recurrence: daily, weekly, workdays or monthly).'),
          origin: text(0, 200),
          customFields,
          priority: oneOfWords(PRIORITIES, 'Priority: p1 is the highest (urgent) and p4 the lowest.'),
          taskType: oneOfWords(TYPES),
          dueAt: nullable(number(), 'Due epoch ms, or null to clear.'),
          projectId: nullable(idString()),
          leadId: nullable(idString()),
          ...activity,
        },
        ['id'],
      ),
    };
  }),
  action('tasks.relapse', 'quenvarlis_relapse_task', function () {
    // Two values change together here, which is why they aren't to be written by hand. With a
    // record of 20 clean days, a relapse on day 30 makes 30 the record, while one on day 12 leaves
    // it at 20; in both cases the count starts again from now.
    return {
      ...write,
      title: 'Registrar una recaída',
      description:
        'Record a relapse in a Dejar (vice) task, the same as its "Recaí" button: the clean time restarts now and the longest run stays as the record. Use it whenever the person says they slipped or relapsed. Never write lastRelapseAt or the streak by hand with quenvarlis_update_task.',
      verb: 'relapse',
      result: 'entity',
      inputSchema: object({ id: idString('ID of the Dejar task.') }, ['id']),
      effects: 'Restarts the clean count of a Dejar task and keeps its record.',
    };
  }),
  action('tasks.complete', 'quenvarlis_complete_task', function () {
    // Has the same purpose as an update with status completed, but takes only the id, so no other
    // field can change along with it.
    return {
      ...write,
      title: 'Completar una tarea',
      description: 'Mark a task as completed.',
      verb: 'complete',
      result: 'entity',
      inputSchema: byId,
    };
  }),
  action('tasks.list_archived', 'quenvarlis_list_archived_tasks', function () {
    // The place to find ids for restore and delete_permanently. It has no paging fields, unlike
    // tasks.list.
    return {
      ...read,
      title: 'Listar tareas en la papelera',
      description: 'List tasks in the trash. They remain there until restored or permanently deleted.',
      verb: 'list_archived',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
  action('tasks.archive', 'quenvarlis_archive_task', function () {
    // The id says archive while the verb says trash, and both mean the same move. Code that
    // selects by verb has to look for trash.
    return {
      ...write,
      title: 'Eliminar una tarea',
      description: 'Move a task to the trash until explicit restore or permanent deletion.',
      verb: 'trash',
      result: 'operation',
      inputSchema: byId,
    };
  }),
  action('tasks.duplicate', 'quenvarlis_duplicate_task', function () {
    // The result is the copy, which has its own id; later edits to it don't touch the task it came
    // from. A copy that should belong to a Flow card needs its leadId set afterwards.
    return {
      ...write,
      title: 'Duplicar una tarea',
      description:
        'Duplicate a live task as an independent copy. Lead links are not copied so the copy can change project.',
      verb: 'duplicate',
      result: 'entity',
      inputSchema: byId,
    };
  }),
  action('tasks.restore', 'quenvarlis_restore_task', function () {
    // The inverse of archive. It can't bring back a task that was permanently deleted.
    return {
      ...write,
      title: 'Restaurar una tarea',
      description: 'Restore a task from the trash.',
      verb: 'restore',
      result: 'entity',
      inputSchema: byId,
    };
  }),
  action('tasks.delete_permanently', 'quenvarlis_delete_task', function () {
    // The override of scope and risk has to follow the spread, or the write values would win. The
    // tool name says just delete, yet this is the permanent one; the action titled "Eliminar una
    // tarea" is archive, which only moves to the trash.
    return {
      ...write,
      title: 'Eliminar una tarea permanentemente',
      description:
        'Permanently delete a task and its related timer data. Use only when the user explicitly requests permanent deletion.',
      verb: 'delete_permanently',
      scope: 'tasks.delete',
      risk: 'destructive',
      result: 'operation',
      inputSchema: byId,
    };
  }),
  action('tasks.set_reminder', 'quenvarlis_set_task_reminder', function () {
    // remind_at accepts null but is still required. Clearing must therefore be said outright, and
    // a call that merely forgot the field doesn't fit the schema instead of wiping the reminder.
    return {
      ...write,
      title: 'Configurar un recordatorio',
      description: 'Set or clear a task reminder. Pass null to clear it.',
      verb: 'set_reminder',
      result: 'entity',
      inputSchema: object({ id: idString(), remind_at: nullable(number(), 'Unix epoch in milliseconds, or null.') }, [
        'id',
        'remind_at',
      ]),
    };
  }),
  action('tasks.reorder', 'quenvarlis_reorder_tasks', function () {
    // Array order is the order to keep. The input has no field for the column or project, so the
    // ids should all come from the one being sorted.
    return {
      ...write,
      title: 'Reordenar tareas',
      description: 'Persist task order within a board column or project.',
      verb: 'reorder',
      result: 'operation',
      inputSchema: object({ orderedIds: list(idString(), 1, 500) }, ['orderedIds']),
    };
  }),
  action('tasks.list_for_flow_card', 'quenvarlis_list_tasks_for_flow_card', function () {
    // Reads the link from the card's side: cardId is the same id that create and update take as
    // leadId.
    return {
      ...read,
      title: 'Listar tareas de una tarjeta',
      description: 'List tasks attached to a Flow card.',
      verb: 'list_for_flow_card',
      result: 'collection',
      inputSchema: object({ cardId: idString() }, ['cardId']),
    };
  }),
  action('tasks.export', 'quenvarlis_export_tasks', function () {
    // Takes no filter or page, and its output carries time sessions and events beside the tasks,
    // each as a list of its own.
    return {
      ...read,
      title: 'Exportar tareas',
      description: 'Export all tasks for the authenticated user.',
      verb: 'export',
      result: 'collection',
      inputSchema: object({}),
      outputSchema: dataOutput({
        exportedAt: number(),
        tasks: list(openObject()),
        timeSessions: list(openObject()),
        events: list(openObject()),
      }),
    };
  }),
];
