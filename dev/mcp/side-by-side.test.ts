/** Assistants make several calls at once. What each of them was told to be saved must be there afterwards. */
import { expect, test } from 'vitest';
import { flowsOf } from '../cloud/backend/crm/stored-crm';
import { definitionsOf } from '../cloud/backend/field-values';
import { notesOf } from '../cloud/backend/notes/stored-notes';
import { tasksOf } from '../cloud/backend/tasks/stored-tasks';
import { mcpWorld } from '../testing/mcp';

const EMAIL = 'ana@example.org';

async function world() {
  const { admit, cloud, connect } = await mcpWorld();
  const ana = await connect(admit(EMAIL));
  /** Each call has to say that it is there. */
  const atOnce = async (tool: string, inputs: readonly object[]) => {
    // All calls are under way before the first one has ended, which is what makes them compete.
    const answers = await Promise.all(inputs.map((input) => ana.read(tool, input)));
    expect(answers).toEqual(inputs.map(() => expect.objectContaining({ applied: true, verified: true })));
  };
  return { ana, atOnce, cloud, db: cloud.databaseOf(cloud.accounts.byEmail(EMAIL)!) };
}

test('twenty pairs of edits of one task all hold', async () => {
  const { ana, atOnce, db } = await world();
  const { _id: id } = (await ana.read('create_task', { body: 'Paint the boat' })) as { _id: string };
  const names = Array.from({ length: 40 }, (_, index) => `name ${index}`);
  for (let pair = 0; pair < 20; pair += 1) {
    // Pair 3 takes names 6 and 7. Both go into the same field of the task, metadata for odd pairs
    // and customFields for even ones, so a write based on an outdated read would drop the other's
    // name.
    const two = names.slice(2 * pair, 2 * pair + 2);
    await atOnce(
      'update_task',
      two.map((key) => (pair % 2 ? { id, metadata: { [key]: pair } } : { id, customFields: [{ key, value: pair }] })),
    );
  }
  const task = tasksOf(db).get(id) as unknown as { metadata: object; customFields: { key: string }[] };
  // The names are spread over two fields, twenty in each, and either call of a pair may win.
  // Sorting both sides leaves just the question whether all forty are there.
  expect([...Object.keys(task.metadata), ...task.customFields.map(({ key }) => key)].toSorted()).toEqual(
    names.toSorted(),
  );
});

test('fields, columns, links and settings that are changed side by side are all there', async () => {
  const { ana, atOnce, db } = await world();
  const flowId = flowsOf(db).insert({ name: 'Clients', presetId: 'ventas', stages: [], order: 1, createdAt: 1 })._id;
  const labels = ['Budget', 'Phase', 'Place', 'Mood'];
  await atOnce(
    'create_flow_field',
    labels.map((label) => ({ flowId, label, kind: 'text' })),
  );
  const { fields } = (await ana.read('get_flow_fields', { flowId })) as { fields: { label: string }[] };
  expect(fields.map(({ label }) => label).toSorted()).toEqual(labels.toSorted());

  const columns = ['company', 'phone', 'email', 'country'];
  await atOnce(
    'set_flow_card_column',
    columns.map((column) => ({ flowId, column, visible: false })),
  );
  // The columns must be stored in the order of the calls, whichever of them finished first, and
  // with no fifth entry.
  expect(flowsOf(db).get(flowId)?.fields).toEqual(
    columns.map((key) => expect.objectContaining({ key, enabled: false })),
  );

  const create = async (title: string) =>
    ((await ana.read('create_document', { title, content: '' })) as { id: string }).id;
  const [id, ...targets] = [await create('Index'), await create('One'), await create('Two'), await create('Three')];
  await atOnce(
    'link_notes',
    targets.map((target) => ({ id, targetIds: [target] })),
  );
  // Two pieces mean that the link stands there exactly once, neither lost to a neighbour nor added
  // again by a retry.
  for (const target of targets)
    expect(notesOf(db).get(id)?.content.split(`quenvarlis:note:${target}|`)).toHaveLength(2);

  const settings = db.table<{ appSettings: object }>('userPreferences');
  // A setting that none of the calls mentions has to survive as well, so a change must be merged
  // into what is stored.
  settings.insert({ appSettings: { theme: 'dark' } });
  const changes = [{ minimizeToTray: true }, { showNotifications: false }, { hotkeyMode: 'hold' }];
  await Promise.all(changes.map((change) => ana.read('set_app_settings', { settings: change })));
  expect(settings.all()[0]?.appSettings).toEqual(Object.assign({ theme: 'dark' }, ...changes));
});

test('who is slower than another device tries again, five times at most', async () => {
  const { ana, atOnce, cloud, db } = await world();
  const { _id: id } = (await ana.read('create_task', { body: 'Paint the boat' })) as { _id: string };
  // This conflict comes as a successful answer with a flag in its value. A tool that looked no
  // further than the status would report a save that never happened.
  const faster = { call: 'tasks:update', status: 200, body: { status: 'success', value: { editConflict: true } } };
  // Five conflicts use up five tries and the sixth gets through, so there is one attempt and five
  // repeats. With six conflicts below, no try is left and the colour stays red.
  cloud.order({ ...faster, times: 5 });
  await atOnce('update_task', [{ id, metadata: { colour: 'red' } }]);
  cloud.order({ ...faster, times: 6 });
  const refused = await ana.call('update_task', { id, metadata: { colour: 'blue' } });
  // If isError is not set, the match gets no text and fails, so this checks the flag and the words
  // together.
  expect(refused.isError && refused.content[0]?.text).toMatch(/^concurrent_edit: .* nothing was changed/);
  expect(tasksOf(db).get(id)?.metadata).toEqual({ colour: 'red' });

  const flowId = flowsOf(db).insert({ name: 'Clients', stages: [], order: 1, createdAt: 1 })._id;
  // Here the conflict arrives as an error with a code, not as a value. It has to lead to the same
  // five repeats.
  const errorData = { code: 'PROPERTY_TEMPLATE_CHANGED' };
  const body = { status: 'error', errorMessage: 'Changed', errorData };
  cloud.order({ call: 'properties:setTemplate', status: 560, body, times: 5 });
  await atOnce('create_flow_field', [{ flowId, label: 'Budget', kind: 'text' }]);
  // A single definition shows that the repeats left no duplicates behind.
  expect(definitionsOf(db).all()).toMatchObject([{ label: 'Budget', deletedAt: null }]);
});
