/**
 * A note as all features handle it, and how it becomes one from the backend's record. Old and damaged records give a row, too:
 * one of them must not keep a person from the others.
 */
import { documentContentState } from '@quenvarlis/api-client';
import { fieldsOf, isRecord, oneOf, textOrNull, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { recordId, rowText, toIsoDate, toIsoDateOrNull } from '@/foundation/cloud/backend/row-values';
import { toRecordFields } from './field-names';

const CONTENT_ORIGINS = ['manual', 'ai', 'dictation', 'transcription'] as const;

export type ContentOrigin = (typeof CONTENT_ORIGINS)[number];

/** Dates are ISO texts. */
export interface DocumentRow {
  /** The text is in `content` only while this is "full". */
  readonly content_state: 'full' | 'metadata' | 'preview';
  /** SHA-256 of the content, in lower-case hex. */
  readonly content_hash?: string;
  readonly content_origin?: ContentOrigin;
  readonly id: string;
  readonly user_id: string;
  readonly title: string;
  /** The whole text, with front matter and reading preferences. */
  readonly content: string;
  readonly source: string | null;
  readonly source_id: string | null;
  readonly audio_url: string | null;
  readonly tags: readonly string[];
  /** Null at the top level. */
  readonly folder_id: string | null;
  readonly icon: string | null;
  readonly cover: string | null;
  readonly page_width: unknown;
  readonly color: string | null;
  readonly entity_type: string | null;
  readonly property_fields: readonly UnknownRecord[];
  /** In bytes, by address. */
  readonly media_sizes: Readonly<Record<string, unknown>> | null;
  readonly last_viewed_at: string | null;
  readonly archived_at?: string;
  /** What a move into a vault left behind, so that it can be undone. */
  readonly vault_transfer_backup: unknown;
  readonly created_at: string;
  readonly updated_at: string;
  /** On rows of lists alone. */
  readonly listing?: RowListing;
}

export interface RowListing {
  readonly preview: string;
  readonly words: number;
  readonly weight: NoteWeight;
}

/** How much room a note takes, with its files. */
export interface NoteWeight {
  readonly bytes: number;
  /** False when the size of some file isn't known. */
  readonly complete: boolean;
}

export function toDocumentRow(value: unknown): DocumentRow {
  const record = fieldsOf(value);
  const { contentHash, contentOrigin, archivedAt, createdAt, tags, propertyFields, mediaSizes } = record;
  return {
    content_state: documentContentState(record) === 'not_loaded' ? 'metadata' : 'full',
    ...(typeof contentHash === 'string' && { content_hash: contentHash }),
    ...(contentOrigin != null && { content_origin: normalizeContentOrigin(contentOrigin) }),
    id: recordId(record),
    user_id: rowText(record['userId']),
    title: rowText(record['title']),
    content: rowText(record['content']),
    source: textOrNull(record['source']),
    source_id: textOrNull(record['sourceId']),
    audio_url: textOrNull(record['audioUrl']),
    tags: Array.isArray(tags) ? tags.filter((tag) => typeof tag === 'string') : [],
    folder_id: textOrNull(record['folderId']),
    icon: textOrNull(record['icon']),
    cover: textOrNull(record['cover']),
    page_width: record['pageWidth'] ?? null,
    color: textOrNull(record['color']),
    entity_type: textOrNull(record['entityType']),
    property_fields: Array.isArray(propertyFields) ? propertyFields.filter(isRecord) : [],
    media_sizes: isRecord(mediaSizes) ? mediaSizes : null,
    last_viewed_at: toIsoDateOrNull(record['lastViewedAt']),
    ...(Boolean(archivedAt) && { archived_at: toIsoDate(archivedAt) }),
    vault_transfer_backup: record['vaultTransferBackup'] ?? null,
    created_at: toIsoDate(createdAt),
    updated_at: toIsoDate(record['updatedAt'] ?? createdAt),
  };
}

/** True for what a move into a vault left in the archive, where nobody looks for what is written into it. */
export function hasMovedIntoVault({ archived_at, vault_transfer_backup }: DocumentRow): boolean {
  return archived_at !== undefined && vault_transfer_backup !== null;
}

export function normalizeContentOrigin(value: unknown): ContentOrigin {
  return oneOf(CONTENT_ORIGINS, value, 'manual');
}

// What is sent

const WRITABLE = [
  'title',
  'content',
  'source',
  'source_id',
  'audio_url',
  'tags',
  'folder_id',
  'icon',
  'cover',
  'page_width',
  'color',
  'entity_type',
  'property_fields',
  'media_sizes',
] as const satisfies readonly (keyof DocumentRow)[];

type WritableFields = Pick<DocumentRow, (typeof WRITABLE)[number]>;

interface WriteOrigin {
  readonly content_origin?: ContentOrigin;
  readonly ai_turn_id?: string;
}

export interface DocumentCreate extends Partial<WritableFields>, WriteOrigin {
  readonly title: string;
  readonly content: string;
  /** Sent again with the same id, the note is made once. */
  readonly capture_request_id?: string;
  /** Of a file of plain text, for a note in a vault: its extension. Any other note is Markdown. */
  readonly file_format?: string | undefined;
}

/** Fields that aren't there stay as they are; null empties one. */
export interface DocumentPatch extends Partial<WritableFields>, WriteOrigin {
  /**
   * The whole text out of which the new one grew, as the editor tells it with each change. No other one is replaced, also none that
   * was written in the same sitting.
   */
  readonly based_on?: string;
  /** Its hash, for who has no text. The backend replaces no other one. */
  readonly expected_content_hash?: string;
  readonly save_session_id?: string;
}

export function toDocumentCreateArgs(note: DocumentCreate): UnknownRecord {
  const request = ['capture_request_id', 'content_origin', 'ai_turn_id'] as const;
  return toRecordFields(note, [...request.filter((name) => trimmedText(note[name])), ...WRITABLE]);
}

export function toDocumentUpdateArgs(patch: DocumentPatch): UnknownRecord {
  return toRecordFields(patch, [
    'expected_content_hash',
    'save_session_id',
    'content_origin',
    'ai_turn_id',
    ...WRITABLE,
  ]);
}
