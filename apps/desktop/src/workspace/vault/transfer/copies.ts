/** Copies notes between the cloud and vaults. A copy is a note of its own, with an id of its own. */
import { isVaultFolderId, isVaultId, parseVaultFolderId, vaultIdFromRel } from '@host-shared/vault-ids';
import { fieldsOf, nonEmptyTextOr, textOrNull } from '@/domain/unknown-value';
import type { DocumentCreate, DocumentRow } from '../../notes/rows/document-row';
import { restorePortableTranscriptionArtifacts } from '../../notes/transcription-portability';
import { readVaultFile } from '../document-registry';
import { activeVaultId, vaultFileOf } from '../mounted-sources';
import { plainFormatOf } from '../plain-files';
import { callVault, hasVaultCall, vaultPlaceOf, type VaultPlace } from '../vault-host';
import { listChangedVault } from '../vault-store';
import {
  accountBoundTransferExecution,
  type NoteLookup,
  showTransferred,
  type TransferContext,
  type TransferExecution,
  wholeNote,
} from './execution';
import { createTransferDocument, importVaultFileAsDocument } from './imports';
import { fileSafeName, markdownWithFreshVaultIdentity, noteToVaultMarkdown } from './markdown';
import { attachLinkedTags, carriedTags, type LinkedTag, listLinkedNoteTags } from './tags';

/** Where a note goes: a folder of a vault. */
export interface VaultTarget {
  readonly dir: string;
  /**
   * Undefined when neither the folder id nor the fallback names a vault. `createVaultFile` then
   * leaves the field out of its call to the host.
   */
  readonly vaultId: string | undefined;
}

/**
 * The vault in the folder id wins over `usualVaultId`. An explicit null for the latter doesn't
 * bring in the active vault, since a default parameter applies to undefined alone.
 */
export function vaultTargetOf(folderId: string, usualVaultId: string | null = activeVaultId()): VaultTarget {
  const { vaultId, dir } = parseVaultFolderId(folderId);
  return { dir, vaultId: vaultId ?? usualVaultId ?? undefined };
}

/** Answers the path of the new file. */
export async function copyNoteToVault(
  note: DocumentRow,
  { dir, vaultId }: VaultTarget,
  { freshIdentity = false }: { readonly freshIdentity?: boolean } = {},
): Promise<string> {
  const text = noteToVaultMarkdown(note);
  const content = freshIdentity ? markdownWithFreshVaultIdentity(text) : text;
  return createVaultFile(pathIn(dir, `${fileSafeName(note.title)}.md`), content, vaultId);
}

/**
 * The path that the host answers counts, and the requested one is just the fallback. Callers must
 * build ids from the returned path, because the file may lie under another one than they asked
 * for.
 */
export async function createVaultFile(relPath: string, content: string, vaultId: string | undefined): Promise<string> {
  const made = fieldsOf(await callVault('create', { relPath, content, ...(vaultId && { vaultId }) }));
  await listChangedVault(vaultId);
  return nonEmptyTextOr(made['relPath'], relPath);
}

export function pathIn(dir: string, name: string): string {
  // Backslashes become slashes first, so that one pattern trims both ends: `\Work\Plans\` turns
  // into `/Work/Plans/` and then `Work/Plans`. The lookbehind lets the trailing match start only
  // at the first slash of a run. A folder of slashes alone becomes empty, and the file goes to the
  // root.
  const folder = dir.replaceAll('\\', '/').replace(/^\/+|(?<!\/)\/+$/g, '');
  return folder ? `${folder}/${name}` : name;
}

interface VaultCopy {
  readonly relPath: string;
  /** Stands for a copy that the host can still take back as a whole. */
  readonly copyToken: string | null;
}

/**
 * Within one vault the text is read here and written as a new file. Between two vaults the host
 * does the copying and may answer a token, which the caller has to commit or keep for taking the
 * copy back.
 */
