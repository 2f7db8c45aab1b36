/** A flow's own fields. Their values are kept as those of all custom fields, and a card shows them as texts. */
import { fieldFromLegacyProperty, validatePropertyValue } from '@quenvarlis/api-client';
import type { Database, Row } from '../database';
import { addFieldValue, definitionsOf } from '../field-values';
import { type Card, cardsOf, type Flow, flowsOf } from './stored-crm';

type FieldOfFlow = ReturnType<typeof fieldFromLegacyProperty>;

/** Keeps those that a new card came with. */
export function storeOwnFields(db: Database, card: Row<Card>, flow: Row<Flow>): void {
  for (const { key, value: sent } of card.customFields ?? []) {
    const { id: _id, ...definition } = fieldOf(flow, key);
    const { value, issue } = validatePropertyValue(definition, sent);
    if (issue === null) addFieldValue(db, { type: 'lead', id: card._id }, definition, value);
  }
}

/** To be called once a card's value of a field has changed. */
export function showOwnField(db: Database, cardId: string, fieldId: string, value: unknown): void {
  const card = cardsOf(db).get(cardId);
  const flow = card && flowsOf(db).get(card.flowId);
  const key = keyInFlow(definitionsOf(db).get(fieldId)?.key ?? '');
  if (!flow || key === undefined) return;
  const others = (card.customFields ?? []).filter((field) => field.key !== key);
  const shown = value === null ? others : [...others, { key, value: asText(fieldOf(flow, key), value) }];
  cardsOf(db).patch(cardId, { customFields: shown });
}

function fieldOf(flow: Row<Flow>, key: string): FieldOfFlow {
  return fieldFromLegacyProperty('flow', flow._id, flow.fields?.find((field) => field.key === key) ?? { key });
}

/** Clients make the key of a definition out of the flow and the key there. */
function keyInFlow(definitionKey: string): string | undefined {
  return definitionKey.startsWith('["flow",') ? String(JSON.parse(definitionKey)[2]) : undefined;
}

function asText({ kind, options }: FieldOfFlow, value: unknown): unknown {
  const labelOf = (id: unknown) => options.find((option) => option.id === id)?.label ?? id;
  if (kind === 'select') return labelOf(value);
  if (kind === 'multi' && Array.isArray(value)) return JSON.stringify(value.map(labelOf));
  return typeof value === 'object' ? JSON.stringify(value) : value;
}
