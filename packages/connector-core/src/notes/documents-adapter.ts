/**
 * Notes as the tools see them: rows with names in snake_case. The backend speaks of records with names in camelCase; nothing
 * above this module knows them.
 */
import { type BackendCaller, createPropertiesBackend, documentContentState, fieldsOf } from '@quenvarlis/api-client';
import { isoTimestamp, textOf } from '../record-values';
import { type DiscoveryPageRequest, listConnectorDocumentsPage } from './bounded-documents';

/**
 * Optional fields are absent when they don't apply, while the other empty ones hold null, an empty
 * string or an empty list. Code that compares whole rows or tests for `undefined` relies on this
 * difference.
 */
export interface DocumentRow {
  readonly id: string;
  readonly user_id: string;
  readonly title: string;
  /** Empty also where it wasn't delivered: `requireLoadedContent` tells the difference. */
  readonly content: string;
  /**
   * `metadata` marks a row whose text wasn't delivered, so its empty `content` says nothing about
   * the note.
   */
  readonly content_state: 'metadata' | 'full';
  readonly content_hash?: string;
  /** True when the backend refused the text, because the note had changed. */
  readonly save_conflict?: true;
  readonly archived_at?: string;
  readonly source: unknown;
  readonly source_id: unknown;
  readonly audio_url: unknown;
  readonly folder_id: unknown;
  readonly icon: unknown;
  readonly cover: unknown;
  readonly color: unknown;
  readonly entity_type: unknown;
  readonly media_sizes: unknown;
  readonly tags: readonly unknown[];
  readonly property_fields?: readonly unknown[];
  readonly last_viewed_at: string | null;
  readonly created_at: string;
  readonly updated_at: string;
  /** True on the answer to an update that changed nothing. */
  readonly unchanged?: true;
}

/** What may be written. An absent field stays as it is; null empties it. */
export type DocumentFields = Partial<
  Record<keyof typeof WRITTEN | 'expected_content_hash' | 'save_session_id' | 'capture_request_id', unknown>
>;

/**
 * Maps row names to backend names. Its keys also make up the type `DocumentFields`, and `renamed`
 * drops whatever the table lacks, so a new writable field must be added here to be sent at all.
 */
const WRITTEN = {
  title: 'title',
  content: 'content',
  source: 'source',
  source_id: 'sourceId',
  audio_url: 'audioUrl',
  tags: 'tags',
  folder_id: 'folderId',
  icon: 'icon',
  cover: 'cover',
  color: 'color',
  entity_type: 'entityType',
  property_fields: 'propertyFields',
  media_sizes: 'mediaSizes',
} as const;
/** With the key of a request, the backend gives the note that the same request made earlier. */
const CREATED = { ...WRITTEN, capture_request_id: 'captureRequestId' };
/** With the hash of the text that was read, the backend refuses to replace another one. */
const UPDATED = { ...WRITTEN, expected_content_hash: 'expectedContentHash', save_session_id: 'saveSessionId' };

/**
 * Derived from the function, so a method added or changed there changes this type as well.
 */
export type DocumentsAdapter = ReturnType<typeof createDocumentsAdapter>;

