/** Reads files of vaults that may be protected, and asks the person for the password until one fits. */
import { documentFormat, formatExtensionOf } from '@host-shared/document-formats';
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { type DocumentPassword, documentPasswordReason, requestDocumentPassword } from '../notes/document-password';
import { readVaultFile, vaultDocumentCompatibility, type VaultRead } from './document-registry';
import { callVault, hasVaultCall, vaultPlaceOf } from './vault-host';

/** Named so that nobody is told of a failure when the person only changed their mind. */
export class PasswordCancelledError extends Error {
  override readonly name = 'CancelledError';

  constructor() {
    super('document-password-cancelled');
  }
}

/**
 * Tries without a password first. A failure that has to do with the password leads to a question
 * and another try; any other failure goes to the caller. It ends with a read file, such a failure
 * or a cancelled question.
 */
export async function readUnlockedVaultFile(id: string): Promise<VaultRead> {
  let answer: DocumentPassword | null = null;
  for (;;) {
    try {
      const read = await readVaultFile(id, answer?.password);
      // Reached only when the file could be read with the answer, so a wrong password is never
      // stored.
      const isStored = answer !== null && (await keepPassword(id, answer, read));
      // The file was read before its password was stored, so what was found then cannot say so
      // yet.
      return isStored ? { ...read, found: { ...read.found, hasStoredCredential: true } } : read;
    } catch (failure) {
      const reason = documentPasswordReason(failure);
      if (!reason) throw failure;
      answer = await askForPassword(id, reason);
      if (!answer) throw new PasswordCancelledError();
    }
  }
}

async function askForPassword(id: string, reason: 'required' | 'incorrect'): Promise<DocumentPassword | null> {
  const { relPath, vaultId } = vaultPlaceOf(id);
  // May know nothing of the file; the question is then asked without a hint.
  const known = vaultDocumentCompatibility(id);
  const format = formatExtensionOf(relPath);
  // Only adds detail to the question: a host without this call, or a call that fails, must not
  // keep the person from being asked.
  const status = hasVaultCall('credentialStatus')
    ? fieldsOf(await callVault('credentialStatus', { vaultId, relPath }).catch(() => undefined))
    : {};
  return requestDocumentPassword({
    documentId: id,
    reason,
    hint: known?.passwordHint ?? null,
    formatLabel: format === null ? 'document' : documentFormat(format).label,
    encryption: textOrNull(status['encryption']),
    hasStoredCredential: status['stored'] === true || (known?.hasStoredCredential ?? false),
  });
}

/** Whether the host keeps the password now. */
async function keepPassword(id: string, answer: DocumentPassword, { contentHash, found }: VaultRead): Promise<boolean> {
  const { relPath, vaultId } = vaultPlaceOf(id);
  const isNew = answer.remember && found['hasStoredCredential'] !== true;
  // A password already stored is replaced only on request: with remember set, one stored and
  // replaceStored false, nothing is called.
  const call = isNew ? 'rememberCredential' : answer.replaceStored ? 'replaceCredential' : null;
  if (!vaultId || !call || !hasVaultCall(call)) return false;
  const identity = textOrNull(found['identityId']);
  await callVault(call, { vaultId, relPath, password: answer.password, sourceHash: contentHash, identity });
  return true;
}
