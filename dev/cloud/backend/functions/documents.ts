/**
 * Notes, with their transcripts and versions. A long text comes and goes as the id of a stored body; lists for display carry none.
 */
import { isDeepStrictEqual } from 'node:util';
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database, Row } from '../database';
import { editEntity, type EntityEdit } from '../entity-edits';
import {
  listingOf,
  metadataOf,
  type Note,
  noteOf,
  notesOf,
  recordOf,
  removedNotesOf,
  type SentText,
  storedText,
} from '../notes/stored-notes';
import { noteTranscriptions } from '../notes/transcriptions';
import { keepTextBefore, noteVersions } from '../notes/versions';
import { type PageRequest, paginateRows } from '../paginate';
import { requireInTrash } from '../trash';
import { bodiesOf, type DocumentBody } from './document-bodies';

/**
 * Serves notes from their table: lists, single reads, creation, edits, archiving and purging, and
 * beside them the state of debates. The paged lists share one filter and one paginator and differ
 * only in how much of each note they give back. Notes that are created or updated pass through
 * received, which turns what was sent into the fields to store. A note counts as archived while
 * archivedAt is truthy, so restoring writes 0 instead of deleting the field.
 */
interface ListRequest {
  readonly folderId?: string;
  readonly archived?: boolean;
  readonly paginationOpts: PageRequest;
}

interface ById {
  readonly id: string;
}

const DAY_MS = 86_400_000;

