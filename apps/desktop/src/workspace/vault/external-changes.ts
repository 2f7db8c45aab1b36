/**
 * Follows what happens to open vault documents outside this window. A text that another program changed comes into the editors. Where
 * one of them holds edits that aren't saved, their save joins both.
 */
import { vaultIdFromRel } from '@host-shared/vault-ids';
import { fieldsOf, nonEmptyTextOr } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/workspace/translate';
import { documentPasswordReason } from '../notes/document-password';
import { applyExternalSnapshotToOpenEditors, noteTarget, whenEditorsSaved } from '../open-editors/open-editors';
import { changeDocumentRecord, documentRecord, noteSetAside } from './document-records';
import {
  applyDocumentProgressPayload,
  changeVaultDocument,
  readVaultFile,
  registerVaultDocumentRead,
  vaultDocumentCompatibility,
} from './document-registry';
import { activeVaultId } from './mounted-sources';
import { vaultPlaceOf } from './vault-host';
import { warnOfVault } from './vault-notices';
import { vaultDocumentRow } from './vault-rows';
import { isConverted } from './write-note';

/** Gives the function that ends it. */
export function installDocumentProgressListener(): () => void {
  const vault = getDesktopBridge()?.vault;
  const stops = [
    vault?.onDocumentProgress?.((payload) => void applyDocumentProgressPayload(payload)),
    vault?.onChanged?.((change) => {
      fileChanged(change).catch((failure: unknown) => reportError('vault.externalDocument', failure));
    }),
  ];
  return () => {
    for (const stop of stops) stop?.();
  };
}

/** How many changes of each document came so far. Only the last one counts. */
const changes = new Map<string, number>();

async function fileChanged(payload: unknown): Promise<void> {
  const { relPath, vaultId, contentHash, kind } = fieldsOf(payload);
  const vault = nonEmptyTextOr(vaultId, '') || activeVaultId();
  if (typeof relPath !== 'string' || !vault) return;
  // The active vault's documents may be open under a shorter id, too.
  const ids = [vaultIdFromRel(relPath, vault), ...(vault === activeVaultId() ? [vaultIdFromRel(relPath)] : [])];
  // Nothing is left to read of a file that is gone, but what is being read of it no longer counts.
  if (kind === 'unlink') return ids.forEach(countChange);
  const hash = nonEmptyTextOr(contentHash, '');
  if (kind === 'add') noteSetAside(hash);
  await Promise.all(ids.map((id) => documentChanged(id, hash)));
}

function countChange(id: string): number {
  const count = (changes.get(id) ?? 0) + 1;
  changes.set(id, count);
  return count;
}

const NOTHING_WRITTEN = { writtenHash: undefined, taken: undefined, officeBaseline: undefined };

async function documentChanged(id: string, contentHash: string): Promise<void> {
  const change = countChange(id);
  const isCurrent = () => changes.get(id) === change;
  const isOwn = (hash: string) => hash !== '' && hash === documentRecord(id).writtenHash;
  const target = noteTarget(id);

  if (!vaultDocumentCompatibility(id)) return;
  for (;;) {
    await documentRecord(id).pendingWrite;
    if (!isCurrent() || isOwn(contentHash)) return;
    const { writtenHash } = documentRecord(id);
    const read = await readVaultFile(id).catch((failure: unknown) => {
      // Nobody is asked for a password out of the blue. The text that is open stays, and the next save keeps both.
      if (isCurrent() && !documentPasswordReason(failure)) throw failure;
      return null;
    });
    if (!read || !isCurrent() || isOwn(read.contentHash)) return;
    const now = documentRecord(id);
    // What was written here meanwhile is newer than this text.
    if (now.pendingWrite || now.writtenHash !== writtenHash) continue;

    const document = vaultDocumentRow(vaultPlaceOf(id), read);
    const { title, content } = document;
    const { conflicts } = await applyExternalSnapshotToOpenEditors(target, { ...target, title, content, document });
    if (conflicts === 0) {
      changeDocumentRecord(id, { ...NOTHING_WRITTEN, mtimeMs: read.mtimeMs });
      registerVaultDocumentRead(id, read);
      return;
    }
    if (isConverted(id)) return tellConflict(id);
    // What is written there is saved in a moment, joined with this text.
    await whenEditorsSaved(target);
  }
}

function tellConflict(id: string): void {
  changeDocumentRecord(id, NOTHING_WRITTEN);
  changeVaultDocument(id, { lifecycle: 'external-conflict' });
  warnOfVault(translateNow('vault.externalEditConflict'), vaultPlaceOf(id).relPath);
}
