/** What screens see of the recording that runs, or of the last one. */
import type { StartIssueNotice } from '@/recordings/audio/capture-start-failure';
import type { GapToFill } from '@/recordings/transcription/missing-text';
import type { LiveSegment } from '@/text/transcript/turns';
import type { MeetingTranslation } from './meeting-translation';

/** The microphone alone, for people in one room, or what the computer plays. */
export type LiveSource = 'mic' | 'system';

/** "mic-only" has lost the computer's sound, and "system" the microphone, if one was wanted. */
export type CaptureMode = 'system+mic' | 'mic' | 'system' | 'mic-only';

/** What one side says, and isn't said to its end. */
export interface Interim {
  readonly text: string;
  readonly channel?: number | undefined;
  readonly startMs?: number | undefined;
  readonly endMs?: number | undefined;
  readonly segmentId?: string | undefined;
  /** When it was heard last. */
  readonly createdAt: string;
}

export interface LiveState {
  readonly status: 'idle' | 'starting' | 'recording' | 'reconnecting' | 'paused' | 'error';
  /** It is on its way to a pause or to its end. */
  readonly stopping: boolean;
  readonly source: LiveSource;
  /** Together with what the computer plays. */
  readonly mixMicWithSystem: boolean;
  readonly segments: readonly LiveSegment[];
  /** At most one for each side of a call, in the order in which they began. */
  readonly interims: readonly Interim[];
  /** For the person: what failed, or that nobody is heard. */
  readonly error: string | null;
  readonly startIssue: StartIssueNotice | null;
  readonly autoSaveError: string | null;
  /** The note that gets the text, where somebody else writes it. */
  readonly targetDocumentId: string | null;
  readonly targetTitle: string | null;
  /** Null while nothing is heard. */
  readonly captureMode: CaptureMode | null;
  readonly captureWarning: string | null;
  /** For meters, while it records. */
  readonly meterStream: MediaStream | null;
  readonly translation: MeetingTranslation | null;
  /** No text comes for now; it is made at the end. */
  readonly textDeferred: boolean;
  /** At the end: text is made for what has none. */
  readonly recoveringGaps: boolean;
  /** What has no text at the end. */
  readonly untranscribedGaps: readonly GapToFill[];
  /** It is paused, and goes on by itself. */
  readonly autoResuming: boolean;
  /** Of a recording that has failed. */
  readonly endReason: string | null;
  readonly endedAt: number | null;
}

export interface LivePorts {
  readonly get: () => LiveState;
  readonly set: (change: Partial<LiveState>) => void;
}

export const NO_TEXT = { segments: [], untranscribedGaps: [], interims: [] } as const;

/** For a recording that begins, or goes on. */
export const NO_TROUBLE = {
  error: null,
  startIssue: null,
  captureMode: null,
  captureWarning: null,
  textDeferred: false,
} as const;

export const NO_TARGET = {
  targetDocumentId: null,
  targetTitle: null,
  translation: null,
  error: null,
  autoSaveError: null,
} as const;

export const NO_RECORDING: LiveState = {
  ...NO_TEXT,
  ...NO_TROUBLE,
  ...NO_TARGET,
  status: 'idle',
  stopping: false,
  source: 'mic',
  mixMicWithSystem: false,
  meterStream: null,
  recoveringGaps: false,
  autoResuming: false,
  endReason: null,
  endedAt: null,
};

/** Whether somebody is recorded now. */
export function isRecording({ status }: Pick<LiveState, 'status'>): boolean {
  return status === 'recording' || status === 'reconnecting';
}

/** Whether it records, or is about to. */
export function isOn(state: Pick<LiveState, 'status'>): boolean {
  return state.status === 'starting' || isRecording(state);
}

/** Whether the recording is over, and only its text is left. */
export function isOver({ status }: Pick<LiveState, 'status'>): boolean {
  return status === 'idle' || status === 'error';
}
