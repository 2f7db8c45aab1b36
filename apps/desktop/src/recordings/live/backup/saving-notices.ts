/** Tells the person when the sound of a recording can't be saved, once for each time that it begins, and when it can again. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { plainText } from '@/foundation/failures/technical-text';
import { clearMeetingNotices, type NoticeTone, showMeetingNotice } from '@/recordings/audio/meeting-notices';
import { closeMeetingAlerts, raiseMeetingAlert } from '@/recordings/capture/meeting-alerts';
import { translateNow } from '@/recordings/translate';

const CONTEXT = 'live.recoveryChunk';
const NOTICE = 'audioSaving';
/**
 * Tested against the plain text of the failure in any letter case: "ENOSPC: no space left" chooses
 * liveDisk.full, and a text with none of these words gets the general message.
 */
const DISK_FULL = /ENOSPC|EDQUOT|no space|disk full|quota/i;

/** The files that can't be written now. */
const failing = new Set<string>();

export function tellSavingFailed(sessionId: string, failure: unknown): void {
  // The first failure of a session puts it into `failing` and is told. Later ones are only logged
  // until tellSavingWorks or forgetSavingFailure takes the session out.
  if (failing.has(sessionId)) return logErrorOnly(CONTEXT, failure);
  failing.add(sessionId);
  const message = translateNow(DISK_FULL.test(plainText(failure)) ? 'liveDisk.full' : 'liveNotice.saveAllAudioFailed');
  reportError(CONTEXT, failure, { message, mustSee: true });
  showAudioSaving('error', message);
  raiseMeetingAlert('diskFull');
}

export function tellSavingWorks(sessionId: string): void {
  // `delete` answers false for a session that hadn't failed, so a success without a failure before
  // it stays silent. With two sessions failing, the first to work again only leaves the set, and
  // the second brings the good news.
  if (!failing.delete(sessionId) || failing.size > 0) return;
  const message = translateNow('liveDisk.recovered');
  const { markContextRead, push } = useNotificationsStore.getState();
  markContextRead(CONTEXT);
  closeMeetingAlerts(['diskFull']);
  push({ message, context: 'live.recoveryDisk' }, 'info');
  showAudioSaving('info', message);
}

/** The app quits, and its copy has what couldn't be written. */
export function forgetSavingFailure(sessionId: string): void {
  if (!failing.delete(sessionId) || failing.size > 0) return;
  useNotificationsStore.getState().markContextRead(CONTEXT);
  clearMeetingNotices([NOTICE]);
}

/**
 * Leaves `failing` alone, so each call tells it anew.
 */
export function tellMemoryFull(): void {
  const message = translateNow('liveDisk.memoryFull');
  reportError('live.recoveryMemory', new Error('LIVE_RECOVERY_MEMORY_FULL'), { message, mustSee: true });
  showAudioSaving('error', message);
}

function showAudioSaving(tone: NoticeTone, message: string): void {
  const icon = tone === 'error' ? 'save' : 'check_circle';
  // One kind for all these notices lets forgetSavingFailure clear whichever was shown.
  showMeetingNotice({ kind: NOTICE, tone, icon, message }, { again: true });
}
