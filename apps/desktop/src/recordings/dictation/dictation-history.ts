/** Dictations that somebody cancelled stand in their history, too. */
import { accountBoundHistoryApi } from '@/foundation/cloud/api/api';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { describeError } from '@/foundation/failures/technical-text';
import type { SavedCopy } from '@/recordings/audio/backup/saved-copy';
import { translateNow } from '@/recordings/translate';
import { logDictationEvent } from './dictation-log';

/** `owner` is whose dictation it was: nobody else's history gets it. Answers whether it stands there now. */
export async function recordCancelledDictation(saved: SavedCopy | null, owner: string | null): Promise<boolean> {
  // It is a function and not a value, because the signed-in account can change while the request
  // below is under way, so the catch block asks again. The null test matters: with nobody signed
  // in, `null === null` would otherwise count as a match.
  const isOurs = () => owner !== null && owner === currentApiTokenOwner();
  if (!isOurs()) return false;
  // No saved copy counts as 0 bytes, negative sizes become 0 and fractions are cut off.
  // `has_audio` follows from the rounded number, so 0.6 gives 0 and false, while 2048.7 gives 2048
  // and true.
  const bytes = Math.max(0, Math.floor(saved?.bytes ?? 0));
  const entry = { source: 'notes', has_audio: bytes > 0, audio_bytes: bytes };
  try {
    await accountBoundHistoryApi(owner).recordDictationCancel(entry);
    const detail = `source=notes\nbytes=${bytes}\nhas_audio=${bytes > 0}`;
    logDictationEvent('Canceled dictation history entry recorded', detail);
    notifyHistoryUpdated();
    return true;
  } catch (failure) {
    // If the account changed during the request, the failure concerns somebody who is no longer
    // here: no log line and no notice for whoever is signed in now.
    if (!isOurs()) return false;
    logDictationEvent('Canceled dictation history entry failed', describeError(failure), 'warning');
    const message = translateNow('dictation.cancelNotInHistory');
    const notice = { message, context: 'dictation.history', mustSee: true, source: 'renderer' } as const;
    useNotificationsStore.getState().pushError(notice, failure);
    return false;
  }
}

/** Views of the history read it anew. */
function notifyHistoryUpdated(): void {
  // The event carries no data, so a listener has to fetch the history itself.
  window.dispatchEvent(new Event('quenvarlis:history-updated'));
}
