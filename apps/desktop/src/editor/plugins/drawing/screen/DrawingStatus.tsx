/** The last line of the drawing screen: whether everything that was drawn is kept. */
import { useSyncExternalStore } from 'react';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { Icon } from '@/ui/Icon';
import type { DrawingSession } from '../drawing-session';
import { useT } from './use-drawing-texts';

interface DrawingStatusProps {
  readonly session: Pick<DrawingSession, 'error' | 'pending' | 'empty'>;
  /** The drawing is on its way into the note. */
  readonly isSaving: boolean;
}

/**
 * The tick only says that nothing is pending, failing or being saved. It doesn't depend on the
 * connection, which changes just the text.
 */
export function DrawingStatus({ session, isSaving }: DrawingStatusProps) {
  const t = useT();
  // Renders again when the browser goes online or offline. The subscribing function lives outside
  // the component, so it stays the same and isn't subscribed anew with each rendering.
  const isOnline = useSyncExternalStore(onConnectionChange, () => navigator.onLine);
  const isKept = session.error === '' && !session.pending && !isSaving;
  return (
    <div className="qv-drawing-footer" role="status" aria-live="polite" data-testid="drawing-save-status">
      {(session.pending || isSaving) && <Icon name="cloud_upload" />}
      {isKept && (
        <span className="qv-drawing-ok">
          <Icon name="check_circle" />
        </span>
      )}
      <span>{t(statusKey({ ...session, isSaving, isOnline }))}</span>
      <span className="qv-drawing-spacer" />
      <span className="qv-drawing-sync">{t('editor.drawing.syncOnInsert')}</span>
    </div>
  );
}

type Status = DrawingStatusProps['session'] & { readonly isSaving: boolean; readonly isOnline: boolean };

/**
 * The first match wins, so the order is the priority: an error hides that something is pending,
 * and a blank drawing never mentions the connection. Only a drawing with content and nothing left
 * to do tells online from offline.
 */
function statusKey({ error, isSaving, pending, empty, isOnline }: Status): TextKey {
  if (error !== '') return 'editor.drawing.statusCheckNotice';
  if (isSaving) return 'editor.drawing.statusSaving';
  if (pending) return 'editor.drawing.statusPending';
  if (empty) return 'editor.drawing.statusEmpty';
  return isOnline ? 'editor.drawing.statusKept' : 'editor.drawing.statusOffline';
}

/**
 * Both events share one listener, and the cleanup has to remove that same function.
 */
function onConnectionChange(update: () => void): () => void {
  window.addEventListener('online', update);
  window.addEventListener('offline', update);
  return () => {
    window.removeEventListener('online', update);
    window.removeEventListener('offline', update);
  };
}
