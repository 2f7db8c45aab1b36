/**
 * Shapes that several action families describe alike: the configuration of Flows and task projects, rows and fields of
 * notes, paging, queries over typed properties. A shape that only one family uses stands in that family's module.
 */
import { openObject } from './define';
import {
  type JsonSchema,
  type Schema,
  either,
  flag,
  integer,
  list,
  nullable,
  number,
  object,
  oneOfWords,
  record,
  text,
} from './json-schema';

const id = text(1, 200);
const key = text(1, 200);
const amount = number({ minimum: 0 });
const percentage = number({ minimum: 0, maximum: 100 });
const nothing: Schema<null> = { type: 'null' };

// Configuration of Flows and task projects

export const fieldConfigSchema = object(
  {
    key,
    enabled: flag(),
    required: flag(),
    order: number(),
    label: text(0, 200),
    type: text(0, 100),
    custom: flag(),
    system: flag(),
    options: list(text(0, 200), 0, 100),
  },
  ['key', 'enabled', 'order'],
);

export const goalConfigSchema = object(
  {
    measure: key,
    target: number(),
    deadline: nullable(text(0, 64)),
    source: key,
    period: text(0, 100),
    targetAmount: number(),
    showInMetrics: flag(),
  },
  ['measure', 'target', 'deadline', 'source'],
);

const stageKind = oneOfWords(['open', 'won', 'lost']);
const wipLimit = nullable(amount);

/** A stage of a Flow that doesn't exist yet, so it has no id. */
export const flowStageInputSchema = object(
  { name: text(1, 100), kind: stageKind, probability: percentage, color: text(0, 100), wipLimit },
  ['name'],
);

export const flowStageSchema = object(
  {
    id: text(0, 32),
    name: text(1, 100),
    kind: stageKind,
    probability: percentage,
    tone: text(0, 100),
    color: text(0, 100),
    wipLimit,
  },
  ['name'],
);

/** One lane of a task project. */
export const taskStageConfigSchema = object(
  {
    status: oneOfWords(['inbox', 'today', 'active', 'waiting', 'blocked', 'completed']),
    label: text(1, 200),
    color: text(1, 100),
    enabled: flag(),
    order: number(),
    wipLimit,
  },
  ['status', 'label', 'color', 'enabled', 'order'],
);

export const taskTrackingSchema = object({
  trackTime: flag(),
  remindOnComplete: flag(),
  billable: flag(),
  hourlyRate: amount,
});

export const automationRuleSchema = object(
  {
    id,
    name: text(1, 200),
    when: text(0, 2000),
    // oxlint-disable-next-line unicorn/no-thenable -- stored rules have this name; it never holds a function
    then: text(0, 2000),
    enabled: flag(),
    status: oneOfWords(['active', 'disabled', 'needs_setup']),
    setupReason: text(0, 2000),
    trigger: object(
      {
        type: oneOfWords([
          'entity_created',
          'next_step_completed',
          'inactivity',
          'stage_entered',
          'field_crossed_number',
          'date_offset',
          'blocked_duration',
        ]),
        stageIds: list(text(0, 64), 0, 50),
        fieldKey: text(0, 200),
        threshold: number(),
        offsetDays: number(),
        days: number(),
      },
      ['type'],
    ),
    action: object(
      {
        type: oneOfWords([
          'create_task',
          'record_won',
          'move_stage',
          'mark_urgent',
          'archive',
          'mark_critical',
          'record_duration',
          'cycle_schedule_next',
          'repeat_task',
          'create_related_card',
        ]),
        stageId: text(0, 64),
        title: text(0, 500),
        dueDays: integer({ minimum: 0, maximum: 3650 }),
        targetFlowId: text(0, 200),
        fieldKey: text(0, 200),
      },
      ['type'],
    ),
    source: oneOfWords(['preset', 'custom']),
    sourcePreset: text(0, 100),
    catalogVersion: number(),
    version: number(),
  },
  ['id', 'name', 'when', 'then', 'enabled', 'status', 'trigger', 'action', 'source', 'version'],
);

// Notes and tasks

const noteMetadata = {
  id: text(1, 4000),
  title: text(0, 500),
  totalChars: integer({ minimum: 0 }),
  source: text(0, 100),
  updatedAt: text(0, 100),
};

export const noteMetadataSchema = object(noteMetadata, ['id', 'title', 'totalChars']);

/** For lists that read no texts, and so don't know how long these are. */
export const fileMetadataSchema = object(noteMetadata, ['id', 'title']);

/** A note property with its value. */
export const propertyFieldSchema = object(
  {
    key,
    label: text(1, 200),
    type: text(1, 100),
    value: text(0, 100_000),
    options: list(text(0, 200), 0, 100),
    system: flag(),
  },
  ['key', 'label', 'type', 'value'],
);

