/**
 * What a transcript section knows about the audio of its meeting. The record stands in the note and is checked field by
 * field: what isn't valid is left out, and without valid sessions there is no record.
 */
import { parseLocalMediaUrl } from '@host-shared/transcription-media';
import { fieldsOf } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';

export interface MeetingAudioMetadata {
  /** The host's recording sessions that hold the audio. */
  readonly sessions: readonly string[];
  /** The server's job that holds the uploaded audio. */
  readonly jobId?: string;
  readonly audioUrl?: string;
  /** Speakers were told apart, and every word has its speaker. */
  readonly separated?: true;
  /** The minute of the recording at which it was interrupted. */
  readonly interruptedAtMin?: number;
  readonly stoppedAt?: number;
  readonly stopReason?: 'microphone' | 'other';
  /** The audio of the interrupted recording was saved. */
  readonly audioSaved?: boolean;
  readonly missingGaps?: readonly MissingGap[];
  readonly retryFailed?: true;
}

/** A stretch whose audio exists but whose text is missing. All times are in milliseconds. */
export interface MissingGap {
  readonly sessionId: string;
  readonly fileStartMs: number;
  readonly fileEndMs: number;
  /** When the gap began, since the epoch. */
  readonly startedAt: number;
  /** Where it begins on the meeting's timeline. */
  readonly timelineStartMs?: number;
}

const MAX_SESSIONS = 1000;
const MAX_GAPS = 500;

/** Takes the record or its JSON text. */
export function parseMeetingAudioMetadata(stored: unknown): MeetingAudioMetadata | null {
  const record = fieldsOf(typeof stored === 'string' && stored !== '' ? parseJson(stored) : stored);
  const { sessions, jobId, audioUrl, interruptedAtMin, stoppedAt, stopReason, audioSaved } = record;
  if (!Array.isArray(sessions) || sessions.length > MAX_SESSIONS || !sessions.every(isId)) return null;

  const missingGaps = parseMissingGaps(record['missingGaps']);
  return {
    sessions,
    ...(isId(jobId) && { jobId }),
    ...(isAudioUrl(audioUrl) && { audioUrl }),
    ...(record['separated'] === true && { separated: true }),
    ...(isMinute(interruptedAtMin) && { interruptedAtMin }),
    ...(isTime(stoppedAt) && { stoppedAt }),
    ...((stopReason === 'microphone' || stopReason === 'other') && { stopReason }),
    ...(typeof audioSaved === 'boolean' && { audioSaved }),
    ...(missingGaps && { missingGaps }),
    ...(record['retryFailed'] === true && { retryFailed: true }),
  };
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    reportError('meeting.audio.metadata', error);
    return null;
  }
}

/** The data of a recording once the person has closed the notice of its interruption. */
export function clearMeetingInterruption(audio: MeetingAudioMetadata): MeetingAudioMetadata {
  const { interruptedAtMin: _minute, stoppedAt: _time, stopReason: _reason, audioSaved: _saved, ...rest } = audio;
  if (!rest.retryFailed) return rest;
  const { missingGaps: _gaps, retryFailed: _failed, ...withoutGaps } = rest;
  return withoutGaps;
}

/** How long the missing stretches are together, for people: at least one minute if there are any. */
export function missingGapMinutes(gaps: readonly MissingGap[] | undefined): number {
  const ms = (gaps ?? []).reduce((sum, { fileStartMs, fileEndMs }) => sum + fileEndMs - fileStartMs, 0);
  return ms === 0 ? 0 : Math.max(1, Math.round(ms / 60_000));
}

/** Takes the valid ones, without fields that a gap doesn't have. Nothing in place of an empty list. */
export function parseMissingGaps(value: unknown): MissingGap[] | undefined {
  if (!Array.isArray(value)) return undefined;
  const gaps = value.slice(0, MAX_GAPS).flatMap(parseMissingGap);
  return gaps.length > 0 ? gaps : undefined;
}

function parseMissingGap(value: unknown): MissingGap[] {
  const { sessionId, fileStartMs, fileEndMs, startedAt, timelineStartMs } = fieldsOf(value);
  if (!isId(sessionId) || !isTime(fileStartMs) || !isTime(fileEndMs) || !isTime(startedAt)) return [];
  if (fileEndMs <= fileStartMs) return [];
  return [{ sessionId, fileStartMs, fileEndMs, startedAt, ...(isTime(timelineStartMs) && { timelineStartMs }) }];
}

function isId(value: unknown): value is string {
  return typeof value === 'string' && /^[\w-]{1,200}$/.test(value);
}

/** Whether this is the address of a recording: on the web, or a file that the desktop host keeps. */
export function isAudioUrl(value: unknown): value is string {
  return typeof value === 'string' && (/^https?:\/\//i.test(value) || parseLocalMediaUrl(value) !== null);
}

function isTime(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0;
}

function isMinute(value: unknown): value is number {
  return isTime(value) && Number.isInteger(value) && value >= 1 && value <= 1440;
}
