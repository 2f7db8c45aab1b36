/** The values of custom fields, with the definitions that all entities share. */
import { isPropertyFieldKind, type PropertyField, type PropertyOption } from '@quenvarlis/api-client';
import type { Database, Row } from './database';

export interface FieldEntity {
  readonly type: string;
  readonly id: string;
}

export interface FieldDefinition extends PropertyField {
  readonly key: string;
  /** Choices that were left out of the list stay here, for the cards that have them. */
  readonly options: readonly (PropertyOption & { readonly retired?: boolean })[];
  readonly revision: number;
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

export type NewDefinition = Pick<FieldDefinition, 'key' | 'label'> & {
  readonly kind?: string;
  readonly options?: FieldDefinition['options'];
  readonly config?: FieldDefinition['config'];
};

/** Makes the field when there is none with its key. */
export function definitionFor(db: Database, definition: NewDefinition | undefined): Row<FieldDefinition> {
  if (!definition) throw new Error('A write names its field or defines it.');
  const known = definitionsOf(db)
    .all()
    .find(({ key }) => key === definition.key);
  return known ?? addDefinition(db, definition);
}

export function addDefinition(db: Database, definition: NewDefinition): Row<FieldDefinition> {
  const { key, label = key, kind, options = [], config = {} } = definition;
  const known = isPropertyFieldKind(kind) ? kind : 'text';
  return definitionsOf(db).insert({ key, label, kind: known, options, config, revision: 1, deletedAt: null });
}

/** As clients get them. */
export function shownDefinition({ _id: id, ...definition }: Row<FieldDefinition>) {
  return { ...definition, id };
}

/** The first value of a field. */
export function addFieldValue(db: Database, entity: FieldEntity, definition: NewDefinition, value: unknown): void {
  const fieldId = definitionFor(db, definition)._id;
  valuesOf(db).insert({ entity, fieldId, value, removed: false, revision: 1 });
}