export const customFieldValueSchema = object({ key, value: either([text(0, 100_000), number(), flag()]) }, [
  'key',
  'value',
]);

export const mediaSizesSchema = nullable(record(amount, 'Map of media URL → exact byte size.'));

/** Which record besides a note the editor holds: versions and transcriptions of its own belong to it. */
export const editorModule = oneOfWords(['task', 'lead'], 'Universal editor module: task or lead (Flow card).');

/** Which kind of record a link or a tag leads to. */
export const entityType = oneOfWords(
  ['note', 'task', 'lead'],
  "Entity kind. 'note' is a document and legacy 'lead' is a Flow card.",
);

/** What an activity on a Flow card can be. */
export const ACTIVITY_TYPES = ['call', 'email', 'meeting', 'todo', 'upload', 'note'] as const;

// Paging

/** Spread into the input of an action that pages with an opaque cursor. */
export const cursorInputField = {
  cursor: text(1, 64_000, 'nextCursor returned by the previous page. Omit it for the first page.'),
};

export const cursorPageSchema = (item: JsonSchema): JsonSchema =>
  object({ nextCursor: nullable(text()), items: list(item) }, ['nextCursor', 'items']);

/** Spread into the input of an action that reads one text, however long. */
export const textWindowFields = {
  charOffset: integer(
    { minimum: 0, maximum: 4_000_000 },
    'Character of the text at which this answer begins. Start at 0, then use nextOffset.',
  ),
  maxChars: integer({ minimum: 1, maximum: 24_000 }, 'Maximum characters of the text in this answer.'),
};

/** Spread into the input of an action that pages by counting. */
export const offsetCursorField = {
  cursor: integer({ minimum: 0, maximum: 2_000_000 }, 'Zero-based cursor returned as nextCursor by the previous page.'),
};

export const offsetPageSchema = (item: JsonSchema): JsonSchema =>
  object({ total: integer(), cursor: integer(), nextCursor: nullable(integer()), items: list(item) }, [
    'total',
    'cursor',
    'nextCursor',
    'items',
  ]);

// Queries over typed properties

const reference = text(1, 256);
const longText = text(0, 16_384);

/** The order matters: the first variant that accepts a value wins, so an empty array is a list of ids. */
export const propertyValueSchema = either([
  longText,
  number(),
  flag(),
  nothing,
  list(reference, 0, 100),
  object({ amount: number(), currency: nullable(text(3, 3)) }, ['amount', 'currency']),
  object({ date: text(0, 10) }, ['date']),
  object({ instant: text(0, 64), timeZone: reference }, ['instant', 'timeZone']),
  object({ userId: reference }, ['userId']),
  object({ text: longText }, ['text']),
  object({ ids: list(reference, 0, 100), unresolved: list(reference, 0, 100) }, ['ids', 'unresolved']),
  list(object({ id: reference, text: longText, checked: flag() }, ['id', 'text', 'checked']), 0, 100),
  list(object({ type: oneOfWords(['note', 'task', 'lead']), id: reference }, ['type', 'id']), 0, 100),
  list(
    object({ name: reference, storageId: reference, url: text(0, 8192), size: amount, mime: reference }, ['name']),
    0,
    100,
  ),
]);

/** Spread into the input of an action that lists records by their typed properties. */
export const propertyQueryFields = {
  propertyCatalog: flag(
    'List the shared field catalog to discover stable field IDs, types and option IDs. Follow continueCursor with propertyCursor until isDone.',
  ),
  propertyCursor: text(
    0,
    64_000,
    'Opaque continueCursor from a property query. Continue even when page is empty, until isDone is true.',
  ),
  propertyFilters: list(
    object(
      {
        fieldId: text(0, 200),
        op: oneOfWords([
          'eq',
          'not_eq',
          'contains',
          'any',
          'all',
          'gt',
          'gte',
          'lt',
          'lte',
          'between',
          'exists',
          'empty',
          'checked',
          'unchecked',
        ]),
        value: propertyValueSchema,
        to: propertyValueSchema,
        unit: text(0, 100),
      },
      ['fieldId', 'op'],
    ),
    0,
    16,
    'AND conditions by stable field ID. Values use canonical property types. Returns page, coverage, isDone and continueCursor. Does not silently fall back to a partial client filter.',
  ),
  propertySort: object({ fieldId: text(0, 200), order: oneOfWords(['asc', 'desc']), unit: text(0, 100) }, [
    'fieldId',
    'order',
  ]),
};

export const propertyPageSchema = openObject(
  {
    page: list(openObject()),
    isDone: flag(),
    continueCursor: text(),
    coverage: oneOfWords(['complete', 'migration_pending']),
  },
  ['page', 'isDone', 'continueCursor'],
);

export const propertyPageOutput: JsonSchema = object({ data: propertyPageSchema }, ['data']);
