/** Custom fields of entities, the views over them, and the receipts by which clients learn that an edit arrived. */
import { validatePropertyValue } from '@quenvarlis/api-client';
import { ConvexError } from 'convex/values';
import { type BackendModule, mutation, query } from '../backend-module';
import { showOwnField } from '../crm/own-fields';
import { cardsOf, flowOfCard } from '../crm/stored-crm';
import type { Database } from '../database';
import { editReceipt } from '../entity-edits';
import { fieldQueries } from '../field-queries';
import { fieldTemplates, findTemplate, materializedTemplate } from '../field-templates';
import {
  definitionFor,
  definitionsOf,
  type FieldEntity,
  type FieldValue,
  isOf,
  type NewDefinition,
  shownDefinition,
  valuesOf,
} from '../field-values';
import { savedViews } from '../saved-views';

/**
 * Reads and writes the values of custom fields on entities, with a revision on each value to
 * notice edits that crossed. A write finds its field, turns down one in the trash, recognises a
 * repeated operation, compares revisions and only then stores. Reads join the fields of the card's
 * flow with those that have a value. Both reading calls end in the same function, but
 * materializeEntity handles the flow's template first.
 */
interface FieldWrite extends Omit<FieldValue, 'revision' | 'fieldId' | 'removed'> {
  readonly fieldId?: string;
  /** Of a field that doesn't exist yet. */
  readonly definition?: NewDefinition;
  readonly removed?: boolean;
  readonly expectedRevision: number;
}

interface OfEntity {
  readonly entity: FieldEntity;
  readonly includeDeleted?: boolean;
}

export const properties: BackendModule = {
  ...fieldQueries,
  ...fieldTemplates,
  ...savedViews,
  editReceipt: query(({ db }, { entity, operationId }: { entity: FieldEntity; operationId: string }) =>
    editReceipt(db, entity, operationId),
  ),
  readEntity: query(({ db }, asked: OfEntity) => fieldsOfEntity(db, asked)),
  materializeEntity: mutation(({ db }, asked: OfEntity) => {
    // Only a lead whose card is found can have a flow here; for anything else this step is skipped
    // and the call just reads.
    const aggregator = aggregatorOf(db, asked.entity);
    if (aggregator) materializedTemplate(db, aggregator);
    return fieldsOfEntity(db, asked);
  }),
  write: mutation(({ db }, { definition, expectedRevision, removed = false, ...write }: FieldWrite) => {
    const fieldId = write.fieldId ?? definitionFor(db, definition)._id;
    // This comes before the check for repeats, so even an operation that was stored earlier is
    // refused once its field is in the trash.
    if (definitionsOf(db).get(fieldId)?.deletedAt) throw new ConvexError({ code: 'PROPERTY_FIELD_IN_TRASH' });
    const before = valuesOf(db)
      .all()
      .find((value) => isOf(write.entity)(value) && value.fieldId === fieldId);
    // A field without a value counts as revision 0, so the first write has to expect 0.
    const revision = before?.revision ?? 0;
    // This must come before the revisions are compared. A write that expected 3 was stored as 4;
    // sent again, it still expects 3 and would look like a conflict. The row holds one
    // operationId, so only its latest operation is recognised.
    const isKnown = before !== undefined && before.operationId === write.operationId;
    if (isKnown) return { status: 'saved', fieldId, revision, conflictId: null };
    if (revision !== expectedRevision) return { status: 'conflict', fieldId, revision, conflictId: null };
    // A removed value stays as a row with its mark, so its revision goes on counting.
    const value = { ...write, removed, fieldId, revision: revision + 1 };
    if (before) valuesOf(db).patch(before._id, value);
    else valuesOf(db).insert(value);
    if (write.entity.type === 'lead') showOwnField(db, write.entity.id, fieldId, removed ? null : write.value);
    return { status: 'saved', fieldId, revision: value.revision, conflictId: null };
  }),
};

/** What a card has of fields: those of its flow, and those of which it has a value. */
function fieldsOfEntity(db: Database, { entity, includeDeleted = false }: OfEntity) {
  const aggregator = aggregatorOf(db, entity);
  const uses = (aggregator && findTemplate(db, aggregator)?.fields) ?? [];
  const values = valuesOf(db).all().filter(isOf(entity));
  // The set lists a field once even if the flow uses it and the card also has a value.
  const ids = new Set([...uses, ...values].map(({ fieldId }) => fieldId));
  // An id without a definition drops out here, though its value is still listed below.
  const definitions = [...ids].flatMap((id) => definitionsOf(db).get(id) ?? []);
  return {
    definitions: definitions.filter(({ deletedAt }) => includeDeleted || deletedAt === null).map(shownDefinition),
    values: values.map((value) => {
      const field = definitionsOf(db).get(value.fieldId);
      // A removed value, or one whose definition is gone, isn't checked and carries no issue.
      const issue = field && !value.removed ? validatePropertyValue(field, value.value).issue : null;
      return issue === null ? value : { ...value, issue };
    }),
    uses,
    system: null,
  };
}

function aggregatorOf(db: Database, { type, id }: FieldEntity): FieldEntity | undefined {
  const card = type === 'lead' ? cardsOf(db).get(id) : undefined;
  const flow = card && flowOfCard(db, card);
  return flow && { type: 'flow', id: flow._id };
}
