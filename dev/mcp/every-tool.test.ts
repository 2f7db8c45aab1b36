/**
 * Calls each tool that works on the workspace with the example of its declaration, or the least that it takes, and looks whether it
 * did something there.
 */
import type { CatalogEntry } from '@quenvarlis/action-registry';
import { fieldsOf } from '@quenvarlis/api-client';
import { MCP_TOOLS } from '@quenvarlis/connector-core/mcp-tools';
import { expect, test } from 'vitest';
import type { Database } from '../cloud/backend/database';
import { definitionsOf } from '../cloud/backend/field-values';
import { leastOf } from '../testing/least-input';
import { mcpWorld } from '../testing/mcp';

const EMAIL = 'ana@example.org';
/**
 * The tables whose rows are compared before and after a call. A tool that writes just to a table
 * missing here would be reported as having written nothing.
 */
const TABLES = (
  'assistantChats crmActivities crmAttachments crmCards crmEvents crmFlows entityLinks entityTranscriptions entityVersions ' +
  'feedbackDrafts folders notes processes propertyDefinitions propertyTemplates propertyValues propertyViews readerAnnotations ' +
  'readerBookmarks readerDocuments readerProgress tagLinks tags ' +
  'taskProjects tasks taskSessions transcriptions userPreferences versions'
).split(' ');

test('every tool does what it says, and reading changes nothing', { timeout: 60_000 }, async () => {
  const { admit, cloud, connect } = await mcpWorld();
  const ana = await connect(admit(EMAIL));
  const account = cloud.accounts.byEmail(EMAIL)!;
  const db = cloud.databaseOf(account);
  // The whole state as text, the account included, so two snapshots can be compared with ===.
  const stateOf = () => JSON.stringify([cloud.accounts.byEmail(EMAIL), ...TABLES.map((name) => db.table(name).all())]);
  const backendTools = MCP_TOOLS.filter(({ action }) => action.handlerBackend === 'backend');
  const faults: string[] = [];
  for (const { action, name } of backendTools) {
    // Has to come before the snapshot, as building the input inserts records itself.
    const input = inputOf(action, db);
    const before = stateOf();
    // Calls run one after another on the same database, because a call in parallel would show up
    // in the snapshots of another.
    const answer = await ana.call(name.replace('quenvarlis_', ''), input);
    const story = `${action.id} ${JSON.stringify(input)}: ${answer.content[0]?.text}`;
    const isRead = action.risk === 'read';
    const { applied } = fieldsOf(answer.structuredContent?.data);
    if (answer.isError) faults.push(`failed: ${story}`);
    else if ((before === stateOf()) !== isRead) faults.push(`${isRead ? 'wrote' : 'wrote nothing'}: ${story}`);
    else if (!isRead && applied !== true) faults.push(`doesn't say that it wrote: ${story}`);
  }
  expect(faults).toEqual([]);
});

type Input = Record<string, unknown>;

/**
 * Builds the input in three layers, the later winning: the least that the schema takes, the first
 * example with real ids, and what MORE adds. idOf makes a new record each time it is called, even
 * for a value that a later layer replaces.
 */
function inputOf(action: CatalogEntry, db: Database): Input {
  const idOf = (name: string) => newRecord(action, db, name);
  const least = leastOf(action.inputSchema, idOf) as Input;
  return { ...least, ...(withRealIds(action.examples[0]?.input ?? {}, idOf) as Input), ...MORE[action.id]?.(idOf, db) };
}

const BUDGET = { label: 'Budget', kind: 'number', options: [], config: {}, revision: 1 } as const;
const FLOW_FIELDS = [
  { key: 'owner', label: 'Owner', type: 'person', system: true, enabled: true },
  { key: 'contact', label: 'Contact', type: 'person', system: true, enabled: true },
  { key: 'budget', label: 'Budget', type: 'number', custom: true, enabled: true },
];

