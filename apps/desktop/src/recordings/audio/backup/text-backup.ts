/** Keeps dictated text on the disk while it grows. What couldn't be saved is tried once more when the app quits. */
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge, hasDesktopBridge } from '@/foundation/host/desktop-bridge';
import { type FlushOptions, registerDocumentsFlushHook } from '@/foundation/storage/documents-flush';
import { translateNow } from '@/recordings/translate';
import { confirmedCopy, copyForQuit, tellOfMemory } from './saved-copy';

export async function saveTextBackup(
  sessionId: string,
  text: string,
  { exporting = false }: FlushOptions = {},
): Promise<void> {
  if (text.trim() === '') return;
  if (!hasDesktopBridge()) return tellOfMemory();
  const bytes = new TextEncoder().encode(text);
  const fileName = translateNow('captureNotice.pendingFileName');
  const answer = exporting
    ? await copyForQuit(sessionId, 'text', bytes)
    : await getDesktopBridge()?.saveTranscriptRecovery?.({ processId: sessionId, fileName, text });
  if (!confirmedCopy(answer, bytes.length)) throw new Error(translateNow('captureNotice.saveTextRetry'));
}

/** How to forget the latest text of each session, which the app's quit would save, until the host has confirmed it. */
const unsaved = new Map<string, () => void>();
let last: Promise<unknown> = Promise.resolve();

/** Saves the whole text in the place of the one before. */
export async function startCaptureTextBackup(sessionId: string, text: string): Promise<void> {
  unsaved.get(sessionId)?.();
  const unregister = registerDocumentsFlushHook((options) => saveTextBackup(sessionId, text, options).then(forget));
  const forget = () => {
    unregister();
    if (unsaved.get(sessionId) === forget) unsaved.delete(sessionId);
  };
  unsaved.set(sessionId, forget);
  // One after another, so that an older text never takes the place of a newer one.
  const saving = last.then(() => saveTextBackup(sessionId, text));
  last = saving.catch(() => undefined);
  try {
    await saving;
    forget();
  } catch (failure) {
    const message = translateNow('captureNotice.saveTextBlocked');
    reportError('capture.textBackup', failure, { message, mustSee: true });
    throw failure;
  }
}
