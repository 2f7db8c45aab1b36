/*
 * Runs the store of flows and cards against a test cloud, with real requests between them. Each
 * test starts as a new person with one flow, acts through the store, and plays another device by
 * calling the backend directly. Ordered delays, refusals and cut answers bring about races and
 * failures at a chosen call. The tests then compare what the store shows, what the backend holds,
 * which notices were given and how many requests were made.
 */
import { PROPERTY_FIELD_KINDS, type PropertyFieldKind } from '@quenvarlis/api-client';
import { beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { fieldsOf } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { t } from '@/workspace/translate';
import { seedFieldsForNewFlow } from './flow-preset';
import { templateStages } from './flow-templates';

/**
 * The store and the backend modules are imported dynamically after this, because static imports
 * would be evaluated before the connection is made.
 */
const cloud = await connectToCloud();
const { backendMutation, backendQuery } = await import('@/foundation/cloud/backend/backend-client');
const { propertiesBackend } = await import('../entities/properties-backend');
const { tagsBackend } = await import('../folders/tags-backend');
const { crmBackend } = await import('./crm-backend');
const { useCrmStore } = await import('./crm-store');
const { updateCardField, watchCardProperties, withFlowFields } = await import('./card-properties');

/**
 * This is the getter itself, so each crm() reads the state of that moment. A result kept in a
 * variable would go on showing the old state.
 */
const crm = useCrmStore.getState;
const named = (name: string) => crm().leads.find((lead) => lead.name === name);
const told = () => useNotificationsStore.getState().items.map(({ message }) => message);
/**
 * Counts every logged request of that name, those of the setup included. Tests therefore take a
 * count before and look at the difference.
 */
const callsOf = async (name: string) => (await cloud.requests()).filter(({ call }) => call === name).length;
/**
 * An error in the backend's own form. Its message is what the store is expected to show or throw.
 */
const refusal = { status: 560, body: { status: 'error', errorMessage: 'Not now', logLines: [] } };
const answer = (value: object) => ({ status: 200, body: { status: 'success', value, logLines: [] } });
/**
 * A plain pause, for cases where nothing is to happen and there is no condition to wait for.
 */
const settled = (ms = 300) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Counts on through the whole run, so each test has an account of its own and finds no cards of an
 * earlier one.
 */
let people = 0;
let flowId = '';

beforeEach(async () => {
  await cloud.signIn(`person${++people}@example.org`);
  // Sync has to be known as supported before a test relies on changes coming in by themselves. The
  // notices are cleared at the end, so that told() begins empty.
  await vi.waitFor(() => expect(crm().crmSyncSupported).toBe(true));
  await crm().fetchCrm();
  flowId = (await crm().createFlow({ name: 'Board', requestId: `flow-${people}` }))?.id ?? '';
  useNotificationsStore.getState().clear();
});

/**
 * The further fields are spread last and may replace the flow.
 */
const add = (name: string, more: object = {}) => crm().createLeadAndReturn({ name, flowId, ...more });
/** As another device does it. */
const elsewhere = (name: string, args: object) => backendMutation(`crm:${name}`, { ...args });

test('of thousands of cards one that changes elsewhere is told once, and an answer without news not at all', async () => {
  const leads = Array.from({ length: 5_000 }, (_, index) => ({ name: `Card ${index}`, flowId }));
  await elsewhere('importLeads', { leads });
  await vi.waitFor(() => expect(crm().leads).toHaveLength(5_000), 10_000);
  await settled();
  // Kept to compare identity later: a card that didn't change must remain the same object, or
  // everything that shows it would be drawn again.
  const other = named('Card 7');
  const heard = vi.fn();
  const stop = useCrmStore.subscribe(heard);
  await elsewhere('reorderLeads', { orderedIds: [], move: { leadId: named('Card 4000')?.id, flowId, stage: 'hecho' } });
  await vi.waitFor(() => expect(named('Card 4000')?.stage).toBe('hecho'));
  // Exactly one call means that the change came in as a single update of the state, not card by
  // card.
  expect(heard).toHaveBeenCalledTimes(1);
  heard.mockClear();
  // Waits until the store has really asked for changes once more. Otherwise the silence checked
  // below might just mean that no answer had come yet.
  const asked = await callsOf('crm:listChangedSince');
  await vi.waitFor(async () => expect(await callsOf('crm:listChangedSince')).toBeGreaterThan(asked), 10_000);
  await settled();
  expect(heard).not.toHaveBeenCalled();
  expect(named('Card 7')).toBe(other);
  stop();
});

test('nothing of one account shows under another one, however late it comes', async () => {
  await add('Of the first');
  // Both a load and a write are held back for 600 ms and are still under way when the account
  // changes after 100 ms.
  await cloud.order({ call: 'crm:list', delayMs: 600 });
  await cloud.order({ call: 'crm:createLead', delayMs: 600 });
  const late = [crm().fetchCrm(), crm().createLead({ name: 'Late', flowId })];
  await settled(100);
  await cloud.signIn('somebody.else@example.org');
  // The state has to be empty as soon as the sign-in is done, before the late answers arrive.
  expect(crm()).toMatchObject({ leads: [], flows: [], leadsSyncCursor: 0, crmSyncReady: false, activeFlowId: '' });
  await Promise.all(late);
  // Both answers are in by now. They leave no rows and no error, and the late load doesn't count
  // as one for the new account.
  expect(crm()).toMatchObject({ leads: [], flows: [], error: null, saving: false, hydrated: false });
  await crm().fetchCrm();
  expect(crm()).toMatchObject({ leads: [], flows: [], hydrated: true });
});

test('a page that is older than a write of this device is asked for again', async () => {
  const { id } = await add('Lamp');
  await settled();
  // The pull starts now and is answered after 400 ms. In between, the card is moved on this
  // device, so the page may hold the card at its old place.
  await cloud.order({ call: 'crm:listChangedSince', delayMs: 400 });
  const sent = elsewhere('addNote', { leadId: id, note: 'Seen' });
  const pulled = crm().syncChangedCards([id]);
  await settled(100);
  await crm().reorderLeads([], { leadId: id, flowId, stage: 'en_curso' });
  // False says that the pull wasn't applied as it came. The move has to survive it, and the note
  // from elsewhere must still arrive later.
  expect(await pulled).toBe(false);
  await sent;
  await settled();
  expect(named('Lamp')?.stage).toBe('en_curso');
  expect(await crm().syncChangedCards([id])).toBe(true);
  expect(crm().events.some(({ note }) => note === 'Seen')).toBe(true);
  // Eleven ids are too many for a pull of single cards and give false.
  expect(await crm().syncChangedCards(Array.from({ length: 11 }, (_, index) => `${index}`))).toBe(false);
});

test('a backend that announces more and gives nothing is asked for everything once', async () => {
  await settled();
  const before = await callsOf('crm:list');
  // These answers promise more but bring neither rows nor cursors, so asking on would lead
  // nowhere. The difference of 1 below shows that the store falls back to one full load and
  // doesn't repeat it.
  await cloud.order({ call: 'crm:listChangedSince', ...answer({ hasMore: true }), times: 4 });
  await crm().syncChangedCards(['any']);
  await settled(600);
  expect((await callsOf('crm:list')) - before).toBe(1);
});

test('a load that failed is made up for once the network is back', async () => {
  await add('Lamp');
  // Two refusals, one for the load below and one for the attempt that follows by itself. The third
  // request succeeds, once the browser says it is online.
  await cloud.order({ call: 'crm:list', ...refusal, times: 2 });
  await crm().fetchCrm();
  expect(crm()).toMatchObject({ loadError: 'Not now', hydrated: true });
  // It is tried once more at once, because the live line stands.
  await vi.waitFor(() => expect(crm()).toMatchObject({ loading: false, loadError: 'Not now' }));
  window.dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(crm()).toMatchObject({ loadError: null, error: null, leads: [{ name: 'Lamp' }] }));
});

