/** What the parts of the recording's state machine share. It is drawn in "live-store". */
import type { LivePorts } from '../live-state';

/** "cancel" wants no text for what lacks it, and "failed" has ended by itself. */
export type CloseKind = 'pause' | 'stop' | 'cancel' | 'failed';

export interface LiveEnd {
  /** Of one that failed: for the person, and as a short reason. */
  readonly error?: string | null;
  readonly reason?: string | null;
}

export interface LiveMachine extends LivePorts {
  /** A start or a resume that isn't through. */
  opening: Promise<void> | null;
  closing: { readonly kind: CloseKind; readonly done: Promise<void> } | null;
  readonly pauses: AutoPauses;
  readonly close: (kind: CloseKind, end?: LiveEnd) => Promise<void>;
  readonly resume: () => Promise<void>;
}

/** Whether the recording is about to end, and not only to pause. */
export function isEnding({ closing }: LiveMachine): boolean {
  return closing !== null && closing.kind !== 'pause';
}

/** "input": nothing is there to record. "power": the computer sleeps. */
export type PauseReason = 'input' | 'power';

export interface AutoPauses {
  readonly pauseFor: (reason: PauseReason) => Promise<void>;
  /** Undefined where the host doesn't know how long the computer slept. */
  readonly wake: (sleptMs: number | undefined) => void;
  /** It records: now it can be paused for what came on the way. */
  readonly noteOpen: () => void;
  /** It doesn't go on by itself any more. */
  readonly forget: () => void;
  /** The same, and the person is told why it is paused. */
  readonly stayPaused: (message: string) => void;
}
