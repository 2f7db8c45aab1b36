/** The latest notices that nobody has read, with what they offer to do. */
import { isActivityNotification } from '@/foundation/failures/notification-items';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { ActionButton } from './ActionButton';

export function Notices() {
  const items = useNotificationsStore((state) => state.items);
  const unread = items.filter((item) => !item.read && !isActivityNotification(item));
  return (
    <ul className="notices" aria-label="Notices">
      {unread.slice(0, 3).map(({ id, message, actionId }) => (
        <li key={id}>
          {message}
          <ActionButton actionId={actionId} />
        </li>
      ))}
    </ul>
  );
}
