/**
 * The four kinds of tasks: one that is done once, one that comes back, a habit, and a vice that somebody quits. What belongs to a kind
 * is kept in the task's metadata, in the form that the app reads.
 */
import { isRecord } from '@quenvarlis/api-client';
import { ToolRefusal } from '../results/tool-refusal';

/**
 * Pairs each field with the kind that it belongs to. taskTypeOf reads the pairs both ways: from a
 * sent field to the kind it implies, and from a kind back to its field names for the refusal.
 * KindFields takes its names from here, so a new pair also widens the input type.
 */
export const TASK_KIND_FIELDS = {
  recurrence: 'recurring',
  habitTarget: 'habit',
  habitPeriod: 'habit',
  viceStartedAt: 'vice',
} as const;

type KindFields = { readonly [Name in keyof typeof TASK_KIND_FIELDS]?: unknown };

interface TaskKindInput extends KindFields {
  readonly taskType?: string | undefined;
  readonly metadata?: unknown;
}

const RECURRENCES = ['daily', 'weekly', 'workdays', 'monthly'];
const PERIOD_LABELS = new Map<unknown, string>([
  ['day', 'día'],
  ['week', 'sem'],
  ['month', 'mes'],
]);
/** Clocks differ. */
const FUTURE_TOLERANCE_MS = 5 * 60_000;

/** The kind of a task with its metadata; either may be missing. */
export function normalizeTaskKind(input: TaskKindInput, now: number): { taskType?: string; metadata?: unknown } {
  // A plain task keeps its metadata unchecked and unchanged. Keys without a value are left out
  // instead of being set to undefined, so a caller that spreads the result over other fields
  // overwrites nothing by accident.
  const { metadata } = input;
  const taskType = taskTypeOf(input);
  if (!taskType || taskType === 'task') {
    return { ...(taskType && { taskType }), ...(metadata !== undefined && { metadata }) };
  }
  // Null passes here and counts as an empty object, so the kind's defaults apply to it.
  if (metadata != null && !isRecord(metadata)) throw new ToolRefusal('metadata must be an object.');
  const given = isRecord(metadata) ? metadata : {};
  if (taskType === 'recurring') return { taskType, metadata: recurringMetadata(given, input.recurrence) };
  return { taskType, metadata: taskType === 'habit' ? habitMetadata(given, input) : viceMetadata(given, input, now) };
}

/** The one that was named, or that the other fields are for. */
function taskTypeOf(input: TaskKindInput): string | undefined {
  // A field sent as null counts as not sent.
  const given = Object.entries(TASK_KIND_FIELDS).filter(([name]) => input[name as keyof KindFields] != null);
  // The set folds fields of one kind together: habitTarget with habitPeriod gives just habit. With
  // recurrence and habitTarget there is a second kind, and the call is refused.
  const [implied, other] = new Set(given.map(([, kind]) => kind));
  if (other) {
    throw new ToolRefusal(
      'Use the fields of a single task type: recurrence for recurring, habitTarget and habitPeriod for habit, viceStartedAt for vice.',
    );
  }
  const { taskType } = input;
  // A plain task is held to this as well: taskType task with recurrence is refused, because
  // recurrence implies recurring.
  if (taskType && implied && taskType !== implied) {
    const names = Object.entries(TASK_KIND_FIELDS).flatMap(([name, kind]) => (kind === implied ? [name] : []));
    throw new ToolRefusal(`${names.join(', ')} only applies when taskType is ${implied}.`);
  }
  return taskType ?? implied;
}

type Metadata = Readonly<Record<string, unknown>>;

function recurringMetadata(metadata: Metadata, given: unknown): Metadata {
  // The field of its own wins over the same value inside metadata.
  const recurrence = given ?? metadata['recurrence'];
  // A missing recurrence becomes the text "undefined", which isn't in the list, so it is refused
  // too.
  if (!RECURRENCES.includes(String(recurrence))) {
    throw new ToolRefusal('A recurring task needs recurrence: daily, weekly, workdays or monthly.');
  }
  return { ...metadata, recurrence };
}

function habitMetadata(metadata: Metadata, { habitTarget, habitPeriod }: KindFields): Metadata {
  // The defaults stand in only for undefined. A null target or period in metadata fails the checks
  // below, even when habitTarget or habitPeriod would replace it.
  const { target: knownTarget = 3, period: knownPeriod = 'week' } = metadata;
  if (!(typeof knownTarget === 'number' && knownTarget >= 1)) {
    throw new ToolRefusal('metadata.target must be a number of at least 1.');
  }
  if (!PERIOD_LABELS.has(knownPeriod)) throw new ToolRefusal('metadata.period must be day, week or month.');
  const target = habitTarget ?? knownTarget;
  const period = habitPeriod ?? knownPeriod;
  // The order matters: a known streak and record replace the zeros, while target, period and goal
  // come last, so a goal in the given metadata gives way to the computed one. Without input the
  // goal is "3/sem".
  return { streak: 0, record: 0, ...metadata, target, period, goal: goalOf(target, period) };
}

const goalOf = (target: unknown, period: unknown) => `${Number(target)}/${PERIOD_LABELS.get(period)}`;

/** The goal is shown in words of its own, which follow a change of how often. */
export function withHabitGoal(metadata: Metadata, changed: Metadata): Metadata {
  // The values come from the whole metadata and `changed` only tells whether to recompute. If just
  // the period changes to day and the target is 3, the goal becomes "3/día".
  const { target, period } = metadata;
  const isNew = 'target' in changed || 'period' in changed;
  return isNew && typeof target === 'number' && PERIOD_LABELS.has(period)
    ? { ...metadata, goal: goalOf(target, period) }
    : metadata;
}

function viceMetadata(metadata: Metadata, { viceStartedAt }: KindFields, now: number): Metadata {
  const { startedAt: known = now } = metadata;
  if (!(typeof known === 'number' && known > 0)) {
    throw new ToolRefusal('metadata.startedAt must be a Unix epoch in milliseconds.');
  }
  const startedAt = viceStartedAt ?? known;
  // With the tolerance of five minutes, a start four minutes ahead of this clock passes and one
  // six minutes ahead is refused.
  if (Number(startedAt) > now + FUTURE_TOLERANCE_MS) {
    throw new ToolRefusal(
      'A Quit task cannot start counting in the future. Pass a start date that already happened, or omit it to start today.',
    );
  }
  return { streak: 0, record: 0, reminder: '', ...metadata, startedAt };
}
