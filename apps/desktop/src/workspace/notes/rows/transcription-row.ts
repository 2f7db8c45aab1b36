/** The transcripts of a note, and where their audio came from, between the client's rows and the backend's records. */
import { fieldsOf, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { recordId, rowText, toIsoDate, toIsoDateOrNull } from '@/foundation/cloud/backend/row-values';
import { recordFieldName, toRecordFields } from './field-names';

export interface TranscriptionRow {
  readonly id: string;
  readonly document_id: string;
  readonly user_id: string;
  /** The section of the note that shows it. */
  readonly block_id: string | null;
  readonly source: string | null;
  readonly language: string;
  readonly diarization: boolean;
  readonly text: string;
  readonly segments: readonly unknown[];
  readonly audio_url: string | null;
  readonly linked: boolean;
  readonly sync_status: string;
  /** As it was stored: read it with `parseTranscriptionProvenance`. */
  readonly provenance: UnknownRecord | null;
  readonly created_at: string;
  readonly updated_at: string;
}

/**
 * What a caller may send. Ids and dates are left out, and so is the provenance, which needs a
 * conversion of its own.
 */
type Sent = Omit<TranscriptionRow, 'id' | 'document_id' | 'user_id' | 'provenance' | 'created_at' | 'updated_at'>;

interface WithProvenance {
  readonly provenance?: object | null;
}

export type TranscriptionCreate = Partial<Sent> &
  Pick<Sent, 'language' | 'diarization' | 'text' | 'segments'> &
  WithProvenance;
export type TranscriptionPatch = Partial<Omit<Sent, 'block_id' | 'source'>> & WithProvenance;

export function toTranscriptionRow(value: unknown): TranscriptionRow {
  const record = fieldsOf(value);
  const { linked, segments, syncStatus, createdAt } = record;
  // Missing values fall to different sides: `diarization` is true only for a stored true, `linked`
  // is false only for a stored false. A record without `updatedAt` takes the date of its creation.
  return {
    id: recordId(record),
    document_id: rowText(record['documentId']),
    user_id: rowText(record['userId']),
    block_id: textOrNull(record['blockId']),
    source: textOrNull(record['source']),
    language: rowText(record['language']),
    diarization: record['diarization'] === true,
    text: rowText(record['text']),
    segments: Array.isArray(segments) ? segments : [],
    audio_url: textOrNull(record['audioUrl']),
    linked: linked !== false,
    sync_status: textOrNull(syncStatus) ?? 'synced',
    provenance: toProvenanceRow(record['provenance']),
    created_at: toIsoDate(createdAt),
    updated_at: toIsoDate(record['updatedAt'] ?? createdAt),
  };
}

/**
 * These fill only keys that are absent: a key passed as undefined replaces its default in the
 * spread.
 */
const CREATE_DEFAULTS = { block_id: null, source: null, audio_url: null, linked: true, sync_status: 'synced' };

export function toTranscriptionRecord({ provenance, ...transcription }: TranscriptionCreate): UnknownRecord {
  const fields = { ...CREATE_DEFAULTS, ...transcription };
  // `UPDATABLE` is declared further down, which works because it is read when the function is
  // called, after the module has loaded. `block_id` and `source` are added here alone, so they can
  // be set on creation but not by a patch.
  return { ...toRecordFields(fields, [...UPDATABLE, 'block_id', 'source']), ...provenanceField(provenance) };
}

const UPDATABLE = ['text', 'segments', 'audio_url', 'linked', 'sync_status', 'language', 'diarization'];

export function toTranscriptionUpdate({ provenance, ...patch }: TranscriptionPatch): UnknownRecord {
  return { ...toRecordFields(patch, UPDATABLE), ...provenanceField(provenance) };
}

/**
 * Keeps three cases apart: undefined leaves the key out, so a patch says nothing of the
 * provenance; null is sent as null; an object is converted, which may throw.
 */
function provenanceField(provenance: object | null | undefined): UnknownRecord {
  return provenance === undefined ? {} : { provenance: toProvenanceRecord(provenance) };
}

// Where the audio came from

const PROVENANCE_FIELDS = [
  'source_type',
  'captured_at',
  'original_url',
  'canonical_url',
  'source_provider',
  'provider_host',
  'remote_title_at_capture',
  'resolved_at',
  'availability_status',
  'availability_checked_at',
  'availability_status_code',
  'sensitivity_level',
  'sensitivity_reasons',
  'user_marked_sensitive',
  'original_file_name',
  'mime_type',
  'size_bytes',
  'file_last_modified_at',
  'ingestion_mode',
  'batch_id',
  'capture_channel',
  'meeting_mode',
  'removed_at',
] as const;

type ProvenanceField = (typeof PROVENANCE_FIELDS)[number];

/** Milliseconds on the backend. */
const DATES: ReadonlySet<ProvenanceField> = new Set([
  'captured_at',
  'resolved_at',
  'availability_checked_at',
  'file_last_modified_at',
  'removed_at',
]);

/** The backend takes no null for these. */
const NEVER_NULL: ReadonlySet<ProvenanceField> = new Set([
  'original_url',
  'canonical_url',
  'source_provider',
  'provider_host',
  'remote_title_at_capture',
  'availability_status_code',
  'original_file_name',
  'mime_type',
  'size_bytes',
  'batch_id',
]);

/**
 * Goes by `PROVENANCE_FIELDS` alone: other keys of the record are dropped, and a plain field that
 * the record lacks is still a key of the row, holding undefined.
 */
export function toProvenanceRow(value: unknown): UnknownRecord | null {
  if (!value) return null;
  const record = fieldsOf(value);
  const fields = PROVENANCE_FIELDS.map((name) => {
    const stored = record[recordFieldName(name)];
    // The capture date is a string in every row, as `created_at` is, where the other dates may be
    // null.
    if (name === 'captured_at') return [name, toIsoDate(stored)];
    return [name, DATES.has(name) ? toIsoDateOrNull(stored) : stored];
  });
  return { schema_version: 1, ...Object.fromEntries(fields) };
}

/** Throws when the row doesn't say when the audio was captured. */
export function toProvenanceRecord(row: object | null | undefined): UnknownRecord | null | undefined {
  // Null and undefined go back as they came, so that a provenance can be emptied with null.
  if (!row) return row;
  const fields = PROVENANCE_FIELDS.map((name): [string, unknown] => {
    const value = fieldsOf(row)[name];
    // Dates are handled before the rule for nulls, so a null, empty or unreadable date becomes
    // undefined as well. For example, `2026-03-01T10:00:00.000Z` becomes 1772359200000.
    if (DATES.has(name)) return [name, msFromDate(value)];
    return [name, value === null && NEVER_NULL.has(name) ? undefined : value];
  });
  const record = toRecordFields(Object.fromEntries(fields), PROVENANCE_FIELDS);
  // Tested after the conversion, so a missing date and an unreadable one such as `soon` both end
  // here.
  if (record['capturedAt'] === undefined) throw new Error('Invalid transcription provenance capture date');
  // The version is 1 whatever the row's `schema_version` says, since that name isn't among the
  // fields copied.
  return { schemaVersion: 1, ...record };
}

function msFromDate(date: unknown): number | undefined {
  // Anything but a string counts as no date, numbers included. Asking for `NaN` below, not for a
  // falsy value, keeps 0, the epoch itself, as a date.
  const ms = typeof date === 'string' ? Date.parse(date) : Number.NaN;
  return Number.isNaN(ms) ? undefined : ms;
}
