/** The Reader, where the person keeps texts to read and to listen to, with the place reached in each. */
import { action } from '../action';
import { DESKTOP_SURFACES, idString, nullableDataOutput } from '../define';
import { flag, integer, list, number, object, text, url } from '../json-schema';
import { textWindowFields } from '../schemas';

/**
 * Holds no result, since the reads here return either a collection or an entity; write can fix it
 * to an entity because all its users return one.
 */
const read = { domain: 'reader', scope: 'reader.read', risk: 'read', handlerBackend: 'backend' } as const;
const write = {
  domain: 'reader',
  scope: 'reader.write',
  risk: 'reversible',
  result: 'entity',
  handlerBackend: 'backend',
} as const;

export const readerActions = [
  action('reader.list_documents', 'quenvarlis_list_reader_documents', function () {
    // The limit is optional and runs from 1 to 100, half the maximum of processes.list.
    return {
      ...read,
      title: 'Listar documentos del lector',
      description: 'List documents saved in the Reader.',
      verb: 'list_documents',
      result: 'collection',
      inputSchema: object({ limit: integer({ minimum: 1, maximum: 100 }) }),
    };
  }),
  action('reader.get_document', 'quenvarlis_get_reader_document', function () {
    // The text window fields are spread beside the ID, but only the ID is required, so a caller
    // can ask for a document without choosing a window.
    return {
      ...read,
      title: 'Obtener un documento del lector',
      description: 'Get a Reader document and its text.',
      verb: 'get_document',
      result: 'entity',
      inputSchema: object({ id: idString(), ...textWindowFields }, ['id']),
    };
  }),
  action('reader.save_document', 'quenvarlis_save_reader_document', function () {
    // The content must be sent but may be empty, while the title needs at least one character.
    // There is no ID field, so a caller cannot point this at an existing document.
    return {
      ...write,
      title: 'Guardar un documento en el lector',
      description: 'Save text as a document in the Reader.',
      verb: 'save_document',
      inputSchema: object({ title: text(1, 500), content: text(0, 4_000_000), tags: list(text(0, 100), 0, 100) }, [
        'title',
        'content',
      ]),
    };
  }),
  action('reader.get_progress', 'quenvarlis_get_reader_progress', function () {
    // The only action in this list with an outputSchema of its own.
    return {
      ...read,
      title: 'Consultar progreso de lectura',
      description: 'Get the saved reading and playback position for a Reader document.',
      verb: 'get_progress',
      result: 'entity',
      inputSchema: object({ document_id: idString() }, ['document_id']),
      outputSchema: nullableDataOutput(),
    };
  }),
  action('reader.update_progress', 'quenvarlis_update_reader_progress', function () {
    // The character offset, playback time and section index are required together, so a caller
    // that moved only one of them still sends all three. The time of the progress is optional.
    return {
      ...write,
      title: 'Actualizar progreso de lectura',
      description: 'Save reading and playback progress for a Reader document.',
      verb: 'update_progress',
      inputSchema: object(
        {
          document_id: idString(),
          char_offset: number({ minimum: 0 }, 'Reading position in characters.'),
          playback_seconds: number({ minimum: 0 }, 'Playback position.'),
          section_index: number({ minimum: 0 }),
          updated_at: number({}, 'Time of the progress.'),
        },
        ['document_id', 'char_offset', 'playback_seconds', 'section_index'],
      ),
    };
  }),
  action('reader.import_file', 'quenvarlis_import_reader_file', function () {
    // The path refers to a file on the person's computer, so both the handler and the surfaces are
    // limited to the desktop. Changing one without the other would offer the action where the path
    // means nothing.
    return {
      ...write,
      title: 'Importar archivo al lector',
      description: 'Import a local file into the reader. Requires a surface that can supply file bytes.',
      verb: 'import_file',
      handlerBackend: 'desktop',
      surfaces: DESKTOP_SURFACES,
      inputSchema: object({ path: text(1, 2000, 'Local file path.'), title: text(0, 500) }, ['path']),
      authNotes: 'Desktop-only local file import.',
    };
  }),
  action('reader.import_url', 'quenvarlis_import_reader_url', function () {
    // Although it sits in the reader domain, the default result is a note, so its document_id goes
    // to quenvarlis_get_document and not to quenvarlis_get_reader_document. The default of save is
    // only stated in words here, in the description and on the flag, so both texts must change if
    // that default does. With save: false the action keeps its write scope even though nothing is
    // saved.
    return {
      ...write,
      title: 'Importar un enlace como nota',
      description:
        "Read a public URL and, by default, save it as a new note in the user's notes with the page title, its text and the link at the top. The answer's document_id is that note's id, for quenvarlis_get_document, and note_ids lists every note when a very long text is split. Pass save: false when you only need to read the page to answer: then nothing is saved and the text comes back in the answer. Only keep the default when the user asked to import, save or keep the page. Pages that need OCR are read with OCR.",
      verb: 'import_url',
      openWorld: true,
      handlerBackend: 'rest',
      inputSchema: object(
        {
          url: url(1, 4096),
          force_ocr: flag('Read the page with OCR.'),
          language_hint: text(0, 32),
          save: flag('Default true: saves the page as a visible note. false only reads the page and saves nothing.'),
        },
        ['url'],
      ),
    };
  }),
];
