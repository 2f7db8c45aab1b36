/** Writes into a note as its editor does, which saves with the text from which it began. */
import { useDocumentsStore } from '@/workspace/notes/documents-store';

/**
 * False when the note couldn't be opened. A sentence that met another text is a version of the note then, and one that the line didn't
 * take waits on this device.
 */
export async function writeAtEnd(noteId: string, sentence: string): Promise<boolean> {
  const { loadDocument, updateDocument } = useDocumentsStore.getState();
  await loadDocument(noteId);
  const note = useDocumentsStore.getState().currentDocument;
  if (note?.id !== noteId) return false;
  const { content } = note;
  const changes = { content: `${content}\n\n${sentence}`, based_on: content, save_session_id: sentence };
  await updateDocument(noteId, changes).catch(() => undefined);
  return true;
}
