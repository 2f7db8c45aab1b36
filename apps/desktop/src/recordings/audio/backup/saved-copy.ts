/** What the host keeps for the person. Only what it confirms to the last byte counts as kept. */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';

export interface SavedCopy {
  readonly bytes: number;
  /** Empty where the host doesn't say. */
  readonly path: string;
}

/** The copy that the host has saved; undefined when it confirmed fewer bytes than it was given, or none. */
export function confirmedCopy(answer: unknown, given = 0): SavedCopy | undefined {
  const { bytes, path } = fieldsOf(answer);
  return typeof bytes === 'number' && bytes >= given ? { bytes, path: textOrNull(path) ?? '' } : undefined;
}

export async function bytesOf(sound: Blob): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await sound.arrayBuffer());
}

/** Gives the host's answer; null where it can't keep recordings. */
export async function saveDictationAudioBlob(sound: Blob, processId: string): Promise<unknown> {
  const save = getDesktopBridge()?.saveDictationAudio;
  return save ? save({ processId, mimeType: sound.type, bytes: await bytesOf(sound) }) : null;
}

/** Hands a copy to the host while the app quits, in the way that is made for it. */
export async function copyForQuit(sessionId: string, kind: 'dictation' | 'text', bytes: Uint8Array): Promise<unknown> {
  return getDesktopBridge()?.quitFlush?.saveCopy?.({ sessionId, kind, bytes });
}

let hasToldOfMemory = false;

/** Notes once in the log that recordings are only in memory: a browser without a host has nowhere to keep them. */
export function tellOfMemory(): void {
  if (hasToldOfMemory) return;
  hasToldOfMemory = true;
  const message = translateNow('captureNotice.onlyInMemory');
  useNotificationsStore.getState().pushLog({ message, context: 'capture.backup' });
}
