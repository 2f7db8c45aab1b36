/**
 * Tools that take what a function of the backend takes: older versions, the time spent on tasks, texts for reading, work in the
 * background. Some write their fields in snake_case, which is all that is changed.
 */
import type { ActionId } from '@quenvarlis/action-registry';
import type { BackendCaller } from '@quenvarlis/api-client';
import { toolResult } from '../results/tool-result';
import type { Tool, ToolFamily } from '../tool-family';
import { toolsByName, withoutRequest } from './action-calls';

type Functions = { readonly [Id in ActionId]?: `${string}:${string}` };

const READS: Functions = {
  'note_versions.list': 'documents:listVersions',
  'note_versions.get': 'documents:getVersion',
  'entity_versions.list': 'entityEditor:listVersions',
  'entity_transcriptions.list': 'entityEditor:listTranscriptions',
  'task_sessions.list': 'tasks:listSessions',
  'task_events.list': 'tasks:listEvents',
  'reader.list_documents': 'reader:listDocuments',
  'reader.get_document': 'reader:getDocument',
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

export const recordTools: ToolFamily = {
  ...toolsByName(Object.entries(READS), (name) => toolOver('query', name)),
  ...toolsByName(Object.entries(WRITES), (name) => toolOver('mutation', name)),
};

function toolOver(kind: keyof BackendCaller, name: string): Tool {
  return async (input: object, { backend }) => {
    const fields = Object.entries(withoutRequest(input)).filter(([, value]) => value !== undefined);
    const args = Object.fromEntries(fields.map(([key, value]) => [camelCase(key), value]));
    return toolResult(await backend[kind](name, args));
  };
}

const camelCase = (name: string) => name.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase());
