/*
 * Checks the server for assistants from end to end, through a connected program and a simulated
 * cloud that holds the notes. Each test makes its own world, calls tools, and compares the answers
 * with the stored notes and with the requests the cloud has seen. Answers that are cut, delayed or
 * replaced are ordered beforehand, to show what a caller is told when the outcome of a write is
 * unknown. Access is tested as well: scopes, foreign accounts, revoked tokens, foreign origins and
 * what an error may reveal.
 */
import { once } from 'node:events';
import { type IncomingMessage, request } from 'node:http';
import { fieldsOf } from '@quenvarlis/api-client';
import type { ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import { ConvexHttpClient } from 'convex/browser';
import { makeFunctionReference } from 'convex/server';
import { expect, test, vi } from 'vitest';
import { addFieldValue } from '../cloud/backend/field-values';
import { sha256Of } from '../cloud/backend/functions/document-bodies';
import { notesOf, noteVersionsOf } from '../cloud/backend/notes/stored-notes';
import { type McpWorld, mcpWorld, type Program } from '../testing/mcp';

const ANA = 'ana@example.org';

/**
 * Adds a connected program for Ana and a look at her stored notes. The notes are a function, so
 * each use reads the table as it is then.
 */
async function world(): Promise<McpWorld & { readonly ana: Program; readonly notes: () => { content: string }[] }> {
  const made = await mcpWorld();
  const ana = await made.connect(made.admit(ANA));
  return { ...made, ana, notes: () => notesOf(made.cloud.databaseOf(made.cloud.accounts.byEmail(ANA)!)).all() };
}

const textOf = ({ content }: ToolResult) => content[0]?.text;
const idOf = (note: unknown) => (note as { id: string }).id;

test('a long note is read in windows as it stands, and what is searched is found at its place', async () => {
  const { ana } = await world();
  // Chosen to upset offsets. "İ" becomes two code units in lower case and the cloud takes two as
  // it stands, while the Japanese text takes three bytes per character.
  const line = 'İ🌧 雨が降る雨が降る雨が降る雨が降る雨が降る\n';
  // A line has 25 code units, so "La llave" stands at 15,000 times 25, which is 375,000. A search
  // that counted in lower-cased text would be 15,000 too far.
  const content = `${line.repeat(15_000)}La llave está bajo la maceta. 🔑\n${line.repeat(300)}`;
  expect(Buffer.byteLength(content)).toBeGreaterThan(1_000_000);
  const diary = { title: 'Diario', content, request_id: 'diary' };
  const saved = await ana.call('create_document', diary);
  // The answer gives the length of the text it left out instead of the text, which keeps it under
  // 1,000 characters for a note of over a megabyte.
  expect(saved.structuredContent?.data).toMatchObject({ leftOut: { content: content.length }, verified: true });
  expect(textOf(saved)?.length).toBeLessThan(1_000);
  expect(await ana.call('create_document', diary)).toEqual(saved);
  const { items } = (await ana.read('list_documents')) as { items: { id: string; totalChars: number }[] };
  expect(items).toMatchObject([{ totalChars: content.length }]);

  const id = idOf(items[0]);
  const parts: string[] = [];
  // Follows nextOffset and not a sum of its own, because a window may end before maxChars. Null
  // marks the last window.
  for (let charOffset: number | null = 0; charOffset !== null;) {
    const window = (await ana.read('get_document', { id, charOffset, maxChars: 24_000 })) as {
      content: string;
      nextOffset: number | null;
    };
    parts.push(window.content);
    charOffset = window.nextOffset;
  }
  // Compared to a boolean, so that a failure doesn't print two texts of this size.
  expect(parts.join('') === content).toBe(true);
  // With the u flag this matches only half of a surrogate pair, so a match would mean that a
  // window cut a character in two.
  expect(parts.filter((part) => /\p{Surrogate}/u.test(part))).toEqual([]);

  const found = await ana.read('search_document', { id, query: 'LA LLAVE está' });
  expect(found).toMatchObject({ matches: [{ offset: content.indexOf('La llave') }] });
});

test('what an update replaces stays among the versions, also what somebody typed in that moment', async () => {
  const { ana, cloud, notes } = await world();
  const id = idOf(await ana.read('create_document', { title: 'Plan', content: 'first' }));
  const account = cloud.accounts.byEmail(ANA)!;
  // A second client on the same account, which stands for the app and writes past the connector.
  const workbench = new ConvexHttpClient(cloud.url.replace('cloud.localhost', '127.0.0.1'), {
    logger: false,
    auth: await cloud.accounts.issueToken(account),
  });
  const save = makeFunctionReference<'mutation'>('documents:update');
  /** As the app does, with the hash of the text that the person saw. */
  const type = (content: string, seen: string) =>
    workbench.mutation(save, { id, content, saveSessionId: 'sitting', expectedContentHash: sha256Of(seen) });
  await type('typed', 'first');
  // Either write may land first. Whichever is replaced must be among the versions, so the check
  // below looks through versions and present notes together and holds for both orders.
  await Promise.all([type('typed more', 'typed'), ana.read('update_document', { id, content: 'by an assistant' })]);
  const kept = noteVersionsOf(cloud.databaseOf(account)).all();
  const texts = [...kept, ...notes()].map(({ content }) => content);
  expect(texts).toEqual(expect.arrayContaining(['first', 'typed more', 'by an assistant']));
});

test('a repeated call writes nothing anew, and says what is known of the first', async () => {
  const { ana, cloud, notes } = await world();
  const note = { title: 'Plan', content: 'Monday', request_id: 'once' };
  const saved = await ana.call('create_document', note);
  expect(saved.structuredContent?.data).toMatchObject({ applied: true, persisted: true, verified: true });
  // The same request_id with the same input gives the first answer again, and with other input it
  // is refused. In both cases there is still one note.
  expect(await ana.call('create_document', note)).toEqual(saved);
  const other = await ana.call('create_document', { ...note, content: 'Tuesday' });
  expect(other.isError && textOf(other)).toMatch('already used for this action with different input');
  expect(notes()).toHaveLength(1);

  // The note is created and only the answer gets lost. The first call can't know that, but the
  // repeat finds the note by its request and confirms it without making another.
  cloud.order({ call: 'documents:create', cutAfterBytes: 0 });
  const lost = { ...note, request_id: 'lost' };
  expect(textOf(await ana.call('create_document', lost))).toMatch('it is not known whether this was applied');
  const again = await ana.call('create_document', lost);
  expect(again.structuredContent?.data).toMatchObject({ content: 'Monday', persisted: true, verified: true });
  expect(notes()).toHaveLength(2);

  // Of a copy the backend doesn't know by which request it was made.
  cloud.order({ call: 'documents:create', cutAfterBytes: 0 });
  const copied = { id: fieldsOf(saved.structuredContent?.data)['id'], request_id: 'copy' };
  await ana.call('duplicate_document', copied);
  // The first copy was made, but nothing ties it to its request, so the repeat neither claims
  // success nor copies again. Applied is null for not known, and the count of three shows the
  // single copy.
  const unknown = await ana.call('duplicate_document', copied);
  expect(textOf(unknown)).toMatch('Read the current state before continuing');
  expect(unknown.structuredContent?.data).toMatchObject({ code: 'unknown_outcome', applied: null });
  expect(notes()).toHaveLength(3);

  // Without a request_id there is nothing to recognise a repeat by, so the caller is warned. A
  // read may simply be called again.
  cloud.order({ call: 'documents:create', cutAfterBytes: 0 });
  expect(textOf(await ana.call('create_document', { title: 'Plan', content: '' }))).toMatch('would repeat the action');
  cloud.order({ call: 'documents:listConnectorPage', cutAfterBytes: 0 });
  expect(textOf(await ana.call('list_documents', { request_id: 'any' }))).toMatch('call the tool again');
});

test('a write that never began can be asked for again', async () => {
  const { ana, cloud, notes } = await world();
  const note = { title: 'Plan', content: '', request_id: 'first' };
  // The start of the action is recorded but its answer is lost, so the create is never sent. The
  // request_id is used up all the same.
  cloud.order({ call: 'actionExecutions:begin', cutAfterBytes: 0 });
  expect((await ana.call('create_document', note)).isError).toBe(true);
  // Until no run of the call can be under way any more.
  expect(textOf(await ana.call('create_document', note))).toMatch('do not repeat the write');
  // Three minutes later a first run can't be under way, so the answer changes from waiting to
  // asking anew under another request_id.
  cloud.moveClock(3 * 60_000);
  expect(textOf(await ana.call('create_document', note))).toMatch('Use a new request_id');
  expect(notes()).toHaveLength(0);
  await ana.read('create_document', { ...note, request_id: 'second' });
  expect(notes()).toHaveLength(1);
});

test('what is refused here never reaches the backend', async () => {
  const { admit, ana, cloud, connect } = await world();
  const reader = await connect(admit(ANA, ['notes.read']));
  // Taken after both programs are connected, so that only requests caused by the refused calls
  // would raise the number.
  const before = cloud.requests.length;
  const note = { title: 'Plan', content: '' };
  const cases: [Program, string, object, string][] = [
    [reader, 'create_document', note, 'not allowed to do this, and nothing was changed'],
    [ana, 'create_mcp_token', { name: 'mine' }, 'Unknown tool: quenvarlis_create_mcp_token'],
    [ana, 'trash_task', { id: '1' }, 'Unknown tool: quenvarlis_trash_task'],
    [ana, 'create_document', { ...note, Stripe: 1 }, 'Unrecognized key: "Stripe"'],
    [ana, 'list_documents', { cursor: 20 }, 'cursor: '],
    [ana, 'create_document', { ...note, content: 'ñ'.repeat(2_100_000) }, 'content: Too big'],
  ];
  for (const [program, tool, input, answer] of cases) {
    const result = await program.call(tool, input);
    expect(result.isError && textOf(result)).toMatch(answer);
  }
  // Every plain object inherits a property of this name, so a careless lookup in a table of tools
  // would find something. The client is used directly because program.call puts a prefix before
  // the name.
  const inherited = await ana.client.callTool({ name: 'constructor' });
  expect(inherited).toMatchObject({ isError: true, content: [{ text: 'Unknown tool: constructor' }] });
  expect(cloud.requests).toHaveLength(before);

  const { tools } = await reader.client.listTools();
  expect(tools.map(({ name }) => name)).toContain('quenvarlis_get_document');
  // A program that may only read isn't offered a tool that writes.
  expect(tools.filter(({ annotations }) => !annotations?.readOnlyHint)).toEqual([]);
});

test('a note of another account reads like one that does not exist', async () => {
  const { admit, ana, connect } = await world();
  const ben = await connect(admit('ben@example.org'));
  const id = idOf(await ben.read('create_document', { title: 'Mine', content: 'secret' }));
  for (const [tool, more] of [
    ['get_document'],
    ['update_document', { content: '' }],
    ['duplicate_document'],
  ] as const) {
    // For tools without further input, more is undefined, and spreading that adds nothing.
    const foreign = await ana.call(tool, { id, ...more });
    // The whole answers are equal, so the caller can't learn from them that the id exists in
    // another account.
    expect(foreign).toEqual(await ana.call(tool, { id: 'nothing', ...more }));
    expect(textOf(foreign)).toMatch('does not exist, was deleted forever or belongs to another account');
  }
  expect(await ben.read('get_document', { id })).toMatchObject({ content: 'secret' });
});

test('with a revoked token the next call changes nothing, and says what to do', async () => {
  const { admit, cloud, connect, notes, server } = await world();
  const token = admit(ANA);
  const program = await connect(token);
  cloud.order({ call: 'documents:create', delayMs: 100 });
  const running = program.call('create_document', { title: 'Plan', content: '' });
  // The token may be revoked only once the create has reached the backend. Earlier, the first call
  // would be turned away too and there would be no running write to test.
  await vi.waitFor(() => expect(cloud.requests.at(-1)?.call).toBe('documents:create'));
  server.tokens.revoke(token);
  const next = await program.call('create_document', { title: 'Plan', content: '' });
  expect(textOf(next)).toMatch(/Nothing was changed\. Tell the user to reconnect/);
  // A call that was let in before is finished, so the one note is its own.
  expect((await running).isError).toBeUndefined();
  expect(notes()).toHaveLength(1);
});

test('a stranger is turned away before they have said anything, and so is a page of another origin', async () => {
  const { admit, server } = await world();
  const authorization = `Bearer ${admit(ANA)}`;
  const statusFor = async (headers: Readonly<Record<string, string>>) => {
    // Announces a body of a gigabyte and never sends it. A server that read the body before
    // checking the caller would not answer, and the test would time out.
    const call = request(server.url, { method: 'POST', headers: { ...headers, 'content-length': 1_000_000_000 } });
    // Keeps an error after the answer, such as a closed connection, from ending the run. One that
    // comes before it still rejects the wait below.
    call.on('error', () => undefined).flushHeaders();
    const [response] = (await once(call, 'response')) as [IncomingMessage];
    call.destroy();
    return response.statusCode;
  };
  expect(await statusFor({})).toBe(401);
  // The token is valid here, so host and origin alone are what gets these two requests refused.
  expect(await statusFor({ authorization, host: 'thief.example' })).toBe(403);
  expect(await statusFor({ authorization, origin: 'https://thief.example' })).toBe(403);
});

test('of an error inside the servers a caller reads a reference, and the log has the rest without secrets', async () => {
  const { ana, cloud } = await world();
  // Keeps the log out of the test output and records what was written to it.
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const errorMessage = 'Uncaught Error: OpenAI at https://llm.internal/v1?key=k1 refused Bearer abc.def';
  cloud.order({ call: 'documents:get', status: 560, body: { status: 'error', errorMessage } });
  const answer = textOf(await ana.call('get_document', { id: 'any' }));
  // Without a match the reference is undefined, and the check of the log below fails.
  const [, reference] = /reference ([\da-f]{12}) with/.exec(answer ?? '') ?? [];
  expect(answer).not.toMatch(/openai|https|bearer/i);
  expect(log).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(`"ref":"${reference}"`));
  // The address stays readable for whoever looks into the error, but its query with the key is
  // gone and the token is replaced by an ellipsis.
  expect(log.mock.calls[0]?.[0]).toMatch(/OpenAI at https:\/\/llm\.internal\/v1 refused Bearer …/);
  log.mockRestore();
});

