/** What this window and its storage keep of a vault note follows the note when its file gets another name, and goes with it. */
import { rememberDocumentIdAlias } from '../notes/document-id-alias';
import { forgetDocumentRecord, moveDocumentRecord } from './document-records';
import { forgetVaultDocument, moveVaultDocument } from './document-registry';
import { forgetVaultPreview } from './listing-previews';
import { moveVaultDebateState } from './vault-debate-state';

export function renameVaultDocumentState(oldId: string, newId: string): void {
  if (oldId === newId) return;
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
