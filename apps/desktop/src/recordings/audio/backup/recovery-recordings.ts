/** The recordings that the host has kept, of dictations and of live captures. A browser alone has none. */
import { bytesFrom, fieldsOf, listOf, numberFrom, textOrNull } from '@/domain/unknown-value';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';

export interface RecoveryRecording {
  readonly path: string;
  /** Holds the id of its session. */
  readonly name: string;
  /** "dictation", "live" or another one. */
  readonly kind: string;
  readonly mimeType: string;
  readonly bytes: number;
  readonly mtimeMs: number;
}

export async function listRecoveryRecordings(filter: unknown = null): Promise<readonly RecoveryRecording[]> {
  const answer = await getDesktopBridge()?.listRecoveryRecordings?.(filter);
  return listOf(answer).flatMap((entry) => {
    const { path, name, kind, mimeType, bytes, mtimeMs } = fieldsOf(entry);
    if (typeof path !== 'string' || typeof name !== 'string') return [];
    return {
      path,
      name,
      kind: textOrNull(kind) ?? '',
      mimeType: textOrNull(mimeType) ?? '',
      bytes: numberFrom(bytes) ?? 0,
      mtimeMs: numberFrom(mtimeMs) ?? 0,
    };
  });
}

export async function readRecoveryRecordingBlob({ path, mimeType }: RecoveryRecording): Promise<Blob> {
  const answer = fieldsOf(await getDesktopBridge()?.readRecoveryRecording?.(path));
  const bytes = bytesFrom(answer['bytes']);
  if (!bytes) throw new PersonFacingError(translateNow('transcriptionNotice.recordingGoneFromDisk'));
  return new Blob([bytes], { type: textOrNull(answer['mimeType']) || mimeType || 'audio/webm' });
}

/** Tells the host that the recording has become text. */
export async function consolidateTakeRecording({ path }: RecoveryRecording): Promise<void> {
  await getDesktopBridge()?.consolidateRecoveryRecording?.({ path });
}

/** Sound that was saved instead of becoming text. */
export type ActivityAudioSource =
  | { readonly recording: RecoveryRecording }
  /** On the server. */
  | { readonly recording?: undefined; readonly audioUrl: string | null };
