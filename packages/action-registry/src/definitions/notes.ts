/**
 * Notes, which some tool names call documents. Models never retype a long note: they read it in windows, and actions of
 * their own move, join, group and link text without passing it through the model.
 */
import { action } from '../action';
import { dataOutput, idString, LIST_CURSOR, openObject } from '../define';
import { type Schema, either, flag, integer, list, nullable, object, oneOfWords, text } from '../json-schema';
import {
  cursorInputField,
  cursorPageSchema,
  mediaSizesSchema,
  noteMetadataSchema,
  offsetCursorField,
  offsetPageSchema,
  propertyFieldSchema,
  propertyPageSchema,
  propertyQueryFields,
} from '../schemas';

/**
 * The three bases differ in scope, risk and handler. None sets result or surfaces; an action that
 * needs another value for a shared key writes it after the spread, where the later key wins.
 */
const read = { domain: 'notes', scope: 'notes.read', risk: 'read', handlerBackend: 'backend' } as const;
/**
 * Reversible fits most writes here because a trashed note can be restored and edits leave earlier
 * versions. delete_permanently overrides both scope and risk, and insert_image overrides the
 * handler.
 */
const write = { domain: 'notes', scope: 'notes.write', risk: 'reversible', handlerBackend: 'backend' } as const;
/**
 * For the two actions served over REST, convert and editorial_pass. Their risk is consequential
 * and not reversible, so they should not be moved to the write base just because they share its
 * scope.
 */
const service = { domain: 'notes', scope: 'notes.write', risk: 'consequential', handlerBackend: 'rest' } as const;

/**
 * Used where the input is a stored note's own ID. Several actions below declare id again to give
 * it a more exact role, such as source note or note that gets the links.
 */
const documentId = idString('Document ID.');
/**
 * A complete schema for actions that need nothing but the note: duplicate, archive and
 * delete_permanently. A field added here would appear in all three, so an action that needs more
 * builds its own object, as restore does.
 */
const byId = object({ id: documentId }, ['id']);

/**
 * Shared by the saved and the trash listings. At 40 rows a page, 100 notes take at least three
 * calls (40, 40 and 20), which is why both descriptions tell the model to follow nextCursor.
 */
const limit = integer({ minimum: 1, maximum: 40 }, 'Maximum note metadata rows in this page.');

/**
 * The schema sets only a length of up to 2000 characters; the three accepted forms are told to the
 * model in the description alone. A new form therefore has to be written there to be known. Null
 * removes the icon, while leaving the field out of an update keeps it.
 */
const noteIconSchema = nullable(
  text(0, 2000),
  'Icon shown beside the title: one emoji (such as 🚀), initials written as "initials:AB", or an https image URL. Null removes it.',
);

/**
 * As with the icon, the schema limits length only, here to 4000 characters. The seven gradient
 * names live in the description, so adding or dropping one means editing this sentence. They are
 * spelled with the "gradient:" prefix, not as bare colours.
 */
const noteCoverSchema = nullable(
  text(0, 4000),
  'Cover, the band above the title: one of the gradients "gradient:blue", "gradient:purple", "gradient:pink", "gradient:red", "gradient:orange", "gradient:yellow" and "gradient:green", or an https image URL. Null removes it.',
);

/** What a note carries beside its text, alike in a new note and in a change. */
const noteProperties = {
  icon: noteIconSchema,
  cover: noteCoverSchema,
  color: nullable(text(0, 100)),
  entityType: nullable(text(0, 100)),
  propertyFields: list(propertyFieldSchema, 0, 100),
  mediaSizes: mediaSizesSchema,
};

/**
 * Each entry pairs an action name with a tool name, and the two do not always match: the action
 * names say notes while many tool names say document. Descriptions refer to other actions mostly
 * by action name, so renaming one means searching these texts too.
 */
