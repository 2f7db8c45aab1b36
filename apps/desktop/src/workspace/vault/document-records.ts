/**
 * What this window remembers of each vault document for as long as it is open: the state in which it last saw the file. The
 * host compares it with the disk when it writes, and what this window wrote itself isn't taken for somebody else's change.
 */

export interface OfficeBaseline {
  /** Of the state of the file for which it stands. */
  readonly sourceHash: string;
  readonly projectionVersion: number;
  readonly editorMarkdown: string;
}

interface DocumentRecord {
  /** Of the file when it was last read or written. */
  readonly mtimeMs?: number;
  /** Of what this window wrote last. */
  readonly writtenHash?: string;
  /** What an editor has in its own words, and which state of the file holds it: its id, for one, isn't in every text. */
  readonly held?: { readonly text: string; readonly contentHash: string };
  /** Ends with the hash of the text that is being written, or with null when that failed. */
  readonly pendingWrite?: Promise<string | null>;
  readonly officeBaseline?: OfficeBaseline;
  /** The person deleted the note in this window. */
  readonly isDeletedHere?: boolean;
  /** The person knows that the file has a shorter name than the note. */
  readonly isShortNameTold?: boolean;
}

const records = new Map<string, DocumentRecord>();

export function documentRecord(id: string): DocumentRecord {
  return records.get(id) ?? {};
}

export function changeDocumentRecord(
  id: string,
  changes: { [Field in keyof DocumentRecord]: DocumentRecord[Field] | undefined },
): void {
  const known = Object.entries({ ...records.get(id), ...changes }).filter(([, value]) => value !== undefined);
  records.set(id, Object.fromEntries(known));
}

/** For a file that is there, also if it is another one than was deleted. */
export function rememberModificationTime(id: string, mtimeMs: number | undefined): void {
  changeDocumentRecord(id, { mtimeMs, isDeletedHere: undefined });
}

export function moveDocumentRecord(oldId: string, newId: string): void {
  const record = records.get(oldId);
  records.delete(oldId);
  if (record) records.set(newId, record);
}

export function forgetDocumentRecord(id: string): void {
  records.delete(id);
}
