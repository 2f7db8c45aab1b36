/** The notices of a meeting that is recorded, and those that the system shows to who looks elsewhere. */
import { useEffect, useRef, useState } from 'react';
import {
  answerMeetingNotice,
  meetingNoticeAnswers,
  snoozeMeetingNotice,
  useMeetingNoticesStore,
} from '@/recordings/audio/meeting-notices';
import { registerNoticeVisibilityCheck } from '@/recordings/audio/outside-notices';
import { fieldsOf, listOf } from '@/domain/unknown-value';
import { Button } from '@/ui/Button';
import { host } from './host';

export function MeetingNotices() {
  const notices = useMeetingNoticesStore((state) => state.notices);
  const place = useRef<HTMLUListElement>(null);
  useEffect(() => registerNoticeVisibilityCheck(() => place.current), []);
  return (
    <>
      <ul ref={place} className="notices" aria-label="Notices of the meeting">
        {notices.map((notice) => (
          <li key={notice.kind}>
            {notice.message}
            {meetingNoticeAnswers(notice).map((answer) => (
              <Button
                key={answer.label}
                variant="outline"
                size="sm"
                disabled={answer.busy}
                onClick={() => answerMeetingNotice(notice, answer)}
              >
                {answer.label}
              </Button>
            ))}
            <Button variant="ghost" size="sm" onClick={() => snoozeMeetingNotice(notice.kind)}>
              Close
            </Button>
          </li>
        ))}
      </ul>
      <SystemNotices />
    </>
  );
}

function SystemNotices() {
  const [shown, setShown] = useState<readonly string[]>([]);
  useEffect(() => {
    const timer = setInterval(() => setShown(systemNotices()), 500);
    return () => clearInterval(timer);
  }, []);
  return (
    <ul className="notices" aria-label="Notices of the system">
      {shown.map((line) => (
        <li key={line}>{line}</li>
      ))}
    </ul>
  );
}

/** Those that nobody has closed, each with how often it came. */
function systemNotices(): string[] {
  const open = new Map<unknown, { readonly text: string; readonly times: number }>();
  for (const { member, input } of host?.calls ?? []) {
    if (member === 'closeNotices') for (const tag of listOf(input[0])) open.delete(tag);
    if (member !== 'notify') continue;
    const { title, body, tag } = fieldsOf(input[0]);
    open.set(tag, { text: `${String(title)}: ${String(body)}`, times: (open.get(tag)?.times ?? 0) + 1 });
  }
  return [...open.values()].map(({ text, times }) => (times > 1 ? `${text} (${times} times)` : text));
}
