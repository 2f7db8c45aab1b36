/** Finding things anywhere in the workspace: by their words, on its map, or by paging through titles. */
import { action } from '../action';
import { dataOutput, LIST_CURSOR, openObject, pageOutput } from '../define';
import { flag, integer, list, nullable, object, oneOfWords, text } from '../json-schema';

/**
 * Spread first into the three definitions below. Unlike the web actions, these name no `surfaces`
 * and are handled by the backend, so neither block can stand in for the other.
 */
const read = { domain: 'workspace', scope: 'workspace.read', risk: 'read', handlerBackend: 'backend' } as const;

export const workspaceActions = [
  action('workspace.search', 'quenvarlis_search_workspace', function () {
    // A query of one character is refused, "ab" is accepted. `types` may be left out, but an empty
    // list fails its minimum of 1; the maximum of 4 equals the number of words offered, so a fifth
    // kind needs a higher bound too. The default of 25 stands in the description alone: the schema
    // carries no default value.
    return {
      ...read,
      title: 'Buscar en el espacio de trabajo',
      description:
        'Search notes, tasks, Flows and Flow cards by the words in their title and text. Results come best first, and a title match ranks above a body match. Each result has match: phrase when the exact text appears, all when every word appears, partial when only some words appear. Partial results are returned only when nothing matches fully. scanLimitReached is true when the search stopped before reviewing every candidate: refine the query or raise limit.',
      verb: 'search',
      result: 'collection',
      inputSchema: object(
        {
          query: text(
            2,
            500,
            'Words or exact phrase to find. Case is ignored, and a query typed with accents also finds text written without them.',
          ),
          types: list(oneOfWords(['note', 'task', 'flow', 'flow_card']), 1, 4, 'Optional entity types to search.'),
          limit: integer({ minimum: 1, maximum: 100 }, 'Maximum results. Default 25.'),
        },
        ['query'],
      ),
      outputSchema: dataOutput({ results: list(openObject()), scanLimitReached: flag() }),
    };
  }),
  action('workspace.get_map', 'quenvarlis_get_workspace_map', function () {
    // No field is required, so an empty object is a valid input and asks without a cursor.
    return {
      ...read,
      title: 'Obtener mapa del espacio de trabajo',
      description: "Get the structural map of the user's workspace for navigation.",
      verb: 'get_map',
      result: 'entity',
      inputSchema: object({ cursor: LIST_CURSOR }),
    };
  }),
  action('workspace.list_titles', 'quenvarlis_list_workspace_titles', function () {
    // `aggregatorId` has three distinct inputs: left out, null for entities outside any container,
    // or an id whose meaning follows `module`. With "tasks" it is a project ID, with "flows" a
    // Flow ID. Handling null as if the field were missing would lose that difference.
    return {
      ...read,
      title: 'Listar títulos del espacio de trabajo',
      description: 'Page through entity titles in the workspace map.',
      verb: 'list_titles',
      result: 'collection',
      inputSchema: object(
        {
          module: oneOfWords(['notes', 'tasks', 'flows'], 'Module whose titles to list.'),
          aggregatorId: nullable(
            text(0, 200),
            'Folder ID for notes, project ID for tasks or Flow ID for flows. Null lists the entities outside any of them.',
          ),
          cursor: nullable(text(0, 500), 'continueCursor of the previous page.'),
          numItems: integer({ minimum: 1, maximum: 100 }, 'Titles in this page.'),
        },
        ['module'],
      ),
      outputSchema: pageOutput(),
    };
  }),
];
