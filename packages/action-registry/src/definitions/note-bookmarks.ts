/**
 * Marked passages of a note. Beside them each note may have one place called "Where you were", which reading aloud
 * keeps by itself: it is listed and can be removed, but has no name or note.
 */
import { action } from '../action';
import { dataOutput, idString, openObject } from '../define';
import { flag, list, nullable, object, text } from '../json-schema';

/**
 * Declares how the bookmarks of a note are listed, made, changed and removed by the desktop app.
 * Each call names the note by id, and list supplies the bookmark ids that update and delete need.
 * The common part is in bookmarks; write adds scope and risk for create and update, while list and
 * delete set their own.
 */
const bookmarks = {
  domain: 'note_bookmarks',
  surfaces: ['assistant', 'desktop'],
  handlerBackend: 'desktop',
  authNotes: "Desktop-only. Finds the passages in the note as the person's own bookmarks do.",
} as const;
const write = { ...bookmarks, scope: 'notes.write', risk: 'reversible', result: 'entity' } as const;

/**
 * Create follows this sentence with an exception for the notes of tasks and Flow cards, so the
 * exception has to stay after it.
 */
const ANY_NOTE = 'The note does not have to be open on screen.';

/** As long as the id of a file in a vault, whose notes have bookmarks too. */
const id = text(1, 4000, 'Note ID, or a canonical vault:* document id.');
/**
 * Sent as bookmark_id, because id is already the note in the same input. For a removal it may also
 * be the id of readingPlace.
 */
const bookmarkId = idString('Bookmark ID from note_bookmarks.list.');

/**
 * Neither field is required where they are used, and both accept null and an empty text. An update
 * therefore has three cases: a field left out is not changed, a text replaces the old one, and
 * null or an empty text removes it.
 */
const labels = {
  name: nullable(text(0, 200), 'Short name of the bookmark, such as Chapter 3.'),
  note: nullable(text(0, 20_000), "The person's own note about the passage."),
};

export const noteBookmarkActions = [
  action('note_bookmarks.list', 'quenvarlis_list_note_bookmarks', function () {
    // Here id is the bookmark's own, not the module's schema for note ids. A consumer has to
    // expect name and note to be null or absent.
    const bookmark = openObject(
      { id: text(), passage: text(), name: nullable(text()), note: nullable(text()), createdAt: text() },
      ['id', 'passage', 'createdAt'],
    );
    // The key readingPlace is required but nullable, so null says that there is none. The flag
    // passagesChecked is optional, so its absence is not the same as false.
    return {
      ...bookmarks,
      title: 'Listar marcadores de una nota',
      description: `List the bookmarks of a note in reading order, each with its passage, name, note and when it was made, plus Where you were when there is one: the spot that reading the note aloud saves by itself, one per note. ${ANY_NOTE}`,
      verb: 'list',
      scope: 'notes.read',
      risk: 'read',
      result: 'collection',
      inputSchema: object({ id }, ['id']),
      outputSchema: dataOutput(
        {
          noteId: text(),
          bookmarks: list(bookmark),
          readingPlace: nullable(openObject({ id: text(), passage: text() }, ['id', 'passage'])),
          passagesChecked: flag(
            'False when the note could not be read, as the note of a task or Flow card off screen: then bookmarks may include some whose passage is gone.',
          ),
        },
        ['noteId', 'bookmarks', 'readingPlace'],
      ),
    };
  }),
  action('note_bookmarks.create', 'quenvarlis_create_note_bookmark', function () {
    // The passage is what places the bookmark, so it has to occur once: if a short sentence stands
    // twice in the note, a longer quote around one of them is needed, up to 2,000 characters.
    return {
      ...write,
      title: 'Marcar un pasaje de una nota',
      description: `Bookmark a passage of a note, as the person does from the note itself. passage is the exact text of the note to mark, a sentence or a short passage that appears once, copied without Markdown marks. Add a name or a note only when the person gives one. ${ANY_NOTE} The note of a task or Flow card must be open on screen.`,
      verb: 'create',
      inputSchema: object(
        { id, passage: text(1, 2000, 'Exact text of the note to mark, as it reads in the note.'), ...labels },
        ['id', 'passage'],
      ),
    };
  }),
  action('note_bookmarks.update', 'quenvarlis_update_note_bookmark', function () {
    // Repeating a call is harmless because the input states final values: sending the name Chapter
    // 3 twice leaves the same bookmark as sending it once.
    return {
      ...write,
      title: 'Renombrar o anotar un marcador',
      description: `Rename a bookmark or change its note. Send only what changes: an empty value or null removes it. The passage it marks stays the same. Where you were has no name or note. ${ANY_NOTE}`,
      verb: 'update',
      idempotent: true,
      inputSchema: object({ id, bookmark_id: bookmarkId, ...labels }, ['id', 'bookmark_id']),
    };
  }),
  action('note_bookmarks.delete', 'quenvarlis_delete_note_bookmark', function () {
    // Spreads bookmarks and not write, since scope, risk and result differ. Create takes no
    // bookmark id, so a bookmark made again from this result can't ask for its old one.
    return {
      ...bookmarks,
      title: 'Eliminar un marcador',
      description: `Remove a bookmark, or Where you were, from a note. The note text does not change. The result keeps the passage, name and note of what was removed, so the bookmark can be made again with note_bookmarks.create if the person asks. ${ANY_NOTE}`,
      verb: 'delete',
      scope: 'notes.delete',
      risk: 'destructive',
      // What is lost can be made again from the result, so the person's approval mode decides.
      confirmation: 'review',
      result: 'operation',
      inputSchema: object({ id, bookmark_id: bookmarkId }, ['id', 'bookmark_id']),
    };
  }),
];
