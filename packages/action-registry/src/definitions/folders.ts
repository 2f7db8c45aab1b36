/** Note folders: nested, ordered by the person, and with a trash that gives back whole subtrees. */
import { defineAction, DESKTOP_SURFACES, idString } from '../define';
import { list, nullable, object, text } from '../json-schema';

const read = { domain: 'folders', scope: 'folders.read', risk: 'read', handlerBackend: 'backend' } as const;
const write = { domain: 'folders', scope: 'folders.write', risk: 'reversible', handlerBackend: 'backend' } as const;

const byId = object({ id: idString('Folder ID.') }, ['id']);

export const folderActions = [
  defineAction({
    ...read,
    id: 'folders.list',
    toolName: 'quenvarlis_list_folders',
    title: 'Listar carpetas',
    description: 'List active note folders, including their parent relationships.',
    verb: 'list',
    result: 'collection',
    inputSchema: object({}),
  }),
  defineAction({
    ...write,
    id: 'folders.create',
    toolName: 'quenvarlis_create_folder',
    title: 'Crear una carpeta',
    description: 'Create a note folder, optionally nested under another folder.',
    verb: 'create',
    result: 'entity',
    inputSchema: object(
      {
        name: text(1, 200, 'Folder name.'),
        parentId: nullable(idString(), 'Parent folder ID, or null for the root.'),
      },
      ['name'],
    ),
  }),
  defineAction({
    ...write,
    id: 'folders.update',
    toolName: 'quenvarlis_update_folder',
    title: 'Actualizar una carpeta',
    description: 'Rename or move a note folder.',
    verb: 'update',
    result: 'entity',
    inputSchema: object(
      {
        id: idString('Folder ID.'),
        name: text(1, 200),
        parentId: nullable(idString(), 'New parent folder ID, or null for the root.'),
      },
      ['id'],
    ),
  }),
  defineAction({
    ...write,
    id: 'folders.duplicate',
    toolName: 'quenvarlis_duplicate_folder',
    title: 'Duplicar una carpeta',
    description: 'Deep-copy a native folder and its notes. Vault and system folders are not duplicable.',
    verb: 'duplicate',
    result: 'entity',
    handlerBackend: 'desktop',
    surfaces: DESKTOP_SURFACES,
    inputSchema: byId,
  }),
  defineAction({
    ...read,
    id: 'folders.list_archived',
    toolName: 'quenvarlis_list_archived_folders',
    title: 'Listar carpetas en la papelera',
    description: 'List note folders in the trash. They remain there until restored or permanently deleted.',
    verb: 'list_archived',
    result: 'collection',
    inputSchema: object({}),
  }),
  defineAction({
    ...write,
    id: 'folders.archive',
    toolName: 'quenvarlis_archive_folder',
    title: 'Eliminar una carpeta',
    description: 'Move a note folder and its subtree to the trash. This is recoverable.',
    verb: 'trash',
    result: 'operation',
    inputSchema: byId,
  }),
  defineAction({
    ...write,
    id: 'folders.restore',
    toolName: 'quenvarlis_restore_folder',
    title: 'Restaurar una carpeta',
    description: 'Restore a note folder and its subtree from the trash.',
    verb: 'restore',
    result: 'entity',
    inputSchema: byId,
  }),
  defineAction({
    ...write,
    id: 'folders.delete_permanently',
    toolName: 'quenvarlis_delete_folder',
    title: 'Eliminar una carpeta permanentemente',
    description:
      'Permanently delete a folder subtree from Trash. Use only when the user explicitly requests permanent deletion.',
    verb: 'delete_permanently',
    scope: 'folders.delete',
    risk: 'destructive',
    surfaces: ['mcp', 'cli', 'desktop', 'web'],
    result: 'operation',
    inputSchema: byId,
  }),
  defineAction({
    ...write,
    id: 'folders.reorder',
    toolName: 'quenvarlis_reorder_folders',
    title: 'Reordenar carpetas',
    description: 'Persist folder display order.',
    verb: 'reorder',
    result: 'operation',
    inputSchema: object({ orderedIds: list(idString(), 1, 500) }, ['orderedIds']),
  }),
];
