/** Custom fields of entities, the views over them, and the receipts by which clients learn that an edit arrived. */
import { type BackendModule, mutation, query } from '../backend-module';
import { showOwnField } from '../crm/own-fields';
import { editReceipt } from '../entity-edits';
import { fieldQueries } from '../field-queries';
import {
  definitionFor,
  definitionsOf,
  type FieldDefinition,
  type FieldEntity,
  type FieldValue,
  isOf,
  valuesOf,
} from '../field-values';
import { savedViews } from '../saved-views';

interface FieldWrite extends Omit<FieldValue, 'revision' | 'fieldId'> {
  readonly fieldId?: string;
  /** Of a field that doesn't exist yet. */
  readonly definition?: Omit<FieldDefinition, 'deletedAt'>;
  readonly expectedRevision: number;
}

export const properties: BackendModule = {
  ...fieldQueries,
  ...savedViews,
  editReceipt: query(({ db }, { entity, operationId }: { entity: FieldEntity; operationId: string }) =>
    editReceipt(db, entity, operationId),
  ),
  readEntity: query(({ db }, { entity }: { entity: FieldEntity }) => ({
    definitions: definitionsOf(db)
      .all()
      .map(({ _id, ...definition }) => ({ ...definition, id: _id })),
    values: valuesOf(db).all().filter(isOf(entity)),
    uses: [],
    system: null,
  })),
  write: mutation(({ db }, { definition, expectedRevision, ...write }: FieldWrite) => {
    const fieldId = write.fieldId ?? definitionFor(db, definition)._id;
    const before = valuesOf(db)
      .all()
      .find((value) => isOf(write.entity)(value) && value.fieldId === fieldId);
    const revision = before?.revision ?? 0;
    const isKnown = before !== undefined && before.operationId === write.operationId;
    if (isKnown) return { status: 'saved', fieldId, revision, conflictId: null };
    if (revision !== expectedRevision) return { status: 'conflict', fieldId, revision, conflictId: null };
    const value = { ...write, fieldId, revision: revision + 1 };
    if (before) valuesOf(db).patch(before._id, value);
    else valuesOf(db).insert(value);
    if (write.entity.type === 'lead') showOwnField(db, write.entity.id, fieldId, write.removed ? null : write.value);
    return { status: 'saved', fieldId, revision: value.revision, conflictId: null };
  }),
};
