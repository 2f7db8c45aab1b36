/** Leads the person to a page and what it should show there. */
import { useUiStore } from './ui-store';

export function openNoteOnNotesPage(id: string): void {
  const { requestOpenNote, requestPage } = useUiStore.getState();
  requestOpenNote(id);
  requestPage('dictate');
}

export function focusProcessActivity(id: string): void {
  const { requestActivityFocus, requestPage } = useUiStore.getState();
  requestActivityFocus(id);
  requestPage('processes');
}