test('a note whose text was not delivered is no empty one', async () => {
  const { ana, cloud, notes } = await world();
  const id = idOf(await ana.read('create_document', { title: 'Plan', content: 'Monday' }));
  // The backend's answer succeeds but has no content, only a state that says so. Taking that for
  // an empty text would show or copy a blank note.
  const value = { _id: id, title: 'Plan', contentState: 'metadata' };
  for (const tool of ['get_document', 'duplicate_document']) {
    // Ordered anew for each tool, since one order serves one request.
    cloud.order({ call: 'documents:get', status: 200, body: { status: 'success', value } });
    expect(textOf(await ana.call(tool, { id }))).toMatch(/^source_not_loaded: /);
  }
  // A new title alone must leave the stored text as it was.
  await ana.read('update_document', { id, title: 'New plan' });
  expect(notes()).toMatchObject([{ title: 'New plan', content: 'Monday' }]);
});

test('notes are found by the values of their fields', async () => {
  const { ana, cloud } = await world();
  const db = cloud.databaseOf(cloud.accounts.byEmail(ANA)!);
  for (const [title, price] of [
    ['Boat', 900],
    ['Tent', 80],
    ['Car', 9_000],
  ] as const) {
    const id = idOf(await ana.read('create_document', { title, content: '' }));
    // Stored as numbers: compared as text, "80" would come after "100" and the tent would pass the
    // filter.
    addFieldValue(db, { type: 'note', id }, { key: 'price', label: 'Price', kind: 'number' }, price);
  }
  const catalog = await ana.read('list_documents', { propertyCatalog: true });
  const fieldId = idOf((catalog as { page: unknown[] }).page[0]);
  const dear = { propertyFilters: [{ fieldId, op: 'gt', value: 100 }], propertySort: { fieldId, order: 'desc' } };
  expect(await ana.read('list_documents', dear)).toMatchObject({ page: [{ title: 'Car' }, { title: 'Boat' }] });
});

test('forty notes with long titles fit one page, and the next page goes on behind them', async () => {
  const { ana, cloud } = await world();
  const table = notesOf(cloud.databaseOf(cloud.accounts.byEmail(ANA)!));
  const note = { content: '', contentHash: '', userId: '', createdAt: 0, source: 'dictation' };
  // One more than fits a page, each title 500 characters long.
  for (let index = 0; index < 41; index += 1) table.insert({ ...note, title: `${index} `.padEnd(500, 'Ñ') });
  // Asks for 99 and gets 40, so the limit is capped and not refused.
  const first = (await ana.read('list_documents', { limit: 99 })) as { items: { id: string }[]; nextCursor: string };
  expect(first.items).toHaveLength(40);
  // Whoever reads on misses none because others are deleted meanwhile.
  for (const { id } of first.items.slice(0, 3)) await ana.read('archive_document', { id });
  // Three of the first page are archived by now, leaving 38. A cursor that counted 40 notes from
  // the start would skip the last one.
  const rest = await ana.read('list_documents', { cursor: first.nextCursor });
  expect(rest).toMatchObject({ items: [{ title: expect.stringMatching(/^40 Ñ{400}/) }], nextCursor: null });
});
