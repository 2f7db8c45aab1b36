/** Makes a copy of a note or folder of the signed-in person, beside its source. */
import { isVaultId } from '@host-shared/vault-ids';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import { syncEntityDraft } from '../entities/drafts/draft-sync';
import { foldersBackend } from '../folders/folders-backend';
import { folderChanged } from '../folders/folders-state';
import { useFoldersStore } from '../folders/folders-store';
import { resolveFolderCanonicalId } from '../folders/pending-folders';
import { documentsBackend } from '../notes/documents-backend';
import { useDocumentsStore } from '../notes/documents-store';
import {
  clearFolderExtraFields,
  folderHasOverride,
  loadNotesFolderFieldsPrefs,
  resolveExtraFields,
  saveNotesFolderFieldsPrefs,
  setFolderExtraFields,
} from '../notes/notes-folder-fields';
import type { DocumentRow } from '../notes/rows/document-row';
import { restorePortableTranscriptionArtifacts } from '../notes/transcription-portability';
import { accountBoundTransferExecution, showTransferred, type TransferExecution } from '../vault/transfer/execution';
import { createTransferDocument } from '../vault/transfer/imports';
import { attachLinkedTags, type LinkedTag, listLinkedNoteTags } from '../vault/transfer/tags';
import {
  duplicateDocument,
  duplicateFolderDeep,
  type FolderCopyDeps,
  FolderCopyTransactionError,
} from './duplicate-folder';

/** The copy is the open note afterwards. */
export async function duplicateNote(id: string): Promise<DocumentRow> {
  const { documents, treeDocuments, createDocument } = useDocumentsStore.getState();
  if (![...documents, ...treeDocuments].some((row) => row.id === id)) throw new Error('Note not found');
  return duplicateDocument(id, { ...noteServices(accountBoundTransferExecution()), createDocument });
}

/** Copies a folder with all that is in it. The open note stays open. */
export async function duplicateFolder(id: string): Promise<void> {
  const execution = accountBoundTransferExecution();
  const { notes, ownerMutations, assertActive } = execution;
  const folderId = await resolveFolderCanonicalId(id);
  // What this page holds may lack what was put into the folder elsewhere.
  const [folders, notesMeta] = await Promise.all([foldersBackend.list(), notes.listMeta()]);
  // Such a folder follows its flow, and nobody makes one by hand.
  const isMirror = folders.some((folder) => folder.id === folderId && folder.is_system_mirror);
  try {
    const deps: FolderCopyDeps = {
      ...noteServices(execution),
      folders,
      notesMeta,
      createDocument: (note) => createTransferDocument(note, execution),
      deleteDocument: notes.delete,
      createFolder: (name, parentId) => foldersBackend.create({ name, parent_id: parentId }),
      // Also when somebody else is signed in by now. For good goes only what is in the trash.
      deleteFolder: async (made) => {
        await ownerMutations.mutation('folders:remove', { id: made });
        await ownerMutations.mutation('folders:hardDelete', { id: made });
      },
      copyFolderConfig,
      clearFolderConfig: (made) =>
        saveNotesFolderFieldsPrefs(clearFolderExtraFields(loadNotesFolderFieldsPrefs(), made)),
      assertActive,
    };
    const copy = isMirror ? null : await duplicateFolderDeep(folderId, deps);
    if (!copy) throw new Error('Folder cannot be duplicated');
  } catch (failure) {
    if (!(failure instanceof FolderCopyTransactionError)) throw failure;
    for (const cause of failure.causes) logErrorOnly('folders.duplicate', cause);
    throw new PersonFacingError(translateNow('folders.copyLeftOver'), undefined, { cause: failure });
  } finally {
    folderChanged();
    await Promise.all([useFoldersStore.getState().fetchFolders(), showTransferred()]);
  }
}

function noteServices(execution: TransferExecution) {
  return {
    getFullDocument: withLatestWords,
    noteTags: (id: string) => listLinkedNoteTags(id, execution),
    attachTags: (tags: readonly LinkedTag[], id: string) =>
      attachLinkedTags(tags, id, () => Promise.resolve(), execution),
    restoreTranscriptionArtifacts: (id: string, content: string) =>
      restorePortableTranscriptionArtifacts(id, content, execution.ownerMutations),
    copyName: (name: string) => translateNow('folders.copyName', { name }),
  };
}

/** The note with the words typed last, which may still wait on this device. */
async function withLatestWords(id: string): Promise<DocumentRow> {
  const sending = isVaultId(id) ? undefined : syncEntityDraft({ type: 'note', id });
  // The person has been told why it can't be sent, and the copy has what the cloud has.
  await sending?.catch((failure: unknown) => logErrorOnly('notes.duplicate', failure));
  return documentsBackend.get(id);
}

function copyFolderConfig(sourceId: string, targetId: string): void {
  const prefs = loadNotesFolderFieldsPrefs();
  if (!folderHasOverride(prefs, sourceId)) return;
  saveNotesFolderFieldsPrefs(setFolderExtraFields(prefs, targetId, resolveExtraFields(prefs, sourceId)));
}
