/**
 * Moves notes between folders, the cloud and vaults, so that each move can be taken back. A step that fails takes back those
 * before it: the note is whole on one side at any time, and at most a copy lies in the archive or in a trash.
 */
import { fileStemOf, formatExtensionOf, isMarkdownFormat } from '@host-shared/document-formats';
import { isVaultFolderId, isVaultId, vaultFolderId, vaultIdFromRel } from '@host-shared/vault-ids';
import { fieldsOf, nonEmptyTextOr } from '@/domain/unknown-value';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { translateNow } from '@/workspace/translate';
import { syncEntityDraft } from '../../entities/drafts/draft-sync';
import { rememberDocumentIdAlias } from '../../notes/document-id-alias';
import type { DocumentRow } from '../../notes/rows/document-row';
import { withHeldEditors } from '../../open-editors/entity-locks';
import { noteTarget } from '../../open-editors/open-editors';
import type { VaultRead } from '../document-registry';
import { vaultFileOf } from '../mounted-sources';
import { currentNoteId, saveInTurn } from '../saves-in-turn';
import { readUnlockedVaultFile } from '../unlock';
import { dirOf } from '../vault-catalog';
import { callForFile, callVault, hasVaultCall, type VaultPlace } from '../vault-host';
import { forgetVaultDocumentState, renameVaultDocumentState } from '../vault-rename-state';
import { listChangedVault } from '../vault-store';
import { copyNoteToVault, copyVaultFile, type ReversibleTransfer, type VaultTarget, vaultTargetOf } from './copies';
import {
  accountBoundTransferExecution,
  type NoteLookup,
  showTransferred,
  type TransferContext,
  type TransferExecution,
} from './execution';
import { fieldsFromVault, importVaultFileAsDocument } from './imports';
import { restoreVaultTransferredDocument } from './restore';
import { withLinkedTagNames } from './tags';
import { newVaultTransferBackup } from './transfer-backup';

/** Moves a note, for a screen where nobody takes that back. */
export async function moveNoteToFolder(
  id: string,
  folderId: string | null,
  lookup: NoteLookup,
  context?: TransferContext,
): Promise<void> {
  await moveNoteToFolderReversible(id, folderId, lookup, context);
}

export async function moveNoteToFolderReversible(
  id: string,
  folderId: string | null,
  lookup: NoteLookup,
  context?: TransferContext,
): Promise<ReversibleTransfer> {
  const execution = accountBoundTransferExecution(context);
  execution.assertActive();
  const run = () => move(id, folderId, lookup, execution);
  const changesId = isVaultId(id) || isVaultFolderId(folderId);
  const moved = await (changesId ? withoutWriters(id, run) : run());
  rememberDocumentIdAlias(id, moved.currentId);
  await showTransferred();
  return moved;
}

/**
 * For a move after which the note goes by another id, under which its screen opens it anew. What was written before would
 * otherwise be saved after the new screen has read the note, and be missing there.
 */
async function withoutWriters(id: string, run: ReversibleTransfer['undo']): Promise<ReversibleTransfer> {
  const moved = await withHeldEditors(noteTarget(currentNoteId(id)), run);
  return { ...moved, undo: () => withoutWriters(moved.currentId, moved.undo) };
}

function move(
  id: string,
  folderId: string | null,
  lookup: NoteLookup,
  execution: TransferExecution,
): Promise<ReversibleTransfer> {
  if (!isVaultId(id)) {
    if (isVaultFolderId(folderId)) return moveIntoVault(id, vaultTargetOf(folderId), execution);
    return moveWithinCloud(id, folderId, lookup(id)?.folder_id ?? null, execution);
  }
  if (!isVaultFolderId(folderId)) {
    return saveInTurn(id, (idNow) => moveOutOfVault(vaultFileOf(idNow), folderId, execution));
  }
  return moveBetweenVaultFolders(id, vaultTargetOf(folderId, vaultFileOf(id).vaultId ?? null));
}

async function moveWithinCloud(
  id: string,
  to: string | null,
  from: string | null,
  execution: TransferExecution,
): Promise<ReversibleTransfer> {
  const moveTo = async (folder: string | null): Promise<void> => {
    execution.assertActive();
    await execution.notes.update(id, { folder_id: folder });
  };
  await moveTo(to);
  return {
    currentId: id,
    undo: async () => shown(await moveWithinCloud(id, from, to, execution)),
    compensate: () => moveTo(from),
  };
}

async function shown(step: ReversibleTransfer): Promise<ReversibleTransfer> {
  await showTransferred();
  return step;
}

// Into a vault