export async function copyVaultFile(
  { relPath, vaultId }: VaultPlace,
  target: VaultTarget,
  freshIdentity = true,
): Promise<VaultCopy> {
  // Without a slash `lastIndexOf` gives -1, so the slice starts at 0 and keeps the whole name.
  const targetRelPath = pathIn(target.dir, relPath.slice(relPath.lastIndexOf('/') + 1));
  if (vaultId === target.vaultId) {
    const { content } = await readVaultFile(vaultIdFromRel(relPath, vaultId));
    // A plain text file is copied as it is, even when a fresh identity is asked for: it has no
    // front matter to hold an id, and adding some would change its lines.
    const isNote = freshIdentity && plainFormatOf(relPath) === undefined;
    const text = isNote ? markdownWithFreshVaultIdentity(content) : content;
    return { relPath: await createVaultFile(targetRelPath, text, vaultId), copyToken: null };
  }
  // Checked before the call, so a host without it fails with nothing copied.
  if (!hasVaultCall('copyNoteAcross')) throw new Error('Cross-vault asset copy is unavailable');
  const copy = fieldsOf(
    await callVault('copyNoteAcross', {
      sourceRelPath: relPath,
      sourceVaultId: vaultId,
      targetRelPath,
      targetVaultId: target.vaultId,
      freshIdentity,
    }),
  );
  await listChangedVault(target.vaultId);
  return { relPath: nonEmptyTextOr(copy['relPath'], targetRelPath), copyToken: textOrNull(copy['copyToken']) };
}

/** Copies a file, for the list of files. Answers the path of the copy. */
export async function copyVaultFileToVault(source: VaultPlace, target: VaultTarget): Promise<string> {
  const { relPath, copyToken } = await copyVaultFile(source, target);
  if (copyToken !== null) await callVault('commitNoteCopy', copyToken);
  return relPath;
}

/** The fields for a copy of the note in the cloud. */
export function copyDocumentParams(
  note: DocumentRow,
  folderId: string | null = note.folder_id,
  title = note.title,
  tagNames: readonly string[] = [],
): DocumentCreate {
  // `source`, `audio_url` and the folder are left out when null, while fields such as `icon` and
  // `cover` are passed on even then.
  return {
    title,
    content: note.content,
    ...(note.source !== null && { source: note.source }),
    ...(note.audio_url !== null && { audio_url: note.audio_url }),
    tags: carriedTags(note, tagNames),
    ...(folderId !== null && { folder_id: folderId }),
    icon: note.icon,
    cover: note.cover,
    page_width: note.page_width,
    color: note.color,
    entity_type: note.entity_type,
    property_fields: note.property_fields,
    media_sizes: note.media_sizes,
  };
}

// Into a folder, wherever it lies

interface FolderCopy {
  /** Of the new note. */
  readonly id: string;
  readonly copyToken?: string | null;
  /** Of a note that left the cloud, where its tags are records. */
  readonly sourceTags?: readonly LinkedTag[];
}

/**
 * Takes one of four routes, by whether the note and the folder lie in the cloud or in a vault. It
 * never commits a copy token: that is left to the caller, who knows whether the copy may still be
 * undone.
 */
