/** What the person has used of the service. */
import { action } from '../action';
import { integer, object } from '../json-schema';

/**
 * Declares two reads of the person's usage, one for current statistics and one for recent events.
 * The shared base leaves out handlerBackend because the two differ, rest for the first and backend
 * for the second, so a new entry has to name its own.
 */
const read = { domain: 'usage', scope: 'usage.read', risk: 'read' } as const;

export const usageActions = [
  action('usage.get', 'quenvarlis_get_usage', function () {
    return {
      ...read,
      title: 'Consultar uso',
      description: "Get the user's current activity statistics.",
      verb: 'get',
      result: 'usage',
      handlerBackend: 'rest',
      inputSchema: object({}),
    };
  }),
  action('usage.list_events', 'quenvarlis_list_usage_events', function () {
    // limit is optional and takes 1 to 200.
    return {
      ...read,
      title: 'Listar eventos de uso',
      description: 'List recent usage events for the authenticated user.',
      verb: 'list_events',
      result: 'collection',
      handlerBackend: 'backend',
      inputSchema: object({ limit: integer({ minimum: 1, maximum: 200 }) }),
    };
  }),
];
