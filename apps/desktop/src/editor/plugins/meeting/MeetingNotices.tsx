/** What the meeting tells while it is recorded. Who sees it here gets no notification of the system about it. */
import { useEffect, useRef } from 'react';
import { useT } from '@/foundation/i18n/use-t';
import {
  answerMeetingNotice,
  meetingNoticeAnswers,
  snoozeMeetingNotice,
  useMeetingNoticesStore,
} from '@/recordings/audio/meeting-notices';
import { registerNoticeVisibilityCheck } from '@/recordings/audio/outside-notices';
import { AlertButton, CloseButton, MeetingAlert } from './MeetingAlert';

/**
 * The container is drawn even when there are no notices, so the visibility check has an element to
 * look at from the first render on.
 */
export function MeetingNotices() {
  const t = useT();
  const notices = useMeetingNoticesStore((state) => state.notices);
  const place = useRef<HTMLDivElement>(null);
  // Hands out a function instead of the element, so each check sees what is mounted at that
  // moment. The returned function is the effect's cleanup and ends the registration with the
  // block.
  useEffect(() => registerNoticeVisibilityCheck(() => place.current), []);
  return (
    <div ref={place} className="qv-meeting-notices" data-testid="meeting-notices">
      {notices.map((notice) => {
        // Kind, tone and message together form the key, so a notice that turns from 'warning' to
        // 'error' mounts anew, while an unchanged one keeps its element and the focus in it.
        // Answers go back with the whole notice; closing passes only the kind.
        const { kind, tone, icon, message } = notice;
        return (
          // With another message it is another one, and is read out.
          <MeetingAlert
            key={`${kind} ${tone} ${message}`}
            icon={icon}
            tone={tone}
            text={message}
            testId={`meeting-notice-${kind}`}
            data-notice={kind}
          >
            {meetingNoticeAnswers(notice).map((answer, index) => (
              <AlertButton
                key={index}
                leftIcon={answer.icon}
                disabled={answer.busy}
                data-testid={`meeting-notice-answer-${kind}${index > 0 ? `-${index}` : ''}`}
                onClick={() => answerMeetingNotice(notice, answer)}
              >
                {answer.label}
              </AlertButton>
            ))}
            <CloseButton
              label={t('meetingOthersUnheard.dismiss')}
              data-testid={`meeting-notice-close-${kind}`}
              onClick={() => snoozeMeetingNotice(kind)}
            />
          </MeetingAlert>
        );
      })}
    </div>
  );
}
