/*
 * Checks how stored or received records of cards, stages, flows and fields are turned into the
 * client's form, without a store or a network. Raw values go into the normalizers and the readers
 * of backend answers, and the tests compare what comes out. Most expectations name just the fields
 * that matter and let the others be. Further tests cover presets and templates of flows, the
 * choice between snapshot and receipt, the order of the archive, time zones, and the message for
 * an unknown backend function.
 */
import { expect, test } from 'vitest';
import { t } from '@/workspace/translate';
import { toCrmChangePage, toCrmWriteResult } from './crm-answers';
import { isMissingPublicFunction } from './crm-backend';
import { eventFromBackend } from './crm-rows';
import { mergeFlowFieldConfigs, normalizeCustomFields, normalizeFieldConfigs } from './field-configs';
import { cardInputForFlow, resolveFlowPresetId, seedFieldsForNewFlow } from './flow-preset';
import { templateStages } from './flow-templates';
import { normalizeCrmActivity } from './normalize-activity';
import { normalizeCrmLead, reconcileLeadStage, sortByArchivedNewestFirst } from './normalize-card';
import { inferStageKind, normalizeCrmFlow, normalizeCrmFlowStage } from './normalize-flow';
import { isValidTimeZone } from './time-zone';

// Each row adds its stored fields to a minimal card. A country alone brings its currency; an
// unknown country and currency fall back to MX and MXN. Numbers in text are read and kept in
// range, so '150' becomes 100 and -3 becomes 0. Tags are trimmed before duplicates go, which makes
// ' a ' and 'a' one tag.
test.each([
  [{ country: 'CO' }, { currency: 'COP' }],
  [
    { country: 'XX', currency: 'JPY' },
    { country: 'MX', currency: 'MXN' },
  ],
  [{ probability: null }, { probability: null }],
  [{ probability: '150' }, { probability: 100 }],
  [{ expectedRevenue: '250' }, { expectedRevenue: 250 }],
  [{ expectedRevenue: -3 }, { expectedRevenue: 0 }],
  [{ tags: [' a ', 'a', '', 5, 'b'] }, { tags: ['a', 'b'] }],
  [
    { expectedCloseDate: '2027-02-01', generatedAt: 'x' },
    { expectedCloseDate: '2027-02-01T00:00:00.000Z', generatedAt: null },
  ],
  [
    { cycleCount: 2.7, revenueKind: 'other' },
    { cycleCount: 2, revenueKind: 'one_time' },
  ],
])('a card stored with %j reads %j', (stored, read) => {
  expect(normalizeCrmLead({ id: '1', name: 'Ana', ...stored })).toMatchObject(read);
});

test('a card without a name is one for the backend alone', () => {
  // A blank name makes the card unreadable unless allowBlankName is set, as leadFromBackend does.
  // In the last check an empty probability leaves the property out, while a stored null above
  // stays null.
  expect(normalizeCrmLead({ name: ' ' })).toBeNull();
  expect(normalizeCrmLead({ name: ' ' }, { allowBlankName: true })).toMatchObject({ name: '' });
  expect(normalizeCrmLead({ name: 'x', probability: '' })).not.toHaveProperty('probability');
});

// A name can overrule the stored kind: "Trato perdido" is lost although stored as open. "Terreno"
// merely ends in "no" and stays open, while the separate word in "No contesta" makes the stage
// lost.
test.each([
  [
    { name: 'Negociación', kind: 'open' },
    { id: 'negociacion', kind: 'open' },
  ],
  [{ name: 'Trato perdido', kind: 'open' }, { kind: 'lost' }],
  [{ name: 'Terreno visitado' }, { kind: 'open' }],
  [{ name: 'No contesta' }, { kind: 'lost' }],
  [
    { name: '', wipLimit: 2.5 },
    { id: 'stage_3', name: 'stage_3', wipLimit: 2 },
  ],
])('the stage %j is %j', (stored, stage) => {
  // The 2 is the place in the list, counted from zero, so a stage without a name becomes stage_3.
  // A name of mere signs, as in the next line, gives no stage. A stored 'won' stands against the
  // name "No".
  expect(normalizeCrmFlowStage(stored, 2)).toMatchObject(stage);
  expect(normalizeCrmFlowStage({ name: '??' }, 0)).toBeNull();
  expect(inferStageKind('won', 'No')).toBe('won');
});