/** Answers the path of the file. The cloud keeps the note in its archive, so that the move can be taken back. */
export async function moveNoteToVault(
  note: DocumentRow,
  target: VaultTarget,
  execution = accountBoundTransferExecution(),
): Promise<string> {
  execution.assertActive();
  const relPath = await copyNoteToVault(await withLinkedTagNames(note, execution), target);
  try {
    execution.assertActive();
    const backup = newVaultTransferBackup(note, relPath, target.vaultId);
    await execution.notes.archiveWithVaultTransfer(note.id, backup);
  } catch (failure) {
    await callVault('trash', relPath, target.vaultId);
    await listChangedVault(target.vaultId);
    throw failure;
  }
  return relPath;
}

async function moveIntoVault(
  id: string,
  target: VaultTarget,
  execution: TransferExecution,
): Promise<ReversibleTransfer> {
  // What was typed last may still wait on this device.
  await syncEntityDraft({ type: 'note', id });
  const note = await execution.notes.get(id);
  const relPath = await moveNoteToVault(note, target, execution);
  return {
    ...inVault({ cloudId: id, folderId: note.folder_id, target }, relPath, execution),
    compensate: () => restoreVaultTransferredDocument(id),
  };
}

/** A note that crossed between the cloud and a vault, and may do so again. */
interface Crossing {
  readonly cloudId: string;
  /** In the cloud. */
  readonly folderId: string | null;
  readonly target: VaultTarget;
}

function inVault(crossing: Crossing, relPath: string, execution: TransferExecution): ReversibleTransfer {
  const { cloudId, folderId, target } = crossing;
  const currentId = vaultIdFromRel(relPath, target.vaultId);
  const undo = () =>
    saveInTurn(currentId, async (idNow) => {
      execution.assertActive();
      // The file may have got another name, or another folder, since.
      const file = vaultFileOf(idNow);
      const isRenamed = fileStemOf(file.relPath) !== fileStemOf(relPath);
      const archived = await execution.notes.get(cloudId);
      const edited = await fieldsFromVault(archived, file, execution);
      const title = isRenamed ? { title: fileStemOf(file.relPath) } : {};
      // First the text is safe in the cloud, then the file goes.
      await execution.notes.restore(cloudId);
      try {
        await execution.notes.update(cloudId, { ...edited, ...title, folder_id: folderId });
      } catch (failure) {
        const backup = newVaultTransferBackup(archived, file.relPath, target.vaultId);
        await execution.notes.archiveWithVaultTransfer(cloudId, backup);
        throw failure;
      }
      await showTransferred();
      await restoreVaultTransferredDocument(cloudId, { file });
      rememberDocumentIdAlias(idNow, cloudId);
      return shown(inCloud(crossing, execution));
    });
  return { currentId, undo };
}

function inCloud(crossing: Crossing, execution: TransferExecution): ReversibleTransfer {
  const { cloudId, target } = crossing;
  const undo = async () => {
    const moved = await moveIntoVault(cloudId, target, execution);
    rememberDocumentIdAlias(cloudId, moved.currentId);
    return shown(moved);
  };
  return { currentId: cloudId, undo };
}

// Between vaults

/** Moves a file to another folder or vault. What is saved meanwhile goes where the file is then. */
function moveBetweenVaultFolders(id: string, target: VaultTarget): Promise<ReversibleTransfer> {
  return saveInTurn(id, async (idNow) => {
    const source = vaultFileOf(idNow);
    const isSameVault = !source.vaultId || !target.vaultId || source.vaultId === target.vaultId;
    const relPath = isSameVault
      ? await moveVaultFileWithinVault(source, target.dir)
      : await moveVaultFileAcrossVaults(source, target);
    const currentId = vaultIdFromRel(relPath, isSameVault ? source.vaultId : target.vaultId);
    renameVaultDocumentState(idNow, currentId);
    const back = vaultTargetOf(vaultFolderId(dirOf(source.relPath), source.vaultId), source.vaultId ?? null);
    return { currentId, undo: async () => shown(await moveBetweenVaultFolders(currentId, back)) };
  });
}

/** Answers the new path. */
export async function moveVaultFileWithinVault({ relPath, vaultId }: VaultPlace, dir: string): Promise<string> {
  const targetDir = dir.replace(/^\/+|(?<!\/)\/+$/g, '');
  const moved = fieldsOf(await callForFile(relPath, 'move', { relPath, targetDir, ...(vaultId && { vaultId }) }));
  await listChangedVault(vaultId);
  return nonEmptyTextOr(moved['relPath'], relPath);
}

/** The note keeps its id. */
async function moveVaultFileAcrossVaults(source: VaultPlace, target: VaultTarget): Promise<string> {
  const { relPath, copyToken } = await copyVaultFile(source, target, false);
  try {
    await callVault('trash', source.relPath, source.vaultId);
  } catch (failure) {
    const isDiscarded = copyToken !== null && hasVaultCall('discardNoteCopy');
    const takenBack = isDiscarded
      ? callVault('discardNoteCopy', copyToken)
      : callVault('trash', relPath, target.vaultId);
    await takenBack.catch(() => undefined);
    throw failure;
  }
  forgetVaultDocumentState(vaultIdFromRel(source.relPath, source.vaultId));
  if (copyToken !== null) await callVault('commitNoteCopy', copyToken);
  await Promise.all([source, target].map(({ vaultId }) => listChangedVault(vaultId)));
  return relPath;
}