async function copyNoteIntoFolder(
  id: string,
  folderId: string | null,
  lookup: NoteLookup,
  execution: TransferExecution,
): Promise<FolderCopy> {
  execution.assertActive();
  const toVault = isVaultFolderId(folderId);
  if (isVaultId(id)) {
    const { relPath, vaultId } = vaultFileOf(id);
    if (!toVault) {
      const { icon, cover } = lookup(id) ?? {};
      // Empty when the lookup doesn't know the note, or when it has neither icon nor cover.
      const visualFallback = { ...(icon && { icon }), ...(cover && { cover }) };
      const file = { relPath, vaultId, folderId, visualFallback, sourceNoteId: id };
      return { id: (await importVaultFileAsDocument(file, execution)).id };
    }
    if (!vaultId) throw new Error('Vault source is unavailable');
    // The source's vault is the fallback here, not the active one, so a folder id that names no
    // vault keeps the copy beside its source.
    const target = vaultTargetOf(folderId, vaultId);
    const copy = await copyVaultFile({ relPath, vaultId }, target);
    return { id: vaultIdFromRel(copy.relPath, target.vaultId), copyToken: copy.copyToken };
  }

  const note = await wholeNote(id, lookup, execution);
  const tags = await listLinkedNoteTags(id, execution);
  const names = tags.map(({ name }) => name);
  if (toVault) {
    const target = vaultTargetOf(folderId);
    // A vault file has no tag records, so the linked names join the note's own tags, each once:
    // `a, b` with `b, c` gives `a, b, c`.
    const tagged = { ...note, tags: [...new Set([...note.tags, ...names])] };
    const relPath = await copyNoteToVault(tagged, target, { freshIdentity: true });
    return { id: vaultIdFromRel(relPath, target.vaultId), sourceTags: tags };
  }
  const made = await createTransferDocument(copyDocumentParams(note, folderId, note.title, names), execution);
  await restorePortableTranscriptionArtifacts(made.id, made.content, execution.ownerMutations);
  // Comes after the note is made, since the tags attach to its new id. The callback deletes that
  // new note and leaves the source alone.
  await attachLinkedTags(tags, made.id, () => execution.notes.delete(made.id), execution);
  return { id: made.id };
}

/** Copies a note, for a screen where nobody takes that back. Answers the id of the copy. */
export async function copyNoteToFolder(
  id: string,
  folderId: string | null,
  lookup: NoteLookup,
  context?: TransferContext,
): Promise<string> {
  const copy = await copyNoteIntoFolder(id, folderId, lookup, accountBoundTransferExecution(context));
  if (copy.copyToken) await callVault('commitNoteCopy', copy.copyToken);
  await showTransferred();
  return copy.id;
}

/** A step that can be taken back, and then taken again. */
export interface ReversibleTransfer {
  /** Under which the note is found after it. */
  readonly currentId: string;
  readonly undo: () => Promise<ReversibleTransfer>;
  /** Takes the step back where a larger one failed. */
  readonly compensate?: () => Promise<void>;
  readonly sourceTags?: readonly LinkedTag[];
}

/**
 * Leaves the copy token uncommitted and holds it in `undo`, which needs it to discard the copy.
 */
export async function copyNoteToFolderReversible(
  id: string,
  folderId: string | null,
  lookup: NoteLookup,
  context?: TransferContext,
): Promise<ReversibleTransfer> {
  const execution = accountBoundTransferExecution(context);
  const copy = await copyNoteIntoFolder(id, folderId, lookup, execution);
  await showTransferred();
  const undo = async () => {
    await takeBackCopy(copy, execution);
    await showTransferred();
    // Taking the step again runs a whole new copy, with a new id and a new token. Callers must go
    // on with the `currentId` of the latest result.
    return { currentId: id, undo: () => copyNoteToFolderReversible(id, folderId, lookup, context) };
  };
  return { currentId: copy.id, undo, ...(copy.sourceTags && { sourceTags: copy.sourceTags }) };
}

/**
 * A cloud copy is deleted through the account that the transfer began with. A vault copy without a
 * token, made within one vault or from a cloud note, goes to the trash; one with a token is
 * discarded by the host.
 */
async function takeBackCopy({ id, copyToken }: FolderCopy, { notes }: TransferExecution): Promise<void> {
  if (!isVaultId(id)) return notes.delete(id);
  const { relPath, vaultId } = vaultPlaceOf(id);
  if (!copyToken) await callVault('trash', relPath, vaultId);
  else if (hasVaultCall('discardNoteCopy')) await callVault('discardNoteCopy', copyToken);
  else throw new Error('Vault copy rollback is unavailable');
  await listChangedVault(vaultId);
}
