/** What this window and its storage keep of a vault note follows the note when its file gets another name, and goes with it. */
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';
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
  moveAssistantKeys(oldId, newId);
  rememberDocumentIdAlias(oldId, newId);
}

/** For a file that this window took away: when it comes back, nobody has it open. */
export function forgetVaultDocumentState(id: string): void {
  forgetDocumentRecord(id);
  forgetVaultDocument(id);
  forgetVaultPreview(id);
}

/** The assistant's state of the note, a message that wasn't sent yet, and what guards their sync. */
function moveAssistantKeys(oldId: string, newId: string): void {
  const account = getAccountLocalOwner();
  const scope = account ? `${account}:` : '';
  try {
    for (const prefix of [
      `quenvarlis-note-debate-v1:${scope}`,
      `quenvarlis-assistant-draft-v1:${account ?? 'local'}:`,
      `quenvarlis-assistant-sync-guard-v1:${scope}`,
    ]) {
      const stored = localStorage.getItem(prefix + oldId);
      if (stored === null) continue;
      if (localStorage.getItem(prefix + newId) === null) {
        localStorage.setItem(
          prefix + newId,
          stored.replaceAll(JSON.stringify(oldId), () => JSON.stringify(newId)),
        );
      }
      localStorage.removeItem(prefix + oldId);
    }
  } catch (failure) {
    reportError('vault.renameAssistantState', failure);
  }
}
