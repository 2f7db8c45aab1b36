/**
 * One recording, from its start to its end, with all that belongs to it alone. A start makes the record, and nothing of it is found by
 * the next one. After the end it stays until then, for who still has its text to save.
 */
import { type BackendSession, captureBackendMutationSession } from '@/foundation/cloud/backend/backend-client';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import type { CaptureGuard } from '@/recordings/capture/capture-guard';
import type { GapToFill } from '@/recordings/transcription/missing-text';
import { createGapLedger, type GapLedger } from './gaps/gap-ledger';
import type { LiveClient } from './stream/live-clients';
import type { LiveRouting } from './stream/live-event-routing';
import { LiveStreamClient } from './stream/live-stream-client';
import type { LiveStretch } from './stream/live-stretch';

export interface LiveRun {
  /** Of its first stretch. */
  readonly runId: number;
  readonly processId: string;
  /** Whose recording it is; null when nobody is signed in. */
  readonly accountOwner: string | null;
  /** Writes for that account, also after another one has signed in. */
  readonly backend: BackendSession | null;
  /** For the account's other devices. */
  readonly sessionId: string;
  /** For the server that writes it down. */
  textSessionId: string;
  readonly gaps: GapLedger;
  /** Aborted when nobody can wait any longer for the text of its gaps. */
  readonly recovery: AbortController;
  /** Made with the run, and gone with its end. */
  guard?: CaptureGuard;
  /** The latest one. */
  stretch?: LiveStretch;
  routing?: LiveRouting;
  /** When the last text came, on the monotonic clock. */
  textAt: number;
  note: SavedNote | null;
  /** Somebody else has written into so many. */
  notesLeft: number;
  /** The last save, which the next one waits for. */
  saving: Promise<void>;
}

/** The note that a recording without one of its own has got. */
export interface SavedNote {
  readonly id: string;
  /** As it was written last. */
  readonly content: string;
}

let current: LiveRun | undefined;

export function beginLiveRun(runId: number, processId: string): LiveRun {
  const sessionId = crypto.randomUUID();
  current = {
    runId,
    processId,
    accountOwner: currentApiTokenOwner(),
    backend: captureBackendMutationSession(),
    sessionId,
    textSessionId: sessionId,
    gaps: createGapLedger(),
    recovery: new AbortController(),
    textAt: -Infinity,
    note: null,
    notesLeft: 0,
    saving: Promise.resolve(),
  };
  return current;
}

export function currentLiveRun(): LiveRun | undefined {
  return current;
}

export function endCaptureRun(): void {
  current = undefined;
}

export interface CaptureRun {
  readonly runId: number;
  readonly processId: string;
  readonly accountOwner?: string;
}

/** Tells a meeting whether the recording is still its own. */
export function currentCaptureRun(): CaptureRun | null {
  if (!current) return null;
  const { runId, processId, accountOwner } = current;
  return { runId, processId, ...(accountOwner !== null && { accountOwner }) };
}

/** The stretches of sound that have no text yet. */
export function liveGapSnapshot(): readonly GapToFill[] {
  return current?.gaps.snapshot() ?? [];
}

/** Stops filling gaps, because another recording is to begin. They stay listed, with their sound. */
export function abandonGapRecovery(): void {
  current?.recovery.abort();
}

/** The running stream; undefined while nothing is recorded. */
export function activeLiveStream(): LiveClient | undefined {
  const stretch = current?.stretch;
  return stretch?.closing ? undefined : stretch?.client;
}

/** Whether the latest stream knows the time of the whole recording. */
export function activeStreamIsResumable(): boolean {
  const client = current?.stretch?.client;
  return !client || client instanceof LiveStreamClient;
}
