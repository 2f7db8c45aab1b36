/**
 * Where the audio of a transcript came from. The record is stored with the transcript, in notes and on the server, so
 * its field names never change, and a record read back keeps fields that this version doesn't know. Links can carry
 * secrets: show and copy them only through `displaySourceUrl`.
 */
import { formatClockDuration } from '../durations';
import { isRecord, parseRecord } from '../unknown-value';

const SOURCE_TYPES = ['url', 'file', 'microphone', 'meeting', 'manual'] as const;
const AVAILABILITY = ['unknown', 'available', 'restricted', 'unavailable', 'expired'] as const;
const CAPTURE_CHANNELS = ['microphone', 'system', 'microphone_and_system'] as const;
const MEETING_MODES = ['virtual', 'in_person'] as const;

type OneOf<Words extends readonly string[]> = Words[number];

/** Times are ISO 8601 texts. */
export interface TranscriptionProvenance {
  readonly schema_version: 1;
  readonly source_type: OneOf<typeof SOURCE_TYPES>;
  readonly captured_at: string;
  readonly original_url?: string | null;
  readonly canonical_url?: string | null;
  readonly source_provider?: string | null;
  readonly provider_host?: string | null;
  readonly remote_title_at_capture?: string | null;
  readonly resolved_at?: string | null;
  readonly availability_status?: OneOf<typeof AVAILABILITY> | null;
  readonly availability_status_code?: number | null;
  readonly availability_checked_at?: string | null;
  readonly sensitivity_level?: 'normal' | 'sensitive' | null;
  readonly sensitivity_reasons?: readonly string[] | null;
  readonly user_marked_sensitive?: boolean | null;
  readonly removed_at?: string | null;
  readonly original_file_name?: string | null;
  readonly mime_type?: string | null;
  readonly size_bytes?: number | null;
  readonly file_last_modified_at?: string | null;
  readonly ingestion_mode?: 'single' | 'batch' | null;
  readonly batch_id?: string | null;
  readonly capture_channel?: OneOf<typeof CAPTURE_CHANNELS> | null;
  readonly meeting_mode?: OneOf<typeof MEETING_MODES> | null;
}

type MaybeProvenance = TranscriptionProvenance | null | undefined;

// Reading a stored record

const MAX_JSON_CHARS = 32_768;

/** Takes the record or its JSON text. What breaks any rule gives null: a transcript can do without its source. */
export function parseTranscriptionProvenance(stored: unknown): TranscriptionProvenance | null {
  if (typeof stored === 'string' && stored.length > MAX_JSON_CHARS) return null;
  const record = typeof stored === 'string' ? parseRecord(stored) : stored;
  return isProvenance(record) ? record : null;
}

function isProvenance(value: unknown): value is TranscriptionProvenance {
  if (!isRecord(value)) return false;
  const record: Partial<Record<keyof TranscriptionProvenance, unknown>> = value;
  return (
    record.schema_version === 1 &&
    isOneOf(SOURCE_TYPES)(record.source_type) &&
    isText(record.captured_at) &&
    !Number.isNaN(Date.parse(record.captured_at)) &&
    Object.entries(OPTIONAL_FIELDS).every(([name, isValid]) => {
      const field = record[name as keyof typeof OPTIONAL_FIELDS];
      return field == null || isValid(field);
    })
  );
}

const isText = (value: unknown): value is string => typeof value === 'string';
const isNumber = (value: unknown): boolean => Number.isFinite(value);
const isLink = (value: unknown): boolean => isText(value) && (value === '' || checkedUrl(value) !== null);
const isOneOf =
  (words: readonly string[]) =>
  (value: unknown): boolean =>
    isText(value) && words.includes(value);

type OptionalField = Exclude<keyof TranscriptionProvenance, 'schema_version' | 'source_type' | 'captured_at'>;

const OPTIONAL_FIELDS: Readonly<Record<OptionalField, (value: unknown) => boolean>> = {
  original_url: isLink,
  canonical_url: isLink,
  source_provider: isText,
  provider_host: isText,
  remote_title_at_capture: isText,
  resolved_at: isText,
  availability_status: isOneOf(AVAILABILITY),
  availability_status_code: isNumber,
  availability_checked_at: isText,
  sensitivity_level: isOneOf(['normal', 'sensitive']),
  sensitivity_reasons: (value) => Array.isArray(value) && value.every(isText),
  user_marked_sensitive: (value) => typeof value === 'boolean',
  removed_at: isText,
  original_file_name: isText,
  mime_type: isText,
  size_bytes: isNumber,
  file_last_modified_at: isText,
  ingestion_mode: isOneOf(['single', 'batch']),
  batch_id: isText,
  capture_channel: isOneOf(CAPTURE_CHANNELS),
  meeting_mode: isOneOf(MEETING_MODES),
};