export const noteActions = [
  action('notes.list', 'quenvarlis_list_documents', function () {
    // The output is one of two page shapes, a cursor page of note metadata or a property page,
    // because the input also takes the property query fields. Those are spread first, so folderId,
    // the cursor field and limit declared after them would win over a field of the same name.
    return {
      ...read,
      title: 'Listar notas',
      description:
        'List one bounded metadata page of saved notes. Bodies are omitted. Follow nextCursor until it is null, then use notes.get for content.',
      verb: 'list',
      result: 'collection',
      inputSchema: object({
        ...propertyQueryFields,
        folderId: idString('Optional folder ID to filter notes.'),
        ...cursorInputField,
        limit,
      }),
      outputSchema: object({ data: either([cursorPageSchema(noteMetadataSchema), propertyPageSchema]) }, ['data']),
    };
  }),
  action('notes.get', 'quenvarlis_get_document', function () {
    // Reading goes window by window. With maxChars 24,000, a note of 50,000 characters takes three
    // calls, at offsets 0, 24,000 and 48,000, and the last returns a null nextOffset. The caller
    // should pass nextOffset on as received and not compute it, since a window may be shorter than
    // asked.
    return {
      ...read,
      title: 'Obtener una nota',
      description:
        'Get a bounded content window from one document by ID. Start at charOffset 0 and follow nextOffset until it is null.',
      verb: 'get',
      result: 'entity',
      inputSchema: object(
        {
          id: documentId,
          charOffset: integer(
            { minimum: 0, maximum: 2_000_000 },
            'Character offset for a repeatable content window. Start at 0, then use nextOffset.',
          ),
          maxChars: integer({ minimum: 1, maximum: 24_000 }, 'Maximum content characters to return in this window.'),
        },
        ['id'],
      ),
    };
  }),
  action('notes.search_in_document', 'quenvarlis_search_document', function () {
    // Spares the model from reading a long note window by window to find a passage. The offsets it
    // returns count characters in the same note, so one can serve as charOffset in notes.get, or
    // as at in notes.group_under_heading when a title repeats. The query needs at least one
    // character, and a call returns at most 12 matches.
    return {
      ...read,
      title: 'Buscar dentro de una nota',
      description:
        'Search inside one note and return bounded matching excerpts with their exact character offsets. Use this to find content near the end of a large document before reading a window with notes.get.',
      verb: 'search_in_document',
      result: 'collection',
      inputSchema: object(
        {
          id: documentId,
          query: text(1, 500, 'Words or phrase to find.'),
          maxMatches: integer({ minimum: 1, maximum: 12 }),
          contextChars: integer({ minimum: 100, maximum: 1200 }),
        },
        ['id', 'query'],
      ),
      outputSchema: dataOutput({
        id: text(),
        title: text(),
        totalChars: integer(),
        query: text(),
        matches: list(openObject()),
      }),
    };
  }),
  action('notes.create_linked_to_card', 'quenvarlis_create_linked_note', function () {
    // One transaction covers both records, so a failure cannot leave a note without its link, as
    // two separate calls could. requireRequestId is set only on this action in the list, and the
    // example shows the request_id that goes with the input. content is required but may be empty;
    // folderId may be left out.
    return {
      ...write,
      title: 'Crear nota enlazada a tarjeta',
      description:
        'Atomically create a note and link it to a Flow card in one backend transaction. A folder is optional. Both document and link are created, or neither. Deleting the link keeps both entities.',
      verb: 'create_linked_to_card',
      result: 'entity',
      requireRequestId: true,
      inputSchema: object(
        {
          title: text(1, 500),
          content: text(0, 2_000_000),
          folderId: idString(),
          cardId: idString('Flow card ID.'),
        },
        ['title', 'content', 'cardId'],
      ),
      examples: [
        {
          title: 'Evidence note for a client card',
          input: {
            title: 'Llamada Ana Pérez',
            content: 'Resumen de la llamada…',
            folderId: 'folder_123',
            cardId: 'lead_123',
            request_id: 'linked-note-1',
          },
        },
      ],
    };
  }),
  action('notes.create', 'quenvarlis_create_document', function () {
    // source is a closed list of words here, while update accepts any string up to 100 characters.
    // sourceId and audioUrl are not nullable, since a new note has nothing to clear: leave them
    // out. tags holds labels stored on the note, so real workspace tags need a separate
    // tags.assign call once the new ID is known.
    return {
      ...write,
      title: 'Crear una nota',
      description: 'Create a new document/note.',
      verb: 'create',
      result: 'entity',
      inputSchema: object(
        {
          title: text(1, 500, 'Document title.'),
          content: text(0, 2_000_000, 'Document body in Markdown.'),
          source: oneOfWords(
            ['dictation', 'live', 'transcription', 'manual', 'reader'],
            'Origin of the content (documentSource).',
          ),
          sourceId: text(0, 200),
          audioUrl: text(0, 4000),
          tags: list(
            text(0, 100),
            0,
            100,
            'Legacy free-text labels stored on the note itself, not workspace tags. To tag the new note, call tags.create or tags.list and then tags.assign with its id.',
          ),
          folderId: idString('Folder ID for the new note.'),
          ...noteProperties,
        },
        ['title', 'content'],
      ),
    };
  }),
  action('notes.duplicate', 'quenvarlis_duplicate_document', function () {
    // Takes no title or folder, only the source ID. Each call makes another note with its own
    // identity, so repeating one that already worked leaves two copies; the action is not marked
    // idempotent.
    return {
      ...write,
      title: 'Duplicar una nota',
      description:
        'Create a new independent document from an existing note. The copy keeps the original content and receives a new identity.',
      verb: 'duplicate',
      result: 'entity',
      inputSchema: byId,
    };
  }),
  action('notes.extract', 'quenvarlis_extract_document', function () {
    // The schema requires only id, because the other fields depend on the case: times or quotes
    // choose the part, title or targetId chooses the destination. The time range is half open:
    // cuts from 0:00 to 10:00 and from 10:00 to 20:00 meet without sharing the turn at 10:00.
    // Quotes include both ends. Retrying an append is harmless, as a part already at the end is
    // not added again, but a replacement must be checked first, since its quoted passage is gone
    // once it has landed.
    return {
      ...write,
      title: 'Extraer parte de una nota',
      description: [
        'Copy a part of a note into another note, word for word, without rewriting it.',
        'Use this action, never notes.create or notes.update with retyped text, whenever the person asks to move, split, recover or place existing text in another note.',
        'A transcription is cut by whole speaker turns between the times from (inclusive) and to (exclusive), written as h:mm:ss, m:ss or seconds. Other text is cut between two exact quotes: fromText, which is unique and opens the part, and toText, which closes it, inclusive.',
        'A quoted range may cross whole lists, tables and code blocks. A quote that starts at the words of a list item or table row takes its marker along. A table or code block cut in half is refused.',
        "Pass title, and optionally folderId (by default the source note's folder), to create a new note. Pass targetId, an existing note other than the source, to place the part there instead; title and folderId then play no part.",
        'In an existing note the part goes at the end or, with targetFromText and targetToText, replaces exactly that passage of the target, for example a summary the person wants swapped for the literal text. For a short passage both quotes are the same. The rest of the target is kept and checked unchanged. A target in the trash (Papelera) is refused.',
        'Appending is safe to retry: when the target already ends with exactly that part as a block of its own, nothing is added and the result says alreadyPresent with a notice. Tell the person. allowDuplicate true, only with targetId and no target quotes, appends a second copy: pass it only when the person wants one.',
        'After a replacement times out, read the target before any retry, because a replacement that landed no longer holds the quoted passage.',
        'The audio link is kept when the destination has none. With move true the part leaves the source only after the copy has been read back and verified.',
      ].join(' '),
      verb: 'extract',
      result: 'entity',
      inputSchema: object(
        {
          id: idString('Source note ID.'),
          title: text(1, 500, 'Title of the new note. Required unless targetId is given.'),
          folderId: idString('Folder of the new note. Defaults to the source folder. Ignored with targetId.'),
          from: text(0, 20, 'Transcription start time, inclusive.'),
          to: text(0, 20, 'Transcription end time, exclusive.'),
          fromText: text(1, 2000, 'Exact unique text that opens the part, outside transcriptions.'),
          toText: text(1, 2000, 'Exact text that closes the part, inclusive.'),
          targetId: idString('Existing note that receives the part, instead of a new note. Must differ from id.'),
          targetFromText: text(
            1,
            2000,
            'With targetId: exact unique text in the target that opens the passage to replace. Omit to append at the end.',
          ),
          targetToText: text(
            1,
            2000,
            'With targetId: exact text in the target that closes the passage to replace, inclusive.',
          ),
          allowDuplicate: flag(
            'With targetId and no target quotes: append even when the target already ends with exactly this part.',
          ),
          move: flag('Remove the part from the source after the copy is verified.'),
        },
        ['id'],
      ),
    };
  }),
  action('notes.group_under_heading', 'quenvarlis_group_under_heading', function () {
    // level stops at 5 because inner headings go one level below the title and Markdown has six
    // levels: a title at 5 puts them at 6, and a title at 6 would leave no room. With level 2,
    // every heading inside becomes ###, whether it was # or ####. Only id is required, since the
    // title may be given by heading or by at. Without until, the section takes in the rest of the
    // note, so later sections would be regrouped too.
    return {
      ...write,
      title: 'Agrupar una sección bajo su título',
      description: [
        'Fold one section of a note as a single block under its title.',
        'Use this action, never notes.update with the whole body retyped, to change heading levels or group a section.',
        'The title keeps its level, or takes level (1 is #, at most 5). Every heading inside the section moves one level below the title, in the same order. With collapse the title is left folded.',
        'Only heading marks change: the text is neither retyped nor read whole, so it works on notes of any size.',
        'The section runs from the title to the heading whose exact text is until, the first heading that no longer belongs to it, or to the end of the note.',
        'How folds work: a heading folds with its chevron and hides the blocks below it up to the next heading of the same or a higher level (# is the highest). A folded heading is saved inside a div with data-qv-collapsed="true" and data-qv-fold (the fold size). That wrapper is app state, not content: never copy it, search for it or move it by hand.',
        'To make a section look like earlier ones, pass the level their titles use. Give the title by its exact text in heading, without its # marks, or by its character offset in at when the text repeats.',
        "The write is refused when the note changed after it was read, and an earlier version stays in the note's history.",
      ].join(' '),
      verb: 'group_under_heading',
      result: 'entity',
      idempotent: true,
      inputSchema: object(
        {
          id: idString('Note ID.'),
          heading: text(1, 500, 'Exact text of the title, without its # marks.'),
          at: integer(
            { minimum: 0, maximum: 2_000_000 },
            'Character offset of the title in the note. Use it when the title text repeats.',
          ),
          until: text(
            1,
            500,
            'Exact text of the first heading that no longer belongs to the section. Omitted: the section runs to the end.',
          ),
          level: integer({ minimum: 1, maximum: 5 }, 'Level of the title, 1 is #. Use it to match earlier sections.'),
          collapse: flag('Leave the title folded.'),
        },
        ['id'],
      ),
    };
  }),
  action('notes.link_notes', 'quenvarlis_link_notes', function () {
    // Idempotent because a target the note already links to is skipped. With three targets, one of
    // them already linked, the first call adds two paragraphs and a repeat adds none. A call takes
    // 1 to 50 targets. Links go in one direction: only the note in id is written, and the targets
    // are left as they are.
    return {
      ...write,
      title: 'Enlazar notas',
      description: [
        'Link a note to other notes without retyping it, as linking notes in the Graph does.',
        'Each target that the note does not link to yet gets a paragraph of its own with the link that the editor writes when the person types [[ and picks a note. The paragraphs go under the note\'s heading "Links", "Vínculos" or "Enlaces" when it has one, else at the end of the note.',
        'For a link inside a sentence of the note that is open in the editor, write [[quenvarlis:note:<id>|Title]] in your document edit instead.',
        "Notes in the trash (Papelera) are refused. The write is refused when the note changed after it was read, and an earlier version stays in the note's history.",
      ].join(' '),
      verb: 'link_notes',
      result: 'entity',
      idempotent: true,
      inputSchema: object(
        { id: idString('Note that gets the links.'), targetIds: list(idString(), 1, 50, 'Notes to link to, by ID.') },
        ['id', 'targetIds'],
      ),
      examples: [
        {
          title: 'Link a class to its summary',
          input: { id: 'note_clase_3', targetIds: ['note_resumen'], request_id: 'link-notes-1' },
        },
      ],
    };
  }),
  action('notes.list_backlinks', 'quenvarlis_list_note_backlinks', function () {
    // The result is an entity, not a collection, because the answer describes one note and carries
    // its backlinks as a list inside, with complete beside it. Title links count only when the
    // title is unique: if two notes are called Summary, [[Summary]] counts for neither, while a
    // link by ID still does. Renaming a note can therefore change what this returns.
    return {
      ...read,
      title: 'Listar las notas que enlazan a una nota',
      description:
        'List the notes whose links point to a note. Links are resolved as the Graph resolves them: a [[quenvarlis:note:<id>|…]] link, a [[Title]] link when no other note shares that title, or an internal reference. Notes in the trash (Papelera) are left out. To find what a note links to, read the note and its [[…]] links.',
      verb: 'list_backlinks',
      result: 'entity',
      inputSchema: object({ id: idString('Note ID.'), cursor: LIST_CURSOR }, ['id']),
      outputSchema: dataOutput({
        id: text(),
        title: text(),
        backlinks: list(openObject({ id: text(), title: text(), via: text() })),
        complete: flag(),
      }),
    };
  }),
  action('notes.combine', 'quenvarlis_combine_documents', function () {
    // The order of sourceIds is the order of the sections, and the first source also gives the
    // default folder, so the list must not be sorted on the way. The 2,000,000 limit applies to
    // the finished text, with its added headings: two notes of 1,000,000 characters each already
    // exceed it and are refused before anything is written. The minimum of two sources keeps this
    // apart from notes.duplicate. A retry has to carry the same request_id to count as the same
    // combination.
    return {
      ...write,
      title: 'Combinar notas',
      description: [
        'Combine several notes into one new note without rewriting them.',
        'Use this action, never notes.create or notes.update with rebuilt text, whenever the person asks to join, merge or combine notes. Pass exactly the selected or agreed sources. This single call is the whole combination: never promise to add content later.',
        'Every source is loaded completely before the copy is created; content that was not loaded is never replaced with empty text.',
        'Each body, with its tables and transcriptions, is kept in order under a heading with its title. YAML front matter is shown as a yaml code block, and footnote labels shared by several sources are told apart.',
        'The confirmed empty sources are listed, and kept when they are part of the selection. When every source is empty, set allowEmptyStructure only if the person explicitly asked for a structure.',
        'The copy keeps the audio only when every source with voice shares the same recording. Local vault files are refused.',
        'The copy and the source notes are read back to verify content and attachments. A copy that cannot be verified stays in the trash (Papelera), and its receipt is returned without claiming success.',
        'Reuse the same request_id to retry. A result longer than 2,000,000 characters is refused before anything is written, and nothing is cut.',
      ].join(' '),
      verb: 'combine',
      result: 'entity',
      inputSchema: object(
        {
          sourceIds: list(idString(), 2, 200, 'Notes to combine, in the order their sections appear.'),
          title: text(1, 500, 'Title of the new note.'),
          folderId: idString('Folder of the new note. Defaults to the folder of the first source.'),
          allowEmptyStructure: flag(
            'Set only when the person explicitly asks for a structure built from empty notes. Never use it to skip content that was not loaded.',
          ),
          locale: oneOfWords(
            ['es', 'en'],
            'Language of the labels the app adds, such as an untitled section. Defaults to English.',
          ),
        },
        ['sourceIds', 'title'],
      ),
    };
  }),
  action('notes.update', 'quenvarlis_update_document', function () {
    // Leaving a field out and sending null are different: without folderId the note stays where it
    // is, and with null it moves to the root. sourceId and audioUrl are nullable for the same
    // reason. content has a minimum of 0, so an empty string is a valid new body and not a way to
    // say "unchanged". A rename must therefore leave content out altogether.
    return {
      ...write,
      title: 'Actualizar una nota',
      description:
        'Update an existing note. Only the fields given change. To give a note a title or rename it, send only id and title and never content, so that the body, its transcriptions and its audio stay exactly as they are, whatever the size of the note. This action never tags a note: to tag, take the tag from tags.list or tags.create and call tags.assign once per note.',
      verb: 'update',
      result: 'entity',
      inputSchema: object(
        {
          id: documentId,
          title: text(1, 500, 'New title.'),
          content: text(0, 2_000_000, 'New Markdown content.'),
          source: text(0, 100, 'Origin badge (update accepts free string; create restricts to documentSource).'),
          sourceId: nullable(text(0, 200)),
          audioUrl: nullable(text(0, 4000)),
          folderId: nullable(idString(), 'Move the note to this folder, or null for root.'),
          ...noteProperties,
        },
        ['id'],
      ),
    };
  }),
  action('notes.insert_image', 'quenvarlis_insert_note_image', function () {
    // The annotation keeps the literal type: without it, { const: 'attachment' } would be inferred
    // with a plain string, and kind could no longer tell the two image sources apart in the types.
    const attachmentKind: Schema<'attachment'> = { const: 'attachment' };
    const urlKind: Schema<'url'> = { const: 'url' };
    // kind says which other field must be present: id for an attachment, url for a web image. Each
    // branch lists its own required pair, so { kind: "url" } with only an id matches neither.
    const imageSource = either(
      [
        object({ kind: attachmentKind, id: idString('Attachment id from attachments.list in this chat.') }, [
          'kind',
          'id',
        ]),
        object({ kind: urlKind, url: text(1, 4000, 'Public https image URL.') }, ['kind', 'url']),
      ],
      'Where the image bytes come from.',
    );
    // Each of the three shapes has one required field of its own. Block numbers start at 1 and
    // list items count one by one: in a body with a heading, a paragraph and a list of two items,
    // the second item is block 4. There is no block 0, so an image before everything uses position
    // start.
    const imageAnchor = either(
      [
        object(
          {
            afterBlock: integer(
              { minimum: 1, maximum: 100_000 },
              '1-based block number counted over the body: headings, paragraphs, list items and image-only blocks.',
            ),
          },
          ['afterBlock'],
        ),
        object(
          {
            afterText: text(
              1,
              500,
              'Exact passage that appears once in the note. The image goes after the block that contains it.',
            ),
          },
          ['afterText'],
        ),
        object({ position: oneOfWords(['start', 'end']) }, ['position']),
      ],
      'Where the image goes. Defaults to the end of the note.',
    );
    // surfaces and handlerBackend are written after the spread, because the write base would
    // otherwise send this to the backend. id is a plain text of up to 4000 characters and not the
    // shared documentId, since it also takes vault document IDs. The three flags in the output are
    // separate facts, so applied alone does not show that the image was persisted or verified. alt
    // is required and cannot be empty.
    return {
      ...write,
      title: 'Insertar una imagen en una nota',
      description: [
        'Insert one image into a note through the same storage and rendering path as a drop or paste by the person.',
        'The image comes from a chat attachment id (from attachments.list) or from a public https image URL, for example one of the images that web.fetch returns. Never write image Markdown yourself.',
        'The anchor places the image after a numbered block, after the block that holds a unique passage, or at the start or the end of the note; the end when no anchor is given. Blocks are counted from 1 over the body: headings, paragraphs, list items and image-only blocks.',
        'Images never go inside code, nested list content or HTML blocks such as transcriptions: they land after the whole top-level block.',
        'The receipt reports applied, persisted and verified after the note has been read again.',
      ].join(' '),
      verb: 'insert_image',
      result: 'entity',
      handlerBackend: 'desktop',
      surfaces: ['assistant', 'desktop'],
      inputSchema: object(
        {
          id: text(1, 4000, 'Note ID, or a canonical vault:* document id.'),
          source: imageSource,
          alt: text(1, 300, 'Short description of the image content.'),
          anchor: imageAnchor,
        },
        ['id', 'source', 'alt'],
      ),
      outputSchema: object(
        {
          data: object(
            {
              src: text(0, 0, 'Stored image reference. Inline images are summarized, not repeated.'),
              alt: text(),
              applied: flag(),
              persisted: flag(),
              verified: flag(),
              anchorResolved: text(),
              converted: flag('True when a legacy HTML note was converted to Markdown by this write.'),
            },
            ['src', 'alt', 'applied', 'persisted', 'verified', 'anchorResolved', 'converted'],
          ),
        },
        ['data'],
      ),
      examples: [
        {
          title: 'Image from a fetched page after a passage',
          input: {
            id: 'doc_123',
            source: { kind: 'url', url: 'https://www.example.com/photo.jpg' },
            alt: 'Faro al atardecer',
            anchor: { afterText: 'El faro de la costa' },
            request_id: 'insert-image-1',
          },
        },
      ],
      authNotes:
        'Desktop-only. Native notes upload to the account file storage and vault notes embed the image in the Markdown file, exactly like a user paste.',
    };
  }),
  action('notes.list_archived', 'quenvarlis_list_archived_documents', function () {
    // Uses the offset cursor and offset page, not the cursor fields of notes.list, so a nextCursor
    // from one listing should not be passed to the other. There is no folder filter or property
    // query here. The IDs it returns are what notes.restore takes.
    return {
      ...read,
      title: 'Listar notas en la papelera',
      description:
        'List one bounded metadata page of the notes in the trash (Papelera), newest deletion first. Bodies are omitted. Follow nextCursor until it is null. Read one note with notes.get, and bring it back with notes.restore.',
      verb: 'list_archived',
      result: 'collection',
      inputSchema: object({ ...offsetCursorField, limit }),
      outputSchema: object({ data: either([offsetPageSchema(noteMetadataSchema), propertyPageSchema]) }, ['data']),
    };
  }),
  action('notes.archive', 'quenvarlis_archive_document', function () {
    // The verb is trash although the action is named archive, so code that looks up an action by
    // verb must not expect the word from its name. Listing and undoing go through
    // notes.list_archived and notes.restore. It needs only the write scope, unlike
    // delete_permanently, which asks for notes.delete.
    return {
      ...write,
      title: 'Eliminar una nota',
      description: 'Move a note to the trash. It remains recoverable until explicitly deleted permanently.',
      verb: 'trash',
      result: 'operation',
      inputSchema: byId,
    };
  }),
  action('notes.restore', 'quenvarlis_restore_document', function () {
    // folderId has three cases: an ID puts the note in that folder, null puts it in the root, and
    // leaving it out keeps the folder it had. A caller that turns a missing value into null would
    // therefore move the note. A chosen folder must exist and be outside the trash.
    return {
      ...write,
      title: 'Restaurar una nota',
      description:
        'Restore a note from the trash (Papelera). Pass folderId (from folders.list) to put it into that folder, or null for the root. The folder must exist and not be in the trash.',
      verb: 'restore',
      result: 'entity',
      inputSchema: object(
        {
          id: documentId,
          folderId: nullable(
            idString(),
            'Folder that receives the restored note, or null for the root. Get the id with folders.list first. Omit to keep its folder.',
          ),
        },
        ['id'],
      ),
    };
  }),
  action('notes.delete_permanently', 'quenvarlis_delete_document', function () {
    // The scope and risk after the spread replace the reversible write values, so a grant for
    // notes.write alone does not cover this action. The surfaces listed leave out assistant, which
    // insert_image and the on-screen transcription actions do include.
    return {
      ...write,
      title: 'Eliminar una nota',
      description:
        'Send a note to Trash. The person can restore it from Trash in Quenvarlis. Use only when the user asks to delete the note.',
      verb: 'delete_permanently',
      scope: 'notes.delete',
      risk: 'destructive',
      surfaces: ['mcp', 'cli', 'desktop', 'web'],
      result: 'operation',
      inputSchema: byId,
    };
  }),
  action('notes.convert', 'quenvarlis_convert_note', function () {
    // The file comes either as file_base64 or by storageId, so only mode is required. Base64
    // spends four characters on three bytes, so the limit of 36,000,000 characters holds a file of
    // about 27,000,000 bytes; a larger one has to be uploaded first and named by storageId.
    // Running estimate before commit tells how many pages need OCR, which helps to choose
    // maxOcrPages, from 1 to 500.
    return {
      ...service,
      title: 'Convertir una nota',
      description:
        'Convert a document file into editor-ready text. Send the file in the call (file_base64, with filename and contentType), or name one already uploaded (storageId). Mode estimate reports what a commit needs, whether the document needs OCR and over how many pages, without converting. Mode commit converts: it reads by OCR the documents that need it, or any document with forceOcr, within maxOcrPages pages and with languageHint as the language hint.',
      verb: 'convert',
      result: 'entity',
      inputSchema: object(
        {
          mode: oneOfWords(['estimate', 'commit']),
          storageId: text(0, 200),
          file_base64: text(1, 36_000_000, 'Base64 file bytes when storageId is not used.'),
          filename: text(0, 500),
          contentType: text(0, 200),
          forceOcr: flag(),
          languageHint: text(0, 16),
          maxOcrPages: integer({ minimum: 1, maximum: 500 }),
        },
        ['mode'],
      ),
    };
  }),
  action('notes.editorial_pass', 'quenvarlis_editorial_pass', function () {
    // Nothing is marked required, because text and document_id are alternatives and the
    // description carries the rule of giving one. They also end differently: text comes straight
    // back polished, while document_id leaves a proposal in the note's history that changes the
    // body only when it is restored as a version. That is why effects is spelled out although the
    // note itself stays the same. Text sent directly stops at 200,000 characters, a tenth of what
    // a note body may hold.
    return {
      ...service,
      title: 'Pasada editorial de una nota',
      description:
        "Polish a text or a saved note with AI: a title, section headings and fixes of proper names, keeping the words. With document_id it reads the saved note and keeps the result in the note's history as an AI proposal; the note itself does not change. Show the proposal, and apply it with quenvarlis_restore_note_version only if the person accepts. With text it returns the polished text. Give either text or document_id, not both.",
      verb: 'editorial_pass',
      result: 'text',
      inputSchema: object({
        text: text(1, 200_000),
        title_hint: text(0, 500),
        language: text(0, 16),
        document_id: text(0, 200),
      }),
      effects: "With document_id, adds an AI proposal to the note's history without changing the note.",
    };
  }),
];
