/** What can still be taken back, on whatever page it was done. */
import { dismissUndoNotice, useUndoNotices } from '@/workspace/entity-actions/undo-notices';
import { Button } from '@/ui/Button';

export function UndoNotices() {
  const { notices } = useUndoNotices();
  return (
    <ul className="undo-notices" aria-live="polite" aria-label="To take back">
      {notices.map(({ id, label, title, restore }) => (
        <li key={id}>
          {label}: {title}
          <Button
            variant="outline"
            size="sm"
            onClick={() => {
              dismissUndoNotice(id);
              // What fails is told by the store.
              restore().catch(() => undefined);
            }}
          >
            Undo
          </Button>
        </li>
      ))}
    </ul>
  );
}
