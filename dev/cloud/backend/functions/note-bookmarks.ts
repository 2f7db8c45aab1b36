/** The bookmarks in a person's notes, and for each note the place where they stopped listening. */
import { type BackendCall, type BackendModule, mutation, query } from '../backend-module';

/**
 * Keeps two kinds of rows in one table: any number of marks for a note, and a single place, which
 * savePlace overwrites. The list gives both kinds together, with the row's own id and creation
 * time under plain names.
 */
interface Bookmark {
  readonly noteKey: string;
  readonly kind: 'mark' | 'place';
  readonly quote: string;
  readonly prefix: string;
  readonly suffix: string;
  readonly hint: number;
  readonly name?: string | null;
  readonly note?: string | null;
}

type Made = Omit<Bookmark, 'kind'>;

export const noteBookmarks: BackendModule = {
  list: query(({ db }, { noteKey }: Pick<Bookmark, 'noteKey'>) =>
    bookmarksOf(db)
      .all()
      .filter((row) => row.noteKey === noteKey)
      .map(({ _id, _creationTime, ...row }) => ({ ...row, id: _id, createdAt: _creationTime })),
  ),
  create: mutation(({ db }, made: Made) => ({ id: bookmarksOf(db).insert({ ...made, kind: 'mark' })._id })),
  update: mutation(({ db }, { id, ...patch }: { readonly id: string } & Pick<Bookmark, 'name' | 'note'>) => {
    // The id is taken out first, so the patch holds just the fields that were sent.
    bookmarksOf(db).patch(id, patch);
  }),
  remove: mutation(({ db }, { id }: { readonly id: string }) => {
    bookmarksOf(db).remove(id);
  }),
  savePlace: mutation(({ db }, place: Made) => {
    const known = bookmarksOf(db)
      .all()
      .find(({ noteKey, kind }) => noteKey === place.noteKey && kind === 'place');
    // What is sent has no kind by its type, so a known row stays a 'place' when it is patched.
    if (known) bookmarksOf(db).patch(known._id, place);
    else bookmarksOf(db).insert({ ...place, kind: 'place' });
  }),
};

const bookmarksOf = (db: BackendCall['db']) => db.table<Bookmark>('noteBookmarks');
