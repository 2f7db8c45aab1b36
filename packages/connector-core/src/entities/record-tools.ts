/**
 * Tools that take what a function of the backend takes: older versions, the time spent on tasks, texts for reading, work in the
 * background. Some write their fields in snake_case, which is all that is changed.
 */
import type { ActionId } from '@quenvarlis/action-registry';
import { type BackendCaller, isRecord } from '@quenvarlis/api-client';
import { withTextWindow } from '../notes/bounded-documents';
import { textOf } from '../record-values';
import { shortRows } from '../results/answer-size';
import { toolResult } from '../results/tool-result';
import type { Tool, ToolFamily } from '../tool-family';
import { toolsByName, withoutRequest } from './action-calls';
import { existing, rowWithId } from './entity-rows';

/**
 * Action to backend function, written as module and function with a colon between. The keys are
 * checked against the registry's actions, the function names only for their form.
 */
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

/**
 * The function to query, the field that holds the long text, and for some lists the argument that
 * picks one record out of them.
 */
type TextRead = readonly [name: `${string}:${string}`, text: string, idOfOne?: string];

/** Records with long texts, and how a single one of a list is asked for that has no tool of its own. */
const TEXTS: { readonly [Id in ActionId]?: TextRead } = {
  'note_versions.list': ['documents:listVersions', 'content'],
  'note_versions.get': ['documents:getVersion', 'content'],
  'note_transcriptions.list': ['documents:listTranscriptions', 'text', 'entryId'],
  'entity_versions.list': ['entityEditor:listVersions', 'content', 'versionId'],
  'entity_transcriptions.list': ['entityEditor:listTranscriptions', 'text', 'entryId'],
  'reader.get_document': ['reader:getDocument', 'content'],
};

/**
 * These run as mutations. An action put among the reads by mistake would be sent as a query
 * instead.
 */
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

/**
 * Three tables, one family. Were an action in two of them, the later table would win, so each
 * belongs in just one.
 */
export const recordTools: ToolFamily = {
  ...toolsByName(Object.entries(READS), (name) => toolOver('query', name)),
  ...toolsByName(Object.entries(TEXTS), textTool),
  ...toolsByName(Object.entries(WRITES), (name) => toolOver('mutation', name)),
};

/**
 * The kind picks the method of the backend, and the input goes along with nothing but its keys
 * changed.
 */
function toolOver(kind: keyof BackendCaller, name: string): Tool {
  return async (input: object, { backend }) => toolResult(await backend[kind](name, argumentsOf(input)));
}

/** A list leaves the texts out, and of one record the text comes in parts. */
function textTool([name, text, idOfOne = '']: TextRead): Tool {
  return async (input: object, { backend }) => {
    // Window and record id are taken out here because they are meant for this side. With entry_id
    // e2 on entity_transcriptions.list, the backend is asked for the whole list without entryId,
    // and e2 is looked up in the answer.
    const { charOffset, maxChars, [idOfOne]: id, ...asked } = argumentsOf(input);
    const answer = await backend.query(name, asked);
    // An id that the list doesn't hold ends in "Record not found". Without an id the answer itself
    // goes on, be it a list or a single record.
    const record = id === undefined ? answer : existing(rowWithId(answer, textOf(id)), 'Record');
    // Has to come before the window, which needs one record with a text field to cut from.
    if (!isRecord(record)) return toolResult(shortRows(record));
    return toolResult(withTextWindow(record, text, { charOffset, maxChars }));
  };
}

function argumentsOf(input: object): Readonly<Record<string, unknown>> {
  // Drops undefined but lets null through, so a caller can still send null on purpose.
  const fields = Object.entries(withoutRequest(input)).filter(([, value]) => value !== undefined);
  // Renames the top level only; keys inside nested objects reach the backend as they were written.
  return Object.fromEntries(fields.map(([key, value]) => [camelCase(key), value]));
}

/**
 * Turns max_chars into maxChars. Only an underscore before a small letter is taken out, so names
 * already in camel case stay the same.
 */
const camelCase = (name: string) => name.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase());
