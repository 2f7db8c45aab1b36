/**
 * Keeps on the disk what somebody said. The sound of a recorder is saved when it stops:
 *
 *   recording
 *     │ it stops, or the app quits
 *   saving <── the next try, or the app quits ── not saved: the sound stays in memory, and the person hears of it
 *     │ the host confirms every byte
 *   saved
 *
 * Without a host there is no disk, so nothing fails and the sound stays in memory for its caller.
 */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { hasDesktopBridge } from '@/foundation/host/desktop-bridge';
import { type FlushOptions, registerDocumentsFlushHook } from '@/foundation/storage/documents-flush';
import { translateNow } from '@/recordings/translate';
import {
  type SavedCopy,
  bytesOf,
  confirmedCopy,
  copyForQuit,
  saveDictationAudioBlob,
  tellOfMemory,
} from './saved-copy';

type SaveBlob = (sound: Blob) => Promise<unknown>;

interface CaptureBackup {
  readonly stopped: Promise<void>;
  readonly save: (options?: FlushOptions) => Promise<SavedCopy | undefined>;
}

const CONTEXT = 'capture.backup';
/** The sessions of which the person was told that they are in memory only. */
const unsaved = new Set<string>();

/** Goes with the recorder. */
const backups = new WeakMap<MediaRecorder, CaptureBackup>();

/**
 * `chunks` is the list to which the caller adds what the recorder gives, with `addChunk`; it is emptied when all is on the disk. `saveBlob` takes the
 * place of the host's own way to keep a recording.
 */
export function prepareCaptureBackup(
  recorder: MediaRecorder,
  chunks: Blob[],
  sessionId: string,
  saveBlob: SaveBlob = (sound) => saveDictationAudioBlob(sound, sessionId),
): void {
  const stopped = new Promise<void>((resolve) => {
    recorder.addEventListener('stop', () => resolve(), { once: true });
  });
  let isOver = false;
  let copy: SavedCopy | undefined;
  let tellSaved = (): void => undefined;
  const saved = new Promise<void>((resolve) => (tellSaved = resolve));
  const finish = (confirmed?: SavedCopy) => {
    isOver = true;
    copy = confirmed;
    unregister();
    tellSaved();
    if (unsaved.delete(sessionId) && unsaved.size === 0) useNotificationsStore.getState().markContextRead(CONTEXT);
  };

  const saveNow = async (exporting: boolean) => {
    const sound = new Blob(chunks, { type: recorder.mimeType || 'audio/webm' });
    if (sound.size === 0) return finish();
    if (!hasDesktopBridge()) {
      tellOfMemory();
      return finish();
    }
    const answer = exporting ? await copyForQuit(sessionId, 'dictation', await bytesOf(sound)) : await saveBlob(sound);
    const confirmed = confirmedCopy(answer, sound.size);
    if (!confirmed) throw new Error(translateNow('captureNotice.saveAudioRetry'));
    if (isOver) return;
    chunks.length = 0;
    finish(confirmed);
  };

  const running = new Map<boolean, Promise<void>>();
  const save = async ({ exporting = false }: FlushOptions = {}) => {
    await stopped;
    if (isOver) return copy;
    const own = running.get(exporting) ?? saveNow(exporting).finally(() => running.delete(exporting));
    running.set(exporting, own);
    // An app that quits doesn't wait for a save that hangs: the first way to succeed is enough.
    await Promise.race([own, saved]);
    return copy;
  };

  const unregister = registerDocumentsFlushHook((options) => {
    if (recorder.state !== 'inactive') recorder.stop();
    return save(options);
  }, 'capture');
  backups.set(recorder, { stopped, save });
  void save().catch((failure: unknown) => {
    const message = translateNow('captureNotice.saveAudioBlocked');
    unsaved.add(sessionId);
    reportError(CONTEXT, failure, { message, mustSee: true });
  });
}

/** When a recorder has stopped and given all it had; nothing for one without a backup. */
export function captureBackupStopped(recorder: MediaRecorder): Promise<void> | undefined {
  return backups.get(recorder)?.stopped;
}

/** Waits until the recorder has stopped. Nothing is saved where it gave no sound, or where no host is. */
export async function saveCaptureBackup(recorder: MediaRecorder): Promise<SavedCopy | undefined> {
  const backup = backups.get(recorder);
  if (!backup) throw new Error(translateNow('captureNotice.prepareBackupFirst'));
  return backup.save();
}
