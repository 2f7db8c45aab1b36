/** Tells the person that the others in a call aren't recorded, and why. */
import { fieldsOf } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { type ReportSink, reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/recordings/translate';
import { RETRY_AUDIO_NOTICE_ID, showMeetingNotice, takeSystemAudioRetryFlag } from '../meeting-notices';
import { SystemAudioCaptureError } from './display-sound';
import { isMicMuted } from './mic-mute';

export const COMPUTER_AUDIO_NOTICE = 'computerAudio';
export const SYSTEM_AUDIO_CONTEXT = 'audio.meeting.system';

/** `attempt` is 0 while another one follows. Gives what the person reads of the failure. */
export function reportSystemAudioFailure(error: unknown, attempt: number): string {
  const text = error instanceof SystemAudioCaptureError ? error.message : translateNow('audio.system.failed');
  const cause = fieldsOf(error)['cause'] ?? error;
  const failure = cause instanceof DOMException ? `${cause.name}: ${cause.message}` : cause;
  const message = attempt === 0 ? `${text} ${translateNow('audio.system.retrying')}` : withMicrophone(text);
  reportError(SYSTEM_AUDIO_CONTEXT, failure, { message }, warn);
  return text;
}

const warn: ReportSink = ({ message, detail, context, source }) =>
  useNotificationsStore.getState().push({ message, detail, context, source }, 'warning');

/**
 * Tells that the computer's sound is missing, with a button to try again. `isMicHeard` is false while the microphone is
 * gone, too.
 */
export function showComputerAudioNotice(text = translateNow('audio.system.failed'), isMicHeard = true): void {
  const reason = isMicHeard ? withMicrophone(text) : text;
  const message = takeSystemAudioRetryFlag()
    ? `${translateNow('meetingNotice.computerAudioRetryFailed')} ${reason}`
    : reason;
  const outside = { title: translateNow('meetingNotice.computerAudioTitle'), body: message, urgent: true };
  showMeetingNotice(
    { kind: COMPUTER_AUDIO_NOTICE, tone: 'error', icon: 'volume_off', message, actionId: RETRY_AUDIO_NOTICE_ID },
    { outside },
  );
}

/** Adds that the microphone goes on, unless the person has muted it. */
function withMicrophone(text: string): string {
  return isMicMuted() ? text : `${text} ${translateNow('audio.system.micContinues')}`;
}
