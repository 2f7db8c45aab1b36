/** The values of custom fields, with the definitions that all entities share. */
import type { Database } from './database';

export interface FieldEntity {
  readonly type: string;
  readonly id: string;
}

export interface FieldDefinition {
  readonly key: string;
  readonly label?: string | undefined;
  readonly kind?: string;
  readonly deletedAt: number | null;
}

export interface FieldValue {
  readonly entity: FieldEntity;
  readonly fieldId: string;
  readonly value: unknown;
  readonly removed: boolean;
  readonly revision: number;
  /** Of the write that left it so. */
  readonly operationId?: string;
}

export const definitionsOf = (db: Database) => db.table<FieldDefinition>('propertyDefinitions');
export const valuesOf = (db: Database) => db.table<FieldValue>('propertyValues');

export const isOf =
  ({ type, id }: FieldEntity) =>
  ({ entity }: FieldValue) =>
    entity.type === type && entity.id === id;

type NewDefinition = Omit<FieldDefinition, 'deletedAt'>;

/** Makes the field when there is none with its key. */
export function definitionFor(db: Database, definition: NewDefinition | undefined) {
  if (!definition) throw new Error('A write names its field or defines it.');
  const known = definitionsOf(db)
    .all()
    .find(({ key }) => key === definition.key);
  return known ?? definitionsOf(db).insert({ ...definition, deletedAt: null });
}

/** The first value of a field. */
export function addFieldValue(db: Database, entity: FieldEntity, definition: NewDefinition, value: unknown): void {
  valuesOf(db).insert({ entity, fieldId: definitionFor(db, definition)._id, value, removed: false, revision: 1 });
}
