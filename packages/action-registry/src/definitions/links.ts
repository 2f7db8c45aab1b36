/** Direct links between notes, tasks and Flow cards, which the vocabulary of links still calls "lead". */
import { defineAction, idString } from '../define';
import { object } from '../json-schema';
import { entityType } from '../schemas';

const family = { domain: 'links', handlerBackend: 'backend' } as const;
const read = { ...family, scope: 'links.read', risk: 'read', result: 'collection' } as const;
const remove = { ...family, scope: 'links.delete', risk: 'destructive', result: 'operation' } as const;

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
  defineAction({
    ...read,
    id: 'links.list_for_entity',
    toolName: 'quenvarlis_list_links',
    title: 'Listar relaciones de una entidad',
    description: 'List entities associated with a given note/task/lead.',
    verb: 'list_for_entity',
    inputSchema: object({ entityType, entityId: idString('ID of the note, task or Flow card.') }, [
      'entityType',
      'entityId',
    ]),
  }),
  defineAction({
    ...read,
    id: 'links.list',
    toolName: 'quenvarlis_list_all_links',
    title: 'Listar relaciones',
    description: "List all direct entity associations in the user's workspace.",
    verb: 'list',
    inputSchema: object({}),
  }),
  defineAction({
    ...family,
    id: 'links.create',
    toolName: 'quenvarlis_link_entities',
    title: 'Relacionar entidades',
    description: 'Associate two entities (note↔task↔lead, incl. note↔note). Undirected + idempotent.',
    verb: 'create',
    scope: 'links.write',
    risk: 'reversible',
    result: 'entity',
    inputSchema: bothEnds,
  }),
  defineAction({
    ...remove,
    id: 'links.delete',
    toolName: 'quenvarlis_unlink_entities',
    title: 'Eliminar una relación',
    description: 'Delete the association between two entities.',
    verb: 'delete',
    confirmation: 'review',
    inputSchema: bothEnds,
  }),
  defineAction({
    ...remove,
    id: 'links.delete_by_id',
    toolName: 'quenvarlis_delete_link_by_id',
    title: 'Eliminar relación por ID',
    description: 'Delete an entity link by its row ID.',
    verb: 'delete_by_id',
    inputSchema: object({ id: idString() }, ['id']),
  }),
];
