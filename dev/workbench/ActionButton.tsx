/** What a notification offers to do. */
import { notificationAction } from '@/foundation/failures/notifications';
import { translateNow } from '@/foundation/i18n/translate';
import { Button } from '@/ui/Button';

/**
 * Renders a button for the action that `notificationAction` finds under the id, and nothing when
 * it finds none.
 */
interface ActionButtonProps {
  readonly actionId: string | undefined;
  readonly onRun?: () => void;
}

export function ActionButton({ actionId = '', onRun }: ActionButtonProps) {
  const action = notificationAction(actionId);
  if (!action) return null;
  return (
    <Button
      variant="outline"
      size="sm"
      onClick={() => {
        // Comes first, so it doesn't wait for the action, whose result is dropped.
        onRun?.();
        void action.run();
      }}
    >
      {translateNow(action.labelKey)}
    </Button>
  );
}
