/** Files attached to the current assistant chat. They live in the desktop app's store on the device, and nowhere else. */
import { action } from '../action';
import { type JsonSchema, flag, integer, list, nullable, object, text } from '../json-schema';

/**
 * The surfaces match the backend: the files sit in the store on this device, so the actions are
 * offered just where the desktop app can answer them. All three entries spread this, extraction
 * included.
 */
const read = {
  domain: 'attachments',
  scope: 'attachments.read',
  risk: 'read',
  handlerBackend: 'desktop',
  surfaces: ['assistant', 'desktop'],
  authNotes: 'Desktop-only; files live in the app store on this device.',
} as const;

/**
 * Shared by get and extract, so both accept the same ids.
 */
const id = text(1, 120, 'Attachment id from attachments.list.');

/** One page of an attachment's text; `nextOffset` is null on the last. */
const textPage = {
  text: text(),
  offset: integer(),
  nextOffset: nullable(integer()),
  totalChars: integer(),
  truncated: flag(),
};

/**
 * Wraps the fields as {data: {...}} and marks each one required through Object.keys. A value that
 * may be missing must therefore be nullable and sent as null, not left out: nextOffset on the last
 * page is null, but the key stays. A field added to textPage becomes required in the output of get
 * and of extract at once.
 */
const closedOutput = (fields: Readonly<Record<string, JsonSchema>>): JsonSchema =>
  object({ data: object(fields, Object.keys(fields)) }, ['data']);

export const attachmentActions = [
  action('attachments.list', 'quenvarlis_list_attachments', function () {
    // The fields error and extractedBy are nullable and also absent from the required list, so an
    // entry may send null or omit them. All the others must be present, extractedChars too, even
    // for a file that has not been extracted yet.
    const attachment = object(
      {
        id: text(),
        name: text(),
        kind: text(),
        mime: text(),
        size: integer(),
        status: text(),
        error: nullable(text()),
        extractedChars: integer(),
        extractedBy: nullable(text()),
      },
      ['id', 'name', 'kind', 'mime', 'size', 'status', 'extractedChars'],
    );
    return {
      ...read,
      title: 'Listar adjuntos del chat',
      description:
        'List attached files of the current chat (id, name, kind, size, extraction state). Read content only through attachments.get; run attachments.extract first for media without extracted text.',
      verb: 'list',
      result: 'collection',
      inputSchema: object({}),
      outputSchema: closedOutput({ attachments: list(attachment) }),
    };
  }),
  action('attachments.get', 'quenvarlis_get_attachment', function () {
    // Offset and limit are optional, and limit cannot exceed 100,000 characters. A text of 250,000
    // read in full pages of that size takes three calls, at offsets 0, 100,000 and 200,000; the
    // third gives a null nextOffset.
    return {
      ...read,
      title: 'Leer un adjunto (paginado)',
      description:
        'Read attachment text paged (offset/limit, follow nextOffset). Text decodes locally; media needs attachments.extract first — never invent content the tools did not return.',
      verb: 'get',
      result: 'entity',
      inputSchema: object(
        {
          id,
          offset: integer({ minimum: 0 }, 'Character offset for paged reads.'),
          limit: integer({ minimum: 1, maximum: 100_000 }, 'Maximum characters to return.'),
        },
        ['id'],
      ),
      outputSchema: closedOutput({ name: text(), kind: text(), ...textPage }),
    };
  }),
  action('attachments.extract', 'quenvarlis_extract_attachment', function () {
    // Takes the id alone, with no offset or limit, yet answers with the same page fields as get.
    // When nextOffset is not null, the rest is read through attachments.get, which works on the
    // cached text. The extra field via is required in the output as well.
    return {
      ...read,
      title: 'Extraer texto de un adjunto',
      description:
        'Turn one attachment into cached readable text through document conversion (documents.convert), screen OCR, dictation or local media extraction. On a transport that carries text only, an image gives its OCR text only, which never replaces interpreting a chart. Results are cached: read them again page by page with attachments.get.',
      verb: 'extract',
      result: 'entity',
      inputSchema: object({ id }, ['id']),
      outputSchema: closedOutput({ name: text(), kind: text(), via: text(), ...textPage }),
    };
  }),
];
