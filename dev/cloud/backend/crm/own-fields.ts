/** The fields of a flow's own list. Their values are kept as those of all custom fields, and a card shows them as texts. */
import { fieldFromFlowList, keyInFlowList, validatePropertyValue } from '@quenvarlis/api-client';
import type { Database, Row } from '../database';
import { addFieldValue, definitionFor, definitionsOf, type FieldDefinition } from '../field-values';
import { type Card, cardsOf, type Flow } from './stored-crm';

/** Keeps those that a new card came with. */
export function storeOwnFields(db: Database, card: Row<Card>, flow: Row<Flow>): void {
  for (const { key, value: sent } of card.customFields ?? []) {
    const listed = flow.fields?.find((field) => field.key === key) ?? { key };
    const field = definitionFor(db, fieldFromFlowList(flow._id, listed));
    const { value, issue } = validatePropertyValue(field, sent);
    if (issue === null) addFieldValue(db, { type: 'lead', id: card._id }, field, value);
  }
}

/** To be called once a card's value of a field has changed. */
export function showOwnField(db: Database, cardId: string, fieldId: string, value: unknown): void {
  const card = cardsOf(db).get(cardId);
  const field = definitionsOf(db).get(fieldId);
  const key = keyInFlowList(field?.key);
  if (!card || !field || key === undefined) return;
  const others = (card.customFields ?? []).filter((one) => one.key !== key);
  const shown = value === null ? others : [...others, { key, value: asText(field, value) }];
  cardsOf(db).patch(cardId, { customFields: shown });
}

function asText({ kind, options }: FieldDefinition, value: unknown): unknown {
  const labelOf = (id: unknown) => options.find((option) => option.id === id)?.label ?? id;
  if (kind === 'select') return labelOf(value);
  if (kind === 'multi' && Array.isArray(value)) return JSON.stringify(value.map(labelOf));
  return typeof value === 'object' ? JSON.stringify(value) : value;
}
