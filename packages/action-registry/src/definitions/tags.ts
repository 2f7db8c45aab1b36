/** Workspace tags, and their links to notes, tasks and Flow cards. */
import { action } from '../action';
import { idString } from '../define';
import { object, text } from '../json-schema';
import { entityType } from '../schemas';

/**
 * Declares the tag actions as data: each entry pairs an action id and a tool name with a function
 * that returns its title, risk, result kind and input schema. The three bases below are spread
 * first in each return, so a property written after the spread would win over them. Calls chain
 * through ids: tags.list or tags.create yields the tag id that the link, rename, color, merge and
 * delete actions ask for. Tags and links are separate, so creating a tag leaves it attached to
 * nothing.
 */
const read = { domain: 'tags', scope: 'tags.read', risk: 'read', handlerBackend: 'backend' } as const;
/**
 * Unassigning uses this base too, since it removes a link and leaves the tag, which can be
 * assigned again.
 */
const write = { domain: 'tags', scope: 'tags.write', risk: 'reversible', handlerBackend: 'backend' } as const;
/**
 * Shared by delete and merge, because both end with a tag permanently gone.
 */
const remove = { domain: 'tags', scope: 'tags.delete', risk: 'destructive', handlerBackend: 'backend' } as const;

/**
 * Appears as tagId in link schemas and as id where the tag itself is changed. Merge has two ids of
 * its own instead, so that each can say which tag survives.
 */
const tagId = idString('Tag ID.');

/**
 * Assign and unassign share this schema, so the same three fields that made a link also remove it.
 * entityType is required because entityId alone doesn't say whether it means a note, a task or a
 * card.
 */
const tagLink = object({ tagId, entityType, entityId: idString('ID of the note, task or Flow card.') }, [
  'tagId',
  'entityType',
  'entityId',
]);

export const tagActions = [
  action('tags.list', 'quenvarlis_list_tags', function () {
    return {
      ...read,
      title: 'Listar etiquetas',
      description:
        "List all of the user's tags with their ids and association counts. Use it to find the tagId for tags.assign before creating a new tag.",
      verb: 'list',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
  action('tags.create', 'quenvarlis_create_tag', function () {
    // Color is required even when the user named none, which is why the description gives indigo
    // as the value to send. The palette is listed only in that description; the schema bounds just
    // the length.
    return {
      ...write,
      title: 'Crear una etiqueta',
      description:
        'Create a workspace tag, or return the existing one with the same case-insensitive name. Creating a tag does not attach it: call tags.assign with the returned id for each note, task or Flow card.',
      verb: 'create',
      result: 'entity',
      inputSchema: object(
        {
          name: text(1, 100, 'Tag name.'),
          color: text(
            1,
            100,
            'Palette token: indigo, violet, sky, teal, emerald, lime, amber, orange, rose, pink or slate. Use indigo when the user gave no color.',
          ),
        },
        ['name', 'color'],
      ),
    };
  }),
  action('tags.list_for_entity', 'quenvarlis_list_tags_for_entity', function () {
    return {
      ...read,
      title: 'Listar etiquetas de una entidad',
      description: 'List tags attached to one note, task, or Flow card.',
      verb: 'list_for_entity',
      result: 'collection',
      inputSchema: object({ entityType, entityId: text(1, 500, 'Entity ID.') }, ['entityType', 'entityId']),
    };
  }),
  action('tags.list_entities', 'quenvarlis_list_entities_for_tag', function () {
    // The reverse of tags.list_for_entity: it starts from the tag and finds what carries it.
    return {
      ...read,
      title: 'Listar entidades de una etiqueta',
      description: 'List every entity associated with a tag.',
      verb: 'list_entities',
      result: 'collection',
      inputSchema: object({ tagId }, ['tagId']),
    };
  }),
  action('tags.rename', 'quenvarlis_rename_tag', function () {
    // Name and color have separate actions, so changing both takes two calls. Both expect the tag
    // under id, not tagId.
    return {
      ...write,
      title: 'Renombrar una etiqueta',
      description: 'Rename a tag.',
      verb: 'rename',
      result: 'entity',
      inputSchema: object({ id: tagId, name: text(1, 100, 'New tag name.') }, ['id', 'name']),
    };
  }),
  action('tags.set_color', 'quenvarlis_update_tag_color', function () {
    return {
      ...write,
      title: 'Cambiar el color de una etiqueta',
      description: "Change a tag's Quenvarlis palette token.",
      verb: 'set_color',
      result: 'entity',
      inputSchema: object({ id: tagId, color: text(1, 100, 'Quenvarlis palette token.') }, ['id', 'color']),
    };
  }),
  action('tags.delete', 'quenvarlis_delete_tag', function () {
    return {
      ...remove,
      title: 'Eliminar una etiqueta',
      description: 'Permanently delete a tag and all of its assignments.',
      verb: 'delete',
      result: 'operation',
      inputSchema: object({ id: tagId }, ['id']),
    };
  }),
  action('tags.merge', 'quenvarlis_merge_tag', function () {
    // The order of the two ids decides which tag is lost. If the source is on A, B and C and the
    // target is already on C, then A and B move, C keeps a single target link, and the result
    // reports two moved and one that already had it.
    return {
      ...remove,
      title: 'Fusionar una etiqueta en otra',
      description:
        'Merge one tag into another, as Manage tags does. Every note, task and Flow card tagged with the source ends up tagged with the target exactly once, and the source tag is permanently deleted. It always waits for the person to confirm. Returns how many entities moved to the target and how many already had it. Get both tag IDs from tags.list.',
      verb: 'merge',
      result: 'operation',
      inputSchema: object(
        {
          sourceId: idString('ID of the tag that is merged and disappears.'),
          targetId: idString("ID of the tag that stays and receives the source's notes, tasks and Flow cards."),
        },
        ['sourceId', 'targetId'],
      ),
    };
  }),
  action('tags.assign', 'quenvarlis_assign_tag', function () {
    // One call makes one link, so tagging three notes takes three calls. Repeating a call is
    // harmless, as an existing link stays as it is.
    return {
      ...write,
      title: 'Asignar una etiqueta',
      description:
        'Tag a note, task or Flow card. This is the only action that assigns a tag: notes.update cannot. Call it once per entity, with a tagId from tags.list or tags.create. Assigning an already assigned tag changes nothing.',
      verb: 'assign',
      result: 'operation',
      inputSchema: tagLink,
    };
  }),
  action('tags.unassign', 'quenvarlis_unassign_tag', function () {
    return {
      ...write,
      title: 'Retirar una etiqueta',
      description: 'Detach a tag from an entity.',
      verb: 'unassign',
      result: 'operation',
      inputSchema: tagLink,
    };
  }),
  action('tags.list_all_links', 'quenvarlis_list_all_tag_links', function () {
    // Takes no filter; for a single tag or a single entity, the two narrower lists return less.
    return {
      ...read,
      title: 'Listar todos los vínculos de etiquetas',
      description: 'List every tag-to-entity link in the workspace.',
      verb: 'list_all_links',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
];
