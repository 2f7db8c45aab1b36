/** Everything that the person is told and asked, above the line of the background and beside nobody's text. */
import { useEffect } from 'react';
import type { NotificationItem } from '@/foundation/failures/notification-items';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { Button } from '@/ui/Button';
import { ActionButton } from '../ActionButton';
import { CaptureQuestions } from '../CaptureQuestions';
import { MeetingNotices } from '../MeetingNotices';
import { useToldNotices } from '../Notices';
import { UndoNotices } from '../UndoNotices';

export function Told() {
  return (
    <div className="desk-told">
      <CaptureQuestions />
      <MeetingNotices />
      <ul className="notices" aria-label="Notices" aria-live="polite">
        {useToldNotices().map((item) => (
          <Notice key={item.id} item={item} />
        ))}
      </ul>
      <UndoNotices />
    </div>
  );
}

/** What is well needs no press to go. */
const SHOWN_MS = 6_000;

function Notice({ item: { id, message, tone, actionId } }: { readonly item: NotificationItem }) {
  const isPassing = actionId === undefined && (tone === 'success' || tone === 'info');
  useEffect(() => {
    if (!isPassing) return undefined;
    const timer = setTimeout(() => close(id), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [id, isPassing]);
  return (
    <li data-tone={tone}>
      {message}
      <ActionButton actionId={actionId} />
      <Button variant="ghost" size="icon-xs" leftIcon="close" title="Close" onClick={() => close(id)} />
    </li>
  );
}

function close(id: string): void {
  useNotificationsStore.getState().markIdsRead([id]);
}
