/**
 * A task as the drafts see it. Each member of its metadata, and each field that people have added, is a field of its own: in one list,
 * of two values that two devices write into one field the earlier would be lost.
 */
import { fieldsOf, numberFrom, type UnknownRecord } from '@/domain/unknown-value';
import type { CustomFieldValue } from '../crm/field-configs';
import type { EntityFields, EntitySnapshot } from '../entities/drafts/draft-record';
import { flattenEntityMetadata, unflattenEntityMetadata } from '../entities/drafts/entity-desired-state';
import type { TaskRow } from './task-rows';
import type { TaskPatch } from './tasks-backend';

/** Times are as they are sent. */
export function taskDraftView(task: TaskRow | undefined): EntitySnapshot {
  if (!task) return { fields: {}, revision: null };
  const dueAt = task.due_at === null ? null : Date.parse(task.due_at);
  return { fields: flattened({ ...task, due_at: dueAt }), revision: Date.parse(task.updated_at) || null };
}

export function taskOfDraft(fields: EntityFields): TaskRow {
  const { metadata, due_at: dueAt, ...rest } = unflattened(fields, { metadata: {}, custom_fields: [] });
  const due = numberFrom(dueAt);
  const row = { ...rest, metadata: fieldsOf(metadata), due_at: due === undefined ? null : new Date(due).toISOString() };
  return { custom_fields: [], ...row } as unknown as TaskRow;
}

interface MetadataChange {
  readonly metadataPatch?: UnknownRecord;
  readonly metadataRemove?: readonly string[];
}

/** What an edit wants. Whole metadata, and a whole list of added fields, also say what is to go. */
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
    ...(title != null && { title }),
    ...(body != null && { body }),
    ...Object.fromEntries(Object.keys(whole).map((name) => [name, null])),
    ...flattened({ ...patch }),
    ...flattened({ metadata: { ...removed, ...metadataPatch } }),
  };
}

/** The patch that brings the changed fields to the task as the server has it. */
export function draftPatch(changed: EntityFields, server: TaskRow): TaskPatch {
  return unflattened(changed, server);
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
