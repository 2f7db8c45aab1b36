/**
 * Copies notes, and folders with all that is in them, by way of services that the caller hands in. A folder is copied wholly or not at
 * all: when something fails on the way, what was made until then is taken back.
 */
import { isNativeRootId, isVaultFolderId, isVaultId, isVaultRootFolderId } from '@host-shared/vault-ids';
import { type FolderPlace, getAncestorIds } from '../folders/folder-tree';
import type { DocumentCreate, DocumentRow } from '../notes/rows/document-row';
import { copyDocumentParams } from '../vault/transfer/copies';
import { plainFormatOf, textForCloud } from '../vault/plain-files';
import { markdownWithFreshVaultIdentity } from '../vault/transfer/markdown';
import type { LinkedTag } from '../vault/transfer/tags';
import { vaultPlaceOf } from '../vault/vault-host';

export interface NoteCopyDeps {
  readonly getFullDocument: (id: string) => Promise<DocumentRow>;
  readonly createDocument: (note: DocumentCreate) => Promise<DocumentRow>;
  /** The tags of a note in the cloud are records that are linked to it. */
  readonly noteTags: (id: string) => Promise<readonly LinkedTag[]>;
  readonly attachTags: (tags: readonly LinkedTag[], id: string) => Promise<void>;
  /** Makes the records of the transcripts in the text of a note in the cloud. */
  readonly restoreTranscriptionArtifacts: (id: string, content: string) => Promise<unknown>;
  /** The name of a copy that stands beside its source. */
  readonly copyName: (name: string) => string;
}

export interface FolderCopyDeps extends NoteCopyDeps {
  readonly folders: readonly (FolderPlace & { readonly name: string })[];
  readonly notesMeta: readonly Pick<DocumentRow, 'id' | 'folder_id'>[];
  /** Null makes a folder at the top level. */
  readonly createFolder: (name: string, parentId: string | null) => Promise<{ readonly id: string }>;
  readonly deleteDocument: (id: string) => Promise<unknown>;
  readonly deleteFolder: (id: string) => Promise<unknown>;
  /** How the notes of a folder are shown. */
  readonly copyFolderConfig: (sourceId: string, targetId: string) => void;
  readonly clearFolderConfig: (id: string) => void;
  /** Throws when the copy must stop. */
  readonly assertActive: () => void;
}

/** A copy failed, and something of it couldn't be taken back. */
export class FolderCopyTransactionError extends Error {
  override readonly name = 'FolderCopyTransactionError';

  /** The first one is why the copy failed. */
  constructor(readonly causes: readonly unknown[]) {
    super('Folder copy failed and rollback was incomplete');
  }
}

/** Copies a note beside itself. */
export async function duplicateDocument(id: string, deps: NoteCopyDeps): Promise<DocumentRow> {
  const source = await readSource(id, deps);
  const copy = await deps.createDocument(paramsOf(source, source.note.folder_id, deps.copyName(source.note.title)));
  await copyRecords(source, copy, deps);
  return copy;
}

/** Whether the folder can be copied beside itself. */
export function isDuplicableFolderId(id: string | null | undefined): id is string {
  return Boolean(id) && !isVaultFolderId(id) && !isNativeRootId(id);
}

/** Whether the folder can be copied to some place in the cloud. */
export function isCopyableFolderId(id: string | null | undefined): id is string {
  return Boolean(id) && !isVaultRootFolderId(id) && !isNativeRootId(id);
}

/** Copies a folder beside itself, with all that is in it. Null when that isn't possible. */
export async function duplicateFolderDeep(id: string, deps: FolderCopyDeps): Promise<{ readonly id: string } | null> {
  const folder = deps.folders.find((row) => row.id === id);
  return folder && isDuplicableFolderId(id) ? copyFolderTree(id, folder.parent_id, deps) : null;
}

