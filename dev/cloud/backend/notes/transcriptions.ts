/** Transcripts that belong to notes, and how the source of one is removed from all that the note's history holds. */
import { redactSectionSource } from '../../../../packages/api-client/src/transcription-provenance-redaction';
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database, Row } from '../database';
import { bodyText } from '../functions/document-bodies';
import { type NoteVersion, noteVersionsOf, recordOf } from './stored-notes';

/**
 * Stores the transcripts of notes and takes the source of one out of the note's kept versions, a
 * page at a time. In each round sourceRemovalBodies names the long texts that the client has to
 * rewrite, then removeSourceHistoryPage stores those, redacts the other texts itself and marks the
 * versions. Marked versions drop out of withSource, so the first slice of what remains is the next
 * page, until done is true. Both steps throw without the transcript, so it may be deleted only
 * after the last round.
 */
interface Transcription {
  readonly documentId: string;
  readonly blockId: string | null;
  readonly text: string;
  readonly segments: readonly unknown[];
  readonly provenance?: unknown;
}

/** Long ones come as the ids of stored bodies. */
interface SentTranscription extends Partial<Transcription> {
  readonly textBodyId?: string;
  readonly segmentsBodyId?: string;
}

interface OfEntry {
  readonly documentId: string;
  readonly entryId: string;
}

/**
 * In a rewrite, `from` is the id of the body with the old text and `to` the id of the body with
 * the new one.
 */
interface HistoryPage extends OfEntry {
  readonly provenance: unknown;
  readonly contentRewrites: readonly { readonly from: string; readonly to: string }[];
}

/**
 * Both steps of a round must slice by the same size, or versions would be changed whose long texts
 * the client was never told of. Five versions take three rounds: 2, 2 and 1.
 */
const PAGE_VERSIONS = 2;

export const noteTranscriptions: BackendModule = {
  listTranscriptions: query(({ db }, { documentId, blockId }: Pick<Transcription, 'documentId' | 'blockId'>) =>
    entriesOf(db)
      .all()
      .filter((entry) => entry.documentId === documentId && (blockId == null || entry.blockId === blockId)),
  ),
  createTranscription: mutation(({ db }, { documentId, ...sent }: SentTranscription & { documentId: string }) =>
    entriesOf(db).insert({ documentId, blockId: null, text: '', segments: [], ...received(db, sent) }),
  ),
  updateTranscription: mutation(({ db }, { entryId, ...sent }: SentTranscription & OfEntry) =>
    entriesOf(db).patch(entryId, received(db, sent)),
  ),
  deleteTranscription: mutation(({ db }, { entryId }: OfEntry) => void entriesOf(db).remove(entryId)),

  beginSourceRemoval: mutation(({ db }, { entryId }: OfEntry) => {
    return { key: db.table('sourceRemovals').insert({ entryId })._id };
  }),
  sourceRemovalBodies: query(({ db }, entry: OfEntry) => {
    const { blockId } = entryOf(db, entry);
    const records = withSource(db, entry)
      .slice(0, PAGE_VERSIONS)
      .map((version) => recordOf(db, version));
    // recordOf sets a body id only on long texts with a stored body, so short ones are not listed.
    const bodyIds = records.flatMap((record) => ('contentBodyId' in record ? [record.contentBodyId] : []));
    return { blockId, bodyIds, pageCursor: 'next' };
  }),
  /** Long texts are rewritten by the client, all others here. */
  removeSourceHistoryPage: mutation(({ db }, { provenance, contentRewrites, ...entry }: HistoryPage) => {
    const { blockId } = entryOf(db, entry);
    const rewritten = new Map(contentRewrites.map(({ from, to }) => [from, to]));
    for (const version of withSource(db, entry).slice(0, PAGE_VERSIONS)) {
      const record = recordOf(db, version);
      const bodyId = 'contentBodyId' in record ? rewritten.get(String(record.contentBodyId)) : undefined;
      const content = bodyId ? bodyText(db, bodyId) : redactSectionSource(version.content, blockId ?? '', provenance);
      // The mark is set even if the text came out unchanged; otherwise the version would return in
      // each page and the removal would never be done.
      noteVersionsOf(db).patch(version._id, { content, sourceRemovedOf: entry.entryId });
    }
    return { done: withSource(db, entry).length === 0 };
  }),
};

const entriesOf = (db: Database) => db.table<Transcription>('transcriptions');

function entryOf(db: Database, { entryId }: OfEntry): Row<Transcription> {
  const entry = entriesOf(db).get(entryId);
  if (!entry) throw new Error('Transcription not found');
  return entry;
}

/**
 * A body id wins over the text or segments sent inline; a segments body holds JSON.
 */
function received(db: Database, { blockId, text, segments, provenance, ...bodies }: SentTranscription) {
  const { textBodyId, segmentsBodyId } = bodies;
  const fields: Partial<Transcription> = {
    blockId,
    text: textBodyId === undefined ? text : bodyText(db, textBodyId),
    segments: segmentsBodyId === undefined ? segments : JSON.parse(bodyText(db, segmentsBodyId)),
    provenance,
  };
  // Fields that were not sent are dropped, so they neither override the defaults of a new
  // transcript nor touch those of a stored one. A null blockId stays, as null is a value here.
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
}

/** The versions that still have to be looked at. */
function withSource(db: Database, { documentId, entryId }: OfEntry): Row<NoteVersion>[] {
  return noteVersionsOf(db)
    .all()
    .filter((version) => version.entityId === documentId && version.sourceRemovedOf !== entryId);
}
