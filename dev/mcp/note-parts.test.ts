/*
 * Calls the note tools as a connected program would and compares their answers with what the
 * simulated cloud then holds. world() connects one account and adds direct views of its stored
 * notes and versions, so that no test has to take a tool's word for what was saved. Faults are set
 * with cloud.order before the call they are meant for, and orders for the same function are used
 * up in sequence. saveDuring builds on that to let a second writer in halfway through a tool.
 */
import type { ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import { expect, test, vi } from 'vitest';
import { notesOf, noteVersionsOf } from '../cloud/backend/notes/stored-notes';
import { sha256Of } from '../cloud/backend/functions/document-bodies';
import { mcpWorld } from '../testing/mcp';

const ANA = 'ana@example.org';

async function world() {
  const { admit, cloud, connect } = await mcpWorld();
  const ana = await connect(admit(ANA));
  const db = cloud.databaseOf(cloud.accounts.byEmail(ANA)!);
  const table = notesOf(db);
  return {
    ...ana,
    cloud,
    versions: () => noteVersionsOf(db).all(),
    notes: () => table.all().filter(({ archivedAt }) => !archivedAt),
    textOf: (id: string) => table.get(id)?.content,
    write: async (title: string, content: string, more: object = {}): Promise<string> => {
      const { id } = (await ana.read('create_document', { title, content, ...more })) as { id: string };
      return id;
    },
    /** Another device saves while this function runs for the next time, or for the one after. */
    saveDuring: async (call: string, id: string, content: string, earlier = 0) => {
      // This runs without a pause up to its first await. Started beside a tool call in one
      // Promise.all, it has counted and placed its orders before that call gets past its own first
      // await.
      const calls = () => cloud.requests.filter((request) => request.call === call).length;
      // With three requests so far and earlier = 1, seen is 4 and the wait below ends at the fifth
      // request, the second from now.
      const seen = calls() + earlier;
      // The runs to let through use up these short orders. Without them the long delay would fall
      // on the first run.
      if (earlier > 0) cloud.order({ call, times: earlier, delayMs: 1 });
      cloud.order({ call, delayMs: 200 });
      await vi.waitFor(() => expect(calls()).toBeGreaterThan(seen), { interval: 5, timeout: 5_000 });
      // Writes straight to the table, past the tools. The hash changes along with the content, as
      // the old one would describe the text from before.
      table.patch(id, { content, contentHash: sha256Of(content) });
    },
  };
}

const dataOf = ({ structuredContent }: ToolResult) => structuredContent?.data as Record<string, unknown>;

/**
 * The time is in minutes and seconds, start is the same in seconds: 11:50 is 11 * 60 + 50 = 710.
 */
const turn = (time: string, start: number, words: string) =>
  `<div class="qv-turn" data-quenvarlis-block="turn" data-name="Ana" data-time="${time}" data-start="${start}">\n\n${words}\n\n</div>`;
/**
 * A bare & would change if the text were parsed and written out with entities. İ becomes two code
 * units in lower case, so positions found in a lower-cased copy would be off from there on.
 */
const TURNS = [
  turn('11:50', 710, 'Good morning & welcome.'),
  turn('12:01', 721, 'The budget is 4,215 euros.'),
  turn('12:20', 740, 'And İzmir in May.'),
  turn('12:40', 760, 'Then lunch.'),
];
const MEETING = `# Meeting\n\n<section class="qv-transcription-block" data-quenvarlis-block="transcription" data-source="audio" data-block-id="tx" data-baseline="Good">\n\n${TURNS.join('\n\n')}\n\n</section>\n\nAfter it.\n`;
const AUDIO = 'https://sound.example.org/meeting.ogg';

test('turns between two times move to a new note with their recording, each once and byte for byte', async () => {
  const { read, textOf, write, notes } = await world();
  const id = await write('Meeting', MEETING, { audioUrl: AUDIO });
  // 12:05 is second 725, between the starts 721 and 740, so the turn that is being spoken then
  // comes along. The end is exclusive: the turn that starts at 12:40 stays. Brackets around a time
  // are accepted.
  const part = { id, title: 'Budget', from: '12:05', to: '(12:40)', move: true, request_id: 'move' };
  const moved = (await read('extract_document', part)) as { copy: { id: string } };
  const ended = { parts: 2, endsWith: expect.stringMatching(/And İzmir in May\.$/) };
  expect(moved).toMatchObject({ ...ended, applied: true, verified: true, source: { verified: true } });
  const [original, copy] = [textOf(id), textOf(moved.copy.id)];
  // Splitting by a text gives one piece if it is absent, two if it stands there once and three if
  // it was doubled. A moved turn must give 1 and 2, one that stays 2 and 1.
  for (const [index, text] of TURNS.entries()) {
    const isMoved = index === 1 || index === 2;
    expect([original?.split(text).length, copy?.split(text).length]).toEqual(isMoved ? [1, 2] : [2, 1]);
  }
  expect(original).toMatch(/^# Meeting[^]*data-block-id="tx"[^]*After it\.\n$/);
  expect(notes().map((note) => (note as unknown as { audioUrl: string }).audioUrl)).toEqual([AUDIO, AUDIO]);
  expect(await read('extract_document', part)).toEqual(moved);
  expect(notes()).toHaveLength(2);
});

// A move writes the copy first and then the original without the part. Each case breaks another
// step, and in none may the part be gone from both notes.
test('whatever breaks between two writes, the part stands somewhere and the answer says where', async () => {
  const { call, cloud, notes, saveDuring, textOf, write } = await world();
  const text = 'Intro.\n\nMove this.\n\nEnd.\n';
  const part = { fromText: 'Move this.', toText: 'Move this.', title: 'Part', move: true };

  const typed = await write('Typed', text);
  // The other device saves while the copy is being created, so the original is no longer the text
  // that was read. The removal is given up and the part stands in both notes; applied is true
  // because of the copy.
  const [first] = await Promise.all([
    call('extract_document', { ...part, id: typed }),
    saveDuring('documents:create', typed, `${text}typed meanwhile`),
  ]);
  expect(dataOf(first)).toMatchObject({ code: 'concurrent_edit', applied: true, verified: false });
  expect(textOf(typed)).toBe(`${text}typed meanwhile`);
  expect(textOf((dataOf(first)['document'] as { id: string }).id)).toBe('Move this.');

  const lost = await write('Lost', text);
  cloud.order({ call: 'documents:update', cutAfterBytes: 0 });
  const move = { ...part, id: lost, request_id: 'once' };
  const second = await call('extract_document', move);
  expect(dataOf(second)).toMatchObject({ code: 'original_not_confirmed', applied: true });
  const before = notes().length;
  expect(await call('extract_document', move)).toEqual(second);
  expect(notes()).toHaveLength(before);

  const unread = await write('Unread', text);
  // The read of the original passes, the one that looks at the new copy is lost. A copy that
  // nobody has seen is no ground for removing anything, so the original stays whole.
  cloud.order({ call: 'documents:get', delayMs: 1 });
  cloud.order({ call: 'documents:get', cutAfterBytes: 0 });
  const third = await call('extract_document', { ...part, id: unread });
  expect(dataOf(third)).toMatchObject({ code: 'copy_not_verified', applied: true });
  expect(textOf(unread)).toBe(text);
});

test('a part goes into another note once, or in place of a passage', async () => {
  const { call, read, textOf, write } = await world();
  const source = await write('Source', '# Plan\n\n- call Ana\n- buy milk\n');
  const target = await write('Target', 'One.\n\nSummary.\n\nTwo.');
  const part = { id: source, fromText: 'call Ana', toText: 'buy milk', targetId: target };
  await read('extract_document', part);
  expect(textOf(target)).toBe('One.\n\nSummary.\n\nTwo.\n\n- call Ana\n- buy milk');
  // No request_id ties the two calls together. The repeat is recognised by the part that already
  // stands in the target.
  expect(await read('extract_document', part)).toMatchObject({ alreadyPresent: true, applied: false, verified: true });
  // Naming a passage asks for a replacement, which is made although the same lines already stand
  // at the end.
  const quotes = { targetFromText: 'Summary.', targetToText: 'Summary.' };
  expect(await read('extract_document', { ...part, ...quotes })).toMatchObject({ replaced: 'Summary.' });
  expect(textOf(target)).toBe('One.\n\n- call Ana\n- buy milk\n\nTwo.\n\n- call Ana\n- buy milk');
  const refused = await call('extract_document', { ...part, targetId: source });
  expect(refused.content[0]?.text).toMatch(/^same_note: .* Nothing was changed\.$/);
});

test('a note whose text was not delivered is neither taken from nor written to', async () => {
  const { call, cloud, textOf, write } = await world();
  const [id, other] = [await write('One', '# Plan\n\nWords.'), await write('Two', 'Other.')];
  // This has the id and title of the note but no content. Taken for an empty text, it could end up
  // written over the real one.
  const value = { _id: id, title: 'One', contentState: 'metadata' };
  const part = { fromText: 'Words.', toText: 'Words.' };
  // The flag says whether the incomplete note is the first one read. It is false where the target
  // is incomplete, since the source is read before it.
  const calls: [string, object, boolean][] = [
    ['extract_document', { id, title: 'Part', ...part }, true],
    ['extract_document', { id: other, targetId: id, fromText: 'Other.', toText: 'Other.' }, false],
    ['combine_documents', { sourceIds: [id, other], title: 'Both' }, true],
    ['group_under_heading', { id, heading: 'Plan' }, true],
    ['editorial_pass', { document_id: id, request_id: 'pass' }, true],
  ];
  for (const [tool, input, isFirst] of calls) {
    if (!isFirst) cloud.order({ call: 'documents:get', delayMs: 1 });
    cloud.order({ call: 'documents:get', status: 200, body: { status: 'success', value } });
    expect((await call(tool, input)).content[0]?.text, tool).toMatch(/^source_not_loaded: /);
  }
  expect([textOf(id), textOf(other)]).toEqual(['# Plan\n\nWords.', 'Other.']);
});

test('a chapter is grouped and notes are linked once, and never over words of another device', async () => {
  const { call, read, saveDuring, textOf, write } = await world();
  const [id, plan] = [await write('Book', '# One\n\n## A\n\n# Two\n'), await write('Plan [B] | notes', 'x')];
  const group = { id, heading: 'One', until: 'Two', collapse: true };
  const grouped = { title: 'One', level: 1, collapsed: true, headingsMoved: 0, verified: true };
  expect(await read('group_under_heading', group)).toMatchObject({ ...grouped, applied: true });
  // The fold goes around the heading alone. The rest of the chapter stays outside the div.
  const folded = '<div data-qv-collapsed="true">\n\n# One\n\n</div>\n\n## A\n\n# Two\n';
  expect(textOf(id)).toBe(folded);
  expect(await read('group_under_heading', group)).toMatchObject({ applied: false, alreadyGrouped: true });

  const links = { id, targetIds: [plan, plan] };
  // The first read passes and the save lands during the second. The link has to go behind the
  // typed word, not bring back the text that was read earlier.
  const [late] = await Promise.all([call('link_notes', links), saveDuring('documents:get', id, `${folded}typed`, 1)]);
  expect(dataOf(late)).toMatchObject({ linked: ['Plan [B] | notes'], verified: true });
  const linked = `${folded}typed\n\n[[quenvarlis:note:${plan}|Plan \\[B\\] | notes]]\n`;
  expect(textOf(id)).toBe(linked);
  expect(await read('list_note_backlinks', { id: plan })).toMatchObject({ backlinks: [{ id, via: 'link' }] });
  expect(await read('link_notes', links)).toMatchObject({ alreadyLinked: ['Plan [B] | notes'], applied: false });
  expect(textOf(id)).toBe(linked);
});

test('a change that landed is told as one, also when it could not be looked at', async () => {
  const { call, cloud, textOf, write } = await world();
  const id = await write('Book', '# One\n\n# Two\n');
  // The read before the change succeeds, the one that checks it afterwards is lost.
  cloud.order({ call: 'documents:get', delayMs: 1 });
  cloud.order({ call: 'documents:get', cutAfterBytes: 0 });
  const grouped = await call('group_under_heading', { id, heading: 'One' });
  expect(grouped.isError).toBeUndefined();
  expect(dataOf(grouped)).toMatchObject({
    applied: true,
    verified: false,
    notice: expect.stringContaining('could not be read again'),
  });
  expect(textOf(id)).toBe('# One\n\n## Two\n');
});

test('notes become one, and are as before', async () => {
  const { call, cloud, notes, read, saveDuring, textOf, write } = await world();
  const texts = [
    '---\ntags: [a]\n---\nSee[^1] [`one`].\n\n[^1]: First.\n\n[`one`]: /1\n',
    'See[^1] [`two`].\n\n[^1]: Second.\n\n[`two`]: /2\n',
  ];
  const sourceIds = [await write('One', texts[0]!, { audioUrl: AUDIO }), await write(' ', texts[1]!)];
  // The note is created but the answer never arrives, so applied is null, neither yes nor no. The
  // repeat under the same request_id finds that note, which makes three with the two sources.
  cloud.order({ call: 'documents:create', cutAfterBytes: 0 });
  const both = { sourceIds, title: 'Both', locale: 'es', request_id: 'both' };
  expect(dataOf(await call('combine_documents', both))).toMatchObject({ code: 'unknown_outcome', applied: null });
  const combined = (await read('combine_documents', both)) as { document: { id: string } };
  expect(combined).toMatchObject({ verified: true, originalsVerified: true, document: { audio_url: AUDIO } });
  expect(notes()).toHaveLength(3);
  // Both sources define footnote 1, so the position of the source goes in front: [^1] becomes
  // [^1-1] and [^2-1]. Front matter means nothing below the top of a note and turns into a code
  // block.
  expect(textOf(combined.document.id)).toBe(
    [
      '## One\n\n```yaml\ntags: [a]\n```\n\nSee[^1-1] [`one`].\n\n[^1-1]: First.\n\n[`one`]: /1\n',
      '## Sin título\n\nSee[^2-1] [`two`].\n\n[^2-1]: Second.\n\n[`two`]: /2\n',
    ].join('\n\n'),
  );
  expect(sourceIds.map(textOf)).toEqual(texts);

  // The old request_id would bring back the earlier answer, hence a new one. The combined note is
  // fine, but a source changed while it was being created.
  const [changed] = await Promise.all([
    call('combine_documents', { ...both, request_id: 'again' }),
    saveDuring('documents:create', sourceIds[1]!, 'typed'),
  ]);
  expect(dataOf(changed)).toMatchObject({ code: 'originals_not_verified', copyVerified: true, applied: true });

  const empty = { sourceIds: [await write('A', ''), await write('B', ' \n')], title: 'Empty' };
  const before = notes().length;
  expect(dataOf(await call('combine_documents', empty))).toMatchObject({ code: 'empty_sources', applied: false });
  expect(notes()).toHaveLength(before);
});

test('the editorial pass leaves the note as it is, and its proposal can be restored', async () => {
  const { call, cloud, read, textOf, versions, write } = await world();
  // The byte order mark and the front matter must stay at the very start, so the proposal puts its
  // new heading behind them.
  const text = '\uFEFF---\na: 1\n---\nWe met Ana.\n';
  const id = await write('Diary', text);
  const pass = { document_id: id, request_id: 'pass' };
  const answer = (await read('editorial_pass', pass)) as Record<string, unknown>;
  expect(answer).toMatchObject({
    applied: false,
    title: 'Diary',
    notice: expect.stringContaining('The note did not change'),
  });
  expect(textOf(id)).toBe(text);
  const proposal = versions().find(({ _id }) => _id === answer['proposal_version_id']);
  expect(proposal).toMatchObject({ entityId: id, content: '\uFEFF---\na: 1\n---\n## Diary\n\nWe met Ana.' });

  vi.spyOn(console, 'error').mockReturnValue();
  const errorMessage = '[Request ID: 1f] Server Error';
  cloud.order({ call: 'documents:proposeVersion', status: 560, body: { status: 'error', errorMessage } });
  // The edited text is handed over even when it could not be stored. After a refusal there is no
  // proposal; after a lost answer there may be one, so that notice names the tool that lists
  // versions.
  const refused = await read('editorial_pass', { ...pass, request_id: 'refused' });
  expect(refused).toMatchObject({
    markdown: expect.stringContaining('We met Ana'),
    proposal_error: expect.any(String),
    notice: expect.stringContaining('no AI proposal'),
  });
  cloud.order({ call: 'documents:proposeVersion', cutAfterBytes: 0 });
  const unknown = await read('editorial_pass', { ...pass, request_id: 'unknown' });
  expect(unknown).toMatchObject({
    markdown: expect.stringContaining('We met Ana'),
    notice: expect.stringContaining('list_note_versions'),
  });
  vi.restoreAllMocks();

  const empty = await call('editorial_pass', { document_id: await write('Empty', '---\na: 1\n---\n') });
  expect(empty.content[0]?.text).toMatch(/^empty_note: /);
});
