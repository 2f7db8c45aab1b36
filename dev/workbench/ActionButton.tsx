/** What a notification offers to do. */
import { notificationAction } from '@/foundation/failures/notifications';
import { translateNow } from '@/foundation/i18n/translate';
import { Button } from '@/ui/Button';

export function ActionButton({ actionId = '' }: { readonly actionId: string | undefined }) {
  const action = notificationAction(actionId);
  if (!action) return null;
  return (
    <Button variant="outline" size="sm" onClick={() => void action.run()}>
      {translateNow(action.labelKey)}
    </Button>
  );
}
