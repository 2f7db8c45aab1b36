/**
 * Names and places that a person gave to folders and that the cloud hasn't taken yet. They stay on the screen whatever arrives
 * meanwhile; after the last one of a folder, it stands there as the cloud has it.
 */
import { folderClientKey } from './folder-ids';
import type { FolderRow } from './folders-backend';

interface Edited {
  running: number;
  last: Promise<unknown>;
  /** As the cloud told it last. */
  settled: FolderRow;
}

const editedFolders = new Map<string, Edited>();

/**
 * Sends an edit after the earlier ones of the folder, because the cloud may take two at once in any order. Takes the folder as it was
 * before, and gives it to `onSettled` as the cloud has it, once no edit of it is left.
 */
export async function editInTurn(
  folder: FolderRow,
  send: () => Promise<void>,
  onSettled: (folder: FolderRow) => void,
): Promise<void> {
  const key = folderClientKey(folder.id);
  const edited = editedFolders.get(key) ?? { running: 0, last: Promise.resolve(), settled: folder };
  editedFolders.set(key, edited);
  edited.running += 1;
  const sent = edited.last.then(send);
  edited.last = sent.catch(() => undefined);
  try {
    await sent;
  } finally {
    edited.running -= 1;
    if (edited.running === 0) {
      if (editedFolders.get(key) === edited) editedFolders.delete(key);
      onSettled(edited.settled);
    }
  }
}

const noteMoves = new Set<Promise<unknown>>();

/** For notes that move to another folder: none is deleted until they are there. */
export function holdFoldersDuring<Result>(move: Promise<Result>): Promise<Result> {
  const isOver = () => noteMoves.delete(move);
  noteMoves.add(move);
  move.then(isOver, isOver);
  return move;
}

/** Ends once the cloud has taken or refused all that is on its way now. */
export async function editsToSettle(): Promise<void> {
  await Promise.allSettled([...noteMoves, ...Array.from(editedFolders.values(), ({ last }) => last)]);
}

export function hasEdits(): boolean {
  return editedFolders.size > 0;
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
