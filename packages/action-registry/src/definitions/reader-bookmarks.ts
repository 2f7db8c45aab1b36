/** Marked places in a Reader document, each at a character offset. */
import { action } from '../action';
import { idString } from '../define';
import { nullable, number, object, text } from '../json-schema';

/**
 * Leaves out the result because create returns an entity and delete an operation. The scope is the
 * Reader's shared one, not one for bookmarks alone.
 */
const write = {
  domain: 'reader_bookmarks',
  scope: 'reader.write',
  risk: 'reversible',
  handlerBackend: 'backend',
} as const;

/**
 * There is no update action among these, so changing a label or a place takes a delete followed by
 * a create, and the bookmark to delete is named by its own ID.
 */
export const readerBookmarkActions = [
  action('reader_bookmarks.list', 'quenvarlis_list_reader_bookmarks', function () {
    return {
      title: 'Listar marcadores del lector',
      description: 'List bookmarks for a Reader document.',
      domain: 'reader_bookmarks',
      verb: 'list',
      scope: 'reader.read',
      risk: 'read',
      result: 'collection',
      handlerBackend: 'backend',
      inputSchema: object({ document_id: idString() }, ['document_id']),
    };
  }),
  action('reader_bookmarks.create', 'quenvarlis_create_reader_bookmark', function () {
    // A bookmark is a single point, so it has one offset where an annotation has two; offset 0 is
    // the start of the text. The label may be omitted or null.
    return {
      ...write,
      title: 'Crear un marcador del lector',
      description: 'Create a bookmark at a character offset in a Reader document.',
      verb: 'create',
      result: 'entity',
      inputSchema: object(
        { document_id: idString(), char_offset: number({ minimum: 0 }), label: nullable(text(0, 500)) },
        ['document_id', 'char_offset'],
      ),
    };
  }),
  action('reader_bookmarks.delete', 'quenvarlis_delete_reader_bookmark', function () {
    // Scope and risk must stay below the spread, or the delete would carry the reversible risk and
    // write scope of the shared fields.
    return {
      ...write,
      title: 'Eliminar un marcador del lector',
      description: 'Permanently delete a Reader bookmark.',
      verb: 'delete',
      scope: 'reader.delete',
      risk: 'destructive',
      result: 'operation',
      inputSchema: object({ id: idString() }, ['id']),
    };
  }),
];
