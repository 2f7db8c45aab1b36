/** Everything that the person is told and asked, above the line of the background and beside nobody's text. */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { NotificationItem } from '@/foundation/failures/notification-items';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { Button } from '@/ui/Button';
import { ActionButton } from '../ActionButton';
import { CaptureQuestions } from '../CaptureQuestions';
import { MeetingNotices } from '../MeetingNotices';
import { useToldNotices } from '../Notices';
import { UndoNotices } from '../UndoNotices';
import { useDesk } from './desk-state';

export function Told() {
  // Date.now is passed uncalled, so React runs it once, at the first render, and later renders
  // keep that time.
  const [start] = useState(Date.now);
  /** When the latest one with these words was closed that the inbox counts as read from the start. */
  const [closed, setClosed] = useState<ReadonlyMap<string, number>>(new Map());
  // Info goes by time, other tones by the read flag. With a start of 1000, an info of 900 stays
  // hidden and one of 1200 shows; once that is closed, the same words need a timestamp above 1200.
  const isNew = ({ tone, read, message, timestamp }: NotificationItem) =>
    tone === 'info' ? timestamp > (closed.get(message) ?? start) : !read;
  // Remembers the time of the notice, not of the click, so equal words pushed after it still show.
  // The map is copied because React skips a state that is the same object.
  const close = ({ id, message, timestamp }: NotificationItem) => {
    setClosed((all) => new Map(all).set(message, timestamp));
    useNotificationsStore.getState().markIdsRead([id]);
  };
  return (
    <div className="desk-told">
      <CaptureQuestions />
      <MeetingNotices />
      <ul className="notices" aria-label="Notices" aria-live="polite">
        {useToldNotices(isNew).map((item) => (
          <Notice key={item.id} item={item} onClose={() => close(item)} />
        ))}
      </ul>
      <UndoNotices />
    </div>
  );
}

/** What is well needs no press to go. */
const SHOWN_MS = 6_000;

interface NoticeProps {
  readonly item: NotificationItem;
  readonly onClose: () => void;
}

function Notice({ item: { message, tone, actionId }, onClose }: NoticeProps) {
  const isPassing = actionId === undefined && (tone === 'success' || tone === 'info');
  // The parent passes a new onClose at each render. The ref lets the timer call the latest one
  // without being an effect dependency, which would restart the six seconds each time.
  const close = useRef(onClose);
  useLayoutEffect(() => void (close.current = onClose));
  useEffect(() => {
    // A notice with an action, or of another tone, gets no timer and stays until it is closed or
    // its action is taken.
    if (!isPassing) return undefined;
    const timer = setTimeout(() => close.current(), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [isPassing]);
  const take = () => {
    useDesk.setState({ taken: { actionId, time: Date.now() } });
    onClose();
  };
  return (
    <li data-tone={tone}>
      {message}
      <ActionButton actionId={actionId} onRun={take} />
      <Button variant="ghost" size="icon-xs" leftIcon="close" title="Close" onClick={onClose} />
    </li>
  );
}
