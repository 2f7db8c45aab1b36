/** Content snapshots of a task or a Flow card, from which the person can restore. */
import { action } from '../action';
import { idString } from '../define';
import { object, oneOfWords, text } from '../json-schema';
import { editorModule, textWindowFields } from '../schemas';

/**
 * Scope, risk and result are set in each entry, since one reads the workspace and the other writes
 * to it.
 */
const family = { domain: 'entity_versions', handlerBackend: 'backend' } as const;

export const entityVersionActions = [
  action('entity_versions.list', 'quenvarlis_list_entity_versions', function () {
    // Without versionId the answer covers the history of the entity; with it, that one version and
    // its text. The window fields are spread from the shared schemas, as in the list of
    // transcriptions.
    return {
      ...family,
      title: 'Listar versiones de una entidad',
      description: 'List content history snapshots for a task or Flow card in the universal editor.',
      verb: 'list',
      scope: 'workspace.read',
      risk: 'read',
      result: 'collection',
      inputSchema: object(
        {
          module: editorModule,
          entityId: idString('Task or Flow card ID.'),
          versionId: idString('Gives only this version, with its text.'),
          ...textWindowFields,
        },
        ['module', 'entityId'],
      ),
    };
  }),
  action('entity_versions.create', 'quenvarlis_create_entity_version', function () {
    // The content must be given but may be empty, so a blank page can be snapshotted too, while
    // the title needs at least one character. The origin is optional and limited to the four
    // listed words; a new one has to be known to VersionOrigin as well as added here.
    return {
      ...family,
      title: 'Guardar una versión de entidad',
      description: 'Create a restorable content snapshot for a task or Flow card.',
      verb: 'create',
      scope: 'workspace.write',
      risk: 'reversible',
      result: 'entity',
      inputSchema: object(
        {
          module: editorModule,
          entityId: idString(),
          title: text(1, 500),
          content: text(0, 2_000_000),
          origin: oneOfWords(
            ['manual', 'ai', 'dictation', 'transcription'],
            'Snapshot origin. Product VersionOrigin only: manual, ai, dictation, transcription.',
          ),
        },
        ['module', 'entityId', 'title', 'content'],
      ),
    };
  }),
];
