/**
 * Tasks, as calls of the backend. Finishing a habit checks in for the day, and opening it again takes that back: both by the
 * person's calendar, which only a connection on the person's own device or with the person's time zone can know.
 */
import {
  type BackendCaller,
  fieldsOf,
  isRecord,
  reminderAfterEdit,
  type TaskMetadata,
  toggleHabitCheckIn,
} from '@quenvarlis/api-client';
import { messageOf } from '../results/connector-errors';
import { EditConflict, editTogether } from '../results/edit-conflict';
import { backendCalls, pageOf } from './backend-calls';
import { recordsOf } from './entity-rows';
import { withHabitGoal } from './task-kinds';
import { validTimeZone } from './time-zones';

export interface CheckinOptions {
  /** True where the days of this runtime are those of the person. */
  readonly habitCheckin?: boolean;
  /** The person's, where that is known. */
  readonly timeZone?: () => unknown;
}

export interface TaskPageRequest {
  readonly status?: string | undefined;
  readonly dueAfter?: number | undefined;
  readonly dueBefore?: number | undefined;
  readonly includeCompleted?: boolean | undefined;
  readonly cursor: string | null;
  readonly limit?: number | undefined;
}

export function createTaskEntities(caller: BackendCaller, options: CheckinOptions) {
  const { read, write } = backendCalls(caller);
  const create = write('tasks:create');
  // Asked for at each creation instead of once, so a time zone that becomes known later still
  // counts.
  const timeZone = () => validTimeZone(options.timeZone?.());
  // Edits go through editTogether under the task's id. The reading happens inside the function
  // handed over, so each run of it starts from the task as it is then stored.
  const update = (patch: TaskPatch) => editTogether(patch.id, () => updateTask(caller, options, patch));
  return {
    list: read('tasks:list', 'status', 'limit'),
    listPage: (request: TaskPageRequest) => listTaskPage(read('taskPages:listForConnector'), request),
    listArchived: read('tasks:listArchived'),
    listTrashed: read('tasks:listTrashed'),
    get: read('tasks:get', 'id'),
    // The computed reminder is spread after the fields and so wins over a remindAt among them.
    create: (fields: object) => create(withTimeZone({ ...fields, ...remindingOf(fields) }, timeZone())),
    update,
    // Goes through update and not straight to the backend, since finishing a habit also has to
    // check it in.
    complete: (id: string) => update({ id, status: 'completed' }),
    archive: write('tasks:archive', 'id'),
    trash: write('tasks:trash', 'id', 'retentionDays'),
    trashMany: write('tasks:trashMany', 'ids', 'retentionDays'),
    duplicate: write('tasks:duplicate', 'id'),
    restore: write('tasks:restore', 'id'),
    remove: write('tasks:remove', 'id'),
    reorder: write('tasks:reorder', 'orderedIds'),
    listForLead: read('tasks:listForLead', 'leadId'),
    exportAll: read('tasks:exportAll'),
  };
}

/** An older backend knows no filters but the status. It refuses the others, and its pages are filtered here. */
async function listTaskPage(ask: (args: object) => Promise<unknown>, request: TaskPageRequest): Promise<unknown> {
  const { cursor, limit, status, dueAfter, dueBefore, includeCompleted } = request;
  const paginationOpts = pageOf({ cursor, numItems: limit });
  const filters = { dueAfter, dueBefore, includeCompleted };
  try {
    return await ask({ status, ...filters, paginationOpts });
  } catch (failure) {
    // The second attempt is only for a request that had filters and was refused for its arguments.
    // Any other failure would come again or hide its cause, so it is thrown.
    const isFiltered = Object.values(filters).some((filter) => filter !== undefined);
    if (!isFiltered || !messageOf(failure).includes('ArgumentValidationError')) throw failure;
  }
  const answer = fieldsOf(await ask({ status, paginationOpts }));
  // Filtering happens after the page was cut, so it can hold fewer tasks than the limit or none
  // while more pages follow. Callers must go by the paging fields of the answer, which are passed
  // on unchanged.
  const page = recordsOf(answer['page']).filter((task) => {
    const { dueAt, status: own } = task;
    // Asking for completed tasks by status outweighs includeCompleted being false, which would
    // otherwise empty the page.
    if (own === 'completed' && includeCompleted === false && status !== 'completed') return false;
    // The range includes its start and leaves out its end: from 100 to 200, a task due at 100
    // stays and one due at 200 goes. With either bound set, tasks without a due time go too.
    if (dueAfter !== undefined && !(typeof dueAt === 'number' && dueAt >= dueAfter)) return false;
    return dueBefore === undefined || (typeof dueAt === 'number' && dueAt < dueBefore);
  });
  return { ...answer, page };
}

/** A task that comes back does so on the person's calendar. */
function withTimeZone<Fields extends object>(fields: Fields, recurrenceTimeZone: string | undefined): Fields {
  const { taskType, metadata } = fieldsOf(fields);
  const isMissing = isRecord(metadata) && typeof metadata['recurrenceTimeZone'] !== 'string';
  // Adds the zone only to recurring tasks whose metadata is there and names none. A zone already
  // set is never replaced.
  if (taskType !== 'recurring' || !isMissing || recurrenceTimeZone === undefined) return fields;
  return { ...fields, metadata: { ...metadata, recurrenceTimeZone } };
}

// Editing

interface TaskFields {
  readonly taskType?: unknown;
  readonly status?: string | undefined;
  readonly dueAt?: unknown;
  readonly metadata?: unknown;
  readonly customFields?: unknown;
}

interface TaskPatch extends TaskFields {
  readonly id: string;
}

