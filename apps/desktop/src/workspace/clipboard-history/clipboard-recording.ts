/** Pauses and resumes the recording of what is copied. Every window of the app on this device does as the last one said. */
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';
import { canReadClipboard, clipboardReader } from './clipboard-reader';
import type { ClipboardFields, ClipboardPorts } from './clipboard-state';

export const CLIPBOARD_RECORDING_KEY = 'quenvarlis-clipboard-recording-v1';

export function isRecordingStored(): boolean {
  return tryStorage(() => localStorage.getItem(CLIPBOARD_RECORDING_KEY)) !== 'paused';
}

export function isClipboardRecordingOn(state: Pick<ClipboardFields, 'recordingEnabled' | 'resumePending'>): boolean {
  return state.recordingEnabled || state.resumePending;
}

export async function toggleClipboardRecording(ports: ClipboardPorts): Promise<void> {
  const { get, set } = ports;
  const readEpoch = get().readEpoch + 1;
  set({ readEpoch });
  if (isClipboardRecordingOn(get())) return pauseRecording(ports);
  if (!canReadClipboard()) return resumeRecording(ports, get().lastSystemText);
  set({ resumePending: true });
  try {
    const text = await clipboardReader()();
    if (get().resumePending && get().readEpoch === readEpoch) resumeRecording(ports, text);
  } catch (failure) {
    reportError('clipboard.history.resume', failure);
  }
}

/** Pauses recording. Even if storage refuses to remember it, nothing more is recorded until the app is closed. */
function pauseRecording({ set }: ClipboardPorts): void {
  set({ recordingEnabled: false, resumePending: false });
  try {
    localStorage.setItem(CLIPBOARD_RECORDING_KEY, 'paused');
  } catch (failure) {
    reportError('clipboard.history.pause', failure);
  }
}

/** Starts recording again. What lies on the clipboard now was copied during the pause, and isn't recorded. */
export function resumeRecording({ set }: ClipboardPorts, textNow: string): void {
  set({ recordingEnabled: true, resumePending: false, lastSystemText: textNow });
  tryStorage(() => localStorage.setItem(CLIPBOARD_RECORDING_KEY, 'active'));
}

/** Does as another window did. */
export function followStoredRecording(ports: ClipboardPorts): void {
  if (isRecordingStored() !== isClipboardRecordingOn(ports.get())) void toggleClipboardRecording(ports);
}