export function createDocumentsAdapter(caller: BackendCaller) {
  const { query, mutation } = caller;
  // An answer that isn't a list gives no rows instead of an error.
  const rowsOf = (answer: unknown) => (Array.isArray(answer) ? answer.map(documentRowFromBackend) : []);
  return {
    properties: createPropertiesBackend(caller),
    // Without a folder the key is left out altogether, not sent as undefined.
    list: async (folderId?: string) =>
      rowsOf(await query('documents:list', folderId === undefined ? {} : { folderId })),
    listPage: (request: DiscoveryPageRequest & { readonly folderId?: string | null | undefined }) =>
      listConnectorDocumentsPage(caller, request),
    listArchived: async () => rowsOf(await query('documents:listArchived', {})),
    // Looks the id up in the listed folders, so an unknown folder and an answer that isn't a list
    // both give false.
    folderIsActive: async (folderId: string) => {
      const folders = await query('folders:list', {});
      return Array.isArray(folders) && folders.some((folder) => textOf(fieldsOf(folder)['_id']) === folderId);
    },
    get: async (id: string) => documentRowFromBackend(await query('documents:get', { id })),
    // `CREATED` lacks the expected hash and the save session, so those two are dropped if a caller
    // gives them.
    create: async (fields: DocumentFields) =>
      documentRowFromBackend(await mutation('documents:create', renamed(fields, CREATED))),
    // `id` comes from the parameter alone: `UPDATED` has no such name, so the fields can't
    // redirect the update to another note.
    update: async (id: string, fields: DocumentFields) =>
      documentRowFromBackend(await mutation('documents:update', { id, ...renamed(fields, UPDATED) })),
    proposeVersion: async (documentId: string, { title, content }: { title: string; content: string }) => {
      const version = await mutation('documents:proposeVersion', { documentId, title, content });
      return { id: textOf(fieldsOf(version)['_id']) };
    },
    delete: async (id: string) => {
      await mutation('documents:remove', { id });
    },
    // The backend's answer is discarded. A caller learns of a failure through the rejected
    // promise.
    archive: async (id: string) => {
      await mutation('documents:archive', { id });
    },
    restore: async (id: string) => {
      await mutation('documents:restore', { id });
    },
  };
}

/**
 * Drops undefined but keeps null, which is what lets null empty a field. `{ title: 'A', audio_url:
 * undefined, folder_id: null }` becomes `{ title: 'A', folderId: null }`. `Object.hasOwn` keeps
 * inherited names such as `constructor` from passing as fields.
 */
function renamed(fields: DocumentFields, names: Readonly<Record<string, string>>): object {
  const given = Object.entries(fields).filter(([name, value]) => value !== undefined && Object.hasOwn(names, name));
  return Object.fromEntries(given.map(([name, value]) => [names[name], value]));
}

export function documentRowFromBackend(record: unknown): DocumentRow {
  const fields = fieldsOf(record);
  // `_creationTime` must stand before `createdAt`, because a default can only read names that are
  // already bound.
  const { content, contentHash, tags, propertyFields, _creationTime, createdAt = _creationTime } = fields;
  // The times fall back in a chain: without `updatedAt` the row takes `createdAt`, and without
  // that `_creationTime`. Defaults apply to undefined, not to null.
  const { updatedAt = createdAt, archivedAt, lastViewedAt } = fields;
  // The conditional spreads leave a key out instead of setting it to undefined or false.
  // `combineDocuments` depends on that for `archived_at`, whose mere presence means that the note
  // is in the trash. Fields that fall back to null keep their key, so a missing value and a null
  // one read the same.
  return {
    id: textOf(fields['_id']),
    user_id: textOf(fields['userId']),
    title: textOf(fields['title']),
    content: textOf(content),
    content_state: documentContentState(record) === 'not_loaded' ? 'metadata' : 'full',
    ...(typeof contentHash === 'string' && { content_hash: contentHash }),
    ...(Boolean(fields['saveConflict']) && { save_conflict: true }),
    ...(Boolean(archivedAt) && { archived_at: isoTimestamp(archivedAt) }),
    source: fields['source'] ?? null,
    source_id: fields['sourceId'] ?? null,
    audio_url: fields['audioUrl'] ?? null,
    folder_id: fields['folderId'] ?? null,
    icon: fields['icon'] ?? null,
    cover: fields['cover'] ?? null,
    color: fields['color'] ?? null,
    entity_type: fields['entityType'] ?? null,
    media_sizes: fields['mediaSizes'] ?? null,
    tags: Array.isArray(tags) ? tags : [],
    ...(Array.isArray(propertyFields) && { property_fields: propertyFields }),
    last_viewed_at: lastViewedAt ? isoTimestamp(lastViewedAt) : null,
    created_at: isoTimestamp(createdAt),
    updated_at: isoTimestamp(updatedAt),
    ...(fields['unchanged'] === true && { unchanged: true }),
  };
}
