/** What of a job is written down, and what becomes of one whose window is gone. */
import { isRecord } from '@/domain/unknown-value';
import { TRANSCRIPTION_STATUSES } from '@/domain/sound/transcription-stages';
import { translateNow } from '../../translate';
import { DESTINATION_KINDS, resolveTranscriptionJobStage, type TranscriptionJob } from './job';

/** A text that has arrived needn't be kept here any longer, nor a link that may give access to something. */
export function compactJobForLog(job: TranscriptionJob): TranscriptionJob {
  const { preparedShare: _share, ...kept } = job;
  if (!job.deliveryCompleted && job.status !== 'canceled') return kept;
  const { result: _text, originalUrl: _link, provenance: _source, checkpoint, ...delivered } = kept;
  if (!checkpoint) return delivered;
  const { localText: _texts, localSegments: _segments, ...place } = checkpoint;
  return { ...delivered, checkpoint: place };
}

export function isStoredJob(value: unknown): value is TranscriptionJob {
  if (!isRecord(value)) return false;
  const { id, status, destination } = value;
  const isKnownStatus = TRANSCRIPTION_STATUSES.some((known) => known === status);
  return typeof id === 'string' && isKnownStatus && (destination == null || isDestination(destination));
}

function isDestination(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const { kind, id } = value;
  return DESTINATION_KINDS.some((known) => known === kind) && typeof id === 'string' && id !== '';
}

const DAY_MS = 24 * 60 * 60 * 1_000;
/** For so long a job that was broken off can be taken up again. */
const RESTART_GRACE_MS = 7 * DAY_MS;

/** Null for a job that has ended, or that waits for the person anyway. */
export function changesAfterRestart(job: TranscriptionJob, now: number): Partial<TranscriptionJob> | null {
  const { status, localSource, recoverySource, startedAt, resumeAfterRestart, pausedSince } = job;
  const isPaused = status === 'paused';
  if (status !== 'processing' && status !== 'pending' && !isPaused) return null;
  const stage = resolveTranscriptionJobStage(job);
  if (stage === 'finalizing' || stage === 'saving') return afterBrokenDelivery(job);

  const isKept = localSource !== undefined || recoverySource !== undefined;
  const goesOnByItself = isKept && (!isPaused || resumeAfterRestart === true);
  if (now - (goesOnByItself ? startedAt : (pausedSince ?? now)) >= RESTART_GRACE_MS) {
    const error = translateNow('transcribe.interruptedRecoverable');
    return { status: 'failed', stage: 'failed', error, resumeAfterRestart: undefined, pausedSince: undefined };
  }
  if (isPaused && (resumeAfterRestart || pausedSince !== undefined)) return null;
  return {
    status: 'paused',
    stage: 'paused',
    ...(goesOnByItself ? { resumeAfterRestart: true } : { pausedSince: now }),
  };
}

function afterBrokenDelivery({ inlineCapture, destination }: TranscriptionJob): Partial<TranscriptionJob> {
  return {
    status: 'failed',
    stage: 'failed',
    failedStage: 'delivery',
    error: translateNow('trabajos.deliveryInterrupted'),
    deliveryRetryPending: true,
    // The place of its block went with the page.
    ...(inlineCapture && destination?.kind === 'note' && { endIfSlotLost: true }),
  };
}

/** An ended job is of no use to anybody after a while. */
export function isWorthKeeping({ status, deliveryCompleted, endedAt }: TranscriptionJob, now: number): boolean {
  const hasEnded = status === 'canceled' || deliveryCompleted === true;
  return !hasEnded || endedAt === undefined || now - endedAt < 30 * DAY_MS;
}
