/**
 * What this window and its storage keep of a vault note follows the note when its file gets another name, and goes with it. The other
 * windows of the computer follow, too: who has the note open there would write into a file that is gone.
 */
import { fileStemOf } from '@host-shared/document-formats';
import { textsOf } from '@/domain/unknown-value';
import { rememberDocumentIdAlias } from '../notes/document-id-alias';
import { useDocumentsStore } from '../notes/documents-store';
import { noteTarget, pushExternalTitle } from '../open-editors/open-editors';
import { forgetDocumentRecord, moveDocumentRecord } from './document-records';
import { forgetVaultDocument, moveVaultDocument } from './document-registry';
import { forgetVaultPreview } from './listing-previews';
import { moveVaultDebateState } from './vault-debate-state';
import { vaultPlaceOf } from './vault-host';

const otherWindows =
  typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('quenvarlis:renamed-vault-notes');

export function renameVaultDocumentState(oldId: string, newId: string): void {
  if (oldId === newId) return;
  follow(oldId, newId);
  otherWindows?.postMessage([oldId, newId]);
}

otherWindows?.addEventListener('message', ({ data }) => {
  const [oldId, newId] = textsOf(data);
  if (!oldId || !newId) return;
  const title = fileStemOf(vaultPlaceOf(newId).relPath);
  pushExternalTitle(noteTarget(oldId), title);
  follow(oldId, newId);
  const { currentDocument: note, showChangedDocument } = useDocumentsStore.getState();
  if (note?.id === oldId) showChangedDocument({ ...note, id: newId, title }, oldId);
});

function follow(oldId: string, newId: string): void {
  moveDocumentRecord(oldId, newId);
  moveVaultDocument(oldId, newId);
  forgetVaultPreview(oldId);
  moveVaultDebateState(oldId, newId);
  rememberDocumentIdAlias(oldId, newId);
}

/** For a file that this window took away: when it comes back, nobody has it open. */
export function forgetVaultDocumentState(id: string): void {
  forgetDocumentRecord(id);
  forgetVaultDocument(id);
  forgetVaultPreview(id);
}
