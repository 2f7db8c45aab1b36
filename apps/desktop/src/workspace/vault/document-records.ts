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

export interface TakenText {
  readonly text: string;
  /** Of the file since then. */
  readonly contentHash?: string;
  /** The text out of which it grew, as the file held it. */
  readonly basis?: string;
  /** Somebody else's text took its place in the file, and it lies beside that one. */
  readonly isSetAside?: boolean;
}

interface DocumentRecord {
  /** Of the file when it was last read or written. */
  readonly mtimeMs?: number;
  /** Of what this window wrote last, where whoever wrote it has the same text. */
  readonly writtenHash?: string;
  /** The last text that was written here and came into the file, alone or joined with what others wrote there. */
  readonly taken?: TakenText;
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

/** To be called for each new file: it may hold what was written here last. */
export function noteSetAside(contentHash: string): void {
  for (const [id, { taken }] of records) {
    if (taken && taken.contentHash === contentHash) changeDocumentRecord(id, { taken: { ...taken, isSetAside: true } });
  }
}

export function moveDocumentRecord(oldId: string, newId: string): void {
  const record = records.get(oldId);
  records.delete(oldId);
  if (record) records.set(newId, record);
}

export function forgetDocumentRecord(id: string): void {
  records.delete(id);
}
