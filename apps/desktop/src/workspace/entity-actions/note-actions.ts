/** Actions on notes and their folders. */
import { textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { duplicateFolder, duplicateNote } from '@/workspace/entity-actions/duplicate';
import { resolveFolderIdSync } from '@/workspace/folders/folder-ids';
import { useFoldersStore } from '@/workspace/folders/folders-store';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { type DirectActions, idOf, onOne, undoneBy, type UndoStep } from './direct-action';

const notes = useDocumentsStore.getState;
const folders = useFoldersStore.getState;

const archiveNote = (id: string) => notes().archiveDocument(id);
const restoreNote = (id: string) => notes().restoreDocument(id);
const archiveFolder = (id: string) => folders().deleteFolder(id);
/** A folder may have got its real id since it was made. */
const restoreFolder = (id: string) => folders().restoreFolder(resolveFolderIdSync(id));

const moveNote = (id: string, folderId: string | null) => notes().updateDocument(id, { folder_id: folderId });

/** The folder into which a note is restored; undefined leaves it in its own. */
function targetOf({ folderId }: UnknownRecord): string | null | undefined {
  return folderId === null ? null : (textOrNull(folderId) ?? undefined);
}

export const noteActions: DirectActions = {
  'notes.archive': undoneBy(archiveNote, restoreNote),
  'notes.restore': {
    async run(input) {
      const target = targetOf(input);
      await restoreNote(idOf(input));
      if (target !== undefined) await moveNote(idOf(input), target);
    },
    async undo(input): Promise<UndoStep> {
      const id = idOf(input);
      if (targetOf(input) === undefined) return () => archiveNote(id);
      const { folder_id: before } = await documentsBackend.get(id);
      return async () => {
        await moveNote(id, before);
        await archiveNote(id);
      };
    },
  },
  'notes.duplicate': onOne(duplicateNote),
  'folders.archive': undoneBy(archiveFolder, restoreFolder),
  'folders.restore': undoneBy(restoreFolder, archiveFolder),
  'folders.duplicate': onOne(duplicateFolder),
};