test('a flow always has stages, fields and whole rules', () => {
  // A complete rule from which the two cases below are made. The one stored as paused yet enabled
  // comes out switched off and in need of setup; the one without a version is dropped.
  const rule = {
    id: 'r',
    name: 'n',
    when: 'w',
    then: 't',
    version: 1,
    trigger: { type: 'inactivity' },
    action: { type: 'record_won' },
  };
  const flow = normalizeCrmFlow({
    id: 'f',
    name: 'Board',
    flowType: 'estado',
    stages: [{ name: '?' }],
    automations: [
      { ...rule, enabled: true, status: 'paused' },
      { ...rule, version: undefined },
    ],
    timezone: ' America/Bogota ',
  });
  // The one stored stage has no usable name, so the three stages of the type 'estado' take its
  // place.
  expect(flow?.stages.map(({ id, kind }) => `${id} ${kind}`)).toEqual(['por_hacer open', 'en_curso open', 'hecho won']);
  expect(flow?.fields.map(({ key }) => key)).toEqual(['name']);
  expect(flow?.automations).toMatchObject([{ status: 'needs_setup', enabled: false, sourcePreset: 'unknown' }]);
  // The blanks around the time zone stay. A flow without an order gets the highest number and
  // sorts to the end, whereas the default flow gets 0.
  expect(flow).toMatchObject({ timezone: ' America/Bogota ', order: Number.MAX_SAFE_INTEGER });
  expect(normalizeCrmFlow({ id: 'default', name: 'x' })).toMatchObject({
    isDefault: true,
    order: 0,
    stages: { length: 6 },
  });
  // A card in a stage that is gone moves to the first one. If its flow is deleted, the very same
  // object comes back, which toBe proves.
  const card = normalizeCrmLead({ name: 'x', flowId: 'f', stage: 'gone' })!;
  expect(reconcileLeadStage(card, [flow!]).stage).toBe('por_hacer');
  expect(reconcileLeadStage(card, [{ ...flow!, deletedAt: 'x' }])).toBe(card);
});

test('a new flow from a template has its stages and fields, in the language of the person', () => {
  // The translator is passed in, so the result doesn't depend on the language set while the test
  // runs.
  const english = (key: Parameters<typeof t>[0]) => t(key, 'en');
  const spanish = (key: Parameters<typeof t>[0]) => t(key, 'es');
  expect(templateStages('resolucion', english).map(({ name, kind }) => `${name} ${kind}`)).toEqual([
    'Received open',
    'Diagnosis open',
    'In progress open',
    'Waiting open',
    'Resolved won',
  ]);
  const fields = seedFieldsForNewFlow({ start: 'neutral', template: 'resolucion' }, spanish);
  // The field for the name has no label of its own, so its key stands in the list.
  expect(fields.map(({ key, label }) => label ?? key)).toEqual([
    'name',
    'Prioridad',
    'Severidad',
    'Contacto',
    'Responsable',
    'Fecha límite',
    'Evidencia',
  ]);
  const sales = seedFieldsForNewFlow({ start: 'ventas' }, spanish).map(({ key }) => key);
  expect(sales).toEqual(['name', 'expectedRevenue', 'source', 'probability', 'cf_responsable', 'cf_asignado']);
});

// The default flow is 'ventas' unless it stores another known preset: 'metas' makes it neutral,
// the unknown '?' doesn't. Another flow without a preset is neutral.
test.each([
  [{ id: 'default' }, 'ventas'],
  [{ id: 'default', presetId: 'metas', flowType: 'cierre' as const }, 'neutral'],
  [{ id: 'x', isDefault: true, presetId: '?' }, 'ventas'],
  [{ id: 'x' }, 'neutral'],
])('the flow %j is of the kind %s', (flow, preset) => {
  expect(resolveFlowPresetId(flow)).toBe(preset);
  // The kind decides which input survives: the currency is kept for 'ventas' and dropped for a
  // neutral flow.
  const kept = Object.keys(cardInputForFlow(flow, { name: 'a', currency: 'EUR' }));
  expect(kept).toEqual(preset === 'ventas' ? ['name', 'currency'] : ['name']);
});

