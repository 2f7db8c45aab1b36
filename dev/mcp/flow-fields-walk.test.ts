/**
 * Two assistants and the person change the fields of one flow at the same time, on lines that lose answers. The same seed takes the
 * same steps.
 */
import { type BackendCaller, fieldFromFlowList, fieldsOf, randomId } from '@quenvarlis/api-client';
import { createInjectedConnectorDispatch } from '@quenvarlis/connector-core';
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { cardsOf, flowsOf } from '../cloud/backend/crm/stored-crm';
import { definitionsOf, valuesOf } from '../cloud/backend/field-values';
import { startCloud } from '../cloud/server';
import { backendCaller } from '../testing/backend-caller';

/**
 * Each walker adds its own offset to this, so the three take different steps that stay the same
 * from run to run.
 */
const SEED = 55;
const STEPS = 150;
/**
 * Only the first four exist at the start; Mood and Due have to be created. So few names make the
 * walkers meet on the same field again and again.
 */
const LABELS = ['Budget', 'Phase', 'Place', 'Notes', 'Mood', 'Due'];
const KINDS = ['text', 'number', 'select'] as const;

/**
 * The first is thrown after the backend has done its work, the other two before the call is sent.
 * Only the first can leave a change that the caller believes has failed.
 */
type Fault = 'answer lost' | 'not reached' | 'refused' | undefined;

/**
 * Repeated entries are weights: create, update and fill each come up twice as often as the others.
 * Of the 15 choices for a fault 3 are real ones, so about one call in five goes wrong.
 */
const anyStep = fc.record({
  ask: fc.constantFrom('create', 'create', 'update', 'update', 'place', 'trash', 'restore', 'fill', 'fill'),
  label: fc.constantFrom(...LABELS),
  other: fc.constantFrom(...LABELS),
  kind: fc.constantFrom(...KINDS),
  pinned: fc.boolean(),
  position: fc.integer({ min: 1, max: 8 }),
  /** Of each call of the backend, in turn. */
  faults: fc.array(fc.constantFrom<Fault>('answer lost', 'not reached', 'refused', ...Array<undefined>(12)), {
    minLength: 8,
    maxLength: 8,
  }),
  /** How long each call takes, in turns of the others. */
  waits: fc.array(fc.nat(4), { minLength: 8, maxLength: 8 }),
});
type Step = ReturnType<typeof anyStep.generate>['value'];

test('whoever changes the fields of a flow at the same time, none of it is lost', { timeout: 60_000 }, async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const cloud = await startCloud();
  const account = cloud.accounts.add('ana@example.org');
  const db = cloud.databaseOf(account);
  // The fields start out in the flow's own row, while the checks at the end read them from
  // `propertyTemplates`. Exactly one row may be there, however many callers touched the flow at
  // once.
  const fields = LABELS.slice(0, 4).map((label, order) => {
    return { key: `cf_${label}`, label, type: 'text', custom: true, enabled: true, required: false, order } as const;
  });
  const stages = [{ id: 'new', name: 'New', kind: 'open' }] as const;
  const flowId = flowsOf(db).insert({ name: 'Clients', stages, fields, order: 1, createdAt: 1 })._id;
  const card = { userId: '', name: 'Laura', flowId, stage: 'new', createdAt: 1 };
  const cardIds = [card, card].map((one) => cardsOf(db).insert(one)._id);

  const caller = backendCaller(cloud, account);
  // Ids of fields that an assistant was told it had created. A create that failed for the caller
  // may still have made its field, and is not held to anything here.
  const made = new Set<string>();
  const heard = new Set<string>();
  const assist = async (step: Step) => {
    const [tool, input] = callOf(step, flowId, cardIds[step.position % 2] ?? '');
    // A dispatch for each step, because the faults and waits belong to the step and are counted
    // from its first call.
    const { dispatchTool } = createInjectedConnectorDispatch({ caller: lineOf(caller, step), api: {} });
    const { isError, structuredContent } = await dispatchTool(`quenvarlis_${tool}`, input);
    const { field, verified } = fieldsOf(structuredContent?.data);
    // `half done` is a success that could not be verified, for example because a later answer was
    // lost.
    heard.add(`${tool} ${isError ? 'failed' : verified ? 'done' : 'half done'}`);
    if (!isError && tool === 'create_flow_field') made.add(String(fieldsOf(field)['id']));
  };
  const walk = async (seed: number, take: (step: Step) => Promise<void>) => {
    // Steps within a walk wait for each other. Only different walks overlap.
    for (const step of fc.sample(anyStep, { numRuns: STEPS, seed })) await take(step);
  };
  const person = (step: Step) => fillOnBoard(caller, step, flowId, cardIds[step.position % 2] ?? '');
  // The two assistants go through `lineOf`, the person uses the caller directly and so meets no
  // faults.
  await Promise.all([walk(SEED, assist), walk(SEED + 1, assist), walk(SEED + 2, person)]);

  const template = db.table<{ fields: readonly { fieldId: string; pinned: boolean }[] }>('propertyTemplates').all();
  const uses = template.flatMap((one) => one.fields);
  const ids = uses.map(({ fieldId }) => fieldId);
  expect(template).toHaveLength(1);
  // Each field that the flow uses must have a definition, and the next check allows each id only
  // once.
  expect(ids.filter((id) => !definitionsOf(db).get(id))).toEqual([]);
  expect(new Set(ids).size).toBe(ids.length);
  // This holds for fields trashed later as well, so trashing must leave a field's entry in place
  // for `restore_flow_field`.
  expect(
    [...made].filter((id) => !ids.includes(id)),
    'Called made, and in no flow',
  ).toEqual([]);
  expect(uses.filter(({ pinned }) => pinned).length).toBeLessThanOrEqual(3);
  expect(ids.length).toBeLessThanOrEqual(64);
  // Nobody emptied a field.
  expect(
    valuesOf(db)
      .all()
      .filter(({ value, removed }) => removed || value === null),
  ).toEqual([]);
  // The walk has seen all there is to see.
  const tools = [
    'create_flow_field',
    'update_flow_field',
    'trash_flow_field',
    'restore_flow_field',
    'set_flow_card_fields',
  ];
  // Guards against a walk that proves nothing: each tool must have both failed and succeeded at
  // least once. Another seed or fewer steps can break this without any change in the tools.
  for (const tool of tools) expect([...heard]).toEqual(expect.arrayContaining([`${tool} failed`, `${tool} done`]));
  await cloud.close();
});

