/**
 * The sound of a live recording, as the host keeps it while it is made. So far nothing is kept: recordings go on as they do without a
 * host that could.
 */
import type { FlushOptions } from '@/foundation/storage/documents-flush';

/** The file that grows now. */
export interface LiveBackupTake {
  readonly sessionId: string;
  /** On the monotonic clock. */
  readonly startedAt: number;
}

export type BackupStart =
  | { readonly ok: true }
  | { readonly ok: false; readonly reason: 'start-failed' | 'write-failed' | 'no-audio' };

export interface BackupStop extends FlushOptions {
  /** The recorder has given all its sound, and needs the microphone no longer. Called also where nothing was recorded. */
  readonly onDelivered?: () => void;
}

/** Gives the id of a new file. */
export async function beginLiveRecoveryRecording(): Promise<string> {
  return crypto.randomUUID();
}

/** Settles with the first sound that is safe, or can't be had. */
export async function startLiveAudioBackup(_stream: MediaStream, _sessionId?: string): Promise<BackupStart> {
  return { ok: true };
}

/** Settles when the file is whole. */
export async function stopLiveAudioBackup({ onDelivered }: BackupStop = {}): Promise<void> {
  onDelivered?.();
}

/** Text will be made of the file that grows now. */
export function keepCurrentBackupSession(): void {}

export function currentLiveBackupTake(): LiveBackupTake | null {
  return null;
}

/** For a new recording. */
export function resetLiveBackupSessions(): void {}

/** The ids of all files of the recording, in their order. */
export function liveBackupSessions(): readonly string[] {
  return [];
}
