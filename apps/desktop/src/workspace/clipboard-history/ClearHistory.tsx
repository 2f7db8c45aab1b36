/** The button that empties the clipboard's history. It asks first where pinned texts would go, too: nothing brings them back. */
import { useState } from 'react';
import { useT } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { ConfirmDialog } from '@/ui/ConfirmDialog';
import { useClipboardHistoryStore } from './clipboard-history';

/**
 * The number of pinned entries chooses the path: with none, a press clears at once; with one or
 * more, it only opens the dialog. With 3 pinned among 10, the message gets the count 3, though all
 * 10 go.
 */
export function ClearHistory() {
  const t = useT();
  const [isAsking, setAsking] = useState(false);
  const { entries, clear } = useClipboardHistoryStore();
  const pinned = entries.filter((entry) => entry.pinned).length;
  return (
    <>
      <Button
        variant="outline"
        size="sm"
        disabled={entries.length === 0}
        onClick={() => (pinned > 0 ? setAsking(true) : clear())}
      >
        {t('clipHistory.clear')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        title={t('clipHistory.clearPinnedTitle')}
        message={t('clipHistory.clearPinned', { count: pinned })}
        confirmLabel={t('clipHistory.clearAll')}
        cancelLabel={t('clipHistory.keep')}
        tone="danger"
        focusCancel
        onConfirm={() => {
          // Closes the dialog before clearing, because `clear` lets a failed write through; in the
          // other order the dialog would then stay open.
          setAsking(false);
          clear();
        }}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