test('a tag that gets another name has it on the cards, too', async () => {
  const tag = await tagsBackend.create('Sales', '#fff');
  // The card has the tag in small letters and is still renamed with it, while 'color:red' stays as
  // it is. The last check reads the backend, so the change isn't merely one of display.
  await add('Lamp', { tags: ['sales', 'color:red'] });
  await settled();
  await tagsBackend.rename(tag.id, 'Leads');
  await vi.waitFor(() => expect(named('Lamp')?.tags).toEqual(['Leads', 'color:red']));
  expect((await crmBackend.list()).leads[0]?.tags).toEqual(['Leads', 'color:red']);
});

// Flows

test('the flow on the screen is always one that is there', async () => {
  const second = await crm().createFlow({ name: 'Second' });
  // The flow on the screen is then archived, and the other one has to take its place. With the
  // last flow gone, the active id is empty.
  crm().setActiveFlowId(flowId);
  await crm().archiveFlow(flowId);
  expect(crm()).toMatchObject({ activeFlowId: second?.id, flows: [{ name: 'Second' }] });
  await crm().fetchArchivedFlows();
  expect(crm().archivedFlows).toMatchObject([{ name: 'Board' }]);
  await crm().archiveFlow(second?.id ?? '');
  expect(crm()).toMatchObject({ activeFlowId: '', flows: [] });
  const before = await callsOf('crm:restoreFlow');
  // Two restores of the same flow at once lead to one request, and both promises end.
  await Promise.all([crm().restoreFlow(flowId), crm().restoreFlow(flowId)]);
  expect((await callsOf('crm:restoreFlow')) - before).toBe(1);
  expect(crm()).toMatchObject({ activeFlowId: flowId, archivedFlows: [], restoringFlowIds: [], saving: false });

  // While one flow is being made, a second request to make one returns null and doesn't throw.
  const [made, refused] = await Promise.all([crm().createFlow({ name: 'A' }), crm().createFlow({ name: 'B' })]);
  expect([made?.name, refused]).toEqual(['A', null]);
  // A refused change rejects for the caller and leaves its message in the state. Saving has to end
  // all the same, or the store would look busy for good.
  await cloud.order({ call: 'crm:updateFlow', ...refusal });
  await expect(crm().updateFlow(flowId, { name: 'C' })).rejects.toThrow('Not now');
  expect(crm()).toMatchObject({ error: 'Not now', saving: false });
});