// Making a record

interface UrlProvenanceOptions {
  readonly capturedAt?: string;
  readonly remoteTitle?: string | null;
  readonly resolvedAt?: string | null;
  readonly availability?: OneOf<typeof AVAILABILITY>;
}

/** Throws the codes of `validateTranscriptionUrl`. */
export function urlProvenance(link: string, options: UrlProvenanceOptions = {}): TranscriptionProvenance {
  const url = validateTranscriptionUrl(link);
  const provider = sourceProviderOf(url);
  const reasons = sensitivityReasons(url);
  return {
    schema_version: 1,
    source_type: 'url',
    captured_at: options.capturedAt ?? now(),
    original_url: url.href,
    canonical_url: canonicalVideoUrl(url, provider),
    source_provider: provider,
    provider_host: url.hostname,
    remote_title_at_capture: options.remoteTitle?.trim().slice(0, 500) || null,
    resolved_at: options.resolvedAt ?? null,
    availability_status: options.availability ?? 'unknown',
    availability_checked_at: options.resolvedAt ?? null,
    sensitivity_level: reasons.length > 0 ? 'sensitive' : 'normal',
    sensitivity_reasons: reasons,
  };
}

/** For a link that the person changed: what they said about the source stays. */
export function refreshUrlProvenance(previous: MaybeProvenance, link: string): TranscriptionProvenance {
  const marked = previous?.user_marked_sensitive;
  return {
    ...urlProvenance(link, { capturedAt: previous?.captured_at }),
    ...(marked !== undefined && { user_marked_sensitive: marked }),
  };
}

/** For a link that the person removed: nothing that came from it stays. */
export function removedUrlProvenance(previous: MaybeProvenance): TranscriptionProvenance {
  const removedAt = now();
  return {
    schema_version: 1,
    source_type: 'url',
    captured_at: previous?.captured_at ?? removedAt,
    removed_at: removedAt,
  };
}

interface FileProvenanceOptions {
  readonly capturedAt?: string;
  readonly ingestionMode?: 'single' | 'batch';
  readonly batchId?: string | null;
}

export function fileProvenance(
  file: Pick<File, 'name' | 'type' | 'size' | 'lastModified'>,
  options: FileProvenanceOptions = {},
): TranscriptionProvenance {
  return {
    schema_version: 1,
    source_type: 'file',
    captured_at: options.capturedAt ?? now(),
    original_file_name: file.name.slice(0, 512),
    mime_type: file.type || null,
    size_bytes: file.size,
    file_last_modified_at: file.lastModified ? new Date(file.lastModified).toISOString() : null,
    ingestion_mode: options.ingestionMode ?? 'single',
    batch_id: options.batchId ?? null,
  };
}

export function meetingProvenance(meeting: {
  readonly capturedAt?: string;
  readonly channel: OneOf<typeof CAPTURE_CHANNELS>;
  readonly mode: OneOf<typeof MEETING_MODES>;
}): TranscriptionProvenance {
  return {
    schema_version: 1,
    source_type: 'meeting',
    captured_at: meeting.capturedAt ?? now(),
    capture_channel: meeting.channel,
    meeting_mode: meeting.mode,
  };
}

function now(): string {
  return new Date().toISOString();
}

// Links

/** The link as a URL. Throws an error whose message is the code of what is wrong with it. */
export function validateTranscriptionUrl(link: string): URL {
  const text = link.trim();
  if (!text) throw new Error('transcription-url-empty');
  if (text.length > 8192) throw new Error('transcription-url-too-long');

  const absolute = /^[a-z][a-z\d+.-]*:/i.test(text) ? text : `https://${text}`;
  if (!URL.canParse(absolute)) throw new Error('transcription-url-invalid');
  const url = new URL(absolute);
  if (url.protocol !== 'https:' && url.protocol !== 'http:') throw new Error('transcription-url-scheme');
  if (url.username || url.password) throw new Error('transcription-url-credentials');
  return url;
}

function checkedUrl(link: string): URL | null {
  try {
    return validateTranscriptionUrl(link);
  } catch {
    return null;
  }
}

type SourceProvider = 'youtube' | 'vimeo' | 'google_drive' | 'soundcloud' | 'dropbox' | 'generic_web';

function sourceProviderOf(url: URL): SourceProvider {
  const host = hostOf(url);
  const belongsTo = (domain: string): boolean => host === domain || host.endsWith(`.${domain}`);
  if (host === SHORT_VIDEO_HOST || belongsTo('youtube.com')) return 'youtube';
  if (belongsTo('vimeo.com')) return 'vimeo';
  if (host === 'drive.google.com') return 'google_drive';
  if (belongsTo('soundcloud.com')) return 'soundcloud';
  return belongsTo('dropbox.com') ? 'dropbox' : 'generic_web';
}

