/*
 * Checks the connector's tools for the fields of a flow: filling them on a card, changing,
 * trashing and restoring them, and hiding columns. Each test builds its own world with one
 * signed-in program, one flow and one card, so tests share only constants. A tool is called as an
 * assistant would call it, then the outcome is compared both with what the tools show and with
 * what the tables hold. Faults are ordered from the cloud before the call they should hit, because
 * an order waits for the next request of that name.
 */
import type { ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import { expect, test, vi } from 'vitest';
import type { FlowFieldConfig } from '../../apps/desktop/src/workspace/crm/field-configs';
import { cardsOf, flowsOf } from '../cloud/backend/crm/stored-crm';
import { definitionsOf, valuesOf } from '../cloud/backend/field-values';
import { type FunctionCall, runFunction } from '../cloud/backend/run-function';
import { mcpWorld } from '../testing/mcp';

const EMAIL = 'ana@example.org';
/**
 * Shared by the starting fields and by the email field that the last test stores. The second test
 * has a local constant of the same name, which is unrelated.
 */
const own = { enabled: true, required: false };
/**
 * Budget names no currency, which is why its values come back with currency null. The highest
 * order is 3, so the phone column added in the last test gets 4.
 */
const FIELDS: readonly FlowFieldConfig[] = [
  { ...own, key: 'cf_owner', label: 'Owner', type: 'person', system: true, order: 1 },
  { ...own, key: 'cf_priority', label: 'Priority', type: 'select', options: ['High', 'Low'], custom: true, order: 2 },
  { ...own, key: 'cf_budget', label: 'Budget', type: 'currency', custom: true, order: 3 },
];

interface Shown {
  readonly id: string;
  readonly label: string;
  readonly value?: unknown;
}

async function world() {
  const { admit, cloud, connect } = await mcpWorld();
  const ana = await connect(admit(EMAIL));
  // Has to come after admit, since the assertion counts on the account being there.
  const account = cloud.accounts.byEmail(EMAIL)!;
  const db = cloud.databaseOf(account);
  const stages = [{ id: 'new', name: 'New', kind: 'open' }] as const;
  const flowId = flowsOf(db).insert({ name: 'Clients', stages, fields: FIELDS, order: 1, createdAt: 1 })._id;
  const cardId = cardsOf(db).insert({ userId: '', name: 'Laura', flowId, stage: 'new', createdAt: 1 })._id;
  // Given a flowId it yields the fields of the flow, given a cardId the same fields with the
  // values of that card.
  const fieldsOf = async (of: object) => ((await ana.read('get_flow_fields', of)) as { fields: Shown[] }).fields;
  return {
    ana,
    cardId,
    cloud,
    db,
    flowId,
    // Turns a record such as { Budget: 5 } into the list the tool takes, [{ field: 'Budget',
    // value: 5 }]. The raw result is returned, so a test can look at a refusal as well as at saved
    // data.
    set: (fields: Readonly<Record<string, unknown>>) =>
      ana.call('set_flow_card_fields', {
        cardId,
        fields: Object.entries(fields).map(([field, value]) => ({ field, value })),
      }),
    names: async () => (await fieldsOf({ flowId })).map(({ label }) => label),
    ids: async () => new Map((await fieldsOf({ flowId })).map(({ id, label }) => [label, id])),
    // Keyed by label, so two fields with one label would collapse into the last of them.
    values: async () => Object.fromEntries((await fieldsOf({ cardId })).map(({ label, value }) => [label, value])),
    /** What the person does in the app. */
    person: async (name: string, args: object) => {
      const call: FunctionCall = { kind: 'mutation', name, args: { ...args } };
      // Runs the mutation directly on the same account and cloud, past the connector, so it can
      // land in the middle of a tool call.
      return runFunction(call, { account, cloud, origin: '' });
    },
    refuse: (call: string) => {
      // One order spoils one request: a later call of the same function goes through again, which
      // the tests of partial writes depend on.
      cloud.order({ call, status: 560, body: { status: 'error', errorMessage: '[Request ID: 1f] Server Error' } });
    },
  };
}

const textOf = ({ content }: ToolResult) => content[0]?.text ?? '';
const dataOf = ({ structuredContent }: ToolResult) => structuredContent?.data;

test('the fields of a card are filled in the words of the person, all of them or none', async () => {
  const { ana, cardId, db, set, values } = await world();
  const wrong = await set({ Owner: 'me', Priority: 'high', Budget: '1,500' });
  // The label and the lower-case choice are accepted, so the text in Budget is the single reason
  // for the refusal.
  expect(wrong.isError && textOf(wrong)).toBe('"Budget" takes a number, not text. Send 1500, not "1,500".');
  // Owner and Priority were valid, yet they are not stored either: input is checked as a whole
  // before the first write.
  expect(valuesOf(db).all()).toEqual([]);

  const asked = { Owner: 'me', Priority: 'high', Budget: 1_500 };
  // What is stored differs from what was asked: "high" becomes the choice as the field spells it,
  // and 1500 becomes an amount with its currency. The person is shown as "me" again, not as an id.
  const shown = { Owner: 'me', Priority: 'High', Budget: { amount: 1_500, currency: null } };
  const saved = Object.entries(shown).map(([field, value]) => ({ field, value }));
  expect(dataOf(await set(asked))).toMatchObject({ saved, failed: [], applied: true, verified: true });
  expect(await values()).toEqual(shown);
  // The card carries a copy of the values in its own list, with the amount as JSON text. The owner
  // is matched by key alone, because its stored value isn't the "me" that was sent.
  expect(cardsOf(db).get(cardId)?.customFields).toMatchObject([
    { key: 'cf_owner' },
    { key: 'cf_priority', value: 'High' },
    { key: 'cf_budget', value: '{"amount":1500,"currency":null}' },
  ]);

  // An answer that held the account's id would fail here.
  const { leads } = (await ana.read('list_flows')) as { leads: readonly { customFields: unknown }[] };
  // Sending back the list just as it was read looks harmless, but customFields replaces the whole
  // list, and the person in it was shown in a form that can't be stored.
  const sentBack = { id: cardId, customFields: leads[0]?.customFields, request_id: 'whole list' };
  const whole = await ana.call('update_flow_card', sentBack);
  expect(whole.isError && textOf(whole)).toMatch(/^customFields would replace the person in "cf_owner"/);

  // Comparing whole rows shows that a repeated call doesn't even raise a revision.
  const before = valuesOf(db).all();
  expect(dataOf(await set(asked))).toMatchObject({ applied: false, unchanged: true, verified: true });
  expect(valuesOf(db).all()).toEqual(before);
});

test('a field of the flow is no value of the card’s own, and these stay allowed', async () => {
  const { ana, cardId, db, flowId, set, values } = await world();
  await set({ Budget: 100 });
  const before = { card: cardsOf(db).get(cardId), cards: cardsOf(db).all().length };
  // Appends to what the card already holds, so the added key is the one thing that can be refused,
  // not a lost entry.
  const patchOf = (key: string) => ({ customFields: [...(before.card?.customFields ?? []), { key, value: '5' }] });
  const refused = /^"Budget" is a field of this Flow.* with quenvarlis_set_flow_card_fields\.$/;
  // The label in another case and the stored key both lead to the same field, so neither may slip
  // in as a value of the card's own.
  for (const key of ['budget', 'cf_budget']) {
    const [one, many] = [
      { id: cardId, ...patchOf(key) },
      { ids: [cardId], patch: patchOf(key) },
    ];
    // The request_id differs per call, since one that is reused with other input would be refused
    // for that reason instead.
    expect(textOf(await ana.call('update_flow_card', { ...one, request_id: `one ${key}` }))).toMatch(refused);
    expect(textOf(await ana.call('bulk_update_flow_cards', { ...many, request_id: `many ${key}` }))).toMatch(refused);
  }
  const card = { name: 'Ben', flowId, customFields: [{ key: 'Budget', value: '5' }] };
  expect(textOf(await ana.call('create_flow_card', { ...card, request_id: 'new' }))).toMatch(refused);
  expect({ card: cardsOf(db).get(cardId), cards: cardsOf(db).all().length }).toEqual(before);

  // No field is named "size", so this goes to the card's own values.
  const sized = { id: cardId, ...patchOf('size'), request_id: 'size' };
  expect(await ana.read('update_flow_card', sized)).toMatchObject({ applied: true, verified: true });
  const own = { ...card, customFields: [{ key: 'size', value: 'M' }], request_id: 'own' };
  expect(await ana.read('create_flow_card', own)).toMatchObject({ applied: true });
  expect(await values()).toMatchObject({ Budget: { amount: 100 } });
});

test('what the person changes while a call is under way stays, and the rest is saved', async () => {
  const { cardId, cloud, db, person, set, values } = await world();
  // This first write gives Budget revision 1, the one the person's write names further down.
  await set({ Budget: 100 });
  const fieldId = definitionsOf(db)
    .all()
    .find(({ label }) => label === 'Budget')?._id;
  // Holds the tool call back for 200 ms, after it has begun and before it writes. That is the gap
  // in which the person's change lands.
  cloud.order({ call: 'users:current', delayMs: 200 });
  // Not awaited here: the call has to be under way while the person writes.
  const call = set({ Owner: 'me', Budget: 1_500 });
  // Polls every 5 ms, well within the 200 ms of the delay, so the person's write isn't sent after
  // the gap has closed.
  await vi.waitFor(() => expect(cloud.requests.at(-1)?.call).toBe('users:current'), { interval: 5 });
  const entity = { type: 'lead', id: cardId };
  const value = { amount: 70, currency: null };
  await person('properties:write', { entity, fieldId, value, expectedRevision: 1, operationId: 'board' });
  const failed = [{ field: 'Budget', reason: expect.stringMatching(/^The field changed while saving/) }];
  // Owner was saved, hence applied is true, while verified is false because Budget was not. The
  // person's 70 wins over the 1500 of the call.
  expect(dataOf(await call)).toMatchObject({ saved: [{ field: 'Owner' }], failed, applied: true, verified: false });
  expect(await values()).toMatchObject({ Owner: 'me', Budget: value });

  // The lost answer of a write that was done is no failure, and of a write that can't be looked after nothing is claimed.
  cloud.order({ call: 'properties:write', cutAfterBytes: 0 });
  // The write is done and only its answer is cut, so the tool has to read the field back to learn
  // that 5 is stored.
  expect(dataOf(await set({ Budget: 5 }))).toMatchObject({ failed: [], applied: true, verified: true });
  // Ordered nine times, so that trying the read again doesn't help either. The result then says
  // applied but not verified, with a notice.
  cloud.order({ call: 'properties:readEntity', cutAfterBytes: 0, times: 9 });
  expect(dataOf(await set({ Budget: 6 }))).toMatchObject({
    applied: true,
    verified: false,
    notice: expect.any(String),
  });
});

test('a field goes on being found by what it was called', async () => {
  const { ana, flowId, ids, set } = await world();
  const before = await ids();
  const budget = before.get('Budget') ?? '';
  // The id as it is before the first change to the fields of the flow. It is kept to show that it
  // still works afterwards.
  expect(budget).toMatch(/^field_[\da-f]{16}$/);
  // Positions count from 1, so this puts Priority in front of Owner.
  await ana.read('update_flow_field', { flowId, field: 'Priority', position: 1 });
  expect([...(await ids()).keys()]).toEqual(['Priority', 'Owner', 'Budget']);
  // The old id, the present id, another case and surrounding spaces must all lead to Budget. The
  // length of the name serves as the number to store, for example 6 for "budget".
  for (const name of [budget, (await ids()).get('Budget') ?? '', 'budget', ' Budget ']) {
    expect((await set({ [name]: name.length })).isError, name).toBeUndefined();
  }

  await ana.read('trash_flow_field', { flowId, field: 'Priority' });
  // With Priority in Trash its name is free, so a second field may take it in lower case. That
  // makes the restore below clash.
  await ana.read('create_flow_field', { flowId, label: 'priority', kind: 'text' });
  const restore = await ana.call('restore_flow_field', { flowId, field: 'Priority' });
  expect(textOf(restore)).toMatch(/already has a field named "Priority"\. Rename that one/);
  await ana.read('trash_flow_field', { flowId, field: 'priority' });
  const both = await ana.call('restore_flow_field', { flowId, field: 'PRIORITY' });
  expect(textOf(both)).toMatch(/has 2 fields named "PRIORITY" in Trash\. Use the field ID/);
  // Both trashed fields answer to the name in any case, so only the id can tell them apart.
  await ana.read('restore_flow_field', { flowId, field: await trashedId() });
  expect([...(await ids()).keys()]).toContain('Priority');

  async function trashedId() {
    const { fields } = (await ana.read('list_trashed_flow_fields', { flowId })) as { fields: Shown[] };
    // Compares the exact case, which picks the older select field and not the "priority" made in
    // this test.
    return fields.find(({ label }) => label === 'Priority')?.id;
  }
});

test('of a field that could only be written in part, the answer says which part stands', async () => {
  const { ana, cloud, db, flowId, names, refuse } = await world();
  // Trashed definitions keep their row with a deletedAt, so they are left out here.
  const living = () =>
    definitionsOf(db)
      .all()
      .filter(({ deletedAt }) => deletedAt === null);
  const phase = { flowId, label: 'Phase', kind: 'select', options: ['Plan', 'Build'] };
  // Creating a field takes two writes, the definition and then its place in the template. When the
  // second is refused, the definition must not stay behind as a living field that the flow doesn't
  // show.
  refuse('properties:setTemplate');
  expect((await ana.call('create_flow_field', phase)).isError).toBe(true);
  expect(await names()).toEqual(['Owner', 'Priority', 'Budget']);
  expect(living()).toHaveLength(3);

  for (const call of ['properties:createDefinition', 'properties:setTemplate']) {
    cloud.order({ call, cutAfterBytes: 0 });
    const label = `After ${call}`;
    expect(await ana.read('create_flow_field', { ...phase, label })).toMatchObject({ applied: true, verified: true });
    // Exactly one: a lost answer must not lead to a second definition with the same label.
    expect(living().filter((field) => field.label === label)).toHaveLength(1);
  }

  refuse('properties:setTemplate');
  // The label belongs to the definition and visibility to the template, so with the template
  // refused only the new name stands.
  const change = { flowId, field: 'Budget', label: 'Amount', visibility: 'always' };
  expect(await ana.read('update_flow_field', change)).toMatchObject({
    field: { label: 'Amount', visibility: 'when_set' },
    applied: true,
    verified: false,
    notice: expect.stringMatching(/^The name, type, choices and currency of "Amount" were saved\. How the Flow/),
  });
  // The rename was saved, so the field is now asked for as "Amount". This call has only visibility
  // left to change, and the one after it nothing.
  const rest = { ...change, field: 'Amount' };
  expect(await ana.read('update_flow_field', rest)).toMatchObject({ field: { visibility: 'always' }, verified: true });
  expect(await ana.read('update_flow_field', rest)).toMatchObject({ applied: false, unchanged: true });

  refuse('properties:setTemplate');
  expect(await ana.read('trash_flow_field', { flowId, field: 'Owner' })).toMatchObject({
    applied: true,
    verified: false,
    notice: expect.stringMatching(/^"Owner" went to Trash, but it may still hold one of the pins/),
  });
});

test('choices keep their cards, and what a flow has too much of is refused', async () => {
  const { ana, flowId, set, values } = await world();
  await set({ Priority: 'High' });
  // High is no longer a choice, but the card that has it keeps it.
  await ana.read('update_flow_field', { flowId, field: 'Priority', options: ['Low', 'Urgent'] });
  expect(await values()).toMatchObject({ Priority: 'High' });
  // Setting the value the card already has is allowed though it isn't offered any more. Once the
  // card has moved to Low, the way back is refused.
  expect(dataOf(await set({ Priority: 'High' }))).toMatchObject({ unchanged: true });
  await set({ Priority: 'Low' });
  expect(textOf(await set({ Priority: 'High' }))).toMatch(/no such choice\. Its choices are: Low, Urgent\. Add one/);
  // A choice that changes only its case is still the same one, so the card follows from "Low" to
  // "LOW".
  await ana.read('update_flow_field', { flowId, field: 'Priority', options: ['LOW', 'High'] });
  expect(await values()).toMatchObject({ Priority: 'LOW' });

  // With Budget the flow has reached its three pins, so a further pinned field is refused.
  await ana.read('update_flow_field', { flowId, field: 'Budget', pinned: true });
  const fourth = { flowId, label: 'Place', kind: 'text', pinned: true };
  expect(textOf(await ana.call('create_flow_field', fourth))).toMatch(/^A Flow pins at most 3 fields/);
  // Runs from 3 to 63, which adds 61 fields to the first three and fills the flow to 64.
  for (let count = 3; count < 64; count += 1) {
    await ana.read('create_flow_field', { flowId, label: `Field ${count}`, kind: 'text' });
  }
  const last = { flowId, label: 'One more', kind: 'text' };
  expect(textOf(await ana.call('create_flow_field', last))).toBe('A Flow holds at most 64 fields.');
});

test('the columns that cards have by themselves are shown and hidden', async () => {
  const { ana, db, flowId } = await world();
  const phone = { flowId, column: 'phone', visible: false };
  expect(textOf(await ana.call('set_flow_card_column', phone))).toMatch(/^This Flow has no phone column/);
  // The phone column comes with the preset, not with the fields, so the same call that was refused
  // now works.
  flowsOf(db).patch(flowId, { presetId: 'ventas' });
  expect(await ana.read('set_flow_card_column', phone)).toMatchObject({ applied: true, verified: true });
  expect(await ana.read('set_flow_card_column', phone)).toMatchObject({ applied: false, unchanged: true });
  const { fields } = flowsOf(db).get(flowId)!;
  // Hiding a column is stored as a disabled field behind the others, at order 4.
  expect(fields).toMatchObject([...FIELDS, { key: 'phone', enabled: false, order: 4 }]);
  // A required column can't be hidden, since it is asked for when a card is made.
  flowsOf(db).patch(flowId, { fields: [{ ...own, key: 'email', required: true, order: 0 }] });
  const email = { ...phone, column: 'email' };
  expect(textOf(await ana.call('set_flow_card_column', email))).toMatch(/^The email column is asked for when/);
});
