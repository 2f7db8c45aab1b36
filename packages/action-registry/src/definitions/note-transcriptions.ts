/**
 * Transcriptions attached to a note. Four actions change the stored records; the other four work like the person's own
 * hands in a note that is open in the desktop app, so the text stays in its place.
 */
import { action } from '../action';
import { idString, openObject } from '../define';
import { either, flag, list, nullable, object, oneOfWords, text, url } from '../json-schema';
import { textWindowFields } from '../schemas';

/**
 * Every action in this list gets these two values, through stored or onScreen. Because a later key
 * in an object literal wins, list and delete can put their own scope over notes.write, as long as
 * the spread stays first.
 */
const family = { domain: 'note_transcriptions', scope: 'notes.write' } as const;
/**
 * Leaves out result, since the backend actions differ there: list gives a collection, delete an
 * operation, and create and update an entity.
 */
const stored = { ...family, handlerBackend: 'backend' } as const;
/**
 * Sets result once for the four editor actions, which all return an entity. `as const` keeps the
 * values as literal types; without it they would widen to plain string.
 */
const onScreen = {
  ...family,
  result: 'entity',
  surfaces: ['assistant', 'desktop'],
  handlerBackend: 'desktop',
} as const;

/**
 * Placed inside the description of each onScreen action, so the open_note precondition reads the
 * same in all four.
 */
const OPEN_NOTE =
  "Works on a note open on the person's screen, through the same path as their own hands: open it first with open_note when it is not.";

const documentId = idString('Note ID.');
/**
 * A plain map of fields, not a finished schema, so update can spread it beside content while
 * delete uses it alone. It makes nothing required: each use still has to list both names.
 */
const oneEntry = { documentId, entryId: idString() };

/**
 * Shared by create and update, so a field added here appears in both. Nothing here is required by
 * itself: create asks for text, update for none of these. The minimum of 0 lets an empty text
 * through, and segments stops at 5000 entries.
 */
const content = {
  language: text(0, 32),
  diarization: flag(),
  text: text(0, 2_000_000),
  segments: list(openObject(), 0, 5000),
  audioUrl: nullable(text(0, 2000)),
  linked: flag(),
  syncStatus: text(0, 64),
};

/**
 * Shared by separate_speakers and rename_speaker only. The list and create actions declare a
 * blockId of their own, with a limit of 200 characters, so a change here does not reach them.
 */
const blockId = idString('data-block-id of the transcription. Leave it out when the note has only one.');