const SHORT_VIDEO_HOST = 'youtu.be';

function hostOf(url: URL): string {
  return url.hostname.toLowerCase().replace(/^www\./, '');
}

/** The one address of a video, without what a shared link carries along. */
function canonicalVideoUrl(url: URL, provider: string): string | null {
  const segments = url.pathname.split('/').filter((segment) => segment !== '');
  if (provider === 'youtube') {
    const id = hostOf(url) === SHORT_VIDEO_HOST ? segments[0] : url.searchParams.get('v');
    return id ? `https://www.youtube.com/watch?v=${encodeURIComponent(id)}` : null;
  }
  const number = provider === 'vimeo' && segments.find((segment) => /^\d+$/.test(segment));
  return number ? `https://vimeo.com/${number}` : null;
}

const SECRET_PARAMETER = /auth|credential|expire|key|password|secret|sig|token/i;
const PRIVATE_HOST = /^(?:localhost|\[?::1|127\.|10\.|169\.254\.|192\.168\.|172\.(?:1[6-9]|2\d|3[01])\.)/i;

/** Why a link may give access to private data. */
function sensitivityReasons(url: URL): string[] {
  const hasSecret = [...url.searchParams].some(([name, value]) => value !== '' && SECRET_PARAMETER.test(name));
  return [...(hasSecret ? ['sensitive_query'] : []), ...(PRIVATE_HOST.test(url.hostname) ? ['private_host'] : [])];
}

export function isSensitiveSource(provenance: TranscriptionProvenance): boolean {
  return provenance.sensitivity_level === 'sensitive' || provenance.user_marked_sensitive === true;
}

/** The link in the form in which it may be shown, copied or stored elsewhere. */
export function displaySourceUrl(link: string, provenance: TranscriptionProvenance): string | null {
  const isSensitive = isSensitiveSource(provenance);
  if (isSensitive && provenance.canonical_url) return checkedUrl(provenance.canonical_url)?.href ?? null;
  const url = checkedUrl(link);
  if (url && isSensitive) {
    url.search = '';
    url.hash = '';
  }
  return url?.href ?? null;
}

// Names

/** What to call the source: its title, its file name, or the site that it came from. */
export function provenanceTitle(provenance: MaybeProvenance, fallback: string): string {
  if (!provenance) return fallback;
  const fileName = provenance.source_type === 'file' ? provenance.original_file_name : null;
  return (
    provenance.remote_title_at_capture?.trim() ||
    fileName?.trim() ||
    linkTitle(provenance.original_url) ||
    provenance.provider_host?.trim() ||
    fallback
  );
}

/** The name of the file that a link points at, or its host. */
function linkTitle(link: string | null | undefined): string | null {
  const url = link ? checkedUrl(link) : null;
  if (!url) return null;
  const lastSegment = url.pathname.split('/').findLast((segment) => segment !== '') ?? '';
  try {
    const name = decodeURIComponent(lastSegment);
    return /\.[a-z\d]{2,8}$/i.test(name) ? name : url.hostname;
  } catch {
    return null;
  }
}

interface TimedSegment {
  readonly start: number;
  readonly end?: number | null;
}

/** The caption of a transcript: its title and, for what isn't a link, how long it is. */
export function transcriptSourceLabel(
  provenance: MaybeProvenance,
  fallback: string,
  segments: readonly TimedSegment[],
  duration = 0,
): string {
  const title = provenanceTitle(provenance, fallback);
  if (provenance?.source_type === 'url') return title;
  const seconds = duration > 0 ? duration : transcriptEndSeconds(segments);
  return seconds >= 1 ? `${title} · ${formatClockDuration(seconds)}` : title;
}

export function transcriptEndSeconds(segments: readonly TimedSegment[]): number {
  return segments
    .map(({ start, end }) => end ?? start)
    .reduce((last, time) => (Number.isFinite(time) && time > last ? time : last), 0);
}

export function transcriptSourceKind(kind: string | null | undefined, provenance: MaybeProvenance): string {
  return provenance?.source_type === 'url' ? 'link' : kind || 'audio';
}

/** The id of a transcript's section in a note: the same for the same job, so that a delivery is found again. */
export function makeTranscriptId(id?: string | null): string {
  const given = id?.trim();
  if (given) return `tx-${given.replace(/[^\w-]+/g, '-').slice(0, 96)}`;
  // Pages that weren't loaded over a secure connection have no UUIDs.
  const random = globalThis.crypto?.randomUUID?.();
  return `tx-${random ?? `${Date.now()}-${Math.random().toString(36).slice(2, 10).padEnd(8, '0')}`}`;
}