/**
 * Fields are named by label and not by id. Another walker may have renamed or trashed the field by
 * then, so a failed call is an ordinary outcome.
 */
function callOf(step: Step, flowId: string, cardId: string): readonly [string, Readonly<Record<string, unknown>>] {
  const { ask, label, other, kind, pinned, position } = step;
  const named = { flowId, field: label };
  switch (ask) {
    case 'create':
      // Options go along only for a select. For the other kinds the spread of `false` adds
      // nothing.
      return ['create_flow_field', { flowId, label, kind, pinned, ...(kind === 'select' && { options: ['A', 'B'] }) }];
    case 'update':
      return ['update_flow_field', { ...named, label: other, kind, pinned }];
    case 'place':
      return ['update_flow_field', { ...named, position }];
    case 'trash':
      return ['trash_flow_field', named];
    case 'restore':
      return ['restore_flow_field', named];
    case 'fill':
      // `kind` comes from the step and not from the stored field, so the value may not suit the
      // field. `A` is one of the options given to a select on creation.
      return [
        'set_flow_card_fields',
        { cardId, fields: [{ field: label, value: kind === 'number' ? position : 'A' }] },
      ];
  }
}

/** The person's own device: it fills a field without asking an assistant. */
async function fillOnBoard({ query, mutation }: BackendCaller, { label }: Step, flowId: string, cardId: string) {
  const entity = { type: 'lead', id: cardId };
  // The id is taken off, so the write describes the field by its key, and the same key finds the
  // stored definition below.
  const { id: _, ...definition } = fieldFromFlowList(flowId, { key: `cf_${label}`, label });
  const stored = fieldsOf(await query('properties:readEntity', { entity }));
  const rowOf = (rows: unknown, name: string, value: unknown) =>
    (rows as readonly Record<string, unknown>[]).find((row) => row[name] === value);
  const fieldId = rowOf(stored['definitions'], 'key', definition.key)?.['id'];
  // A card without a value for this field has no row, and the write then expects revision 0.
  const expectedRevision = rowOf(stored['values'], 'fieldId', fieldId)?.['revision'] ?? 0;
  const write = { entity, definition, value: 'Mine', expectedRevision, operationId: randomId() };
  // Only a field in Trash is forgiven. Any other failure rejects the walk, and `Promise.all` fails
  // the test with it.
  await mutation('properties:write', write).catch((failure: unknown) => {
    // An assistant may have put the field there.
    if (!String(failure).includes('PROPERTY_FIELD_IN_TRASH')) throw failure;
  });
}

/** Its calls take their time, and some are lost. */
function lineOf(caller: BackendCaller, { faults, waits }: Step): BackendCaller {
  // One count for queries and mutations together, so the faults fall on the calls in the order
  // they are made, whichever kind they are.
  let count = 0;
  const over = (send: BackendCaller['query']) => async (name: string, args: object) => {
    // After eight calls the list starts over: the ninth takes the first fault and wait again.
    const [fault, wait = 0] = [faults[count % 8], waits[count % 8]];
    count += 1;
    // Each turn lets other pending work go first. The walks interleave this way without timers or
    // real delays.
    for (let turn = 0; turn < wait; turn += 1) await Promise.resolve();
    if (fault === 'not reached') throw new TypeError('fetch failed');
    if (fault === 'refused') throw new Error('[Request ID: 1f] Server Error');
    const answer = await send(name, args);
    // The backend has already acted here. A tool that simply tried again could do the same thing
    // twice.
    if (fault === 'answer lost') throw new TypeError('terminated');
    return answer;
  };
  return { query: over(caller.query), mutation: over(caller.mutation) };
}
