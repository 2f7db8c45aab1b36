/** How long an assistant waits in a flow of 64 fields and 5,000 cards, without the time of the network. */
import { createInjectedConnectorDispatch } from '@quenvarlis/connector-core';
import { bench } from 'vitest';
import { activitiesOf, cardsOf, flowsOf } from '../cloud/backend/crm/stored-crm';
import { valuesOf } from '../cloud/backend/field-values';
import { startCloud } from '../cloud/server';
import { backendCaller } from '../testing/backend-caller';

/**
 * Everything down to the benches runs once while the module loads, so filling the tables isn't
 * part of a measured time.
 */
const cloud = await startCloud();
const account = cloud.accounts.add('ana@example.org');
const db = cloud.databaseOf(account);
const fields = Array.from({ length: 64 }, (_, order) => {
  return { key: `f${order}`, label: `Field ${order}`, type: 'text', custom: true, enabled: true, order } as const;
}).map((field) => ({ ...field, required: false }));
const stages = [{ id: 'new', name: 'New', kind: 'open' }] as const;
const flowId = flowsOf(db).insert({ name: 'Clients', presetId: 'ventas', stages, fields, order: 1, createdAt: 1 })._id;
const cardIds = Array.from({ length: 5_000 }, (_, index) => {
  const card = { userId: '', name: `Card ${index}`, flowId, stage: 'new', note: 'Call. '.repeat(50), createdAt: 1 };
  return cardsOf(db).insert(card)._id;
});
// One planned activity per card, so the list of upcoming ones has 5,000 to go through.
for (const leadId of cardIds) {
  activitiesOf(db).insert({ leadId, summary: 'Call', status: 'planned', createdAt: 1, dueAt: Date.now() });
}
const caller = backendCaller(cloud, account);
const { dispatchTool } = createInjectedConnectorDispatch({ caller, api: {} });
const [cardId = ''] = cardIds;
// Has to run before the next line: this change leaves a template in the table, and the field ids
// are read from it. Without a template the list is empty and no values would be inserted.
await dispatchTool('quenvarlis_update_flow_field', { flowId, field: 'Field 1', position: 1 });
const fieldIds = db.table<{ fields: readonly { fieldId: string }[] }>('propertyTemplates').all()[0]?.fields ?? [];
// Ten values for each of 5,000 cards make 50,000 rows, put straight into the table.
for (const id of cardIds) {
  for (const { fieldId } of fieldIds.slice(0, 10)) {
    const entity = { type: 'lead', id };
    valuesOf(db).insert({ entity, fieldId, value: 'Blue', removed: false, revision: 1 });
  }
}

/**
 * Shared by all benches and raised before each run, so that writes differ from the last one. An
 * unchanged value would measure the shortcut for nothing to do.
 */
let count = 0;
/**
 * Inputs are functions because they read the count anew in each run. Positions go through 1 to 60,
 * and the phone column is shown and hidden in turn.
 */
const calls: readonly (readonly [string, () => object])[] = [
  ['get_flow_fields', () => ({ flowId })],
  ['get_flow_fields', () => ({ cardId })],
  ['update_flow_field', () => ({ flowId, field: 'Field 7', position: 1 + (count % 60) })],
  ['set_flow_card_fields', () => ({ cardId, fields: [{ field: 'Field 3', value: `${count}` }] })],
  ['set_flow_card_column', () => ({ flowId, column: 'phone', visible: count % 2 === 0 })],
  ['list_upcoming_flow_activities', () => ({ timeZone: 'America/Mexico_City' })],
  ['duplicate_flow_card', () => ({ id: cardId })],
  ['update_flow', () => ({ id: flowId, stages })],
  ['save_flow_view', () => ({ flowId, name: 'New', conditions: [{ field: 'stage', op: 'eq', value: 'new' }] })],
];
for (const [tool, input] of calls) {
  // The input keys are part of the name, which tells the two get_flow_fields benches apart.
  bench(`${tool} ${Object.keys(input()).join(' ')}`, async () => {
    count += 1;
    const { isError, content } = await dispatchTool(`quenvarlis_${tool}`, input());
    // A refusal comes back as a result and doesn't throw, so without this a quick error would
    // count as a fast run.
    if (isError) throw new Error(content[0]?.text);
  });
}
