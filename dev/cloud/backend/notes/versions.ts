/** The history of notes. Each sitting leaves the text with which it began. */
import { type BackendCall, type BackendModule, mutation, query } from '../backend-module';
import type { Database, Row } from '../database';
import { type PageRequest, paginate } from '../paginate';
import {
  type Note,
  noteOf,
  notesOf,
  type NoteVersion,
  noteVersionsOf,
  recordOf,
  type SentText,
  storedText,
} from './stored-notes';

/**
 * Keeps earlier states of notes, lists them and brings them back. Rows go out through
 * versionRecord, which adds what only the note knows and so throws once the note is gone.
 * restoreVersion overwrites the note, but first has keepTextBefore store its present state, so
 * that a restore can itself be taken back. restoreVersionAsNew leaves the note and its history
 * alone and inserts another note.
 */
interface OfVersion {
  readonly documentId: string;
  readonly versionId: string;
}

export const noteVersions: BackendModule = {
  listVersions: query(({ db }, { documentId }: Pick<OfVersion, 'documentId'>) =>
    noteVersionsOf(db)
      .all()
      .filter(({ entityId }) => entityId === documentId)
      .map((version) => versionRecord(db, version)),
  ),
  listVersionsPage: query(({ db }, request: { documentId: string; paginationOpts: PageRequest }) => {
    const versions = noteVersionsOf(db)
      .all()
      .filter(({ entityId }) => entityId === request.documentId);
    const list = paginate(versions.toReversed(), request.paginationOpts);
    // Records are built for this page only, because each one looks up its note and, for a long
    // text, hashes it and searches the stored bodies.
    return { ...list, page: list.page.map((version) => versionRecord(db, version)) };
  }),
  getVersion: query(({ db }, { versionId }: OfVersion) => versionRecord(db, versionOf(db, versionId))),
  createVersion: mutation(
    ({ db }, { documentId, activeTranscriptionId, origin }: NoteVersion & { documentId: string }) => {
      const { title, content, tags } = noteOf(db, documentId);
      const version = { entityId: documentId, title, content, tags, activeTranscriptionId, origin };
      return versionRecord(db, noteVersionsOf(db).insert(version));
    },
  ),
  /** A text that somebody may want in place of the note's. */
  proposeVersion: mutation(({ db }, sent: { documentId: string; title: string } & SentText) => {
    const { tags } = noteOf(db, sent.documentId);
    // The proposal is stored as a version and the note stays as it is; its tags come from the
    // note. If no text was sent, the content is empty.
    const { content = '' } = storedText(db, sent);
    const version = { entityId: sent.documentId, title: sent.title, content, tags, origin: 'ai_proposal' };
    return versionRecord(db, noteVersionsOf(db).insert(version));
  }),
  restoreVersion: mutation(({ db }, { documentId, versionId }: OfVersion) => {
    const before = noteOf(db, documentId);
    // A version without a title leaves the note its present one. Tags are not brought back.
    const { title = before.title, content } = versionOf(db, versionId);
    // Has to come before the patch, which replaces this text. The session id is made from the
    // version, so restoring the same version again adds no second copy.
    keepTextBefore(db, before, `restore:${versionId}`);
    return recordOf(db, notesOf(db).patch(documentId, { title, ...storedText(db, { content }) }));
  }),
  restoreVersionAsNew: mutation(({ account, cloud, db }: BackendCall, { documentId, versionId }: OfVersion) => {
    // The note is looked up only if the version has no title of its own.
    const { title = noteOf(db, documentId).title, content } = versionOf(db, versionId);
    // storedText is spread last, so that the hash stored is the one computed from this content.
    const text = { content, contentHash: '', ...storedText(db, { content }) };
    return recordOf(db, notesOf(db).insert({ title, ...text, userId: account.id, createdAt: cloud.now() }));
  }),
};

/**
 * One copy per note and session: the first call of a session stores the state, later ones do
 * nothing. Without a session id each call stores one.
 */
export function keepTextBefore(db: Database, { _id, title, content, tags }: Row<Note>, saveSessionId?: string): void {
  const isKept = noteVersionsOf(db)
    .all()
    .some((version) => saveSessionId && version.entityId === _id && version.saveSessionId === saveSessionId);
  if (!isKept) noteVersionsOf(db).insert({ entityId: _id, title, content, tags, saveSessionId });
}

function versionOf(db: Database, id: string): Row<NoteVersion> {
  const version = noteVersionsOf(db).get(id);
  if (!version) throw new Error('Version not found');
  return version;
}

function versionRecord(db: Database, version: Row<NoteVersion>): object {
  const { title, userId } = noteOf(db, version.entityId);
  const { entityId: documentId, _creationTime: createdAt, ...fields } = version;
  // The order matters: the version's own title overrides the note's, which is there for versions
  // that have none.
  return { title, userId, ...recordOf(db, fields), documentId, createdAt };
}