/** What the schema alone doesn't ask for. */
const MORE: Readonly<Record<string, (idOf: (name: string) => unknown, db: Database) => Input>> = {
  'flow_activities.create': (idOf) => ({ cardId: idOf('cardId') }),
  'flow_cards.create': () => ({ sourceNoteId: undefined, sourceCardId: undefined, customFields: [] }),
  'flow_cards.bulk_update': () => ({ patch: { name: 'Plan' } }),
  'flow_cards.duplicate': () => ({ stage: 'Plan' }),
  'flow_cards.delete_attachment': (_, db) => ({ id: db.table<object>('crmAttachments').insert({})._id }),
  'flow_fields.get': (idOf) => ({ flowId: idOf('flowId') }),
  'flows.delete_permanently': (idOf, db) => {
    // The flow from newRecord has archivedAt 0, which wins over the mark for the trash, so it is
    // archived here by hand.
    const id = String(idOf('id'));
    db.table<{ archivedAt: number }>('crmFlows').patch(id, { archivedAt: 1 });
    return { id };
  },
  'flow_fields.restore': (idOf, db) => {
    const flowId = String(idOf('flowId'));
    // A field that was deleted, with the id of the flow as its key so that it is this flow's own.
    // The template below ties it to the flow; without that the two would have nothing in common
    // but the key.
    const field = definitionsOf(db).insert({ ...BUDGET, key: flowId, deletedAt: 1 });
    const use = { fieldId: field._id, order: 0, pinned: false };
    db.table<object>('propertyTemplates').insert({ aggregator: { type: 'flow', id: flowId }, fields: [use] });
    return { flowId };
  },
  'links.delete': (idOf, db) => {
    // The same object is stored and returned, so the input names a link that exists.
    const link = { fromType: 'note', fromId: idOf('fromId'), toType: 'note', toId: idOf('toId') };
    db.table<object>('entityLinks').insert(link);
    return link;
  },
  'notes.combine': (idOf) => ({ sourceIds: [idOf('documentId'), idOf('documentId')] }),
  'notes.extract': () => ({ title: 'Part', fromText: 'text', toText: 'text' }),
  'notes.group_under_heading': (_, db) => {
    // The heading asked for must be in the content, and a second one follows it to be grouped.
    const note = { title: 'Note', content: '# Plan\n\n# More', contentHash: '' };
    return { id: db.table<object>('notes').insert(note)._id, heading: 'Plan' };
  },
  'notes.link_notes': (idOf) => ({ targetIds: [idOf('documentId')] }),
  'tasks.relapse': (_, db) => {
    // A task from newRecord has no taskType, so one is made here.
    const task = { title: 'Smoking', status: 'inbox', metadata: {}, taskType: 'vice', createdAt: 1 };
    return { id: db.table<object>('tasks').insert(task)._id };
  },
  'tags.unassign': (idOf, db) => {
    const link = { tagId: idOf('tagId'), entityType: 'note', entityId: idOf('entityId') };
    db.table<object>('tagLinks').insert(link);
    return link;
  },
};

/** Examples name records that nobody has. */
function withRealIds(value: unknown, idOf: (name: string) => unknown, name = ''): unknown {
  // Items keep the name of their list: two entries under chatIds become two new chats.
  if (Array.isArray(value)) return value.map((item: unknown) => withRealIds(item, idOf, name));
  // A string is replaced where its name stands for an id and stays as it is otherwise. Numbers,
  // booleans and null pass through.
  if (typeof value !== 'object' || value === null) return typeof value === 'string' ? (idOf(name) ?? value) : value;
  return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, withRealIds(field, idOf, key)]));
}

/**
 * Names that say nothing of the kind of record, so the domain of the tool decides: "id" is a tag
 * in "tags" and a folder in "folders".
 */
const OWN_ID = new Set(['id', 'ids', 'orderedIds', 'sourceId', 'targetId', 'folderIds']);
/**
 * Names that tell the kind by themselves, whatever the domain. The first word of a pair is a key
 * of the records in newRecord.
 */
