/** Custom fields of entities, and the receipts by which clients learn that an edit arrived. */
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database } from '../database';
import { editReceipt } from '../entity-edits';

interface Entity {
  readonly type: string;
  readonly id: string;
}

interface Definition {
  readonly key: string;
  readonly label?: string;
  readonly kind?: string;
  readonly deletedAt: number | null;
}

interface FieldValue {
  readonly entity: Entity;
  readonly fieldId: string;
  readonly value: unknown;
  readonly removed: boolean;
  readonly revision: number;
  /** Of the write that left it so. */
  readonly operationId?: string;
}

interface FieldWrite extends Omit<FieldValue, 'revision' | 'fieldId'> {
  readonly fieldId?: string;
  /** Of a field that doesn't exist yet. */
  readonly definition?: Omit<Definition, 'deletedAt'>;
  readonly expectedRevision: number;
}

export const properties: BackendModule = {
  editReceipt: query(({ db }, { entity, operationId }: { entity: Entity; operationId: string }) =>
    editReceipt(db, entity, operationId),
  ),
  readEntity: query(({ db }, { entity }: { entity: Entity }) => ({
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
    return { status: 'saved', fieldId, revision: value.revision, conflictId: null };
  }),
};

const definitionsOf = (db: Database) => db.table<Definition>('propertyDefinitions');
const valuesOf = (db: Database) => db.table<FieldValue>('propertyValues');

const isOf =
  ({ type, id }: Entity) =>
  ({ entity }: FieldValue) =>
    entity.type === type && entity.id === id;

function definitionFor(db: Database, definition: FieldWrite['definition']) {
  if (!definition) throw new Error('A write names its field or defines it.');
  const known = definitionsOf(db)
    .all()
    .find(({ key }) => key === definition.key);
  return known ?? definitionsOf(db).insert({ ...definition, deletedAt: null });
}
