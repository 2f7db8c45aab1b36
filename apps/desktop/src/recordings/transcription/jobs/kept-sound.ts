/** How saved sound becomes text. Dictations know it, and register it here for the jobs. */
import type { ActivityAudioSource } from '@/recordings/audio/backup/recovery-recordings';
import type { TranscriptionCheckpoint } from '../media/checkpoint';

interface KeptSoundOptions {
  readonly signal: AbortSignal;
  /** The server answers a known one with the text that it has already. */
  readonly requestId?: string;
  readonly checkpoint?: TranscriptionCheckpoint;
  readonly onCheckpoint: (checkpoint: TranscriptionCheckpoint) => Promise<void>;
}

type TranscribeKeptSound = (source: ActivityAudioSource, options: KeptSoundOptions) => Promise<string>;

let registered: TranscribeKeptSound | undefined;

export function registerKeptSound(transcribe: TranscribeKeptSound): void {
  registered = transcribe;
}

export async function textOfKeptSound(source: ActivityAudioSource, options: KeptSoundOptions): Promise<string> {
  if (!registered) throw new Error('This window can make no text of saved sound');
  return registered(source, options);
}