test('a flow from a template comes with its stages and fields, in the language of the person', async () => {
  for (const [language, stages, label] of [
    ['en', ['Received', 'Diagnosis', 'In progress', 'Waiting', 'Resolved'], 'Priority'],
    ['es', ['Recibido', 'Diagnóstico', 'En curso', 'En espera', 'Resuelto'], 'Prioridad'],
  ] as const) {
    // The texts are fixed when the flow is made, so each round passes its own translator. The
    // kinds of the stages must be the same in both languages.
    const translate = (key: Parameters<typeof t>[0]) => t(key, language);
    const made = await crm().createFlow({
      name: language,
      presetId: 'resolucion',
      flowType: 'estado',
      stages: templateStages('resolucion', translate),
      fields: seedFieldsForNewFlow({ start: 'neutral', template: 'resolucion' }, translate),
    });
    expect(made?.stages.map(({ name }) => name)).toEqual(stages);
    expect(made?.stages.map(({ kind }) => kind)).toEqual(['open', 'open', 'open', 'open', 'won']);
    expect(made?.fields.find(({ key }) => key === 'cf_prioridad')).toMatchObject({ label, type: 'select' });
  }
});

// Cards

const VALUES: Readonly<Record<PropertyFieldKind, readonly [good: string, shown: unknown, bad?: string]>> = {
  text: ['Oak', 'Oak'],
  textarea: ['Oak\nand ash', 'Oak\nand ash'],
  tel: ['+34 600 10 20', '+34 600 10 20', 'no'],
  email: ['ana@example.org', 'ana@example.org', 'ana'],
  date: ['2024-02-29', '{"date":"2024-02-29"}', '2024-02-30'],
  tags: ['sol, mar', '{"ids":[],"unresolved":["sol","mar"]}'],
  number: ['1,234', 1234, 'many'],
  percent: ['40', 40, '140'],
  currency: ['1.234,5', '{"amount":1234.5,"currency":null}', 'much'],
  person: ['Ana', '{"text":"Ana"}'],
  select: ['Rojo', 'Rojo', 'Negro'],
  multi: ['Rojo, Azul', '["Rojo","Azul"]', 'Negro'],
  checklist: ['[{"id":"a","text":"Saw","checked":true}]', '[{"checked":true,"id":"a","text":"Saw"}]', '[{}]'],
  file: ['[{"name":"a.pdf","storageId":"s"}]', '[{"name":"a.pdf","storageId":"s"}]', '[{"name":"a.pdf"}]'],
  boolean: ['sí', true, 'perhaps'],
  relation: ['[{"type":"note","id":"n"}]', '[{"id":"n","type":"note"}]', '[{"type":"folder","id":"n"}]'],
};

