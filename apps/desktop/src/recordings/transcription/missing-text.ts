/**
 * Transcribes the stretches of a meeting whose text never came while their sound was recorded. Each is cut out of the host's
 * recording and heard like a file; its words come back as segments of the meeting.
 */
import { abortError } from '@quenvarlis/api-client';
import { followAccount, ownerCheck } from '@/foundation/account/account-action';
import { raceAbort, withTimeLimit } from '@/foundation/failures/abort';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { MissingGap } from '@/text/transcript/meeting-audio';
import type { LiveSegment, TranscriptSegment } from '@/text/transcript/turns';
import { translateNow } from '../translate';
import { transcriptionJobKey } from './jobs/job';
import type { TranscriptionCheckpoint } from './media/checkpoint';
import { JobEndedError } from './media/cloud-route';
import { transcribeFileJob } from './media/file-job';
import { fileForLocalSource, readLocalSource } from './media/local-media';

export interface GapToFill extends MissingGap {
  /** The ids of live segments in whose place its text comes. */
  readonly supersedes: readonly string[];
}

interface SoundRange {
  readonly sessionId: string;
  readonly startMs: number;
  readonly endMs: number;
}

/** Times are in seconds from the start of the cut. */
interface HeardCut {
  readonly text: string;
  readonly segments: readonly TranscriptSegment[];
}

interface GapOptions {
  /** In the place of the host. */
  readonly cut?: (range: SoundRange) => Promise<File>;
  /** In the place of the usual transcription of a file. */
  readonly transcribe?: (sound: File, gap: GapToFill, signal: AbortSignal) => Promise<HeardCut>;
  readonly signal?: AbortSignal;
  /** In milliseconds since the epoch. What isn't done by then has failed. */
  readonly deadline?: number;
  /** The person isn't told of what fails. */
  readonly quiet?: boolean;
}

export interface FilledGaps {
  readonly segments: readonly LiveSegment[];
  /** The ids of the segments in whose place they come. */
  readonly superseded: readonly string[];
  readonly failed: readonly GapToFill[];
}

/** More sound than is missing, because a word at an edge is understood by those around it. */
const MARGIN_MS = 1500;

/** Works on one gap after the other. Never rejects: what can't be had now comes back among the failed. */
export async function transcribeLiveGaps(
  gaps: readonly GapToFill[],
  { cut = cutFromHost, transcribe = transcribeCut, signal, deadline, quiet = false }: GapOptions = {},
): Promise<FilledGaps> {
  const isOurs = followAccount();
  const segments: LiveSegment[] = [];
  const superseded: string[] = [];
  const failed: GapToFill[] = [];
  for (const gap of gaps) {
    const isTooLate = signal?.aborted || (deadline !== undefined && Date.now() >= deadline) || !isOurs();
    if (isTooLate || !navigator.onLine) {
      failed.push(gap);
      continue;
    }
    const startMs = Math.max(0, gap.fileStartMs - MARGIN_MS);
    const hear = async (own: AbortSignal) => {
      const sound = await cut({ sessionId: gap.sessionId, startMs, endMs: gap.fileEndMs + MARGIN_MS });
      if (!isOurs()) throw abortError();
      return segmentsOf(gap, startMs, await transcribe(sound, gap, own));
    };
    try {
      const heard = await untilDeadline(deadline, signal, hear);
      segments.push(...heard);
      // Words that stand there aren't given up for nothing.
      if (heard.length > 0) superseded.push(...gap.supersedes);
    } catch (failure) {
      failed.push(gap);
      // Some failures say what the person can do about them.
      const message = failure instanceof PersonFacingError ? failure.message : translateNow('liveOffline.gapFailed');
      if (quiet) logErrorOnly('live.gapTranscription', failure, message);
      else if (!signal?.aborted && isOurs()) reportError('live.gapTranscription', failure, { message });
    }
  }
  return { segments, superseded, failed };
}

/** The new segments come last; each has its time. */
export function mergeGapSegments(
  segments: readonly LiveSegment[],
  { superseded, segments: recovered }: FilledGaps,
): LiveSegment[] {
  return [...segments.filter(({ id }) => !superseded.includes(id)), ...recovered];
}

async function cutFromHost(range: SoundRange): Promise<File> {
  const cut = getDesktopBridge()?.media?.meetingRange;
  if (!cut) throw new PersonFacingError(translateNow('liveOffline.cutUnavailable'));
  return fileForLocalSource(readLocalSource(await cut(range)));
}

async function transcribeCut(sound: File, gap: GapToFill, signal: AbortSignal): Promise<HeardCut> {
  const checkOwner = ownerCheck(signal);
  let checkpoint: TranscriptionCheckpoint | undefined;
  const hear = () =>
    transcribeFileJob(sound, {
      capture: { diarization: false },
      jobKey: transcriptionJobKey(`live-${idOf(gap)}-${gap.fileEndMs}`),
      startedAt: Date.now(),
      checkpoint,
      signal,
      checkOwner,
      onCheckpoint: async (reached) => void (checkpoint = reached),
      onStage: () => undefined,
    });
  try {
    return await hear();
  } catch (failure) {
    // The server knows the gap by its key: a job that it gave up at an earlier attempt would stay so.
    if (failure instanceof JobEndedError) return hear();
    throw failure;
  }
}

function idOf({ sessionId, fileStartMs }: GapToFill): string {
  return `gap-${sessionId}-${fileStartMs}`;
}

function segmentsOf(gap: GapToFill, cutStartMs: number, { text, segments }: HeardCut): LiveSegment[] {
  const lead = gap.fileStartMs - cutStartMs;
  const length = gap.fileEndMs - gap.fileStartMs;
  const pieces: readonly TranscriptSegment[] = segments.length > 0 ? segments : [{ text }];
  return pieces.flatMap((heard, index) => {
    const piece = withoutMargins(heard, lead, length);
    const said = piece.text.trim();
    const start = piece.start == null ? 0 : piece.start * 1000 - lead;
    const end = Math.max(start, piece.end == null ? start : piece.end * 1000 - lead);
    const isInMargin = (start + end) / 2 < 0 || start >= length;
    if (said === '' || isInMargin) return [];

    const from = Math.max(0, start);
    const { timelineStartMs: begin } = gap;
    return {
      id: `${idOf(gap)}-${index}`,
      text: said,
      source_text: said,
      ...(begin !== undefined && { start_ms: begin + from, end_ms: begin + Math.max(from, Math.min(end, length)) }),
      created_at: new Date(gap.startedAt + from).toISOString(),
    };
  });
}

/** Words of a sentence that begins before the gap, or goes on behind it, stand in the transcript already. */
function withoutMargins(piece: TranscriptSegment, lead: number, length: number): TranscriptSegment {
  const words = piece.words ?? [];
  const own = words.filter(({ start, end }) => {
    const middle = ((start + end) / 2) * 1000 - lead;
    return middle >= 0 && middle < length;
  });
  if (own.length === words.length) return piece;
  return { text: own.map(({ text }) => text).join(' '), start: own[0]?.start, end: own.at(-1)?.end };
}

function untilDeadline<Result>(
  deadline: number | undefined,
  signal: AbortSignal = new AbortController().signal,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  if (deadline === undefined) return raceAbort(work(signal), signal);
  return withTimeLimit(Math.max(0, deadline - Date.now()), 'GAP_TRANSCRIPTION_TIMEOUT', signal, work);
}