// Out of a vault

interface MovedFile {
  readonly note: DocumentRow;
  readonly trashedRelPath: string;
}

/** Moves a file to the cloud, for the list of files. Answers the note that it became. */
export async function moveVaultFileToQuenvarlis(
  source: VaultPlace,
  folderId: string | null,
  context?: TransferContext,
): Promise<DocumentRow> {
  const execution = accountBoundTransferExecution(context);
  const read = await readUnlockedVaultFile(vaultIdFromRel(source.relPath, source.vaultId));
  const { note } = await moveVaultFileIntoCloud(source, folderId, read, execution);
  await showTransferred();
  return note;
}

async function moveVaultFileIntoCloud(
  source: VaultPlace,
  folderId: string | null,
  read: VaultRead,
  execution: TransferExecution,
): Promise<MovedFile> {
  if (!hasVaultCall('trash')) throw new Error('Vault bridge unavailable');
  const note = await importVaultFileAsDocument({ ...source, folderId, read }, execution);
  try {
    execution.assertActive();
    return { note, trashedRelPath: await trashFile(source, read.contentHash) };
  } catch (failure) {
    await execution.notes.archive(note.id);
    throw failure;
  }
}

/** The host refuses to trash a file that changed since it was read. */
async function trashFile({ relPath, vaultId }: VaultPlace, contentHash: string): Promise<string> {
  const answer = await callVault('trash', relPath, vaultId, ...(contentHash ? [contentHash] : []));
  forgetVaultDocumentState(vaultIdFromRel(relPath, vaultId));
  await listChangedVault(vaultId);
  return nonEmptyTextOr(fieldsOf(answer)['trashedRelPath'], '');
}

async function moveOutOfVault(
  source: VaultPlace,
  folderId: string | null,
  execution: TransferExecution,
): Promise<ReversibleTransfer> {
  const read = await readUnlockedVaultFile(vaultIdFromRel(source.relPath, source.vaultId));
  execution.assertActive();
  const moved = await moveVaultFileIntoCloud(source, folderId, read, execution);
  const isMarkdown = isMarkdownFormat(formatExtensionOf(source.relPath) ?? '');
  if (!isMarkdown) return originalInTrash(source, moved, read, execution);

  const { note } = moved;
  const target = { dir: dirOf(source.relPath), vaultId: source.vaultId };
  return {
    ...inCloud({ cloudId: note.id, folderId, target }, execution),
    async compensate() {
      await restoreFile(source, moved.trashedRelPath, read.contentHash);
      await execution.notes.delete(note.id);
    },
  };
}

/** The text of an office file is only a part of it, so the file itself comes back, byte for byte. */
function originalInTrash(
  source: VaultPlace,
  { note, trashedRelPath }: MovedFile,
  read: VaultRead,
  execution: TransferExecution,
): ReversibleTransfer {
  let restored: Promise<string> | undefined;
  const restore = () => (restored ??= restoreFile(source, trashedRelPath, read.contentHash));
  const undo = async (): Promise<ReversibleTransfer> => {
    const currentId = vaultIdFromRel(await restore(), source.vaultId);
    await execution.notes.archive(note.id);
    rememberDocumentIdAlias(note.id, currentId);
    const redo = () =>
      saveInTurn(currentId, async (idNow) => {
        const file = vaultFileOf(idNow);
        const now = await readUnlockedVaultFile(idNow);
        if (read.contentHash && now.contentHash !== read.contentHash) {
          throw new PersonFacingError(translateNow('vaultText.originalChangedAfterUndo'));
        }
        await execution.notes.restore(note.id);
        const trashed = await trashFile(file, now.contentHash).catch(async (failure: unknown) => {
          await execution.notes.archive(note.id);
          throw failure;
        });
        rememberDocumentIdAlias(idNow, note.id);
        return shown(originalInTrash(file, { note, trashedRelPath: trashed }, now, execution));
      });
    return shown({ currentId, undo: redo });
  };
  const compensate = async () => {
    await restore();
    await execution.notes.delete(note.id);
  };
  return { currentId: note.id, undo, compensate };
}

/** Answers where the file is again. */
async function restoreFile(
  { relPath, vaultId }: VaultPlace,
  trashedRelPath: string,
  expectedContentHash: string,
): Promise<string> {
  const answer = await callVault('restoreTrash', { trashedRelPath, relPath, vaultId, expectedContentHash });
  await listChangedVault(vaultId);
  return nonEmptyTextOr(fieldsOf(answer)['relPath'], relPath);
}
