/** Who has kept notes for years asks an assistant, too. Its memory takes no millions of letters, and none of them may be lost to it. */
import { MCP_TOOLS, type McpTool } from '@quenvarlis/connector-core/mcp-tools';
import type { ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import { expect, test } from 'vitest';
import type { Database } from '../cloud/backend/database';
import { sha256Of } from '../cloud/backend/functions/document-bodies';
import { leastOf } from '../testing/least-input';
import { mcpWorld } from '../testing/mcp';

const EMAIL = 'ana@example.org';
/**
 * Upper bound for one whole answer, counted as the length of its JSON text. Reaching it already
 * counts as a fault, because the check uses >=.
 */
const MOST_CHARS = 60_000;
/**
 * These two read actions are left out of the size check below.
 */
const GIVE_ALL = ['flows.list', 'tasks.export'];

/**
 * Roughly 30,000 characters. The quotes and line breaks grow when escaped as JSON, so two copies
 * in one answer already pass MOST_CHARS. The picture sign takes two UTF-16 units, which lets a cut
 * in the wrong place show up as a damaged text.
 */
const LONG = Array.from({ length: 800 }, (_, line) => `Line ${line}: we "talked" about boats 🌧\n`).join('');

/** By the name under which tools ask for it, the thing that has most of everything. */
type Ids = Readonly<Record<string, string>>;

/**
 * Writes straight into the tables, not through the tools, and builds parents before children
 * because the later rows need their ids. Where rows hang on a parent they use the last one made,
 * so that one record collects them and gives the longest answers.
 */
function fill(db: Database): Ids {
  // The given fields come last and so win over the common ones.
  const add = (table: string, fields: object) =>
    db.table<object>(table).insert({ userId: '', createdAt: 1, order: 1, orderIndex: 1, ...fields })._id;
  /** Gives the id of the last one. */
  const addMany = (count: number, table: string, fieldsOf: (index: number) => object) =>
    Array.from({ length: count }, (_, index) => add(table, fieldsOf(index))).at(-1) ?? '';
  // The leading number keeps the names apart, which the count of distinct rows in the test relies
  // on.
  const nameOf = (index: number) => `${index} of what we planned for the years to come, and what came of it`;
  const gone = { archivedAt: 1 };

  const folderId = addMany(200, 'folders', (index) => ({ name: nameOf(index), parentId: null }));
  const tagId = addMany(200, 'tags', (index) => ({ name: nameOf(index), color: 'sky' }));
  const text = { content: LONG, contentHash: sha256Of(LONG), folderId };
  // Made before the other notes, since the link text below has to hold its id.
  const documentId = add('notes', { ...text, title: 'Index' });
  const link = { content: `[[quenvarlis:note:${documentId}|Index]]`, folderId };
  addMany(200, 'notes', (index) => ({ ...text, ...gone, title: nameOf(index) }));
  // Each link gets a note of its own. Notes 0 to 199 carry the long text and the other 4,800 just
  // a link to the Index note, so one tag and one folder hold 5,000 notes while the Index note is
  // named by 4,800.
  addMany(5_000, 'tagLinks', (index) => {
    const entityId = add('notes', { ...(index < 200 ? text : link), title: nameOf(index) });
    return { tagId, entityType: 'note', entityId };
  });
  const stages = [{ id: 'new', name: 'New', kind: 'open' }];
  const flowId = addMany(40, 'crmFlows', (index) => ({ name: nameOf(index), stages, fields: [] }));
  const card = { flowId, stage: 'new', note: LONG, customFields: [{ key: 'story', value: LONG.slice(0, 3_000) }] };
  // Archived and live cards are added in separate calls, so cardId is that of a live one. The
  // tasks below follow the same pattern.
  addMany(200, 'crmCards', (index) => ({ ...card, ...gone, name: nameOf(index) }));
  const cardId = addMany(200, 'crmCards', (index) => ({ ...card, name: nameOf(index) }));
  const task = { body: LONG, status: 'inbox', metadata: {}, leadId: cardId };
  addMany(200, 'tasks', (index) => ({ ...task, ...gone, title: nameOf(index) }));
  const taskId = addMany(200, 'tasks', (index) => ({ ...task, title: nameOf(index) }));
  const readerId = addMany(100, 'readerDocuments', (index) => ({ title: nameOf(index), content: LONG }));
  // Not the same as versionId further down: this is a version of a note, that one a version of a
  // task. The spelling follows the input field that asks for it.
  const version_id = addMany(40, 'versions', () => ({ entityId: documentId, title: 'Index', content: LONG }));
  const segments = Array.from({ length: 500 }, (_, start) => ({ start, text: 'about boats' }));
  addMany(40, 'transcriptions', () => ({ documentId, blockId: null, text: LONG, segments }));
  const ofTask = { module: 'task', entityId: taskId };
  const versionId = addMany(40, 'entityVersions', () => ({ ...ofTask, title: 'Task', content: LONG }));
  const entryId = addMany(40, 'entityTranscriptions', () => ({ ...ofTask, text: LONG, segments }));
  addMany(200, 'crmActivities', (index) => ({
    leadId: cardId,
    taskId,
    summary: nameOf(index),
    status: 'planned',
    dueAt: 1,
  }));
  addMany(200, 'crmAttachments', (index) => ({ cardId, name: nameOf(index), size: 1 }));
  addMany(200, 'taskEvents', (index) => ({ taskId, eventType: 'note', note: nameOf(index).repeat(5) }));
  addMany(200, 'readerAnnotations', (index) => ({ documentId: readerId, note: nameOf(index).repeat(5) }));
  // 100 messages of 3,000 characters make 300,000 in one chat, five times what an answer may hold.
  const messages = Array.from({ length: 100 }, (_, id) => ({ id: `${id}`, role: 'user', text: LONG.slice(0, 3_000) }));
  const process_id = 'boats';
  // Index 0 is falsy and gets the fixed name, the others get "1" to "199". The name is known
  // beforehand, so the result of addMany isn't needed.
  addMany(200, 'processes', (index) => ({ processId: index ? `${index}` : process_id, title: nameOf(index) }));
  const chatId = addMany(100, 'assistantChats', (index) => ({ title: nameOf(index), messages }));
  return {
    chatId,
    cardId,
    documentId,
    entryId,
    flowId,
    folderId,
    process_id,
    readerId,
    stage: 'new',
    tagId,
    taskId,
    version_id,
    versionId,
  };
}

/**
 * What a bare "id" means depends on the domain of the tool: in "notes" it leads to documentId, in
 * "tasks" to taskId.
 */
const OWN_IDS = new Map(
  Object.entries({ flow_cards: 'cardId', flows: 'flowId', notes: 'documentId', reader: 'readerId', tasks: 'taskId' }),
);

/** The longest answer there is. */
function inputOf({ action: { domain, id: actionId, inputSchema } }: McpTool, ids: Ids): object {
  // Gives undefined for a name that stands for no record, as the lookup with an unknown or empty
  // key finds nothing.
  const idOf = (name: string) => {
    if (name === 'document_id') return ids[domain.startsWith('reader') ? 'readerId' : 'documentId'];
    if (name === 'entityId') return ids[domain.startsWith('entity') ? 'taskId' : 'documentId'];
    return ids[name === 'id' ? (OWN_IDS.get(domain) ?? '') : name === 'task_id' ? 'taskId' : name];
  };
  // Asks for as much as the schema permits: a limit with a maximum of 200 becomes 200. Fields with
  // other names stay as leastOf made them.
  const sizes = Object.entries(inputSchema.properties ?? {}).flatMap(([name, { maximum }]) =>
    ['limit', 'numItems', 'maxChars', 'maxMatches', 'contextChars'].includes(name) ? [[name, maximum]] : [],
  );
  // Later spreads win, so the sizes replace the least values. A condition that is false spreads to
  // nothing. The query is a word found in each line of LONG.
  return {
    ...(leastOf(inputSchema, idOf) as object),
    ...Object.fromEntries(sizes),
    ...('query' in (inputSchema.properties ?? {}) && { query: 'boats' }),
    ...(actionId === 'flow_fields.get' && { cardId: ids['cardId'] }),
  };
}

test(
  'in a large workspace every answer fits the memory of a model, and what is left comes with the next',
  { timeout: 120_000 },
  async () => {
    const { admit, cloud, connect } = await mcpWorld();
    const ana = await connect(admit(EMAIL));
    const ids = fill(cloud.databaseOf(cloud.accounts.byEmail(EMAIL)!));
    // The tools are listed with a prefix that ana.call takes names without.
    const ask = (name: string, input: object) => ana.call(name.replace('quenvarlis_', ''), input);
    // Gathered instead of thrown, so that one run shows the tools that fail together.
    const faults: string[] = [];
    const check = (name: string, answer: ToolResult) => {
      const { length } = JSON.stringify(answer);
      if (answer.isError || length >= MOST_CHARS)
        faults.push(`${name}, ${length}: ${answer.content[0]?.text.slice(0, 200)}`);
    };

    // Writing tools are left out here because their changes would disturb the reads; a few of them
    // run at the end.
    const reads = MCP_TOOLS.filter(({ action: { handlerBackend, id, risk } }) => {
      return risk === 'read' && handlerBackend === 'backend' && !GIVE_ALL.includes(id);
    });
    for (const tool of reads) check(tool.name, await ask(tool.name, inputOf(tool, ids)));

    const { cardId, chatId, documentId, entryId, flowId, readerId, taskId, version_id, versionId } = ids;
    const ofTask = { module: 'task', entityId: taskId };
    // Tool, input and the field of the answer that holds a piece of the long text.
    const texts: [string, object, string][] = [
      ['get_document', { id: documentId }, 'content'],
      ['get_flow_card', { id: cardId }, 'content'],
      ['get_task', { id: taskId }, 'body'],
      ['get_reader_document', { id: readerId }, 'content'],
      ['get_note_version', { document_id: documentId, version_id }, 'content'],
      ['list_entity_versions', { ...ofTask, versionId }, 'content'],
      ['list_entity_transcriptions', { ...ofTask, entryId }, 'text'],
    ];
    for (const [tool, input, field] of texts) {
      let text = '';
      // Starts at offset 0 and goes on from nextOffset. The first answer without a number there
      // ends the loop.
      for (let charOffset: unknown = 0; typeof charOffset === 'number';) {
        const part = (await ana.read(tool, { ...input, charOffset })) as Record<string, unknown>;
        text += String(part[field]);
        charOffset = part['nextOffset'];
      }
      // The pieces must join without a gap or an overlap. Comparing to a boolean keeps a failure
      // down to the name of the tool instead of two long texts.
      expect(text === LONG, tool).toBe(true);
    }
    // The counts are those that fill made: 200 live tags, 200 archived tasks and 100 messages in
    // the last chat.
    const lists: [string, object, number][] = [
      ['list_tags', {}, 200],
      ['list_archived_tasks', {}, 200],
      ['get_assistant_chat', { chatId }, 100],
    ];
    for (const [tool, input, count] of lists) {
      const rows: unknown[] = [];
      // A missing nextCursor ends the loop, so the first cursor has to be something other than
      // undefined.
      for (let cursor: unknown = 0; cursor !== undefined;) {
        const { structuredContent } = await ana.call(tool, { ...input, cursor });
        const data = structuredContent?.data;
        // A list comes either as the data itself or, for a chat, under messages.
        rows.push(...(Array.isArray(data) ? data : (data as { messages: unknown[] }).messages));
        cursor = structuredContent?.nextCursor;
      }
      // Rows are compared as text. One that came twice counts once, and one that was lost leaves
      // the set smaller than the count.
      expect(new Set(rows.map((row) => JSON.stringify(row))).size, tool).toBe(count);
    }

    const cards = Array.from({ length: 200 }, (_, index) => ({
      name: `Card ${index}`,
      flowId,
      note: LONG.slice(0, 9_000),
    }));
    // Replaces the one stage of the flow, so the cards that lie in "new" have to move to "won"
    // with it.
    const moved = { stages: [{ id: 'won', name: 'Won' }], stageMoves: [{ from: 'new', to: 'won' }] };
    // These run last and in this order: the import puts 200 more cards into the flow before
    // update_flow changes its stages.
    const writes: [string, object][] = [
      ['update_task', { id: taskId, title: 'Boats' }],
      ['update_document', { id: documentId, content: `${LONG}more` }],
      ['import_flow_cards', { cards }],
      ['update_flow', { id: flowId, ...moved }],
      ['save_assistant_chat', { chatId, messages: cards.map(({ note }) => ({ role: 'user', text: note })) }],
    ];
    for (const [tool, input] of writes) check(tool, await ana.call(tool, input));
    expect(faults).toEqual([]);
  },
);
