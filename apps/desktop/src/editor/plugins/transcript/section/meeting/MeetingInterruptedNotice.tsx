/** Says at a meeting's transcript that the recording ended too early or that words are missing, and what can be done about it. */
import { useState } from 'react';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { formatClockTime } from '@/foundation/i18n/number-date-labels';
import { type Translate, useT } from '@/foundation/i18n/use-t';
import { useUiStore } from '@/foundation/screens/ui-store';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { type MeetingAudioMetadata, missingGapMinutes } from '@/text/transcript/meeting-audio';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { claimGapRetry, releaseGapRetry } from './gap-retry';

export interface MeetingInterruptedNoticeProps {
  readonly audio: MeetingAudioMetadata;
  readonly dismiss: () => Promise<unknown>;
  /** Resolves to true when nothing is missing any more. */
  readonly retryMissing?: () => Promise<boolean>;
  /** Of the section: only one of its views tries at a time. */
  readonly autoKey?: string;
}

export function MeetingInterruptedNotice({ audio, dismiss, retryMissing, autoKey }: MeetingInterruptedNoticeProps) {
  const t = useT();
  const language = useSettingsStore(({ uiLanguage }) => uiLanguage);
  const [isRetrying, setRetrying] = useState(false);
  // Gaps and an interruption are independent: either can bring its own sentence and button, or
  // both can. Zero minutes hide the sentence about missing text and the retry button.
  const minutes = missingGapMinutes(audio.missingGaps);
  // A recording that broke off in minute 0 counts as well, so this compares with undefined instead
  // of testing for a truthy number.
  const isInterrupted = audio.interruptedAtMin !== undefined;

  const retry = async () => {
    // The claim comes last because it takes the key: were it made before the other checks, a press
    // that they turn away would leave the key taken. isRetrying guards this view alone, the key
    // guards the other views of the section.
    if (isRetrying || !retryMissing || (autoKey !== undefined && !claimGapRetry(autoKey))) return;
    setRetrying(true);
    try {
      await retryMissing();
    } finally {
      // Freed even when the attempt throws. The claims outlive this component, so a key left
      // behind would block further tries in every view of the section.
      if (autoKey !== undefined) releaseGapRetry(autoKey);
      setRetrying(false);
    }
  };
  // Transcribes nothing itself: it opens the place where that is done. The store is read at the
  // press, so the notice isn't drawn again when the screen changes.
  const transcribeAgain = () => {
    const { openActivity, requestPage } = useUiStore.getState();
    openActivity('work', 'transcribe');
    requestPage('processes');
  };
  const close = () => {
    // The notice has no closed state of its own. If dismissing fails, it stays and the failure
    // becomes a notification.
    dismiss().catch((failure: unknown) => useNotificationsStore.getState().push(personFacingMessage(failure), 'error'));
  };

  // Gaps alone can be closed only after a failed retry. With 1 minute missing, no interruption and
  // retryFailed unset, a person sees the sentence and the retry button, but no way to close.
  return (
    <div className="qv-meeting-panel" role="status" data-testid="meeting-interrupted">
      <Icon name="shield" />
      <div className="qv-meeting-words">
        {isInterrupted && <strong>{interruptionTitle(audio, t, language)}</strong>}
        {isInterrupted && <span>{interruptionDetail(audio, t)}</span>}
        {minutes > 0 && <span>{t('liveOffline.missingText', { minutes })}</span>}
      </div>
      <div className="qv-meeting-actions">
        {minutes > 0 && retryMissing && (
          <Button variant="outline" size="sm" disabled={isRetrying} onClick={() => void retry()}>
            {t(isRetrying ? 'liveOffline.retrying' : 'liveOffline.retryMissing')}
          </Button>
        )}
        {isInterrupted && (
          <Button variant="outline" size="sm" onClick={transcribeAgain}>
            {t('meetingInterrupted.retranscribe')}
          </Button>
        )}
        {(isInterrupted || (minutes > 0 && audio.retryFailed)) && (
          <Button variant="ghost" size="sm" onClick={close}>
            {t('meetingInterrupted.dismiss')}
          </Button>
        )}
      </div>
    </div>
  );
}

function interruptionTitle({ interruptedAtMin = 0, stoppedAt }: MeetingAudioMetadata, t: Translate, language: string) {
  // Without a clock time for the stop, the title names only the minute.
  if (stoppedAt === undefined) return t('meetingInterrupted.title', { minutes: interruptedAtMin });
  return t('liveOffline.stoppedAt', { minutes: interruptedAtMin, time: formatClockTime(stoppedAt, language) });
}

function interruptionDetail({ interruptedAtMin = 0, stopReason, audioSaved }: MeetingAudioMetadata, t: Translate) {
  const saved = { minutes: interruptedAtMin };
  // Three cases: undefined means nothing is recorded about the sound and gives the general
  // sentence, while true and false each have their own.
  const sound =
    audioSaved === undefined
      ? t('meetingInterrupted.detail')
      : t(audioSaved ? 'liveOffline.audioSaved' : 'liveOffline.audioUnconfirmed', saved);
  // The reason becomes part of the translation key, so a new stopReason needs a text under
  // liveOffline.reason. It stands before the sentence about the sound.
  return stopReason ? `${t(`liveOffline.reason.${stopReason}`)} ${sound}` : sound;
}
