/*
 * Seeds an account's tables directly, calls the connector's tools as that account, then checks the
 * answers and what the tables hold afterwards. Each test builds its own world, so no rows pass
 * from one test to the next. `ana.read` yields the data of an answer, while `ana.call` yields the
 * whole result, which the tests need for cursors, error flags and texts. Where a backend call
 * should fail, `cloud.order` has to come before the tool call that it is meant for.
 */
import type { ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import { afterEach, expect, test, vi } from 'vitest';
import { cardsOf, flowsOf } from '../cloud/backend/crm/stored-crm';
import type { Database } from '../cloud/backend/database';
import { chatsOf } from '../cloud/backend/chats/stored-chats';
import { notesOf } from '../cloud/backend/notes/stored-notes';
import { tasksOf } from '../cloud/backend/tasks/stored-tasks';
import { type McpWorld, mcpWorld, type Program } from '../testing/mcp';

const ANA = 'ana@example.org';

/**
 * The account is looked up only after `admit` and `connect`, because the `!` on `byEmail` counts
 * on its being there by then. `db` is the same account's database, so rows put in through it are
 * what `ana` finds.
 */
async function world(): Promise<McpWorld & { readonly ana: Program; readonly db: Database }> {
  const made = await mcpWorld();
  const ana = await made.connect(made.admit(ANA));
  return { ...made, ana, db: made.cloud.databaseOf(made.cloud.accounts.byEmail(ANA)!) };
}

const textOf = ({ content }: ToolResult) => content[0]?.text ?? '';
/**
 * Rows that spread this share one `createdAt` and one `orderIndex`, so a test that expects an
 * order among them cannot get it from these two fields.
 */
const common = { userId: '', createdAt: 1, orderIndex: 1 };
const addNote = (db: Database, title: string, content = '') =>
  notesOf(db).insert({ title, content, contentHash: '', ...common })._id;
/**
 * `more` is spread last, so it can replace the status and the metadata as well as add fields.
 */
const addTask = (db: Database, title: string, more: object = {}) =>
  tasksOf(db).insert({ title, status: 'inbox', metadata: {}, ...common, ...more })._id;

// Runs after a failed test too. Without it, a habit test that stops halfway would leave the later
// tests on a clock in 2027.
afterEach(() => {
  vi.useRealTimers();
});

test('things are found by the words that people remember', async () => {
  const { ana, db } = await world();
  // This note has the phrase twenty times in its body and the next one has it once, in its title.
  // The title has to win, so counting occurrences alone would put them in the wrong order.
  addNote(db, 'Letras', `${'La canción de cuna. '.repeat(20)}`);
  addNote(db, 'Canción de cuna', 'Duérmete');
  addNote(db, 'Año nuevo');
  addTask(db, 'Llamar a la escuela', { body: 'por la canción' });
  const [stage] = [{ id: 'new', name: 'New', kind: 'open' }] as const;
  const flowId = flowsOf(db).insert({ name: 'Clientes', stages: [stage], order: 1, createdAt: 1 })._id;
  cardsOf(db).insert({ name: 'Laura', flowId, stage: 'new', phone: '+34 600112233', ...common });

  const titlesOf = async (query: string, more: object = {}) => {
    const { results } = (await ana.read('search_workspace', { query, ...more })) as { results: { title: string }[] };
    return results.map(({ title }) => title);
  };
  expect((await titlesOf('cancion'))[0]).toBe('Canción de cuna');
  expect(await titlesOf('cancion', { types: ['note'] })).toEqual(['Canción de cuna', 'Letras']);
  expect(await titlesOf('cancion', { types: ['task'] })).toEqual(['Llamar a la escuela']);
  // An accent may be left out, as in `cancion`, but ñ is a letter of its own: `ano` must not find
  // `Año nuevo`.
  expect(await titlesOf('ano')).toEqual([]);
  expect(await titlesOf('año')).toEqual(['Año nuevo']);
  // The stored number has a country prefix and other spacing. Without separators the query is
  // 600112233, which is the end of the stored digits.
  expect(await titlesOf('600-11 22 33')).toEqual(['Laura']);
  // No row holds `perdida`, so the two notes and the task that hold `canción` come back as partial
  // matches, and the notice says so.
  expect(await ana.read('search_workspace', { query: 'canción perdida' })).toMatchObject({
    results: [{ match: 'partial' }, {}, {}],
    notice: expect.stringMatching(/^Only some of the words matched/),
  });
});

test('tasks are read to the end while others are added and finished', async () => {
  const { ana, db } = await world();
  const ids = Array.from({ length: 2_000 }, (_, index) => addTask(db, `Task ${index}`));
  const finished = new Set<string>();
  const seen: string[] = [];
  // The first round passes no cursor. Each later one passes the cursor just received, and an
  // answer without one sets `page` to undefined, which ends the loop.
  for (let page: { cursor?: unknown } | undefined = {}; page;) {
    const { structuredContent } = await ana.call('list_tasks', { ...page, limit: 200 });
    seen.push(...(structuredContent!.data as { id: string }[]).map(({ id }) => id));
    page = structuredContent?.nextCursor ? { cursor: structuredContent.nextCursor } : undefined;
    // After a full first page `seen.length` is 200, so this finishes `ids[0]` and `ids[250]`: one
    // from the start and one beyond the number read so far. Near the end the second index passes
    // 1,999 and gives undefined, which the check on `id` skips.
    for (const id of [ids[seen.length % 200], ids[seen.length + 50]]) {
      if (id && tasksOf(db).patch(id, { status: 'completed' })) finished.add(id);
    }
    // The list grows by one task a page while it is being read. The bound stops that growth, so
    // the walk has an end to reach.
    if (seen.length < 2_000) addTask(db, 'New');
  }
  // A task that shifts to another page must not be told twice.
  expect(new Set(seen).size).toBe(seen.length);
  // Tasks finished on the way are exempt, since they may have left the open list before their page
  // came. The other original tasks must all have been seen.
  expect(ids.filter((id) => !finished.has(id) && !seen.includes(id))).toEqual([]);
  const done = expect.objectContaining({ status: 'completed' });
  expect(await ana.read('list_tasks', { includeCompleted: true, limit: 200 })).toContainEqual(done);
});

test('a habit counts by the days of the calendar, and a day taken back leaves the streak as it was', async () => {
  // Only `Date` is faked, so real timers still drive whatever waits on them. The date is local
  // time and months count from 0: this is 10 March, 23:50.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 2, 10, 23, 50) });
  const { ana, db } = await world();
  // The last check-in was at 08:00 the day before, almost 40 hours ago. It is still yesterday by
  // the calendar, so the streak goes from 4 to 5, where a limit of 24 hours would break it.
  const before = { streak: 4, record: 9, lastCheckinAt: new Date(2027, 2, 9, 8).getTime() };
  const id = addTask(db, 'Run', { taskType: 'habit', metadata: before });
  const streak = () => tasksOf(db).get(id)?.metadata['streak'];
  await ana.read('complete_task', { id });
  expect(streak()).toBe(5);
  // Twenty minutes later it is the next day. Reopening the task now must not take back yesterday's
  // check-in, so the streak stays 5.
  vi.setSystemTime(new Date(2027, 2, 11, 0, 10));
  await ana.read('update_task', { id, status: 'inbox' });
  expect(streak()).toBe(5);
  await ana.read('complete_task', { id });
  expect(streak()).toBe(6);
  // This check-in is from the same day, so reopening does take it back, and 6 returns to 5.
  await ana.read('update_task', { id, status: 'inbox' });
  expect(streak()).toBe(5);
});

test('of a hundred cards in one call, each is told by itself', async () => {
  const { admit, ana, cloud, connect, db } = await world();
  await ana.read('create_flow', { name: 'Clients', stageNames: ['New'] });
  const cards = Array.from({ length: 98 }, (_, index) => ({ name: `Card ${index}` }));
  await ana.read('import_flow_cards', { cards });
  await (await connect(admit('ben@example.org'))).read('create_flow', { name: 'Mine' });
  const bens = cloud.databaseOf(cloud.accounts.byEmail('ben@example.org')!);
  // The id is real but belongs to another account. It has to be answered like a deleted card, with
  // `not_found`, which tells nothing of its existence.
  const foreign = cardsOf(bens).insert({
    name: 'Foreign',
    flowId: flowsOf(bens).all()[0]!._id,
    stage: '',
    ...common,
  })._id;
  const own = cardsOf(db).all();
  // `own` was read before the deletion below, so the deleted card's id still goes into the call.
  const [deleted = '', refused = ''] = own.map(({ _id }) => _id);
  cardsOf(db).patch(deleted, { deletedAt: 1 });

  const ids = [...own.map(({ _id }) => _id), foreign];
  const items = ids.map((id) => ({ id, patch: id === refused ? { stage: 'nowhere' } : { company: 'Acme' } }));
  const answer = await ana.read('bulk_update_flow_cards', { items, request_id: 'once' });
  // In the order of the items: the first two cards of `own`, then the foreign one at the end.
  // `toMatchObject` compares arrays by position and length, so a further failure would show.
  const failed = [
    { id: deleted, code: 'not_found' },
    { id: refused, code: 'error' },
    { id: foreign, code: 'not_found' },
  ];
  // 98 imported cards and the foreign one make 99, and three failures leave 96. One bad item must
  // not hold back the others.
  expect(answer).toMatchObject({ total: 99, succeeded: 96, failed, applied: true });
  expect(
    cardsOf(db)
      .all()
      .filter(({ company }) => company === 'Acme'),
  ).toHaveLength(96);
});

test('a backend without the short lists gives the same ones', async () => {
  const { ana, cloud, db } = await world();
  const stages = [{ id: 'new', name: 'New', kind: 'open' }] as const;
  const flow = { stages, order: 1, createdAt: 1 };
  const sales = flowsOf(db).insert({ ...flow, name: 'Sales', isDefault: true, flowType: 'cierre' })._id;
  const hiring = flowsOf(db).insert({ ...flow, name: 'Hiring' })._id;
  // Sales is the default flow, so the two cards under `default` count as its own beside the one
  // with its id. That gives 3, and both ways of naming the flow must list the same three cards.
  for (const flowId of ['default', sales, 'default', hiring]) {
    cardsOf(db).insert({ ...common, name: `Card of ${flowId}`, flowId, stage: 'new', note: 'Call' });
  }
  const lists = [
    ['list_flows_compact', {}, 'crm:listFlowsCompactPage'],
    ['list_active_flow_cards', { flowId: sales }, 'crm:listActiveCardsPage'],
    ['list_active_flow_cards', { flowId: 'default' }, 'crm:listActiveCardsPage'],
  ] as const;
  for (const [tool, input, call] of lists) {
    const answer = await ana.read(tool, input);
    const errorMessage = `Could not find public function for '${call}'.`;
    // The first answer was taken before this order, with the function in place. The second read is
    // told that the function does not exist, and must still come to an equal answer.
    cloud.order({ call, status: 560, body: { status: 'error', errorMessage } });
    expect(await ana.read(tool, input)).toEqual(answer);
    expect(answer).toMatchObject({ items: tool === 'list_flows_compact' ? [{ cardCount: 3 }, {}] : [{}, {}, {}] });
  }
});

test('the short lists fit the memory of a model, whatever things are called', async () => {
  const { ana, db } = await world();
  // A name has 600 characters, 400 of them quotes that JSON escapes, so it takes 1,000 in the
  // answer. Forty whole names would need 40,000, far above the limit checked below.
  const flows = Array.from({ length: 50 }, (_, order) =>
    flowsOf(db).insert({ name: '"Ñ"'.repeat(200), stages: [], order, createdAt: 1 }),
  );
  const cards = Array.from({ length: 50 }, () =>
    cardsOf(db).insert({ ...common, name: '🌧'.repeat(300), flowId: flows[0]!._id, stage: '' }),
  );
  for (const [tool, rows] of [
    ['list_flows_compact', flows],
    ['list_active_flow_cards', cards],
  ] as const) {
    const ids: string[] = [];
    // Undefined asks for the first page and null marks the end. A page may hold fewer than the 40
    // asked for, as long as the cursor leads on to the rest.
    for (let cursor: unknown; cursor !== null;) {
      const page = (await ana.read(tool, { limit: 40, cursor })) as { items: { id: string }[]; nextCursor: unknown };
      expect(JSON.stringify(page, null, 2).length).toBeLessThanOrEqual(14_000);
      ids.push(...page.items.map(({ id }) => id));
      cursor = page.nextCursor;
    }
    // Sorting both sides leaves the order free, while an id lost or repeated between pages still
    // fails.
    expect(ids.toSorted()).toEqual(rows.map(({ _id }) => _id).toSorted());
  }
});

test('a chat that a model writes back keeps what the app knows of its turns', async () => {
  const { ana, db } = await world();
  const turn = { kind: 'qv.turn', a: [{}, {}, {}], o: 2, e: 12_400, z: 'failed' };
  const messages = [
    { id: 'asked', role: 'user', text: 'Move it', createdAt: 1 },
    { id: 'done', role: 'assistant', text: 'Moved.', createdAt: 2, toolCalls: turn },
  ];
  const chatId = chatsOf(db).insert({ title: ' New  Chat', messages, createdAt: 1 })._id;
  const read = (await ana.read('get_assistant_chat', { chatId })) as { messages: { id: string; role: string }[] };
  expect(read).toMatchObject({ title: '', untitled: true, messages: [{}, { turn: '12 s · 5 actions · failed' }] });
  // Only id, role and text go back, so the `toolCalls` expected below can only come from the
  // stored message with the same id.
  const written = read.messages.map(({ id, role }) => ({ id, role, text: 'shorter' }));
  // The added message has no id and says `content` where the others say `text`. It must be stored
  // under `text`, with a new id.
  await ana.read('save_assistant_chat', { chatId, messages: [...written, { role: 'user', content: 'Thanks' }] });
  expect(chatsOf(db).get(chatId)?.messages).toMatchObject([
    { id: 'asked', speaker: 'User' },
    { id: 'done', text: 'shorter', toolCalls: turn },
    { id: expect.stringMatching(/^achat_/), text: 'Thanks' },
  ]);
});

test('what models get wrong is answered so that the next call can be right', async () => {
  const { ana, db } = await world();
  const task = addTask(db, 'Call Ana');
  await ana.read('create_flow', { name: 'Clients' });
  await ana.read('create_flow_card', { name: 'Laura', request_id: 'card' });
  const cardId = cardsOf(db).all()[0]?._id;
  const activity = { cardId, type: 'call', summary: 'Call', request_id: 'call' };
  // Tool, input and what the error has to say. A string need only occur in the text.
  const cases: readonly (readonly [string, object, string | RegExp])[] = [
    [
      'set_favorite',
      { kind: 'note', id: task, pinned: true },
      /^No note with id ".*Find its ID first with quenvarlis_search/,
    ],
    ['set_favorite_folders', { folderIds: ['Recipes'] }, 'No folder with id "Recipes". Find its ID first'],
    ['get_task', { id: 'Call Ana' }, 'Search or list again to get a current ID'],
    ['archive_task', { id: 'Call Ana' }, 'Search or list again to get a current ID'],
    ['get_flow_card', { id: task }, 'Search or list again to get a current ID'],
    ['update_task', { id: task, dueAt: 'next Friday' }, /dueAt: .*expected number.*Due epoch ms/],
    ['create_flow_activity', { ...activity, dueAt: 'next Friday' }, /^dueAt must be a date in ISO 8601, such as 20/],
    [
      'move_flow_card',
      { id: cardId, stage: 'En curso', request_id: 'move' },
      'ids of its stages, which are not their names',
    ],
    ['reorder_tasks', { orderedIds: `${task}, ${task}` }, 'orderedIds: Invalid input: expected array'],
    ['list_tasks', { cursor: 'page 2' }, 'leave cursor out to start at the first page'],
    ['graph_list_notes', { cursor: 'page 2' }, 'leave cursor out to start at the first page'],
    ['create_task', { body: 'Run', recurrence: 'daily', habitTarget: 3 }, 'Use the fields of a single task type'],
  ];
  for (const [tool, input, answer] of cases) {
    const result = await ana.call(tool, input);
    // A call that succeeds gives no string here, so `toMatch` fails on it too, and `tool` names
    // the case in the report.
    expect(result.isError && textOf(result), tool).toMatch(answer);
  }
  // Only the task added at the start is there, so the refused calls left no task behind.
  expect(tasksOf(db).all()).toHaveLength(1);
});
