/**
 * Tools that take what a function of the backend takes: older versions, the time spent on tasks, texts for reading, work in the
 * background. Some write their fields in snake_case, which is all that is changed.
 */
import type { ActionId, ActionInput } from '@quenvarlis/action-registry';
import { type BackendCaller, fieldsOf } from '@quenvarlis/api-client';
import { type WindowArguments, withTextWindow } from '../notes/bounded-documents';
import { shortRows } from '../results/answer-size';
import { toolResult } from '../results/tool-result';
import type { Tool, ToolFamily, ToolServices } from '../tool-family';
import { toolsByName, withoutRequest } from './action-calls';
import { existing, rowWithId } from './entity-rows';

type Functions = { readonly [Id in ActionId]?: `${string}:${string}` };

const READS: Functions = {
  'task_sessions.list': 'tasks:listSessions',
  'task_events.list': 'tasks:listEvents',
  'reader.list_documents': 'reader:listDocuments',
  'reader.get_progress': 'reader:getProgress',
  'reader_bookmarks.list': 'reader:listBookmarks',
  'reader_annotations.list': 'reader:listAnnotations',
  'processes.list': 'processes:list',
  'processes.get': 'processes:get',
};

const WRITES: Functions = {
  'note_versions.create': 'documents:createVersion',
  'note_versions.restore': 'documents:restoreVersion',
  'note_versions.copy': 'documents:restoreVersionAsNew',
  'entity_versions.create': 'entityEditor:createVersion',
  'entity_transcriptions.create': 'entityEditor:createTranscription',
  'entity_transcriptions.update': 'entityEditor:updateTranscription',
  'tasks.set_reminder': 'tasks:setTaskReminder',
  'task_sessions.start': 'tasks:startSession',
  'task_sessions.update': 'tasks:updateSession',
  'reader.save_document': 'reader:saveDocument',
  'reader.update_progress': 'reader:upsertProgress',
  'reader_bookmarks.create': 'reader:createBookmark',
  'reader_bookmarks.delete': 'reader:deleteBookmark',
  'reader_annotations.create': 'reader:createAnnotation',
  'reader_annotations.update': 'reader:updateAnnotation',
  'reader_annotations.delete': 'reader:deleteAnnotation',
  'processes.upsert': 'processes:upsert',
  'processes.update': 'processes:update',
  'processes.delete': 'processes:remove',
};

export const recordTools = {
  ...toolsByName(Object.entries(READS), (name) => toolOver('query', name)),
  ...toolsByName(Object.entries(WRITES), (name) => toolOver('mutation', name)),

  // Those with long texts
  quenvarlis_list_note_versions: async (note: ActionInput<'note_versions.list'>, { backend }: ToolServices) =>
    toolResult(shortRows(await call(backend, 'query', 'documents:listVersions', note))),
  quenvarlis_get_note_version: async (
    { charOffset, maxChars, ...version }: ActionInput<'note_versions.get'>,
    { backend }: ToolServices,
  ) => {
    const found = fieldsOf(await call(backend, 'query', 'documents:getVersion', version));
    return toolResult(withTextWindow(found, 'content', { charOffset, maxChars }));
  },
  quenvarlis_list_entity_versions: async (
    { versionId, charOffset, maxChars, ...entity }: ActionInput<'entity_versions.list'>,
    { backend }: ToolServices,
  ) => {
    const versions = await call(backend, 'query', 'entityEditor:listVersions', entity);
    return toolResult(listedOrRead(versions, versionId, 'content', { charOffset, maxChars }));
  },
  quenvarlis_list_entity_transcriptions: async (
    { entryId, charOffset, maxChars, ...entity }: ActionInput<'entity_transcriptions.list'>,
    { backend }: ToolServices,
  ) => {
    const entries = await call(backend, 'query', 'entityEditor:listTranscriptions', entity);
    return toolResult(listedOrRead(entries, entryId, 'text', { charOffset, maxChars }));
  },
  quenvarlis_get_reader_document: async (
    { id, ...window }: ActionInput<'reader.get_document'>,
    { backend }: ToolServices,
  ) => {
    const document = fieldsOf(await call(backend, 'query', 'reader:getDocument', { id }));
    return toolResult(withTextWindow(document, 'content', window));
  },
} satisfies ToolFamily;

function toolOver(kind: keyof BackendCaller, name: string): Tool {
  return async (input: object, { backend }) => toolResult(await call(backend, kind, name, withoutRequest(input)));
}

function call(backend: BackendCaller, kind: keyof BackendCaller, name: string, input: object): Promise<unknown> {
  const fields = Object.entries(input).filter(([, value]) => value !== undefined);
  return backend[kind](name, Object.fromEntries(fields.map(([key, value]) => [camelCase(key), value])));
}

/** Records without their long texts; with an id, the one that has it, with a part of its text. */
export function listedOrRead(rows: unknown, id: string | undefined, field: string, window: WindowArguments): unknown {
  if (id === undefined) return shortRows(rows);
  return withTextWindow(existing(rowWithId(rows, id), 'Record'), field, window);
}

const camelCase = (name: string) => name.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase());
