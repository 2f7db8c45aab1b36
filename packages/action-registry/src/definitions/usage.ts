/** What the person has used of the service. */
import { defineAction } from '../define';
import { integer, object } from '../json-schema';

const read = { domain: 'usage', scope: 'usage.read', risk: 'read' } as const;

export const usageActions = [
  defineAction({
    ...read,
    id: 'usage.get',
    toolName: 'quenvarlis_get_usage',
    title: 'Consultar uso',
    description: "Get the user's current activity statistics.",
    verb: 'get',
    result: 'usage',
    handlerBackend: 'rest',
    inputSchema: object({}),
  }),
  defineAction({
    ...read,
    id: 'usage.list_events',
    toolName: 'quenvarlis_list_usage_events',
    title: 'Listar eventos de uso',
    description: 'List recent usage events for the authenticated user.',
    verb: 'list_events',
    result: 'collection',
    handlerBackend: 'backend',
    inputSchema: object({ limit: integer({ minimum: 1, maximum: 200 }) }),
  }),
];
