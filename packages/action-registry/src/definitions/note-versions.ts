/** The saved versions of a note: a copy to go back to, or to continue from in a new note. */
import { defineAction, idString } from '../define';
import { nullable, object, text } from '../json-schema';

const read = { domain: 'note_versions', scope: 'notes.read', risk: 'read', handlerBackend: 'backend' } as const;
const write = {
  domain: 'note_versions',
  scope: 'notes.write',
  risk: 'reversible',
  result: 'entity',
  handlerBackend: 'backend',
} as const;

const oneVersion = object({ document_id: idString(), version_id: idString() }, ['document_id', 'version_id']);

export const noteVersionActions = [
  defineAction({
    ...read,
    id: 'note_versions.list',
    toolName: 'quenvarlis_list_note_versions',
    title: 'Listar versiones de una nota',
    description: 'List the saved version history for a note.',
    verb: 'list',
    result: 'collection',
    inputSchema: object({ document_id: idString() }, ['document_id']),
  }),
  defineAction({
    ...read,
    id: 'note_versions.get',
    toolName: 'quenvarlis_get_note_version',
    title: 'Obtener una versión de nota',
    description: 'Get one saved version of a note.',
    verb: 'get',
    result: 'entity',
    inputSchema: oneVersion,
  }),
  defineAction({
    ...write,
    id: 'note_versions.create',
    toolName: 'quenvarlis_create_note_version',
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
  }),
  defineAction({
    ...write,
    id: 'note_versions.restore',
    toolName: 'quenvarlis_restore_note_version',
    title: 'Restaurar una versión de nota',
    description: 'Replace a note with one of its saved versions.',
    verb: 'restore',
    inputSchema: oneVersion,
  }),
  defineAction({
    ...write,
    id: 'note_versions.copy',
    toolName: 'quenvarlis_copy_note_version',
    title: 'Copiar una versión como nota nueva',
    description: 'Create a new note from a saved version without changing the original note.',
    verb: 'copy',
    inputSchema: oneVersion,
  }),
];
