/**
 * A note keeps its conversation, its unsent message and its chats when it goes by another id: after a rename in its vault, and when it
 * moves between a vault and the cloud. Every window loads this, also one in which nobody talks to the assistant.
 */
import { reportError } from '@/foundation/failures/report-error';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { onDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import { useSpacesStore } from '../spaces-store';
import { copyForCrash } from './crash-copies';
import { assistantDraftKey, liveReplyFloorKey, storageKey, syncGuardKey } from './storage-keys';

/** A note under the id that it has now. */
export interface FollowedNote {
  noteId: string;
}

const followed = new Set<FollowedNote>();

/** For work that may end after the note got another id. `stop` ends it. */
export function followNote(noteId: string): { readonly note: Readonly<FollowedNote>; readonly stop: () => void } {
  const note = { noteId };
  followed.add(note);
  return { note, stop: () => followed.delete(note) };
}

/** Of the conversation, the reply that comes in, what guards their sync, and a message that wasn't sent yet. */
const KEYS = [storageKey, liveReplyFloorKey, syncGuardKey, assistantDraftKey];

function moveNoteChat(oldId: string, newId: string): void {
  for (const note of followed) if (note.noteId === oldId) note.noteId = newId;
  try {
    for (const keyOf of KEYS) moveItem(keyOf(oldId), keyOf(newId), { oldId, newId });
  } catch (failure) {
    reportError('vault.renameAssistantState', failure);
  }
  const chats = useSpacesStore.getState().moveEntitySurfaces(oldId, newId);
  if (chats.length === 0) return;
  const { documents, currentDocument } = useDocumentsStore.getState();
  const title = [currentDocument, ...documents].find((row) => row?.id === newId || row?.id === oldId)?.title ?? '';
  for (const chatId of chats) {
    rebindChat(chatId, oldId, newId, title).catch((failure: unknown) => reportError('vault.renameChatOrigin', failure));
  }
}

/** Moves what is stored for a note to its new id. What is stored there already stays. */
function moveItem(
  from: string,
  to: string,
  { oldId, newId }: { readonly oldId: string; readonly newId: string },
): void {
  const stored = localStorage.getItem(from);
  if (stored === null) return;
  // There may be no room for both.
  localStorage.removeItem(from);
  if (localStorage.getItem(to) !== null) return;
  const moved = stored.replaceAll(JSON.stringify(oldId), () => JSON.stringify(newId));
  copyForCrash(from, null);
  copyForCrash(to, moved);
  try {
    localStorage.setItem(to, moved);
  } catch (failure) {
    localStorage.setItem(from, stored);
    throw failure;
  }
}

/** Moves a chat in the cloud to the note's new id. The backend is loaded only when there is such a chat. */
async function rebindChat(...chat: [chatId: string, oldId: string, newId: string, title: string]): Promise<void> {
  const { assistantChatsBackend } = await import('../chats/assistant-chats-backend');
  await assistantChatsBackend.rebindChatOrigin(...chat);
}

onDocumentIdAlias(moveNoteChat);
