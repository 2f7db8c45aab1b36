/**
 * Names and places that a person gave to folders and that the cloud hasn't taken yet. They stay on the screen whatever arrives
 * meanwhile; after the last one of a folder, it stands there as the cloud has it.
 */
import { folderClientKey } from './folder-ids';
import type { FolderRow } from './folders-backend';

interface Edited {
  running: number;
  /** As the cloud told it last. */
  settled: FolderRow;
}

const editedFolders = new Map<string, Edited>();

/** Takes the folder as it was before. */
export function beginEdit(folder: FolderRow): void {
  const key = folderClientKey(folder.id);
  const edited = editedFolders.get(key) ?? { running: 0, settled: folder };
  edited.running += 1;
  editedFolders.set(key, edited);
}

/** Gives the folder as the cloud has it, once no other edit of it is on its way. */
export function endEdit(id: string): FolderRow | undefined {
  const key = folderClientKey(id);
  const edited = editedFolders.get(key);
  if (!edited) return undefined;
  edited.running -= 1;
  if (edited.running > 0) return undefined;
  editedFolders.delete(key);
  return edited.settled;
}

/** Takes what the cloud says of a folder. True when there are edits that it doesn't have yet. */
export function settleEdits(row: FolderRow): boolean {
  const edited = editedFolders.get(folderClientKey(row.id));
  if (edited) edited.settled = row;
  return edited !== undefined;
}

/** Puts the edits that are shown into a row that came from the cloud. */
export function withEdits(row: FolderRow, shown: FolderRow | undefined): FolderRow {
  return settleEdits(row) && shown ? { ...row, name: shown.name, parent_id: shown.parent_id } : row;
}

/** For a change of account. */
export function forgetEdits(): void {
  editedFolders.clear();
}
