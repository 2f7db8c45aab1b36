/** An older state of a note, as its history shows it. */
import { fieldsOf, textOrNull, textsOf, type UnknownRecord } from '@/domain/unknown-value';
import { recordId, rowText, toIsoDate } from '@/foundation/cloud/backend/row-values';
import { type ContentOrigin, normalizeContentOrigin } from './document-row';

export interface DocumentVersionRow {
  /** The text is shortened: read the version by itself before using it. */
  readonly content_is_preview?: true;
  /** Why the version was kept, where the person didn't ask for it. */
  readonly recovery_kind?: string;
  readonly id: string;
  readonly document_id: string;
  readonly user_id: string;
  readonly title: string;
  readonly content: string;
  readonly tags: readonly string[];
  readonly audio_url: string | null;
  readonly active_transcription_id: string | null;
  /** What else belonged to the note: `document`, `transcriptions`. */
  readonly snapshot_json: UnknownRecord;
  readonly origin: ContentOrigin;
  readonly created_at: string;
}

export function toDocumentVersionRow(value: unknown): DocumentVersionRow {
  const record = fieldsOf(value);
  const { recoveryKind, tags } = record;
  const isRestore = textOrNull(record['saveSessionId'])?.startsWith('restore:');
  return {
    ...(record['contentIsPreview'] === true && { content_is_preview: true }),
    ...(typeof recoveryKind === 'string' && recoveryKind && { recovery_kind: isRestore ? 'restore' : recoveryKind }),
    id: recordId(record),
    document_id: rowText(record['documentId']),
    user_id: rowText(record['userId']),
    title: rowText(record['title']),
    content: rowText(record['content']),
    tags: textsOf(tags),
    audio_url: textOrNull(record['audioUrl']),
    active_transcription_id: textOrNull(record['activeTranscriptionId']),
    snapshot_json: fieldsOf(record['snapshotJson']),
    origin: normalizeContentOrigin(record['origin']),
    created_at: toIsoDate(record['createdAt']),
  };
}
