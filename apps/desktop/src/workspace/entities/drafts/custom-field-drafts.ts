/**
 * How the draft of a custom field is read and written. Its one argument is the write as the fields' backend takes it. A field
 * that doesn't exist yet comes with its definition, and is known by the definition's key until the server has given it an id.
 */
import { fieldsOf, numberFrom, type UnknownRecord } from '@/domain/unknown-value';
import { isRefusedCall } from '@/foundation/cloud/backend/backend-retry';
import { EntityRevisionError } from '../entity-revision-error';
import { propertiesBackend } from '../properties-backend';
import type { EntityDraftAdapter } from './draft-adapters';

export const customFieldDraftAdapter: EntityDraftAdapter = {
  current: () => ({ fields: {}, revision: null }),
  isRefusal: isRefusedCall,

  async read(_, { meta }) {
    const operation = fieldsOf(meta[0]);
    const { definitions, values } = fieldsOf(await propertiesBackend.readEntity(operation['entity']));
    const { key } = fieldsOf(operation['definition']);
    const fieldId = operation['fieldId'] ?? rowsOf(definitions).find((row) => row['key'] === key)?.['id'];
    const row = fieldId === undefined ? undefined : rowsOf(values).find((value) => value['fieldId'] === fieldId);
    const fields = { value: row?.['value'] ?? null, removed: row?.['removed'] ?? false, attached: row !== undefined };
    return { fields: { ...fields, fieldId }, revision: numberFrom(row?.['revision']) ?? 0 };
  },

  async write(_, { id, patch, remote, meta }) {
    const { definition, ...operation } = fieldsOf(meta[0]);
    const fieldId = operation['fieldId'] ?? remote.fields['fieldId'];
    const result = await propertiesBackend.write({
      ...operation,
      ...(fieldId === undefined ? { definition } : { fieldId }),
      value: Object.hasOwn(patch, 'value') ? patch['value'] : remote.fields['value'],
      removed: patch['removed'] ?? remote.fields['removed'],
      expectedRevision: remote.revision ?? 0,
      operationId: id,
    });
    if (fieldsOf(result)['status'] === 'conflict') throw new EntityRevisionError();
    return result;
  },

  confirm: async (_, { desired }, result) => ({
    fields: desired,
    revision: numberFrom(fieldsOf(result)['revision']) ?? null,
  }),

  written: (result, { fields: { value, removed } }) => ({ ...fieldsOf(result), value, removed }),

  unchanged: ({ fields: { fieldId, value, removed }, revision }) => ({
    status: 'saved',
    fieldId,
    revision,
    conflictId: null,
    value,
    removed,
  }),

  metaAfter([operation, ...others], result) {
    const { fieldId = fieldsOf(result)['fieldId'], ...rest } = fieldsOf(operation);
    return [{ ...rest, fieldId }, ...others];
  },
};

function rowsOf(value: unknown): readonly UnknownRecord[] {
  return Array.isArray(value) ? value.map(fieldsOf) : [];
}
