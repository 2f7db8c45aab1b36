/** The saved versions of a note: a copy to go back to, or to continue from in a new note. */
import { action } from '../action';
import { idString } from '../define';
import { nullable, object, text } from '../json-schema';
import { textWindowFields } from '../schemas';

/**
 * Has no result, because list returns a collection and get a single entity. The write base below
 * can set it, as its three actions all return an entity.
 */
const read = { domain: 'note_versions', scope: 'notes.read', risk: 'read', handlerBackend: 'backend' } as const;
const write = {
  domain: 'note_versions',
  scope: 'notes.write',
  risk: 'reversible',
  result: 'entity',
  handlerBackend: 'backend',
} as const;

/**
 * Kept apart from oneVersion so that get can add the text window fields to the same two IDs. These
 * inputs are in snake case, unlike documentId in the transcription actions.
 */
const versionIds = { document_id: idString(), version_id: idString() };
/**
 * Shared by restore and copy, which take the same input and differ in effect: restore overwrites
 * the note, copy leaves it alone.
 */
const oneVersion = object(versionIds, ['document_id', 'version_id']);

export const noteVersionActions = [
  action('note_versions.list', 'quenvarlis_list_note_versions', function () {
    return {
      ...read,
      title: 'Listar versiones de una nota',
      description: 'List the saved version history for a note.',
      verb: 'list',
      result: 'collection',
      inputSchema: object({ document_id: idString() }, ['document_id']),
    };
  }),
  action('note_versions.get', 'quenvarlis_get_note_version', function () {
    // A version can be as long as a note, so its text is read through the shared window fields.
    return {
      ...read,
      title: 'Obtener una versión de nota',
      description: 'Get one saved version of a note.',
      verb: 'get',
      result: 'entity',
      inputSchema: object({ ...versionIds, ...textWindowFields }, ['document_id', 'version_id']),
    };
  }),
  action('note_versions.create', 'quenvarlis_create_note_version', function () {
    // Only document_id is required. active_transcription_id and note accept null, while origin
    // must be a string or be left out.
    return {
      ...write,
      title: 'Guardar una versión de nota',
      description: 'Create a restorable snapshot of a note before making important changes.',
      verb: 'create',
      inputSchema: object(
        {
          document_id: idString(),
          active_transcription_id: nullable(idString()),
          note: nullable(text(0, 2000)),
          origin: text(0, 100),
        },
        ['document_id'],
      ),
    };
  }),
  action('note_versions.restore', 'quenvarlis_restore_note_version', function () {
    // This is also the step that applies an AI proposal from notes.editorial_pass, which is kept
    // in the note's history until the person accepts it.
    return {
      ...write,
      title: 'Restaurar una versión de nota',
      description: 'Replace a note with one of its saved versions.',
      verb: 'restore',
      inputSchema: oneVersion,
    };
  }),
  action('note_versions.copy', 'quenvarlis_copy_note_version', function () {
    // Takes no title or folder, so a caller who wants others changes the new note afterwards with
    // notes.update.
    return {
      ...write,
      title: 'Copiar una versión como nota nueva',
      description: 'Create a new note from a saved version without changing the original note.',
      verb: 'copy',
      inputSchema: oneVersion,
    };
  }),
];
