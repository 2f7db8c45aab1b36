/** What screens see of a dictation. */

export interface DictationState {
  readonly status: 'idle' | 'recording' | 'paused' | 'processing' | 'done' | 'error';
  /** Somebody has pressed the button, and the microphone isn't open yet. */
  readonly isStarting: boolean;
  /** What is written down until now, or the whole text at the end. */
  readonly text: string;
  /** For the person. */
  readonly error: string | null;
  readonly voiceIssue: DictationVoiceIssue | null;
  readonly failedTake: DictationFailedTake | null;
}

interface KeptRecording {
  readonly documentId: string | null;
  /** Names the recording on the disk. */
  readonly takeId: string;
  /** The host has the sound. It is also here, until the page closes. */
  readonly saved: boolean;
}

/** Nothing was written down; the person may want it all the same. */
export interface DictationVoiceIssue extends KeptRecording {
  /** "sound" is something, but no voice; "empty" a voice without a word that was understood. */
  readonly kind: 'silent' | 'sound' | 'empty';
}

/** The text couldn't be had, and can be tried for again. */
export type DictationFailedTake = KeptRecording;

export const NO_DICTATION: DictationState = {
  status: 'idle',
  isStarting: false,
  text: '',
  error: null,
  voiceIssue: null,
  failedTake: null,
};