test('stored fields are cleaned, and those that a board has no use for are dropped', () => {
  // The first field is both required and disabled, and comes back enabled with a trimmed key and
  // the type text. The one with an empty key disappears.
  const stored = normalizeFieldConfigs([
    { key: ' a ', required: true, enabled: false, custom: true },
    { key: '' },
    { key: 'source', system: true },
  ]);
  expect(stored).toMatchObject([{ key: 'a', enabled: true, type: 'text' }, { key: 'source' }]);
  expect(mergeFlowFieldConfigs(stored, 'estado').map(({ key }) => key)).not.toContain('source');
  // Keys are compared trimmed and without regard to case, and the first one wins, so ' A ' keeps
  // its value 1. A null value becomes an empty text.
  expect(
    normalizeCustomFields([
      { key: ' A ', value: 1 },
      { key: 'a', value: 2 },
      { key: 'b', value: null },
    ]),
  ).toEqual([
    { key: 'A', value: 1 },
    { key: 'b', value: '' },
  ]);
});

test('what the backend answers is read whole, or as a receipt', () => {
  expect(toCrmWriteResult({ receipt: true })).toMatchObject({
    kind: 'receipt',
    changed: { leads: [], hasMore: false },
  });
  // A card with a blank name from the backend is kept, and its _id becomes the id.
  expect(toCrmWriteResult({ leads: [{ _id: '1', name: '' }] })).toMatchObject({
    kind: 'snapshot',
    snapshot: { leads: [{ id: '1' }] },
  });
  // Three of four cursors, which must yield none; the fourth is added in the next check.
  const cursors = { leadsCursor: 1, flowsCursor: 2, activitiesCursor: 3 };
  expect(toCrmChangePage({ ...cursors, resync: 'yes' })).not.toHaveProperty('cursors');
  expect(toCrmChangePage({ ...cursors, tasksCursor: 4 }).cursors).toEqual({
    leads: 1,
    flows: 2,
    activities: 3,
    tasks: 4,
  });

  // The creation is dated to midnight of 2 January. Written 36,000,000 ms later, which is 10
  // hours, the event takes the time of writing. Written three days later, it keeps midnight.
  const midnight = Date.UTC(2027, 0, 2);
  const made = (createdAt: number) =>
    eventFromBackend({ leadId: '1', eventType: 'lead_created', occurredAt: midnight, createdAt });
  expect(made(midnight + 36_000_000)?.occurredAt).toBe('2027-01-02T10:00:00.000Z');
  expect(made(midnight + 3 * 86_400_000)?.occurredAt).toBe('2027-01-02T00:00:00.000Z');
  expect(normalizeCrmActivity({ leadId: '1', summary: 's', taskId: 't' })?.dueAt).toBe('');
});

test('small things: order of the archive, time zones, functions that an older backend lacks', () => {
  // The date of each row comes under another name, once as ISO text. The latest is first, and of
  // the two with 2 the order is c before a, the reverse of the input.
  const rows = [
    { id: 'a', archivedAt: 2 },
    { id: 'b', deletedAt: new Date(3).toISOString() },
    { id: 'c', archived_at: 2 },
  ];
  expect(sortByArchivedNewestFirst(rows).map(({ id }) => id)).toEqual(['b', 'c', 'a']);
  expect([isValidTimeZone('America/Bogota'), isValidTimeZone('Nowhere'), isValidTimeZone(' ')]).toEqual([
    true,
    false,
    false,
  ]);
  // The backend names the function with its file, "crm.js:syncHead", and must still match
  // "crm:syncHead".
  const failure = new Error("[CONVEX Q(crm:syncHead)] Could not find public function for 'crm.js:syncHead'.");
  expect(isMissingPublicFunction(failure, 'crm:syncHead')).toBe(true);
  expect(isMissingPublicFunction(failure, 'crm:list')).toBe(false);
});
