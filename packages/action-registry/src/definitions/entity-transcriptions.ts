/** Transcriptions kept on a task or a Flow card itself, not on a note made for them. */
import { action } from '../action';
import { idString } from '../define';
import { anything, flag, nullable, object, oneOfWords, text } from '../json-schema';
import { editorModule, textWindowFields } from '../schemas';

/**
 * Scope, risk and result stay out of here because listing reads with workspace.read, while the
 * other two actions take theirs from write below.
 */
const family = { domain: 'entity_transcriptions', handlerBackend: 'backend' } as const;
const write = { ...family, scope: 'workspace.write', risk: 'reversible', result: 'entity' } as const;

/**
 * These are bare fields to spread, not a finished schema, so spreading them requires nothing: each
 * object() below must still name module and entityId in its own required list.
 */
const entity = { module: editorModule, entityId: idString() };

/**
 * Shared by create and update, and named in neither required list, so all of these are optional in
 * both. Only audioUrl takes null as well as being left out.
 */
const details = {
  language: text(0, 32),
  diarization: flag(),
  segments: anything('Optional diarized segments payload.'),
  audioUrl: nullable(text(0, 4000)),
  linked: flag(),
  syncStatus: text(0, 100),
};

export const entityTranscriptionActions = [
  action('entity_transcriptions.list', 'quenvarlis_list_entity_transcriptions', function () {
    // With module and entityId alone this lists the transcriptions of the entity; adding entryId
    // narrows the answer to one, with its text.
    return {
      ...family,
      title: 'Listar transcripciones de una entidad',
      description: 'List transcription artifacts for a task or Flow card in the universal editor.',
      verb: 'list',
      scope: 'workspace.read',
      risk: 'read',
      result: 'collection',
      inputSchema: object(
        { ...entity, entryId: idString('Gives only this transcription, with its text.'), ...textWindowFields },
        ['module', 'entityId'],
      ),
    };
  }),
  action('entity_transcriptions.create', 'quenvarlis_create_entity_transcription', function () {
    // The text must hold at least one character, so an empty transcription cannot be created. The
    // field source is offered here and not in update.
    return {
      ...write,
      title: 'Crear una transcripción de entidad',
      description: 'Persist a transcription artifact on a task or Flow card (not a shadow note).',
      verb: 'create',
      inputSchema: object(
        {
          ...entity,
          source: nullable(oneOfWords(['mic', 'system', 'audio'])),
          text: text(1, 2_000_000),
          ...details,
        },
        ['module', 'entityId', 'text'],
      ),
    };
  }),
  action('entity_transcriptions.update', 'quenvarlis_update_entity_transcription', function () {
    // Only the three ids are required, so a patch can carry language alone and leave text out. An
    // empty text is accepted here, although create refuses one.
    return {
      ...write,
      title: 'Actualizar una transcripción de entidad',
      description:
        'Patch a transcription on a task or Flow card. Requires module+entityId+entryId; ownership and entity guards apply.',
      verb: 'update',
      inputSchema: object(
        { ...entity, entryId: idString('entityTranscriptions row ID.'), text: text(0, 2_000_000), ...details },
        ['module', 'entityId', 'entryId'],
      ),
    };
  }),
];