test('each kind of field takes what it should, twice over, and says what is wrong with the rest', async () => {
  // One field for each kind, with the kind as its key, so that VALUES can be looked up by it. The
  // options are given to all of them, though just the choices use them.
  const fields = PROPERTY_FIELD_KINDS.map((type) => ({
    key: type,
    label: type,
    type,
    custom: true,
    options: ['Azul', 'Rojo'],
  }));
  await crm().updateFlow(flowId, { fields });
  const { id } = await add('Lamp');
  const value = (key: string) => named('Lamp')?.customFields.find((field) => field.key === key)?.value;
  // Each good text is written, compared in its stored form and cleared again. '1,234' is read as
  // 1234 and '1.234,5' as the amount 1234.5; 29 February 2024 exists and the 30th is refused.
  for (const [key, [good, shown, bad]] of Object.entries(VALUES)) {
    await crm().updateLead(id, { customFields: [{ key, value: good }] });
    expect(value(key), key).toEqual(shown);
    // What a card shows of a value is no other value than the stored one.
    await crm().updateLead(id, { customFields: [{ key, value: '' }] });
    // The bad value must be refused by a rejected promise. The check after the loop shows that the
    // caller alone hears of it and no notice is given.
    if (bad !== undefined)
      await expect(crm().updateLead(id, { customFields: [{ key, value: bad }] }), key).rejects.toThrow();
  }
  expect(told()).toEqual([]);
}, 30_000);

test('of one field of a flow that two devices write at once both values are kept', async () => {
  const woods = { key: 'wood', label: 'wood', type: 'select', options: ['Pine', 'Oak', 'Ash'], custom: true };
  await crm().updateFlow(flowId, { fields: [woods, { key: 'size', label: 'size', type: 'text', custom: true }] });
  const { id } = await add('Lamp', { customFields: [{ key: 'wood', value: 'Pine' }] });
  const { definitions, values } = fieldsOf(await propertiesBackend.readEntity({ type: 'lead', id }));
  const [known] = Array.isArray(values) ? values.map(fieldsOf) : [];
  // Pine is the first option and is stored as option:0, so option:1 below is Oak. Revision 1 is
  // what the write of the other device builds on.
  expect([definitions, known]).toMatchObject([[{ label: 'wood' }], { value: 'option:0', revision: 1 }]);
  await settled();

  // Holds back the news of changes, so that this device writes without knowing of Oak.
  await cloud.order({ call: 'crm:listChangedSince', delayMs: 800, times: 3 });
  const entity = { type: 'lead', id };
  const write = { entity, fieldId: known?.['fieldId'], removed: false, expectedRevision: 1, operationId: 'other' };
  // The other device is first and gets its value in. The write below then meets a newer revision
  // than the one this device has seen.
  await propertiesBackend.write({ ...write, value: 'option:1' });
  const writing = crm().updateLead(id, {
    customFields: [
      { key: 'wood', value: 'Ash' },
      { key: 'size', value: 'Small' },
    ],
  });
  // The message names both values, the one that stands and the one that was refused.
  await expect(writing).rejects.toThrow(/Oak.*Ash/);
  const shown = () => Object.fromEntries(named('Lamp')?.customFields.map(({ key, value }) => [key, value]) ?? []);
  // The conflict touches wood alone: size is saved although the call as a whole rejects.
  await vi.waitFor(() => expect(shown()).toEqual({ wood: 'Oak', size: 'Small' }), 5_000);
  // Now that this device knows Oak, writing it again is accepted, and so is the change to Ash
  // after it.
  await crm().updateLead(id, { customFields: [{ key: 'wood', value: 'Oak' }] });
  await crm().updateLead(id, { customFields: [{ key: 'wood', value: 'Ash' }] });
  expect(shown()).toEqual({ wood: 'Ash', size: 'Small' });
});

