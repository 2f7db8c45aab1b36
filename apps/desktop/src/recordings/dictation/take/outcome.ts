/** Tells how dictations end: the backend, which lent the right to record, and those who build the app, without a word of what was said. */
import { classifyProcessFailure, type ProcessFailureKind } from '@/domain/processes/process-failure';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { countClientFailure } from '@/workspace/processes/failure-counts';
import type { VoiceCheck } from '../dictation-flow';
import type { DictationTake } from './take';

/**
 * A failure also carries its step and its cause, from which the reason for the backend is derived.
 */
export type TakeOutcome =
  | { readonly kind: 'ok' | 'empty' | 'cancelled' }
  | { readonly kind: 'failed'; readonly step: 'record' | 'server'; readonly failure: unknown };

/**
 * Has a key for each outcome but "failed", whose reason depends on the failure.
 */
const TAKE_RELEASE_RESULTS = {
  ok: { status: 'completed' },
  empty: { status: 'canceled', reason: 'no_voice' },
  cancelled: { status: 'canceled', reason: 'by_person' },
} as const;

/**
 * Joins the finer kinds of failure into the reasons given on release. A kind that isn't listed
 * becomes "unknown".
 */
const CAPTURE_RELEASE_REASONS: Partial<Record<ProcessFailureKind, string>> = {
  network: 'network',
  interrupted: 'network',
  timeout: 'timeout',
  stalled: 'timeout',
  server: 'server',
  rate_limit: 'server',
  capture_refused: 'capture',
  capture_revoked: 'capture',
  voice_connect: 'provider',
  live_not_started: 'provider',
  no_audio: 'no_audio',
  no_speech: 'no_audio',
  mic_permission: 'permission_denied',
  mic_busy: 'device_busy',
  mic_missing: 'device_missing',
  mic_lost: 'device_missing',
};

/** Counts how a take ended, once. */
export function countTakeOutcome(take: DictationTake, outcome: TakeOutcome): void {
  // The first outcome stands. A take counted as failed stays so even if a retry brings its text,
  // and the copy made in writeDownAfterAll carries the mark along.
  if (take.isCounted) return;
  take.isCounted = true;
  countUsageEvent('dictation_finished', outcome.kind);
  if (outcome.kind !== 'failed') {
    // There is no capture if the start ended before one was opened.
    take.capture?.settle(TAKE_RELEASE_RESULTS[outcome.kind]);
    return;
  }
  const { step, failure } = outcome;
  countClientFailure('dictation', step, failure, `process:${take.process.id}`);
  take.capture?.settle({
    status: 'failed',
    step: step === 'record' ? 'recording' : 'transcription',
    reason: CAPTURE_RELEASE_REASONS[classifyProcessFailure(failure)] ?? 'unknown',
  });
}

export function countVoiceCheck(check: VoiceCheck | undefined, isTextEmpty: boolean): void {
  // An empty text outweighs what the check found. With neither a check nor an empty text, nothing
  // is counted.
  if (check || isTextEmpty) countUsageEvent('dictation_voice', isTextEmpty ? 'empty_text' : check?.outcome);
  if (typeof check?.levelDbfs === 'number') countUsageEvent('dictation_voice_db', voiceLevelBucket(check.levelDbfs));
}

/** A voice's level in steps of 5 dB: "m50" for −47 dBFS. */
function voiceLevelBucket(levelDbfs: number): string {
  // Rounds towards the quieter step: 47 / 5 = 9.4 becomes 10, hence "m50". Levels of 0 and above
  // give "m0"; below −95, and for a level that isn't finite, it is "m100".
  const steps = Number.isFinite(levelDbfs) ? Math.ceil(Math.max(0, -levelDbfs) / 5) : 20;
  return `m${5 * Math.min(20, steps)}`;
}
