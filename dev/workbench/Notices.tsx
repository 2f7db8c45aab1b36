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

const isUnread = ({ read }: NotificationItem) => !read;

export function useToldNotices(isNew: (item: NotificationItem) => boolean = isUnread): readonly NotificationItem[] {
  const items = useNotificationsStore((state) => state.items);
  const told = items.filter((item) => isNew(item) && !isActivityNotification(item));
  return told.filter((item, index) => told.findIndex((other) => saysSame(other, item)) === index).slice(0, 3);
}

function saysSame(one: NotificationItem, other: NotificationItem): boolean {
  return one.message === other.message && one.actionId === other.actionId;
}