/** Copies a folder into another one of the cloud, or into itself. Null when that isn't possible. */
export async function copyFolderTree(
  id: string,
  targetParentId: string | null,
  deps: FolderCopyDeps,
): Promise<{ readonly id: string } | null> {
  const { folders } = deps;
  const folder = folders.find((row) => row.id === id);
  const parentId = isNativeRootId(targetParentId) ? null : targetParentId;
  if (!folder || !isCopyableFolderId(id) || isVaultFolderId(parentId)) return null;
  if (parentId !== null && parentId !== id && getAncestorIds(folders, parentId).includes(id)) return null;

  const name = parentId === folder.parent_id ? deps.copyName(folder.name) : folder.name;
  const made: TakeBack[] = [];
  try {
    return await folderCopier(deps, made)({ id, name }, parentId);
  } catch (failure) {
    const failures = await takeBackAll(made);
    throw failures.length === 0 ? failure : new FolderCopyTransactionError([failure, ...failures]);
  }
}

type TakeBack = () => unknown;

/** Takes back what was made, the latest first, because it lies in what was made before. Gives the failures. */
async function takeBackAll(made: readonly TakeBack[]): Promise<readonly unknown[]> {
  const failures: unknown[] = [];
  for (const takeBack of made.toReversed()) {
    try {
      await takeBack();
    } catch (failure) {
      failures.push(failure);
    }
  }
  return failures;
}

type CopyFolder = (
  folder: { readonly id: string; readonly name: string },
  parentId: string | null,
) => Promise<{ readonly id: string }>;

/** Copies a folder with all that is in it, and adds to `made` how to take back each part. */
function folderCopier(deps: FolderCopyDeps, made: TakeBack[]): CopyFolder {
  /** A damaged tree may hold a circle. */
  const seen = new Set<string>();

  const copyNote = async (id: string, folderId: string): Promise<void> => {
    deps.assertActive();
    const source = await readSource(id, deps);
    deps.assertActive();
    const copy = await deps.createDocument(paramsOf(source, folderId, source.note.title));
    made.push(() => deps.deleteDocument(copy.id));
    await copyRecords(source, copy, deps);
  };

  const copyFolder: CopyFolder = async ({ id, name }, parentId) => {
    seen.add(id);
    deps.assertActive();
    const copy = await deps.createFolder(name, parentId);
    made.push(() => deps.deleteFolder(copy.id));
    deps.assertActive();
    const isInVault = isVaultFolderId(id);
    if (!isInVault) {
      made.push(() => deps.clearFolderConfig(copy.id));
      deps.copyFolderConfig(id, copy.id);
    }
    for (const note of deps.notesMeta) if (note.folder_id === id) await copyNote(note.id, copy.id);
    for (const child of deps.folders) {
      const isMeant = child.parent_id === id && (isInVault ? isCopyableFolderId : isDuplicableFolderId)(child.id);
      if (isMeant && !seen.has(child.id)) await copyFolder(child, copy.id);
    }
    return copy;
  };
  return copyFolder;
}

// One note

interface NoteSource {
  readonly note: DocumentRow;
  readonly tags: readonly LinkedTag[];
}

async function readSource(id: string, deps: NoteCopyDeps): Promise<NoteSource> {
  const [note, tags] = await Promise.all([deps.getFullDocument(id), isVaultId(id) ? [] : deps.noteTags(id)]);
  return { note, tags };
}

function paramsOf({ note, tags }: NoteSource, folderId: string | null, title: string): DocumentCreate {
  const names = tags.map(({ name }) => name);
  const params = copyDocumentParams(note, folderId, title, names);
  if (!isVaultId(note.id)) return params;
  const { relPath } = vaultPlaceOf(note.id);
  const format = plainFormatOf(relPath);
  if (format === undefined) return { ...params, content: markdownWithFreshVaultIdentity(note.content) };
  return isVaultFolderId(folderId)
    ? { ...params, file_format: format }
    : { ...params, content: textForCloud(relPath, note.content) };
}

/** A file in a vault holds all that there is of its note. */
async function copyRecords({ tags }: NoteSource, { id, content }: DocumentRow, deps: NoteCopyDeps): Promise<void> {
  if (isVaultId(id)) return;
  await deps.restoreTranscriptionArtifacts(id, content);
  await deps.attachTags(tags, id);
}
