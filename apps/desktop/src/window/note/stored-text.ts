/** Changes the stored text of a note, and shows it wherever the note is open. */
import { isEntityGone } from '@/workspace/entities/drafts/draft-gone-copy';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { applyExternalSnapshotToOpenEditors, noteTarget } from '@/workspace/open-editors/open-editors';

const store = useDocumentsStore.getState;

/** Adds a text below all others. For a note that is gone it becomes one of its own. */
export async function addToEnd(id: string, text: string): Promise<void> {
  const note = await documentsBackend.get(id).catch((failure: unknown) => {
    if (!isEntityGone(failure, 'note')) throw failure;
    return null;
  });
  if (!note) {
    await store().createDocument({ title: '', content: text });
    return;
  }
  const content = `${note.content.trimEnd()}\n\n${text}\n`;
  const saved = await store().updateDocument(id, { content, based_on: note.content });
  // It may have been opened again.
  await showText(saved?.id ?? id, note.title, content);
}

/** Shows the stored text in editors where nobody is writing. */
export async function showStoredText(id: string): Promise<void> {
  const { title, content } = await documentsBackend.get(id);
  await showText(id, title, content);
}

async function showText(id: string, title: string, content: string): Promise<void> {
  const target = noteTarget(id);
  await applyExternalSnapshotToOpenEditors(target, { ...target, title, content });
}