test('a card is where it was moved at once, and the cloud ends with the last of many moves', async () => {
  const [lamp, chair, table] = [await add('Lamp'), await add('Chair'), await add('Table')];
  const to = (stage: string) => crm().reorderLeads([], { leadId: lamp.id, flowId, stage });
  const before = await callsOf('crm:reorderLeads');
  // The first request hangs for 500 ms, so the other moves are made while it is under way.
  await cloud.order({ call: 'crm:reorderLeads', delayMs: 500 });
  // None of the moves is awaited inside the loop. The stage is checked right after the call, which
  // proves that the card moves before any answer.
  const moving = ['en_curso', 'hecho', 'en_curso', 'hecho'].map((stage) => {
    const moved = to(stage);
    expect(named('Lamp')?.stage).toBe(stage);
    return moved;
  });
  // What others change meanwhile comes in below.
  await elsewhere('updateLead', { id: lamp.id, patch: { company: 'Of others' } });
  await Promise.all(moving);
  await vi.waitFor(() => expect(named('Lamp')).toMatchObject({ stage: 'hecho', company: 'Of others' }));
  expect((await crmBackend.getLead(lamp.id))?.stage).toBe('hecho');
  // Fewer than four requests for four moves: those made during the wait are put together, and the
  // last stage is the one that counts.
  expect((await callsOf('crm:reorderLeads')) - before).toBeLessThan(4);

  // Two orders are sent at once, and the later one has to win: the table gets 1 and the chair 2.
  const order = [table.id, chair.id];
  await Promise.all([crm().reorderLeads([chair.id, table.id]), crm().reorderLeads(order)]);
  expect([named('Table')?.orderIndex, named('Chair')?.orderIndex]).toEqual([1, 2]);

  await cloud.order({ call: 'crm:reorderLeads', ...refusal });
  // The card first stands at its new place and goes back to 'hecho' on the refusal. The caller
  // gets the error, and the person a notice with the name of the card.
  const refused = to('en_curso');
  expect(named('Lamp')?.stage).toBe('en_curso');
  await expect(refused).rejects.toThrow('Not now');
  expect(named('Lamp')?.stage).toBe('hecho');
  expect(told()).toEqual(['“Lamp” is back at its place: Not now']);
});

test('what is written into a card shows at once, and a name of blanks is none', async () => {
  await crm().updateFlow(flowId, {
    fields: [{ key: 'wood', label: 'Wood', type: 'select', options: ['Oak'], custom: true }],
  });
  const { id } = await add('Lamp');
  // Delays a reading of the card, to leave time in which the new value could vanish between the
  // first display and the answer.
  await cloud.order({ call: 'crm:getLead', delayMs: 400 });
  // Collects the number of custom fields at every update of the store. A set with just 1 in it
  // shows that the field wasn't missing at any of them.
  const shown: unknown[] = [];
  const stop = useCrmStore.subscribe(() => shown.push(named('Lamp')?.customFields.length));
  const saving = crm().updateLead(id, { name: ' ', company: 'Of Ana', customFields: [{ key: 'wood', value: 'Oak' }] });
  expect(named('Lamp')).toMatchObject({ company: 'Of Ana', customFields: [{ key: 'wood', value: 'Oak' }] });
  await saving;
  stop();
  // It stays in sight from the first moment on.
  expect(new Set(shown)).toEqual(new Set([1]));
  // The blank name was left out of the change and the old one stays, while the company from the
  // same call is stored.
  expect(await crmBackend.getLead(id)).toMatchObject({ name: 'Lamp', company: 'Of Ana' });
});

test('a note whose answer is lost is stored once, also when it is sent again', async () => {
  const { id } = await add('Lamp');
  const notes = () => crm().events.filter(({ type }) => type === 'note_added');
  // The backend gets the note, but its answer is cut off before the first byte. The call still
  // succeeds, so the store must have found out that the note arrived.
  await cloud.order({ call: 'crm:addNote', cutAfterBytes: 0 });
  await crm().addNote(id, 'Seen');
  await cloud.order({ call: 'crm:addNote', cutAfterBytes: 0 });
  // This time looking up the events fails as well, so the store can't tell whether the note is
  // there, and the call rejects.
  await cloud.order({ call: 'crm:listEventsPage', status: 500, body: 'Something broke.' });
  await expect(crm().addNote(id, 'Heard')).rejects.toThrow();
  // Sending the text again doesn't double the note of the call that failed. The same text once
  // more is a new note, which is why "Heard" is expected twice after three calls.
  await crm().addNote(id, 'Heard');
  await crm().addNote(id, 'Heard');
  expect(
    notes()
      .map(({ note }) => note)
      .toSorted(),
  ).toEqual(['Heard', 'Heard', 'Seen']);
});

