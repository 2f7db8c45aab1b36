/**
 * Which custom fields the cards of a flow have, and how they show. A flow has such a template from the first change of its fields on;
 * until then they stand in its own list. A change that is based on an older revision is refused.
 */
import { PROPERTY_LIMITS } from '@quenvarlis/api-client';
import { ConvexError } from 'convex/values';
import { type FieldUse, rowsOfFlowList } from '../../../packages/connector-core/src/flows/field-rows';
import { type BackendModule, mutation, query } from './backend-module';
import { liveFlow } from './crm/stored-crm';
import type { Database, Row } from './database';
import {
  addDefinition,
  definitionFor,
  definitionsOf,
  type FieldDefinition,
  type FieldEntity,
  type NewDefinition,
  shownDefinition,
} from './field-values';

interface Template {
  /** A folder, a project or a flow. */
  readonly aggregator: FieldEntity;
  readonly fields: readonly FieldUse[];
  /**
   * Goes up by one with each change of the layout. Clients send back the one they saw, which is
   * how a change based on an older layout is noticed.
   */
  readonly revision: number;
}

type OfAggregator = Pick<Template, 'aggregator'>;

/**
 * What isn't sent stays as it is. `expectedRevision` is that of the field itself, which is counted
 * apart from that of the template.
 */
interface DefinitionChange extends Partial<Pick<FieldDefinition, 'label' | 'kind' | 'options' | 'config'>> {
  readonly fieldId: string;
  readonly expectedRevision: number;
  readonly deleted?: boolean;
}

const templatesOf = (db: Database) => db.table<Template>('propertyTemplates');

export const fieldTemplates: BackendModule = {
  getTemplate: query(({ db }, { aggregator }: OfAggregator) => findTemplate(db, aggregator) ?? null),
  materializeTemplate: mutation(({ db }, { aggregator }: OfAggregator) => materializedTemplate(db, aggregator)),
  setTemplate: mutation(
    ({ db }, { aggregator, fields, expectedRevision }: Omit<Template, 'revision'> & { expectedRevision: number }) => {
      // A place without a template begins empty at revision 0, so its first change must expect 0
      // and leaves it at 1.
      const template = findTemplate(db, aggregator) ?? templatesOf(db).insert({ aggregator, fields: [], revision: 0 });
      // Of two clients that both saw revision 3, the first one makes it 4 and the second is
      // refused, so it can't overwrite a layout it hasn't seen.
      if (template.revision !== expectedRevision) throw new ConvexError({ code: 'PROPERTY_TEMPLATE_CHANGED' });
      const isFull = fields.length > PROPERTY_LIMITS.fields;
      // Only a field without any row is unknown. A deleted definition keeps its row and may still
      // stand in a layout.
      const isUnknown = fields.some(({ fieldId }) => !definitionsOf(db).get(fieldId));
      if (isFull || isUnknown || fields.filter(({ pinned }) => pinned).length > PROPERTY_LIMITS.pins) {
        throw new ConvexError({ code: 'PROPERTY_LAYOUT_INVALID' });
      }
      // The sent list replaces the whole layout, so a field that is left out of it no longer
      // belongs to the template.
      return templatesOf(db).patch(template._id, { fields, revision: expectedRevision + 1 });
    },
  ),

  createDefinition: mutation(({ db }, { definition }: { definition: NewDefinition }) => {
    // Deleted definitions are searched too: their keys stay taken, so a field that is brought back
    // doesn't meet another with its key.
    const isTaken = definitionsOf(db)
      .all()
      .some(({ key }) => key === definition.key);
    if (isTaken) throw new ConvexError({ code: 'PROPERTY_KEY_TAKEN' });
    return shownDefinition(addDefinition(db, definition));
  }),
  updateDefinition: mutation(({ cloud, db }, change: DefinitionChange) => {
    // Takes out what mustn't be written to the row as it was sent; the rest goes into the patch
    // unchanged.
    const { fieldId, expectedRevision, deleted, options, ...changes } = change;
    const field = definitionsOf(db).get(fieldId);
    if (!field) throw new ConvexError({ code: 'PROPERTY_FIELD_UNAVAILABLE' });
    if (field.revision !== expectedRevision) throw new ConvexError({ code: 'PROPERTY_FIELD_CHANGED' });
    // Deleting only sets a time, and `deleted: false` clears it again. When `deleted` isn't sent,
    // the field stays in the state it was in.
    const changed = definitionsOf(db).patch(fieldId, {
      ...changes,
      ...(options && { options: withRetired(field, options) }),
      ...(deleted !== undefined && { deletedAt: deleted ? cloud.now() : null }),
      revision: expectedRevision + 1,
    });
    return shownDefinition(changed);
  }),
};

export function findTemplate(db: Database, { type, id }: FieldEntity): Row<Template> | undefined {
  return templatesOf(db)
    .all()
    .find(({ aggregator }) => aggregator.type === type && aggregator.id === id);
}

/**
 * May be called again at any time: a template that exists is given back untouched, so the old list
 * of the flow never replaces a later layout.
 */
export function materializedTemplate(db: Database, aggregator: FieldEntity): Row<Template> {
  const known = findTemplate(db, aggregator);
  if (known) return known;
  const { type, id } = aggregator;
  // Only flows have a list of their own to start from; a folder or a project begins with no
  // fields. A flow that is missing or archived throws here, before a template is stored.
  const rows = type === 'flow' ? rowsOfFlowList(id, liveFlow(db, id).fields) : [];
  // Links each row of the list to its definition by id and keeps how the field is used, in the
  // order of the list.
  const fields = rows.map(({ field, use }) => ({ ...use, fieldId: definitionFor(db, field)._id }));
  return templatesOf(db).insert({ aggregator, fields, revision: 1 });
}

/**
 * Options that the client left out are kept at the end and marked as retired, because values that
 * were chosen earlier hold their ids and need them to find a label. With a, b and c before and c
 * and a sent, the result is c, a and a retired b.
 */
function withRetired({ options: before }: FieldDefinition, sent: FieldDefinition['options']) {
  const left = before.filter((option) => sent.every(({ id }) => id !== option.id));
  return [...sent, ...left.map((option) => ({ ...option, retired: true }))];
}
