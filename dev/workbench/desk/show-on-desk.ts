/** What links, notices and the assistant ask a window to show. On the desk it shows there. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { type PageId, useUiStore } from '@/foundation/screens/ui-store';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { goTo } from './address';
import { type Shelf, useDesk } from './desk-state';

const SHELVES: Partial<Record<PageId, Shelf>> = { dictate: 'notes', tasks: 'tasks', crm: 'flows' };

/** Nobody is led away from it, where a meeting may run. */
export function showOnDesk(page: PageId): void {
  const shelf = SHELVES[page];
  if (shelf === undefined) return tellWhatIsMissing(page);
  useDesk.setState({ shelf });
  const ui = useUiStore.getState();
  const { pendingOpenDocId: noteId, pendingOpenEntity: entity, pendingOpenLeadId: cardId } = ui;
  const { activeFlowId: flowId } = useCrmStore.getState();
  if (page === 'dictate' && noteId !== null) {
    ui.clearPendingOpenNote();
    goTo({ kind: 'note', id: noteId });
  } else if (page === 'tasks' && entity?.type === 'task') {
    ui.clearPendingOpenEntity();
    goTo({ kind: 'task', id: entity.id });
  } else if (page === 'crm' && cardId !== null) {
    ui.clearPendingOpenLead();
    goTo({ kind: 'card', id: cardId });
  } else if (page === 'crm' && flowId !== '') {
    goTo({ kind: 'flow', id: flowId });
  } else {
    useDesk.setState({ column: 'places' });
  }
}

function tellWhatIsMissing(page: PageId): void {
  const { archivedFocus, clearArchivedFocus } = useUiStore.getState();
  clearArchivedFocus();
  // All that is at work stands below the desk anyway.
  if (page === 'processes' && archivedFocus === null) return;
  const message = page === 'processes' ? 'It lies in the archive.' : `The desk has no place for “${page}”.`;
  useNotificationsStore.getState().push(message, 'info');
}
