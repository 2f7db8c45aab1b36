/** How notes lie in an account's database, and what clients get of them: a long text goes out as the id of its stored body. */
import { buildDocumentListing } from '../../../../packages/api-client/src/document-content-projection';
import type { Account } from '../../accounts';
import type { Cloud } from '../../cloud';
import type { Database, Row } from '../database';
import type { EntityVersion } from '../entity-edits';
import { bodiesOf, bodyText, sha256Of } from '../functions/document-bodies';

export interface Note {
  readonly title: string;
  readonly content: string;
  readonly contentHash: string;
  readonly userId: string;
  readonly createdAt: number;
  readonly tags?: readonly string[];
  readonly folderId?: string | null;
  /** Where its text came from: "dictation". */
  readonly source?: string;
  readonly archivedAt?: number;
  /** The folder with which it went to the archive. */
  readonly archivedWith?: string;
  readonly lastViewedAt?: number;
  readonly vaultTransferBackup?: object | null;
  /** The request that made it; sent again, it makes no second one. */
  readonly captureRequestId?: string;
}

/** What only notes have of their older states. */
export interface NoteVersion extends EntityVersion {
  readonly title?: string;
  readonly tags?: readonly string[];
  readonly activeTranscriptionId?: string | null;
  readonly origin?: string;
  /** The transcript whose source was removed from it. */
  readonly sourceRemovedOf?: string;
}

/** How a text comes in. */
export interface SentText {
  readonly content?: string;
  readonly contentBodyId?: string;
}

const INLINE_BYTES = 180_000;

export const notesOf = (db: Database) => db.table<Note>('notes');
export const removedNotesOf = (db: Database) => db.table<Note>('removedNotes');
export const noteVersionsOf = (db: Database) => db.table<NoteVersion>('versions');

export function noteOf(db: Database, id: string): Row<Note> {
  const note = notesOf(db).get(id);
  if (!note) throw new Error('document not found');
  return note;
}

/** Empty when no text was sent. */
export function storedText(
  db: Database,
  { content, contentBodyId }: SentText,
): Partial<Pick<Note, 'content' | 'contentHash'>> {
  const text = contentBodyId === undefined ? content : bodyText(db, contentBodyId);
  return text === undefined ? {} : { content: text, contentHash: sha256Of(text) };
}

type NewNote = Pick<Note, 'title' | 'content' | 'folderId' | 'source' | 'captureRequestId'>;

/** What the services leave in an account. A request that comes again finds the note that it made. */
export function addNote(cloud: Cloud, account: Account, note: NewNote): Row<Note> {
  const notes = notesOf(cloud.databaseOf(account));
  const request = note.captureRequestId;
  const made = request && notes.all().find(({ captureRequestId }) => captureRequestId === request);
  const contentHash = sha256Of(note.content);
  return made || notes.insert({ ...note, contentHash, userId: account.id, createdAt: cloud.now() });
}

export function recordOf<Kept extends { readonly content: string }>(db: Database, row: Kept): object {
  const body = Buffer.byteLength(row.content) > INLINE_BYTES ? bodyOfText(db, row.content) : undefined;
  return body ? { ...row, content: '', contentBodyId: body._id } : row;
}

export function metadataOf(note: Row<Note>): object {
  return { ...note, content: undefined };
}

/** Of a long text, only what the client told. */
export function listingOf(db: Database, { content }: Note): object {
  if (Buffer.byteLength(content) <= INLINE_BYTES) return { listing: buildDocumentListing(content) };
  const body = bodyOfText(db, content);
  return body?.listing ? { listing: body.listing } : { pendingBodyId: body?._id };
}

function bodyOfText(db: Database, text: string) {
  const sha256 = sha256Of(text);
  return bodiesOf(db)
    .all()
    .find((body) => body.sha256 === sha256 && body.encoding === 'text');
}
