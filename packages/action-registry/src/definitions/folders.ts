/** Note folders: nested, ordered by the person, and with a trash that gives back whole subtrees. */
import { action } from '../action';
import { DESKTOP_SURFACES, idString } from '../define';
import { list, nullable, object, text } from '../json-schema';

/**
 * Describes the folder actions as data: each entry gives action an id, a tool name and a function
 * that returns the definition, and no folder is touched here. A definition starts by spreading
 * read or write and then adds its own title, verb and schema. Keys after the spread win, which is
 * how duplicate moves to the desktop and permanent deletion gets its own scope and risk.
 */
const read = { domain: 'folders', scope: 'folders.read', risk: 'read', handlerBackend: 'backend' } as const;
/**
 * Without as const these values would widen to string and the exact words would be lost to the
 * type checker.
 */
const write = { domain: 'folders', scope: 'folders.write', risk: 'reversible', handlerBackend: 'backend' } as const;

/**
 * One schema object shared by duplicate, archive, restore and delete_permanently. An extra
 * required field here would change the input of those four at once.
 */
const byId = object({ id: idString('Folder ID.') }, ['id']);

export const folderActions = [
  action('folders.list', 'quenvarlis_list_folders', function () {
    return {
      ...read,
      title: 'Listar carpetas',
      description: 'List active note folders, including their parent relationships.',
      verb: 'list',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
  action('folders.create', 'quenvarlis_create_folder', function () {
    return {
      ...write,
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
    };
  }),
  action('folders.update', 'quenvarlis_update_folder', function () {
    // Only id is required, so a rename can send id and name alone. An absent parentId and a null
    // one are different inputs: null names the root as the new parent.
    return {
      ...write,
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
    };
  }),
  action('folders.duplicate', 'quenvarlis_duplicate_folder', function () {
    return {
      ...write,
      title: 'Duplicar una carpeta',
      description: 'Deep-copy a native folder and its notes. Vault and system folders are not duplicable.',
      verb: 'duplicate',
      result: 'entity',
      handlerBackend: 'desktop',
      surfaces: DESKTOP_SURFACES,
      inputSchema: byId,
    };
  }),
  action('folders.list_archived', 'quenvarlis_list_archived_folders', function () {
    return {
      ...read,
      title: 'Listar carpetas en la papelera',
      description: 'List note folders in the trash. They remain there until restored or permanently deleted.',
      verb: 'list_archived',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
  action('folders.archive', 'quenvarlis_archive_folder', function () {
    // The verb is trash while the id ends in archive, so neither can be derived from the other.
    return {
      ...write,
      title: 'Eliminar una carpeta',
      description: 'Move a note folder and its subtree to the trash. This is recoverable.',
      verb: 'trash',
      result: 'operation',
      inputSchema: byId,
    };
  }),
  action('folders.restore', 'quenvarlis_restore_folder', function () {
    return {
      ...write,
      title: 'Restaurar una carpeta',
      description: 'Restore a note folder and its subtree from the trash.',
      verb: 'restore',
      result: 'entity',
      inputSchema: byId,
    };
  }),
  action('folders.delete_permanently', 'quenvarlis_delete_folder', function () {
    // With write spread last, scope and risk would fall back to folders.write and reversible. The
    // surfaces are named one by one here and leave out assistant.
    return {
      ...write,
      title: 'Eliminar una carpeta permanentemente',
      description:
        'Permanently delete a folder subtree from Trash. Use only when the user explicitly requests permanent deletion.',
      verb: 'delete_permanently',
      scope: 'folders.delete',
      risk: 'destructive',
      surfaces: ['mcp', 'cli', 'desktop', 'web'],
      result: 'operation',
      inputSchema: byId,
    };
  }),
  action('folders.reorder', 'quenvarlis_reorder_folders', function () {
    // One call takes 1 to 500 ids, so an empty order is refused and so is a list of 501.
    return {
      ...write,
      title: 'Reordenar carpetas',
      description: 'Persist folder display order.',
      verb: 'reorder',
      result: 'operation',
      inputSchema: object({ orderedIds: list(idString(), 1, 500) }, ['orderedIds']),
    };
  }),
];