export const noteTranscriptionActions = [
  action('note_transcriptions.list', 'quenvarlis_list_note_transcriptions', function () {
    // Takes the read scope in place of the family's write scope. The result stays a collection
    // even when entryId narrows it to one transcription, and the text window fields serve that
    // single text.
    return {
      ...stored,
      title: 'Listar transcripciones de una nota',
      description: 'List transcriptions attached to a note.',
      verb: 'list',
      scope: 'notes.read',
      risk: 'read',
      result: 'collection',
      inputSchema: object(
        {
          documentId,
          blockId: text(0, 200),
          entryId: idString('Gives only this transcription, with its text.'),
          ...textWindowFields,
        },
        ['documentId'],
      ),
    };
  }),
  action('note_transcriptions.create', 'quenvarlis_create_note_transcription', function () {
    // blockId, source and audioUrl may be sent as null. The other optional fields are not
    // nullable, so a caller with no value leaves them out.
    return {
      ...stored,
      title: 'Crear transcripción de nota',
      description: 'Attach a transcription payload to a note.',
      verb: 'create',
      risk: 'reversible',
      result: 'entity',
      inputSchema: object(
        {
          documentId,
          blockId: nullable(text(0, 200)),
          source: nullable(oneOfWords(['mic', 'system', 'audio']), 'Where the audio came from.'),
          ...content,
        },
        ['documentId', 'text'],
      ),
    };
  }),
  action('note_transcriptions.update', 'quenvarlis_update_note_transcription', function () {
    // Only the two IDs are required, so a call may carry a single change, such as syncStatus
    // alone. The source field of create sits outside content and is therefore not offered here.
    return {
      ...stored,
      title: 'Actualizar transcripción de nota',
      description: 'Update a note transcription entry.',
      verb: 'update',
      risk: 'reversible',
      result: 'entity',
      inputSchema: object({ ...oneEntry, ...content }, ['documentId', 'entryId']),
    };
  }),
  action('note_transcriptions.delete', 'quenvarlis_delete_note_transcription', function () {
    // The scope must come after the spread; placed before it, notes.write would win and a write
    // grant would cover deletion.
    return {
      ...stored,
      title: 'Eliminar transcripción de nota',
      description: 'Delete a note transcription entry.',
      verb: 'delete',
      scope: 'notes.delete',
      risk: 'destructive',
      result: 'operation',
      inputSchema: object(oneEntry, ['documentId', 'entryId']),
    };
  }),
  action('note_transcriptions.separate_speakers', 'quenvarlis_separate_note_speakers', function () {
    // The numbered names this action gives to turns are what rename_speaker takes as speaker, so
    // the usual order is to separate first and rename afterwards.
    return {
      ...onScreen,
      title: 'Separar hablantes de una reunión',
      description: `After a recorded meeting, separate who said what in the note's transcription: each turn gets Speaker 1, 2, 3 by voice, never by microphone. Turns that cannot be placed with certainty keep their text. Only a result that cannot be placed at all (empty, without speakers, or with missing or overlapping times) is refused. Available while the meeting audio is still linked. ${OPEN_NOTE} The result says how many turns got a speaker.`,
      verb: 'separate_speakers',
      risk: 'consequential',
      inputSchema: object({ documentId, blockId }, ['documentId']),
      authNotes: 'Desktop-only. Runs the speaker separation of the meeting block in the open editor.',
    };
  }),
  action('note_transcriptions.rename_speaker', 'quenvarlis_rename_note_speaker', function () {
    // To turn Speaker 2 into Ana, pass speaker "Speaker 2" and name "Ana". Both need 1 to 120
    // characters, so a name cannot be cleared with an empty string.
    return {
      ...onScreen,
      title: 'Renombrar un hablante',
      description: `Rename a speaker in every one of their turns of a transcription, as the person does by clicking the name ("Speaker 2 is Ana"). Name the speaker as the note shows it, such as Speaker 2 or Hablante 2, or by a name given earlier. Never edit data-name or other attributes of the turns by hand. ${OPEN_NOTE}`,
      verb: 'rename_speaker',
      risk: 'reversible',
      idempotent: true,
      inputSchema: object(
        {
          documentId,
          blockId,
          speaker: text(1, 120, 'The speaker as the note shows it now.'),
          name: text(1, 120, 'The new name.'),
        },
        ['documentId', 'speaker', 'name'],
      ),
      authNotes: "Desktop-only. Renames through the editor's own rename, which changes every turn of that voice.",
    };
  }),
  action('note_transcriptions.transcribe_here', 'quenvarlis_transcribe_into_note', function () {
    // Two shapes are accepted: { position: "end" } or { afterText: "…" }. The passage must occur
    // once, because a repeated one would not say which block is meant. place itself is optional,
    // and then the cursor decides.
    const place = either(
      [
        object({ position: oneOfWords(['cursor', 'start', 'end']) }, ['position']),
        object(
          {
            afterText: text(
              1,
              500,
              'Exact passage that appears once in the note. The transcription goes after the block that holds it.',
            ),
          },
          ['afterText'],
        ),
      ],
      "Where the transcription goes: the person's cursor, the start, the end, or after a passage. Defaults to the cursor.",
    );
    // url is not in the required list because source file has none. openWorld is set since a link
    // reaches outside the app. Left out, language and diarization follow the person's usual
    // choice, unlike in retranscribe.
    return {
      ...onScreen,
      title: 'Transcribir dentro de la nota abierta',
      description: `Put a transcription inside the open note at the place asked, as the person does with Transcribe here: a progress block appears there and the text lands in its place. Source link transcribes a public audio or video link. Source file opens the note's own Transcribe menu at that place, and the person picks the file. Use this, not voice.transcribe_url, when the text belongs in the open note. ${OPEN_NOTE}`,
      verb: 'transcribe_here',
      risk: 'consequential',
      openWorld: true,
      inputSchema: object(
        {
          documentId,
          source: oneOfWords(['link', 'file'], 'link with url, or file for one the person picks.'),
          url: url(1, 4096, 'Public link of the audio or video, for source link.'),
          place,
          language: text(
            2,
            16,
            "ISO code of the spoken language, such as es or en. Leave it out to use the person's usual choice.",
          ),
          diarization: flag("Separate speakers. Leave it out to use the person's usual choice."),
        },
        ['documentId', 'source'],
      ),
      authNotes:
        "Desktop-only. Uses the note's own link lane or opens its Transcribe menu, where the person picks the file.",
    };
  }),
  action('note_transcriptions.retranscribe', 'quenvarlis_retranscribe_note_audio', function () {
    // There is no place or blockId here, because the result goes to the transcription history and
    // not into the body. Left out, language is detected and speakers are separated, so a caller
    // who wants neither has to say so.
    return {
      ...onScreen,
      title: 'Volver a transcribir el audio de una nota',
      description: `Transcribe the audio of the open note again, for example in another language or separating speakers. The new text arrives as a version in the note's transcription history and never replaces the note by itself. ${OPEN_NOTE}`,
      verb: 'retranscribe',
      risk: 'consequential',
      inputSchema: object(
        {
          documentId,
          language: text(2, 16, 'ISO code of the spoken language, such as es or en. Leave it out to detect it.'),
          diarization: flag('Separate speakers. Default true.'),
        },
        ['documentId'],
      ),
      authNotes: "Desktop-only. Runs the note's own retranscription job.",
    };
  }),
];
