/** What stands in the middle of the desk. The address says it, so that a reload and the arrows of the browser lead there again. */
import { useSyncExternalStore } from 'react';
import { useFoldersStore } from '@/workspace/folders/folders-store';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { attempt, createNote, openNote, useOpening } from '@/window/note/opening';
import { useDesk } from './desk-state';
import { onHashChange } from '../on-hash-change';

const KINDS = ['note', 'task', 'flow', 'card'] as const;

export interface Place {
  readonly kind: (typeof KINDS)[number];
  readonly id: string;
}

const DESK = '#Desk';

export const isDeskOpen = () => location.hash === '' || /^#Desk(\/|$)/.test(location.hash);

function placeIn(hash: string): Place | null {
  const [desk, asked, id] = hash.split('/');
  const kind = KINDS.find((each) => each === asked);
  return desk === DESK && kind && id ? { kind, id: decodeURIComponent(id) } : null;
}

const addressOf = ({ kind, id }: Place) => `${DESK}/${kind}/${encodeURIComponent(id)}`;

export function goTo(place: Place): void {
  useDesk.setState({ column: 'middle' });
  location.hash = addressOf(place);
  openNoteOf(place);
}

const openNoteId = () => useDocumentsStore.getState().currentDocument?.id;

function openNoteOf(place: Place | null): void {
  if (place?.kind !== 'note') return;
  const { wanted } = useOpening.getState();
  if ((wanted ?? openNoteId()) !== place.id) void openNote(place.id);
}

/** In the folder that is chosen, which opens to show it. Its title comes first. */
export function newNote(): void {
  if (useDesk.getState().newTitle !== null) return;
  const { selectedFolderId, expandedIds, toggleExpand } = useFoldersStore.getState();
  if (selectedFolderId !== null && !expandedIds.has(selectedFolderId)) toggleExpand(selectedFolderId);
  useDesk.setState({ column: 'middle', newTitle: '' });
  attempt(() =>
    createNote(selectedFolderId).catch((failure: unknown) => {
      useDesk.setState({ newTitle: null });
      throw failure;
    }),
  );
}

export function usePlace(): Place | null {
  const hash = useSyncExternalStore(onHashChange, () => location.hash);
  return placeIn(hash);
}

/**
 * Opens the note that the address names, and names the one that is opened by others or gets another id. One that is gone stays in the
 * address until another place is opened. Gives what ends it.
 */
export function keepNoteAndAddressTogether(): () => void {
  const followAddress = () => openNoteOf(placeIn(location.hash));
  followAddress();
  const stops = [
    onHashChange(followAddress),
    useDocumentsStore.subscribe(({ currentDocument }, before) => {
      const id = currentDocument?.id;
      const idBefore = before.currentDocument?.id;
      const { wanted, opening } = useOpening.getState();
      // Another one may have been asked for since.
      if (id === undefined || id === idBefore || (wanted !== null && wanted !== id)) return;
      const shown = placeIn(location.hash);
      if (shown?.kind === 'note' && shown.id === id) return;
      const isRenamed = shown?.id === idBefore && opening?.ids.includes(id) === true;
      if (isRenamed) location.replace(addressOf({ kind: 'note', id }));
      else goTo({ kind: 'note', id });
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