test('a new card stands at the end of its column, and is found wherever the answer names it', async () => {
  const [first, second] = [await add('First'), await add('Second')];
  // Names the cards of the column in their order, and the new card gets the place after them, 3.
  const third = await crm().createLeadAndReturn({ name: 'Third', flowId }, { appendTo: [first.id, second.id] });
  const places = () => crm().leads.map(({ name, orderIndex }) => [name, orderIndex]);
  expect(Object.fromEntries(places())).toEqual({ First: 1, Second: 2, Third: 3 });

  const before = await callsOf('crm:reorderLeads');
  // An empty order without a move has nothing to say, and no request is made for it.
  await crm().reorderLeads([]);
  expect(await callsOf('crm:reorderLeads')).toBe(before);

  // A receipt that names no card at all, given in place of the real answer.
  const receipt = answer({ receipt: true });
  await cloud.order({ call: 'crm:createLead', ...receipt });
  // The ordered answer stands in for the backend's work, so no such card exists, and the promise
  // has to reject instead of giving back something made up.
  await expect(add('Lost', { requestId: 'request-lost' })).rejects.toThrow('can’t be shown yet');
  // The card is made beforehand with the same request id. The empty receipt must then lead to the
  // existing card.
  await elsewhere('createLead', { name: 'Found', flowId, requestId: 'request-found' });
  await cloud.order({ call: 'crm:createLead', ...receipt });
  expect(await add('Found', { requestId: 'request-found' })).toMatchObject({ name: 'Found' });
  expect(third.name).toBe('Third');
});

test('cards leave for the archive and the trash, and a list that was on its way doesn’t bring back what returned', async () => {
  const { id } = await add('Lamp');
  await crm().archiveLead(id);
  expect(crm()).toMatchObject({ leads: [], archivedLeads: [{ id }], archivingLeadIds: [] });
  // The list of the archive is asked for while Lamp is in it and arrives after Lamp was restored.
  // It must not put the card back among the archived ones.
  await cloud.order({ call: 'crm:listArchived', delayMs: 400 });
  const listing = crm().fetchArchivedLeads();
  await settled(100);
  await crm().restoreLead(id);
  await listing;
  expect(crm()).toMatchObject({ leads: [{ id }], archivedLeads: [] });

  await crm().deleteLead(id);
  expect(crm()).toMatchObject({ leads: [], trashedLeads: [{ id, archivedAt: null }] });
  const { id: other } = await add('Table');
  const { id: archived } = await add('Chair');
  await crm().archiveLead(archived);
  // Mixes a card on the board, one in the archive and two unknown ids. The known ones go, the
  // others are listed as failed, and the error gives their number.
  const deleting = crm().deleteLeads([other, 'gone', archived, 'lost']);
  expect(await deleting).toEqual({ deleted: [other, archived], failed: ['gone', 'lost'] });
  expect(crm()).toMatchObject({ leads: [], archivedLeads: [], error: 'Not deleted: 2' });
  await cloud.order({ call: 'crm:listDeleted', ...refusal });
  // With rethrow the failure of the load reaches the caller.
  await expect(crm().fetchTrashedLeads({ rethrow: true })).rejects.toThrow('Not now');
  await crm().purgeLead(id);
  // Lamp was purged for good, so the two cards deleted together remain in the trash. They are
  // sorted because their order isn't the point here.
  expect(
    crm()
      .trashedLeads.map(({ name }) => name)
      .toSorted(),
  ).toEqual(['Chair', 'Table']);
});

test('what is planned for a card is done through its task, and notes come and go', async () => {
  const { id } = await add('Lamp');
  // createActivity plans a task on the backend. Completing and deleting by the id of the activity
  // therefore have to find their way to that task.
  await crm().createActivity({ leadId: id, type: 'call', summary: 'Ask', dueAt: '2030-01-01T00:00:00.000Z' });
  const [activity] = crm().activities;
  await crm().completeActivity(activity?.id ?? '');
  expect(crm().activities).toMatchObject([{ summary: 'Ask', status: 'done' }]);
  await crm().deleteActivity(activity?.id ?? '');
  expect(crm().activities).toEqual([]);
  await crm().addNote(id, 'Bright');
  const note = crm().events.find(({ type }) => type === 'note_added');
  await crm().updateNote(note?.id ?? '', 'Very bright');
  expect(crm().events.some(({ note: text }) => text === 'Very bright')).toBe(true);
  await crm().deleteNote(note?.id ?? '');
  // The id of the note still works after its text was changed, so the event is edited in place and
  // then removed.
  expect(crm().events.some(({ type }) => type === 'note_added')).toBe(false);
});

