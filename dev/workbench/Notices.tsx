/**
 * The latest notices that nobody has read, with what they offer to do. Without a line each feature tells of it for itself, and
 * a person wants to read it once.
 */
import { isActivityNotification, type NotificationItem } from '@/foundation/failures/notification-items';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { ActionButton } from './ActionButton';

export function Notices() {
  return (
    <ul className="notices" aria-label="Notices">
      {useToldNotices().map(({ id, message, actionId }) => (
        <li key={id}>
          {message}
          <ActionButton actionId={actionId} />
        </li>
      ))}
    </ul>
  );
}

export function useToldNotices(): readonly NotificationItem[] {
  const items = useNotificationsStore((state) => state.items);
  const unread = items.filter((item) => !item.read && !isActivityNotification(item));
  return unread.filter((item, index) => unread.findIndex((other) => saysSame(other, item)) === index).slice(0, 3);
}

function saysSame(one: NotificationItem, other: NotificationItem): boolean {
  return one.message === other.message && one.actionId === other.actionId;
}