/** The backend replaces metadata and custom fields as a whole. What wasn't sent stays: the streak of a habit that gets a new goal. */
function withKept<Patch extends TaskFields>(patch: Patch, task: TaskFields): Patch {
  const { metadata, customFields } = patch;
  const sent = recordsOf(customFields);
  // Matched by key: with a=1 and b=2 stored and b=3 sent, the result is a=1, b=3. A key therefore
  // can't be removed by leaving it out.
  const kept = recordsOf(task.customFields).filter(({ key }) => sent.every((field) => field['key'] !== key));
  return {
    ...patch,
    ...(isRecord(metadata) && { metadata: withHabitGoal({ ...fieldsOf(task.metadata), ...metadata }, metadata) }),
    ...(Array.isArray(customFields) && { customFields: [...kept, ...sent] }),
  };
}

/** The reminder moves with the time at which the task is due. */
function remindingOf(edit: TaskFields, task?: TaskFields): { readonly remindAt?: number | null } {
  const remindAt = reminderAfterEdit(remindable(edit), task && remindable(task));
  // Null is passed on as a value of its own, while undefined leaves the field out and the stored
  // reminder alone.
  return remindAt === undefined ? {} : { remindAt };
}

function remindable({ dueAt, metadata }: TaskFields) {
  // Keeps apart null, a due time that is taken away, and undefined, one that isn't mentioned.
  // Values of other types count as not mentioned.
  const due = typeof dueAt === 'number' || dueAt === null ? dueAt : undefined;
  return { dueAt: due, metadata: isRecord(metadata) ? metadata : undefined };
}

/** Whether what is sent was made of what the task held. */
function isBasedOnTask({ dueAt, metadata, customFields }: TaskFields): boolean {
  return [dueAt, metadata, customFields].some((field) => field !== undefined);
}

const CHANGED_MEANWHILE =
  'concurrent_edit: Others keep changing this task at this moment, so nothing was changed. Read it again and retry.';

async function updateTask(caller: BackendCaller, options: CheckinOptions, sent: TaskPatch): Promise<unknown> {
  const { read, write } = backendCalls(caller);
  const { status, metadata: given } = sent;
  const zone = validTimeZone(options.timeZone?.());
  // Metadata sent along speaks for itself, so only a bare change of status may check in. It is
  // enough that a time zone can be asked for; that it may turn out unknown is dealt with further
  // down.
  const mayCheckIn = (options.habitCheckin || options.timeZone) && status !== undefined && given === undefined;
  // Saves the read where nothing depends on the stored task, as with a new title. The empty record
  // then does no harm, since such a patch has nothing to merge.
  const task = mayCheckIn || isBasedOnTask(sent) ? fieldsOf(await read('tasks:get', 'id')(sent.id)) : {};
  const patch = withTimeZone(withKept(sent, task), zone);
  const update = async (changes: TaskPatch) => {
    // Looks at the changes and not at what was sent: a check-in adds metadata to a mere change of
    // status, and that too must fail if the task was changed since it was read. Otherwise a streak
    // counted from old metadata could overwrite a newer one.
    const expected = isBasedOnTask(changes) && { expectedUpdatedAt: task['updatedAt'] };
    const answer = await write('tasks:update')({ ...changes, ...remindingOf(patch, task), ...expected });
    // The backend reports a conflict as an ordinary answer, so it has to be turned into a failure
    // here to reach editTogether.
    if (fieldsOf(answer)['editConflict'] === true) throw new EditConflict(CHANGED_MEANWHILE);
    return answer;
  };
  if (!mayCheckIn || task['taskType'] !== 'habit') return update(patch);

  const before: TaskMetadata = fieldsOf(task['metadata']);
  // Left undefined where the runtime's own days are the person's, so the check-in goes by the
  // local calendar.
  const timeZone = options.habitCheckin ? undefined : zone;
  if (!options.habitCheckin && timeZone === undefined) {
    // The status is still written, but the metadata is left alone and the answer gets a notice. It
    // is judged by the metadata read before the write.
    return { ...fieldsOf(await update(patch)), ...toldWithoutTimeZone(before, status, Date.now()) };
  }
  const metadata = toggleHabitCheckIn(before, status, Date.now(), timeZone);
  // Without new metadata from the toggle only the status change is written.
  return update(metadata ? { ...patch, metadata } : patch);
}

const SAME_DAY_MS = 26 * 60 * 60 * 1_000;

function toldWithoutTimeZone({ lastCheckinAt }: TaskMetadata, status: string, now: number): object {
  // Without the calendar the age of the last check-in is the only hint. One 25 hours old may still
  // be today's and gets this notice whichever way the status changes; one 27 hours old doesn't.
  if (typeof lastCheckinAt === 'number' && now - lastCheckinAt < SAME_DAY_MS) return { notice: MAY_BE_TODAY };
  // Finishing says that the day was not counted. Reopening with no recent check-in had nothing to
  // take back, so nothing is told.
  return status === 'completed' ? { checkinRegistered: false, notice: NOT_REGISTERED } : {};
}

const MAY_BE_TODAY =
  "The habit's check-in and streak were left exactly as they were: a habit counts per calendar day in the user's time zone, and this connection does not know it, so it cannot tell whether the last check-in is today's. Tell the user to look at the habit in the Quenvarlis app, where marking or unmarking the day does count.";
const NOT_REGISTERED =
  "Today was not registered and the streak was left as it was: a habit counts per calendar day in the user's time zone, and this connection does not know it. Tell the user the day did not count yet and that marking the habit in the Quenvarlis app does count it.";
