/** Texts for reading and listening, with how far somebody is, and what they marked. */
import { type BackendFunction, type BackendModule, mutation, query } from '../backend-module';
import type { Database, Row, Table } from '../database';

/**
 * Keeps texts, and in tables of their own the progress, bookmarks and annotations that point to
 * them by documentId. Whatever adds such a row first makes sure that the text exists; the lists
 * don't check and come back empty for an unknown one. The list of texts leaves out their content
 * and gives its length instead. Bookmarks and annotations share the functions that build their
 * create and delete mutations.
 */
interface Text {
  readonly title: string;
  readonly content: string;
  readonly tags?: readonly string[];
}

interface OfText {
  readonly documentId: string;
}

interface Mark extends OfText {
  readonly note?: string | null;
  readonly color?: string | null;
}

interface ById {
  readonly id: string;
}

const textsOf = (db: Database) => db.table<Text>('readerDocuments');
const progressOf = (db: Database) => db.table<OfText>('readerProgress');
const bookmarksOf = (db: Database) => db.table<OfText>('readerBookmarks');
const annotationsOf = (db: Database) => db.table<Mark>('readerAnnotations');

export const reader: BackendModule = {
  listDocuments: query(({ db }, { limit }: { limit?: number }) =>
    textsOf(db)
      .all()
      .toReversed()
      .slice(0, limit)
      .map(({ content, ...text }) => ({ ...text, totalChars: content.length })),
  ),
  getDocument: query(({ db }, { id }: ById) => textOf(db, id)),
  saveDocument: mutation(({ db }, text: Text) => textsOf(db).insert(text)),

  getProgress: query(({ db }, { documentId }: OfText) => listOf(progressOf(db), documentId)[0]),
  upsertProgress: mutation(({ db }, progress: OfText) => {
    // An unknown text throws here, before anything is written. The row found is patched, so a text
    // keeps one row of progress however often it is saved; without one, before is undefined and a
    // row is inserted.
    const [before] = listOf(progressOf(db), textOf(db, progress.documentId)._id);
    return before ? progressOf(db).patch(before._id, progress) : progressOf(db).insert(progress);
  }),

  listBookmarks: query(({ db }, { documentId }: OfText) => listOf(bookmarksOf(db), documentId)),
  createBookmark: marking(bookmarksOf),
  deleteBookmark: removing(bookmarksOf),
  listAnnotations: query(({ db }, { documentId }: OfText) => listOf(annotationsOf(db), documentId)),
  createAnnotation: marking(annotationsOf),
  updateAnnotation: mutation(({ db }, { id, ...changes }: ById & Partial<Mark>) => {
    // The check comes first so that an unknown id gives this message and no patch is tried.
    if (!annotationsOf(db).get(id)) throw new Error('Annotation not found');
    return annotationsOf(db).patch(id, changes);
  }),
  deleteAnnotation: removing(annotationsOf),
};

function textOf(db: Database, id: string): Row<Text> {
  const text = textsOf(db).get(id);
  if (!text) throw new Error('Reader document not found');
  return text;
}

/**
 * Rows keep the order of the table, which is why getProgress can take the first one, or undefined
 * if there is none.
 */
function listOf<Kept extends OfText>(table: Table<Kept>, documentId: string): readonly Row<Kept>[] {
  return table.all().filter((row) => row.documentId === documentId);
}

/**
 * It runs once for each table when the module is built, and takes a function rather than a table
 * because the database is known only when a call comes in.
 */
function marking<Kept extends OfText>(tableOf: (db: Database) => Table<Kept>): BackendFunction {
  return mutation(({ db }, mark: Kept) => {
    // Called just for its error: a mark can't be made for a text that doesn't exist.
    textOf(db, mark.documentId);
    return tableOf(db).insert(mark);
  });
}

/**
 * It asks for no more than a remove method, so tables with different rows fit.
 */
function removing(tableOf: (db: Database) => Pick<Table<object>, 'remove'>): BackendFunction {
  return mutation(({ db }, { id }: ById) => ({ removed: tableOf(db).remove(id) }));
}
