/**
 * What a meeting shows of its microphone and of the computer's sound, and how its capture is begun anew. The watch over them and the
 * change of the microphone both write here.
 */
import { create } from 'zustand';
import { reportError } from '@/foundation/failures/report-error';
import { describeAudioInputLabel } from '@/recordings/audio/audio-input-options';
import type { translateNow } from '@/recordings/translate';
import type { MeetingMode, Preflight, SilentStretch } from './mic-detector';

export interface MeetingInputHealth {
  /** Somebody watches. */
  readonly active: boolean;
  readonly mode: MeetingMode | null;
  readonly micStream: MediaStream | null;
  readonly systemStream: MediaStream | null;
  readonly micLabel: string;
  /** It is the system's default one. */
  readonly micIsDefault: boolean;
  readonly micAlert: boolean;
  readonly micMuted: boolean;
  /** Nothing else is recorded. */
  readonly micAlone: boolean;
  /** Of the silence that lasts, from three on. */
  readonly longSilenceMinutes: number | null;
  /** The computer's sound never came. */
  readonly systemAlert: boolean;
  /** The person speaks, and the others may not be recorded. */
  readonly othersUnheard: boolean;
  /** Since the computer's sound is gone. */
  readonly systemLostMinutes: number | null;
  readonly systemRetry: 'idle' | 'busy' | 'done';
  readonly preflight: Preflight;
  readonly stretches: readonly SilentStretch[];
  /** The test that a person asked for. */
  readonly check: 'idle' | 'testing' | 'ok' | 'silent';
  readonly switching: boolean;
  readonly switchError: boolean;
}

export const QUIET_MEETING: MeetingInputHealth = {
  active: false,
  mode: null,
  micStream: null,
  systemStream: null,
  micLabel: '',
  micIsDefault: false,
  micAlert: false,
  micMuted: false,
  micAlone: false,
  longSilenceMinutes: null,
  systemAlert: false,
  othersUnheard: false,
  systemLostMinutes: null,
  systemRetry: 'idle',
  preflight: 'pending',
  stretches: [],
  check: 'idle',
  switching: false,
  switchError: false,
};

export const useMeetingInputHealthStore = create<MeetingInputHealth>()(() => QUIET_MEETING);

export interface MeetingCapture {
  /** Ends the capture and begins it again, within the same meeting. */
  readonly restart?: () => Promise<unknown>;
  readonly isCapturing: () => boolean;
}

let capture: MeetingCapture = { isCapturing: () => false };

/** For the watch alone: the capture that runs. */
export function installMeetingCapture(installed: MeetingCapture): void {
  capture = installed;
}

export function installedMeetingCapture(): MeetingCapture {
  return capture;
}

export async function reopenMeetingCapture(): Promise<void> {
  try {
    await capture.restart?.();
  } catch (failure) {
    reportError('audio.meeting.reopen', failure);
  }
}

/** The name that people know it by. */
export function micDisplayName(
  { micLabel, micIsDefault }: Pick<MeetingInputHealth, 'micLabel' | 'micIsDefault'>,
  translate: typeof translateNow,
): string {
  const name = describeAudioInputLabel(micLabel, translate) || translate('editor.meeting.micUnnamed');
  return micIsDefault ? translate('editor.meeting.micDefaultNamed', { name }) : name;
}
