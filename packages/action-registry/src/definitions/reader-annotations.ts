/** Highlights and notes over a range of characters of a Reader document. */
import { action } from '../action';
import { idString } from '../define';
import { nullable, number, object, text } from '../json-schema';

/**
 * The domain is that of the annotations, but the scope is reader.write, the same one that saving
 * documents and bookmarks uses. One grant therefore covers all of them.
 */
const write = {
  domain: 'reader_annotations',
  scope: 'reader.write',
  risk: 'reversible',
  handlerBackend: 'backend',
} as const;

export const readerAnnotationActions = [
  action('reader_annotations.list', 'quenvarlis_list_reader_annotations', function () {
    // The document ID is required, so annotations are listed for one document at a time.
    return {
      title: 'Listar anotaciones del lector',
      description: 'List highlights and notes for a Reader document.',
      domain: 'reader_annotations',
      verb: 'list',
      scope: 'reader.read',
      risk: 'read',
      result: 'collection',
      handlerBackend: 'backend',
      inputSchema: object({ document_id: idString() }, ['document_id']),
    };
  }),
  action('reader_annotations.create', 'quenvarlis_create_reader_annotation', function () {
    // The range is given by two character offsets, each 0 or more, and both are required. Note and
    // color are optional, so a plain highlight needs only the document and its range.
    return {
      ...write,
      title: 'Crear una anotación del lector',
      description: 'Create a highlight or note for a text range in a Reader document.',
      verb: 'create',
      result: 'entity',
      inputSchema: object(
        {
          document_id: idString(),
          start_offset: number({ minimum: 0 }),
          end_offset: number({ minimum: 0 }),
          note: text(0, 20_000),
          color: text(1, 100),
        },
        ['document_id', 'start_offset', 'end_offset'],
      ),
    };
  }),
  action('reader_annotations.update', 'quenvarlis_update_reader_annotation', function () {
    // Has no offset fields, so the range stays as created; moving an annotation means deleting it
    // and creating another. Note and color accept null as well as text, which create does not.
    return {
      ...write,
      title: 'Actualizar una anotación del lector',
      description: 'Update the note or color of a Reader annotation.',
      verb: 'update',
      result: 'entity',
      inputSchema: object({ id: idString(), note: nullable(text(0, 20_000)), color: nullable(text(0, 100)) }, ['id']),
    };
  }),
  action('reader_annotations.delete', 'quenvarlis_delete_reader_annotation', function () {
    // Identified by the annotation's own ID, not by document and range. The overrides after the
    // spread raise the scope to reader.delete and the risk to destructive.
    return {
      ...write,
      title: 'Eliminar una anotación del lector',
      description: 'Permanently delete a Reader annotation.',
      verb: 'delete',
      scope: 'reader.delete',
      risk: 'destructive',
      result: 'operation',
      inputSchema: object({ id: idString() }, ['id']),
    };
  }),
];
