/** Reads the fields of a flow, or those of a card with their values. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { existing, recordsOf } from '../entities/entity-rows';
import { textOf } from '../record-values';
import { ToolRefusal } from '../results/tool-refusal';
import { type FieldRow, flowFieldView, rowsOfCard } from './field-rows';
import { fieldsOfFlowList, flowFields, readTemplate } from './flow-templates';
import { fieldValueContext, presentFieldValue } from './shown-values';

export async function readFlowFields(entities: BackendEntities, { flowId, cardId }: ActionInput<'flow_fields.get'>) {
  // Equal means both or neither were sent, and either is refused. An empty text counts as not
  // sent: flowId "" with a cardId reads the card.
  if (Boolean(flowId) === Boolean(cardId)) {
    throw new ToolRefusal(
      "Send cardId to read a card's fields, or flowId to read the field list of a Flow. One of the two.",
    );
  }
  if (flowId) return { flowId, fields: (await flowFields(entities, flowId)).map(flowFieldView) };
  // The fallback only satisfies the type. After the check above, cardId has text whenever flowId
  // has none.
  return readCardFields(entities, cardId ?? '');
}

/**
 * The store of properties knows a card by the type "lead". Reading under another type would miss
 * its values.
 */
export const leadEntity = (id: string) => ({ type: 'lead', id });

async function readCardFields(entities: BackendEntities, cardId: string) {
  // Neither read depends on the other, so they run side by side. Whether the card exists is
  // checked once both are back.
  const [card, stored] = await Promise.all([
    entities.crm.getCard(cardId),
    entities.properties.readEntity(leadEntity(cardId)),
  ]);
  const named = textOf(fieldsOf(existing(card, 'Flow card'))['flowId']);
  // "default" is a placeholder and not the id of a flow, so neither a template nor a list is asked
  // for under it, and the answer says null.
  const flowId = named && named !== 'default' ? named : null;
  const own = rowsOfCard(fieldsOf(stored));
  // Once a flow has a template, the rows of the card's own properties are enough. Until then its
  // list is merged in, as fields without a value on this card would be missing otherwise.
  const rows = flowId && !(await readTemplate(entities, flowId)) ? await withFlowList(entities, flowId, own) : own;
  const context = await fieldValueContext(
    entities,
    rows.map(({ field }) => field),
  );
  const values = storedValues(stored);
  const fields = rows.map((row) => {
    const { value, removed, issue } = fieldsOf(values.get(row.field.id));
    // A removed value shows as null, even if the old one is still stored beside the mark.
    const shown = removed === true ? null : presentFieldValue(row.field, value, context);
    return { ...flowFieldView(row), value: shown, ...(typeof issue === 'string' && issue && { needsReview: issue }) };
  });
  return { flowId, cardId, fields };
}

/** The stored values by the id of their field. */
export function storedValues(entityProperties: unknown): ReadonlyMap<string, Readonly<Record<string, unknown>>> {
  const { values } = fieldsOf(entityProperties);
  // Should a field come twice, the later entry wins.
  return new Map(recordsOf(values).map((value) => [textOf(value['fieldId']), value]));
}

/** A card may have values of fields that its flow still keeps in its own list. */
async function withFlowList(entities: BackendEntities, flowId: string, own: readonly FieldRow[]) {
  const listed = await fieldsOfFlowList(entities, flowId);
  const keys = new Set(listed.map(({ field }) => field.key));
  // The card's own definition takes the place of the listed one with the same key, because
  // readCardFields looks up values by the id of the field. With a and b in the list and b and c on
  // the card, the result is a, then b with the card's definition and the list's use, then c.
  const ownField = new Map(own.map(({ field }) => [field.key, field]));
  return [
    ...listed.map(({ field, use }) => ({ field: ownField.get(field.key) ?? field, use })),
    ...own.filter(({ field }) => !keys.has(field.key)),
  ];
}