test('an automation that fails is told once, and not at all when it failed before the start', async () => {
  // A rule that is bound to fail: it moves a card to the stage 'gone', which the flow doesn't
  // have, as soon as the card enters 'en_curso'.
  const rule = {
    id: 'rule',
    name: 'On',
    when: 'It comes',
    then: 'It goes on',
    enabled: true,
    status: 'active',
    trigger: { type: 'stage_entered', stageIds: ['en_curso'] },
    action: { type: 'move_stage', stageId: 'gone' },
    source: 'custom',
    version: 1,
  };
  await crm().updateFlow(flowId, { automations: [rule] });
  const { id } = await add('Lamp');
  // The move comes from elsewhere, so the failure reaches the store as news from the backend and
  // not as an answer to its own call.
  await elsewhere('reorderLeads', { orderedIds: [], move: { leadId: id, flowId, stage: 'en_curso' } });
  await vi.waitFor(() => expect(told()).toEqual(['An automation failed']));
  // A write, a full load and a refresh of the events can each bring the same failure again. The
  // notice has to remain a single one.
  await crm().addNote(id, 'Seen');
  await crm().fetchCrm();
  await crm().refreshAutomationEvents();
  expect(told()).toEqual(['An automation failed']);
  await crm().setFlowAutomationEnabled(flowId, 'rule', false);
  expect(crm().flows[0]?.automations).toMatchObject([{ enabled: false }]);
  expect(await backendQuery('crm:syncHead')).toMatchObject({ mutationReceipts: true });
});

test('a card has the fields of its flow’s list, until one that is added elsewhere joins them', async () => {
  const fields = seedFieldsForNewFlow({ start: 'neutral', template: 'resolucion' }, t);
  const flow = await crm().createFlow({ name: 'Cases', fields, requestId: crypto.randomUUID() });
  const { id } = await crm().createLeadAndReturn({ name: 'Lamp', flowId: flow?.id ?? '' });
  // Holds what the card showed at the latest update; the helpers below read it anew on each call.
  let shown: ReturnType<typeof withFlowFields> | null | undefined;
  const stop = watchCardProperties(
    id,
    (properties) => (shown = flow && withFlowFields(properties, flow)),
    (failure) => expect.unreachable(String(failure)),
  );
  const fieldOf = (label: string) => shown?.definitions.find((definition) => definition.label === label);
  const valueOf = (label: string) => shown?.values.find(({ fieldId }) => fieldId === fieldOf(label)?.id)?.value;
  // Waits for the definition, since fields come in through the watcher some time after the card is
  // made. The stored value is the id of the option, so it is compared with the option that bears
  // the label.
  const write = async (label: string, text: string) => {
    const definition = await vi.waitUntil(() => fieldOf(label));
    await updateCardField(id, definition, text, { cloud: null, known: null });
    await vi.waitFor(() => expect(valueOf(label)).toBe(definition.options.find((option) => option.label === text)?.id));
  };
  await write('Priority', 'High');

  const aggregator = { type: 'flow', id: flow?.id };
  // The list of the flow is read first because the new one must hold its old fields as well and
  // name the revision it is based on.
  const template = fieldsOf(await propertiesBackend.materializeTemplate(aggregator));
  const options = [{ id: 'oak', label: 'Oak' }];
  const made = fieldsOf(await propertiesBackend.createDefinition({ key: 'w', label: 'Wood', kind: 'select', options }));
  const use = { fieldId: made['id'], order: 99, pinned: false, visibility: 'when_set', required: false };
  await propertiesBackend.setTemplate(
    aggregator,
    [...(template['fields'] as object[]), use],
    Number(template['revision']),
  );
  await write('Wood', 'Oak');
  // Just one definition of Priority may be left. The fields of the flow and those of the backend's
  // list overlap, and joining them must not show a field twice.
  expect(shown?.definitions.filter(({ label }) => label === 'Priority')).toHaveLength(1);
  stop();
});
