/*
 * Changes flows, cards, views and one kind of task through the connector's tools, and compares
 * each answer with the stored rows. The tests share a starting flow with the states New, Talks and
 * Won, but each gets a fresh world. Refusals are read as text through `ana.call`, results as data
 * through `ana.read`. Lost answers are ordered just before the tool call that should meet them, so
 * those lines cannot change places.
 */
import type { ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import { expect, test } from 'vitest';
import { type Card, cardsOf, flowsOf } from '../cloud/backend/crm/stored-crm';
import { tasksOf } from '../cloud/backend/tasks/stored-tasks';
import { mcpWorld } from '../testing/mcp';

const EMAIL = 'ana@example.org';
/**
 * The id is the name in lower case, so `Talks` becomes `talks`. The ids written out in the tests
 * rely on this.
 */
const stageOf = (name: string) => ({ id: name.toLowerCase(), name, kind: 'open' }) as const;

async function world() {
  const { admit, cloud, connect } = await mcpWorld();
  const ana = await connect(admit(EMAIL));
  const db = cloud.databaseOf(cloud.accounts.byEmail(EMAIL)!);
  const addFlow = (name: string, ...stages: string[]) =>
    flowsOf(db).insert({ name, stages: stages.map(stageOf), order: 1, createdAt: 1 })._id;
  const flowId = addFlow('Clients', 'New', 'Talks', 'Won');
  const addCard = (stage: string, more: Partial<Card> = {}) =>
    cardsOf(db).insert({ userId: '', name: 'Laura', flowId, stage, createdAt: 1, ...more })._id;
  return { addCard, addFlow, ana, cloud, db, flowId };
}

const textOf = ({ content }: ToolResult) => content[0]?.text ?? '';
const dataOf = ({ structuredContent }: ToolResult) => structuredContent?.data;

test('no state of a flow goes while it holds cards, until somebody says where they go', async () => {
  const { addCard, ana, db, flowId } = await world();
  // Two cards in use and one in Trash: the refusal must count them apart.
  const cards = [addCard('talks'), addCard('talks'), addCard('talks', { deletedAt: 1 })];
  const stages = [stageOf('New'), stageOf('Won')];
  const refused = await ana.call('update_flow', { id: flowId, stages });
  expect(textOf(refused)).toContain('"Talks" (id talks) still has 2 cards and 1 more in Trash. If the user did not');
  expect(textOf(refused)).toMatch(/The states that stay: "New" \(id new\), "Won" \(id won\)\. Nothing changed\.$/);
  // Now all three are in Trash, and they still keep the state from being removed.
  cards.slice(0, 2).forEach((id) => cardsOf(db).patch(id, { deletedAt: 1 }));
  expect(textOf(await ana.call('update_flow', { id: flowId, stages }))).toContain('still has 3 cards in Trash.');
  expect(flowsOf(db).get(flowId)?.stages).toHaveLength(3);

  // A move must start at a state that is leaving and end at one that stays. Each case breaks one
  // half of that rule.
  const wrong = [
    [{ from: 'new', to: 'won' }, 'State "new" is still in stages'],
    [{ from: 'talks', to: 'talks' }, 'State "talks" is not in stages, so the cards cannot go there'],
  ] as const;
  for (const [move, answer] of wrong) {
    expect(textOf(await ana.call('update_flow', { id: flowId, stages, stageMoves: [move] }))).toContain(answer);
  }
  const stageMoves = [{ from: 'talks', to: 'won' }];
  expect(textOf(await ana.call('update_flow', { id: flowId, stageMoves }))).toContain(
    'only works together with stages',
  );
  const moved = await ana.read('update_flow', { id: flowId, stages, stageMoves });
  expect(moved).toMatchObject({ applied: true, verified: true });
  // The move takes the cards in Trash along, so none is left pointing at a state that is gone.
  expect(cards.map((id) => cardsOf(db).get(id)?.stage)).toEqual(['won', 'won', 'won']);
});

test('a card is copied once with all it says, whatever gets lost on the way', async () => {
  const { addCard, addFlow, ana, cloud, db } = await world();
  const look = { cover: 'https://example.org/rain.jpg', icon: 'umbrella' };
  const customFields = [{ key: 'city', value: 'Lima' }];
  const id = addCard('talks', { ...look, customFields, company: 'Acme' });
  const other = addFlow('Projects', 'Idea', 'Done');
  const own = { phone: '+34 600112233', email: 'laura@example.org', expectedRevenue: 900, expectedCloseDate: 1 };
  cardsOf(db).patch(id, own);
  expect(await ana.read('get_flow_card', { id })).toMatchObject({ ...own, customFields, company: 'Acme', content: '' });
  const copies = () =>
    cardsOf(db)
      .all()
      .filter((card) => card._id !== id);

  const request = { id, flowId: other, request_id: 'copy once' };
  // With both answers cut before their first byte, the tool cannot know whether the card was made.
  // It has to say so and ask for the same `request_id` again, because a new one could make a
  // second copy.
  for (const lost of ['crm:createLead', 'crm:list']) cloud.order({ call: lost, cutAfterBytes: 0 });
  expect(textOf(await ana.call('duplicate_flow_card', request))).toMatch(
    /with the same request_id: Quenvarlis will not/,
  );
  expect(await ana.read('duplicate_flow_card', request)).toMatchObject({ applied: true, verified: false });
  // An array of one also checks the length: the repeated request made no further card. The
  // `request_id` is stored with a prefix and a hyphen for the space. Projects has no state
  // `talks`, so the copy starts in its first one, `idea`.
  expect(copies()).toMatchObject([{ requestId: 'dup-copy-once', stage: 'idea', company: 'Acme', customFields }]);

  // The copy itself succeeds and only the answer to the later update is lost. The notice must
  // therefore name the cover and icon as what is in doubt.
  cloud.order({ call: 'crm:updateLead', cutAfterBytes: 0 });
  const plain = await ana.read('duplicate_flow_card', { id, name: 'Ana', request_id: 'two' });
  expect(plain).toMatchObject({ applied: true, verified: false, notice: expect.stringContaining('cover and icon') });
  const whole = { id, stage: 'won', request_id: 'three' };
  const copy = await ana.read('duplicate_flow_card', whole);
  expect(copy).toMatchObject({ ...look, duplicatedFrom: id, applied: true, verified: true });
  // Repeating a finished request gives an equal answer and adds nothing: the next check still
  // finds three copies.
  expect(await ana.read('duplicate_flow_card', whole)).toEqual(copy);
  expect(copies()).toMatchObject([{}, { name: 'Ana', stage: 'talks' }, { ...look, name: 'Laura', stage: 'won' }]);
});

test('a view is saved and listed as it was asked for', async () => {
  const { ana, cloud, flowId } = await world();
  // Spaces and capitals in a state are forgiven. The list at the end shows the condition stored as
  // `won`.
  const asked = { field: 'stage', op: 'eq', value: ' WON ' };
  const view = { flowId, name: ' Won ', conditions: [asked], sort: { by: 'recent' } };
  expect(await ana.read('save_flow_view', view)).toMatchObject({ name: 'Won', flowName: 'Clients', verified: true });
  // One unknown state refuses the whole view, though `won` is valid. The final list has no trace
  // of it.
  const nowhere = { ...view, conditions: [{ ...asked, op: 'in', value: ['won', 'Lost'] }] };
  const refused = textOf(await ana.call('save_flow_view', nowhere));
  expect(refused).toBe('The Flow has no state "Lost". Its states are: New (new), Talks (talks), Won (won).');
  // The view is saved, but the list that would confirm it gets lost, so the answer is applied and
  // not verified.
  cloud.order({ call: 'properties:listViews', cutAfterBytes: 0 });
  const any = { flowId, name: 'Any', match: 'any', conditions: [{ field: 'tag', op: 'exists' }] };
  expect(dataOf(await ana.call('save_flow_view', any))).toMatchObject({ applied: true, verified: false });
  const conditions = [{ ...asked, value: 'won' }];
  // A sort without a direction is stored as `desc`, and a view saved without a sort is listed
  // without one.
  expect(await ana.read('list_flow_views', { flowId })).toEqual({
    flowId,
    views: [
      {
        id: expect.any(String),
        name: 'Won',
        match: 'all',
        groups: [{ match: 'all', conditions }],
        sort: { by: 'recent', direction: 'desc' },
      },
      { id: expect.any(String), name: 'Any', match: 'any', groups: [{ match: 'any', conditions: any.conditions }] },
    ],
  });
});

test('a relapse begins the clean time anew and keeps the longest run', async () => {
  const { ana, db } = await world();
  // Five days of 86,400,000 ms each. The metadata has no earlier relapse or record, so the run
  // counts from the creation and gives a record of 5.
  const createdAt = Date.now() - 5 * 86_400_000;
  const task = { title: 'Smoking', status: 'inbox', userId: '', orderIndex: 1, createdAt, metadata: { why: 'Lungs' } };
  const add = (taskType: string) => tasksOf(db).insert(Object.assign({ taskType }, task))._id;
  const id = add('vice');
  expect(await ana.read('relapse_task', { id })).toMatchObject({ applied: true, verified: true });
  // The streak and record are merged into the metadata, and `why` has to survive that.
  expect(tasksOf(db).get(id)?.metadata).toMatchObject({ why: 'Lungs', streak: 0, record: 5 });
  expect(textOf(await ana.call('relapse_task', { id: add('habit') }))).toMatch(/^Only a Dejar task records a relapse/);
});