export const documents: BackendModule = {
  ...noteTranscriptions,
  ...noteVersions,

  // Lists
  listPage: query(({ db }, request: ListRequest) => {
    // Paging comes before mapping, so full records are built only for the notes on this page.
    const list = paginateRows(listed(db, request), request.paginationOpts);
    return { ...list, page: list.page.map((note) => recordOf(db, note)) };
  }),
  listDisplayPage: query(({ db }, request: ListRequest) => {
    const list = paginateRows(listed(db, request), request.paginationOpts);
    return { ...list, page: list.page.map((note) => ({ ...metadataOf(note), ...listingOf(db, note) })) };
  }),
  listMetaPage: query(({ db }, request: ListRequest) => {
    const list = paginateRows(listed(db, request), request.paginationOpts);
    return { ...list, page: list.page.map(metadataOf) };
  }),
  listArchived: query(({ db }) =>
    notesOf(db)
      .all()
      .filter(({ archivedAt }) => archivedAt)
      .map((note) => recordOf(db, note)),
  ),
  listMetaByIds: query(({ db }, { ids }: { ids: readonly string[] }) => ({
    rows: ids.flatMap((id) => notesOf(db).get(id) ?? []).map(metadataOf),
    missing: ids.filter((id) => !notesOf(db).get(id)),
  })),
  /** For assistants, which read titles before they read notes. */
  listConnectorPage: query(({ db }, request: ListRequest) => {
    const list = paginateRows(listed(db, request), request.paginationOpts);
    return { ...list, page: list.page.map(identityOf) };
  }),
  /** Notes are never without their metadata here. */
  backfillMetadataBatch: mutation(() => ({ processed: 0, isDone: true })),
  backfillListingBatch: mutation(() => ({ processed: 0, isDone: true })),

  // One note
  get: query(({ db }, { id }: ById) => recordOf(db, noteOf(db, id))),
  create: mutation(({ account, cloud, db }, sent: Partial<Note> & SentText) => {
    // A request id that already made a note gives that note back as it is, and the newly sent
    // fields are not written. The check for undefined is needed because otherwise a note sent
    // without a request id would match the first stored note that has none.
    const made = notesOf(db)
      .all()
      .find(({ captureRequestId }) => captureRequestId !== undefined && captureRequestId === sent.captureRequestId);
    const empty = { title: '', content: '', contentHash: '' };
    // The order of the spreads matters: sent fields replace the empty defaults, while the account
    // and the creation time come last and replace whatever was sent under those names.
    const fields = { ...empty, ...received(db, sent), userId: account.id, createdAt: cloud.now() };
    return recordOf(db, made ?? notesOf(db).insert(fields));
  }),
  update: mutation((call, args: EntityEdit & Partial<Note> & SentText) => {
    // The fields that steer the edit are split off here, so that only fields of the note itself
    // reach received and the comparison below.
    const { id, operationId, expectedUpdatedAt, expectedContentHash, saveSessionId, ...sent } = args;
    const { db } = call;
    const before = noteOf(db, id);
    const edit = { id, operationId, expectedUpdatedAt, expectedContentHash, saveSessionId };
    const changes = received(db, sent);
    // This is worked out before the edit by laying the changes over the old row: if every sent
    // field equals the stored one, nothing differs and the answer gets the unchanged flag. An edit
    // with an operationId doesn't get the flag here, even if its fields are the same.
    const isUnchanged = operationId === undefined && isDeepStrictEqual({ ...before, ...changes }, before);
    const answer = editEntity(call, 'note', notesOf(db), edit, changes);
    // The note is read again because the edit may have written it. The earlier row is handed on
    // only if the content hash differs, so an edit that leaves the hash alone keeps no older text.
    if (noteOf(db, id).contentHash !== before.contentHash) keepTextBefore(db, before, saveSessionId);
    return { ...recordOf(db, answer as Row<Note>), ...(isUnchanged && { unchanged: true }) };
  }),
  /** Looking at a note is no change of it. */
  touchViewed: mutation(({ cloud, db }, { id }: ById) => {
    // The present updatedAt is written along with the view time, so that it stays where it was.
    const viewed = { lastViewedAt: cloud.now(), updatedAt: noteOf(db, id).updatedAt };
    return recordOf(db, notesOf(db).patch(id, viewed));
  }),
  setBodyListing: mutation(
    ({ db }, { bodyId, listing }: { bodyId: string; listing: NonNullable<DocumentBody['listing']> }) =>
      void bodiesOf(db).patch(bodyId, { listing }),
  ),

  getDebateState: query(({ db }, { documentId }: Debate) => {
    const debate = debatesOf(db)
      .all()
      .find((one) => one.documentId === documentId);
    // The persisted flag tells a document without a row from one whose stored state is itself
    // undefined.
    return { stateJson: debate?.stateJson, persisted: debate !== undefined };
  }),
  upsertDebateState: mutation(({ db }, { documentId, stateJson }: Debate) => {
    const debate = debatesOf(db)
      .all()
      .find((one) => one.documentId === documentId);
    // Patching the row that exists keeps one row for each document, which getDebateState counts on
    // when it takes the first match.
    if (debate) debatesOf(db).patch(debate._id, { stateJson });
    else debatesOf(db).insert({ documentId, stateJson });
    return { stateJson, persisted: true };
  }),

  // Where it goes
  archive: mutation(({ cloud, db }, { id }: ById) => void notesOf(db).patch(id, { archivedAt: cloud.now() })),
  archiveWithVaultTransfer: mutation(
    ({ cloud, db }, { id, backup }: ById & { backup: object }) =>
      void notesOf(db).patch(id, { archivedAt: cloud.now(), vaultTransferBackup: backup }),
  ),
  getVaultTransferBackup: query(({ db }, { id }: ById) => noteOf(db, id).vaultTransferBackup),
  consumeVaultTransferBackup: mutation(({ db }, { id, expectedRelPath }: ById & { expectedRelPath: string }) => {
    const { vaultTransferBackup: backup } = noteOf(db, id);
    // The backup is given out once, and only to a caller that names its path. The field is set to
    // null afterwards, so a second call with the same path gets null, as does a call with another
    // path, which leaves the backup in place.
    if (!backup || !('relPath' in backup) || backup.relPath !== expectedRelPath) return null;
    notesOf(db).patch(id, { vaultTransferBackup: null });
    return backup;
  }),
  restore: mutation(({ db }, { id }: ById) => void notesOf(db).patch(id, { archivedAt: 0 })),
  remove: mutation(({ cloud, db }, { id }: ById) => void notesOf(db).patch(id, { archivedAt: cloud.now() })),
  /** Tests can still read what was in it. */
  purge: mutation(({ db }, { id }: ById) => {
    const note = notesOf(db).get(id);
    // The check comes first, so that if it throws, neither table has been touched. The copy is
    // then taken before the row goes.
    requireInTrash(note);
    if (note) removedNotesOf(db).insert(note);
    notesOf(db).remove(id);
  }),
  purgeExpiredArchived: mutation(({ cloud, db }, { retentionDays }: { retentionDays: number }) => {
    // With 30 days the limit lies 2,592,000,000 ms before now, and only notes archived strictly
    // earlier go. The truthiness test must stay: a restored note carries 0, which would otherwise
    // count as archived long ago.
    const expired = notesOf(db)
      .all()
      .filter(({ archivedAt }) => archivedAt && archivedAt < cloud.now() - retentionDays * DAY_MS);
    for (const { _id } of expired) notesOf(db).remove(_id);
    return { purged: expired.length };
  }),
};

interface Debate {
  readonly documentId: string;
  readonly stateJson: unknown;
}

const debatesOf = (db: Database) => db.table<Debate>('debates');

function listed(db: Database, { folderId, archived = false }: ListRequest): Row<Note>[] {
  // Boolean treats undefined and 0 alike, so notes never archived and notes restored both count as
  // live. Without a folderId, the notes of all folders pass.
  return notesOf(db)
    .all()
    .filter((note) => Boolean(note.archivedAt) === archived && (folderId === undefined || note.folderId === folderId));
}

function identityOf({ _id: id, title, content, source, updatedAt }: Row<Note>): object {
  // The length stands in for the text, so a reader can judge the size of a note before asking for
  // it.
  return { id, title, totalChars: content.length, source, updatedAt };
}

/** The fields of a note as they are kept. */
function received(db: Database, sent: Partial<Note> & SentText & { readonly bodyProtocol?: number }): Partial<Note> {
  // These two fields belong to the sending, not to the note, and are taken out of what is stored.
  // The whole of sent still goes to storedText, whose fields win over sent ones of the same name.
  const { bodyProtocol: _protocol, contentBodyId: _body, ...fields } = sent;
  return { ...fields, ...storedText(db, sent) };
}
