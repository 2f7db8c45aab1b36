/**
 * Saves of one vault note run one after another, and follow the note to its new name. Otherwise words that are typed while its
 * file is renamed would go to a file that is no longer there.
 */
import { isVaultId } from '@host-shared/vault-ids';
import { onDocumentIdAlias } from '../notes/document-id-alias';

/** The last save that was asked for, by the note's id now. */
const lastSaves = new Map<string, Promise<unknown>>();
const newNames = new Map<string, string>();

/** `save` gets the id by which the note goes when its turn comes. */
export async function saveInTurn<Result>(id: string, save: (id: string) => Promise<Result>): Promise<Result> {
  const before = lastSaves.get(currentNoteId(id));
  const run = () => save(currentNoteId(id));
  const saving = before ? before.then(run, run) : run();
  lastSaves.set(currentNoteId(id), saving);
  try {
    return await saving;
  } finally {
    if (lastSaves.get(currentNoteId(id)) === saving) lastSaves.delete(currentNoteId(id));
  }
}

/** Ends when the saves that were asked for so far are over, however they end. */
export async function whenSavesEnded(id: string): Promise<void> {
  await lastSaves.get(currentNoteId(id))?.catch(() => undefined);
}

/** For a host that waits before it quits. */
export async function whenAllSavesEnded(): Promise<void> {
  await Promise.allSettled(lastSaves.values());
}

/** For a note that was found or made under this id: it is another one than the renamed note that had the id before. */
export function endFollowing(id: string): void {
  newNames.delete(id);
}

/** The id by which a note goes that was renamed or moved since. */
export function currentNoteId(id: string): string {
  const newer = newNames.get(id);
  return newer === undefined ? id : currentNoteId(newer);
}

onDocumentIdAlias((oldId, newId) => {
  if (!isVaultId(oldId) || !isVaultId(newId)) return;
  newNames.delete(newId);
  newNames.set(oldId, newId);
  const last = lastSaves.get(oldId);
  lastSaves.delete(oldId);
  if (last) lastSaves.set(newId, last);
});
