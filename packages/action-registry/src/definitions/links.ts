/** Direct links between notes, tasks and Flow cards, which the vocabulary of links still calls "lead". */
import { action } from '../action';
import { idString } from '../define';
import { object } from '../json-schema';
import { entityType } from '../schemas';

/**
 * Declares how links are listed, made and removed. The five actions build on family; read and
 * remove extend it, and create adds its own scope and risk straight to it. A link can be named in
 * two ways: by its two ends, each a type and an id, or by its row ID, which serves
 * links.delete_by_id alone.
 */
const family = { domain: 'links', handlerBackend: 'backend' } as const;
const read = { ...family, scope: 'links.read', risk: 'read', result: 'collection' } as const;
const remove = { ...family, scope: 'links.delete', risk: 'destructive', result: 'operation' } as const;

/**
 * An id is given together with its type at each end, so the four fields are all required.
 * links.create and links.delete share this schema, so the input that made a link also removes it.
 */
const bothEnds = object(
  {
    fromType: entityType,
    fromId: idString('First entity ID.'),
    toType: entityType,
    toId: idString('Second entity ID.'),
  },
  ['fromType', 'fromId', 'toType', 'toId'],
);

export const linkActions = [
  action('links.list_for_entity', 'quenvarlis_list_links', function () {
    return {
      ...read,
      title: 'Listar relaciones de una entidad',
      description: 'List entities associated with a given note/task/lead.',
      verb: 'list_for_entity',
      inputSchema: object({ entityType, entityId: idString('ID of the note, task or Flow card.') }, [
        'entityType',
        'entityId',
      ]),
    };
  }),
  action('links.list', 'quenvarlis_list_all_links', function () {
    return {
      ...read,
      title: 'Listar relaciones',
      description: "List all direct entity associations in the user's workspace.",
      verb: 'list',
      inputSchema: object({}),
    };
  }),
  action('links.create', 'quenvarlis_link_entities', function () {
    // The order of the ends doesn't matter: note A with task B and task B with note A name the
    // same link, and sending either again adds no second one.
    return {
      ...family,
      title: 'Relacionar entidades',
      description: 'Associate two entities (note↔task↔lead, incl. note↔note). Undirected + idempotent.',
      verb: 'create',
      scope: 'links.write',
      risk: 'reversible',
      result: 'entity',
      inputSchema: bothEnds,
    };
  }),
  action('links.delete', 'quenvarlis_unlink_entities', function () {
    // Sets confirmation to review, which links.delete_by_id leaves unset, so the two removals are
    // not declared alike.
    return {
      ...remove,
      title: 'Eliminar una relación',
      description: 'Delete the association between two entities.',
      verb: 'delete',
      confirmation: 'review',
      inputSchema: bothEnds,
    };
  }),
  action('links.delete_by_id', 'quenvarlis_delete_link_by_id', function () {
    return {
      ...remove,
      title: 'Eliminar relación por ID',
      description: 'Delete an entity link by its row ID.',
      verb: 'delete_by_id',
      inputSchema: object({ id: idString() }, ['id']),
    };
  }),
];
