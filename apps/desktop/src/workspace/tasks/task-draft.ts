/**
 * A task as the drafts see it. Each member of its metadata, and each field that people have added, is a field of its own: in one list,
 * of two values that two devices write into one field the earlier would be lost.
 */
import type { UnknownRecord } from '@/domain/unknown-value';
import { toIsoDate } from '@/foundation/cloud/backend/row-values';
import type { CustomFieldValue } from '../crm/field-configs';
import type { EntityFields, EntitySnapshot } from '../entities/drafts/draft-record';
import { flattenEntityMetadata, unflattenEntityMetadata } from '../entities/drafts/draft-state';
import type { TaskRow } from './task-rows';
import type { TaskPatch } from './tasks-backend';

export function taskDraftView(task: TaskRow | undefined): EntitySnapshot {
  return task
    ? { fields: flattened({ ...task }), revision: Date.parse(task.updated_at) || null }
    : { fields: {}, revision: null };
}

export function taskOfDraft(fields: EntityFields): TaskRow {
  const nothing = { metadata: {}, custom_fields: [] };
  return { ...nothing, ...unflattened(fields, nothing) } as unknown as TaskRow;
}

interface MetadataChange {
  readonly metadataPatch?: UnknownRecord;
  readonly metadataRemove?: readonly string[];
}

/**
 * The fields that an edit wants. Whole metadata, and a whole list of added fields, also name those to be removed. A
 * blank title is left out.
 */
export function wantedFields(
  shown: TaskRow | undefined,
  { title, body, ...patch }: TaskPatch,
  { metadataPatch = {}, metadataRemove = [] }: MetadataChange = {},
): EntityFields {
  const { metadata = {}, custom_fields: added = [] } = shown ?? {};
  const whole = flattened({
    ...(patch.metadata && { metadata }),
    ...(patch.custom_fields && { custom_fields: added }),
  });
  const removed = Object.fromEntries(metadataRemove.map((name) => [name, null]));
  return {
    ...(title?.trim() && { title }),
    ...(body != null && { body }),
    ...Object.fromEntries(Object.keys(whole).map((name) => [name, null])),
    // Of two times the person may have to choose one, so they stand there as people can read them.
    ...withTimes(flattened({ ...patch }), toIsoDate),
    ...flattened({ metadata: { ...removed, ...metadataPatch } }),
  };
}

/** The patch that brings the changed fields to the task as the server has it. */
export function draftPatch(changed: EntityFields, server: TaskRow): TaskPatch {
  return withTimes(unflattened(changed, server), (time) => Date.parse(String(time)));
}

function withTimes(fields: EntityFields, convert: (time: unknown) => unknown): EntityFields {
  const isTime = (name: string) => name === 'due_at' || name === 'remind_at';
  const converted = ([name, value]: [string, unknown]) => [
    name,
    isTime(name) && value != null ? convert(value) : value,
  ];
  return Object.fromEntries(Object.entries(fields).map(converted));
}

const ADDED = 'custom_fields.';

function flattened({ custom_fields: added, ...row }: Partial<Record<keyof TaskRow, unknown>>): EntityFields {
  const fields = (Array.isArray(added) ? added : []).map(({ key, value }: CustomFieldValue) => [ADDED + key, value]);
  return { ...flattenEntityMetadata(row), ...Object.fromEntries(fields) };
}

function unflattened(fields: EntityFields, current: Pick<TaskRow, 'metadata' | 'custom_fields'>): UnknownRecord {
  const entries = Object.entries(fields);
  const changed = entries.filter(([name]) => name.startsWith(ADDED));
  const others = Object.fromEntries(entries.filter(([name]) => !name.startsWith(ADDED)));
  const row = unflattenEntityMetadata(others, { metadata: current.metadata });
  if (changed.length === 0) return row;
  const values = new Map<string, unknown>(current.custom_fields.map(({ key, value }) => [key, value]));
  for (const [name, value] of changed) {
    const key = name.slice(ADDED.length);
    if (value === null) values.delete(key);
    else values.set(key, value);
  }
  return { ...row, custom_fields: Array.from(values, ([key, value]) => ({ key, value })) };
}