const ID_NAMES: readonly (readonly [string, readonly string[]])[] = [
  ['assistant_chats', ['chatId', 'chatIds']],
  ['entries', ['entryId']],
  ['flow_cards', ['cardId']],
  ['flows', ['flowId']],
  ['folders', ['folderId']],
  ['note_versions', ['version_id']],
  ['notes', ['documentId', 'document_id', 'entityId', 'fromId', 'toId']],
  ['processes', ['process_id']],
  ['stages', ['stage']],
  ['tags', ['tagId']],
  ['task_sessions', ['session_id']],
  ['tasks', ['taskId', 'task_id']],
];

/** Undefined for what is no id. What is to be taken back or removed is there. */
function newRecord({ domain, verb }: CatalogEntry, db: Database, name: string): unknown {
  const insert = (table: string, fields: object): string => {
    // What is to be restored or deleted for good must lie in the trash already, so the verb of the
    // action decides.
    const isInTrash = verb === 'restore' || verb === 'delete_permanently';
    const archived = isInTrash ? { archivedAt: 1, archivedWith: '' } : {};
    const common = { userId: '', createdAt: 1, orderIndex: 5, order: 5, ...archived };
    const { _id } = db.table<object>(table).insert({ ...common, ...fields });
    // The record is marked as archived with itself, and its id is known only after the insert.
    if (archived.archivedWith === '') db.table<object>(table).patch(_id, { archivedWith: _id });
    return _id;
  };
  const note = () => insert('notes', { title: 'Note', content: 'text', contentHash: '' });
  const flow = () => {
    const stages = [{ id: 'Plan', name: 'Plan' }];
    return insert('crmFlows', { name: 'Flow', presetId: 'ventas', fields: FLOW_FIELDS, stages, archivedAt: 0 });
  };
  // The flow has no stage "other", so a tool that moves the card to "Plan" makes a change that the
  // snapshots can see.
  const card = () => insert('crmCards', { name: 'Card', flowId: flow(), stage: 'other' });
  // Functions, not ids, so that just the record asked for is inserted, along with the parents it
  // needs.
  const records: Readonly<Record<string, () => string>> = {
    assistant_chats: () => insert('assistantChats', { title: 'Chat', messages: [] }),
    entries: () => insert(domain === 'note_transcriptions' ? 'transcriptions' : 'entityTranscriptions', { text: '' }),
    flow_activities: () => insert('crmActivities', { leadId: card(), summary: 'Call', status: 'planned' }),
    flow_cards: card,
    flows: flow,
    folders: () => insert('folders', { name: 'Folder', parentId: null }),
    links: () => insert('entityLinks', { fromType: 'note', fromId: note(), toType: 'note', toId: note() }),
    note_versions: () => insert('versions', { entityId: note(), title: 'Note', content: 'older' }),
    notes: note,
    preferences: () => insert('folders', { name: 'Folder', parentId: null }),
    // A process is named by its processId, so the id of the row is dropped and "Plan" returned.
    processes: () => insert('processes', { processId: 'Plan' }) && 'Plan',
    reader: () => insert('readerDocuments', { title: 'Text', content: 'text' }),
    reader_annotations: () => insert('readerAnnotations', { documentId: '' }),
    reader_bookmarks: () => insert('readerBookmarks', { documentId: '' }),
    // Inserts nothing: "Plan" is the id of the one stage that flow() gives.
    stages: () => 'Plan',
    tags: () => insert('tags', { name: 'Tag', color: 'sky' }),
    task_projects: () => insert('taskProjects', { name: 'Project' }),
    task_sessions: () => insert('taskSessions', { status: 'running', accumulatedSeconds: 0 }),
    tasks: () => insert('tasks', { title: 'Task', status: 'inbox', metadata: {} }),
  };
  // Looked up first, as these names depend on the domain. A domain without a record here gives
  // undefined.
  if (OWN_ID.has(name)) return records[domain]?.();
  // In the reader's domains document_id means a reader document, though ID_NAMES lists it under
  // notes.
  const isReading = name === 'document_id' && domain.startsWith('reader');
  // A name such as "title" is in no list, gives the empty kind and so undefined, which lets
  // withRealIds keep the example's own text.
  const kind = ID_NAMES.find(([, names]) => names.includes(name))?.[0] ?? '';
  return records[isReading ? 'reader' : kind]?.();
}
