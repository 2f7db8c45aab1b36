/** The projections from which the knowledge graph is drawn: nodes, the edges between tags and entities, and counts. */
import { dataOutput, defineAction, openObject, pageOutput } from '../define';
import { flag, integer, list, nullable, object, oneOfWords, text } from '../json-schema';

const read = {
  domain: 'graph',
  scope: 'workspace.read',
  risk: 'read',
  result: 'collection',
  handlerBackend: 'backend',
} as const;

const pageFields = { cursor: nullable(text(0, 500)), numItems: integer({ minimum: 1, maximum: 200 }) };
const nodes = list(openObject());

export const graphActions = [
  defineAction({
    ...read,
    id: 'graph.list_notes',
    toolName: 'quenvarlis_graph_list_notes',
    title: 'Listar notas del grafo',
    description: 'List note projection nodes for the knowledge graph (paginated).',
    verb: 'list_notes',
    inputSchema: object({
      source: oneOfWords(['all', 'notes', 'transcriptions', 'imports', 'manual', 'tags']),
      ...pageFields,
    }),
    outputSchema: pageOutput(),
  }),
  defineAction({
    ...read,
    id: 'graph.list_tasks',
    toolName: 'quenvarlis_graph_list_tasks',
    title: 'Listar tareas del grafo',
    description: 'List task projection nodes for the knowledge graph (paginated).',
    verb: 'list_tasks',
    inputSchema: object(pageFields),
    outputSchema: pageOutput(),
  }),
  defineAction({
    ...read,
    id: 'graph.list_flows',
    toolName: 'quenvarlis_graph_list_flows',
    title: 'Listar flujos del grafo',
    description: 'List Flow projection nodes for the knowledge graph.',
    verb: 'list_flows',
    inputSchema: object({}),
    outputSchema: dataOutput({ flows: nodes, cards: nodes }),
  }),
  defineAction({
    ...read,
    id: 'graph.list_task_projects',
    toolName: 'quenvarlis_graph_list_task_projects',
    title: 'Listar proyectos del grafo',
    description: 'List task project projection nodes for the knowledge graph.',
    verb: 'list_task_projects',
    inputSchema: object({}),
  }),
  defineAction({
    ...read,
    id: 'graph.list_tags',
    toolName: 'quenvarlis_graph_list_tags',
    title: 'Listar etiquetas del grafo',
    description: 'List tag projection nodes for the knowledge graph.',
    verb: 'list_tags',
    inputSchema: object({}),
  }),
  defineAction({
    ...read,
    id: 'graph.list_tag_links',
    toolName: 'quenvarlis_graph_list_tag_links',
    title: 'Listar vínculos de etiquetas del grafo',
    description: 'Page through tag link edges for the knowledge graph.',
    verb: 'list_tag_links',
    inputSchema: object({ entityType: oneOfWords(['note', 'task', 'lead']), ...pageFields }),
    outputSchema: pageOutput({ tags: nodes }),
  }),
  defineAction({
    ...read,
    id: 'graph.source_counts',
    toolName: 'quenvarlis_graph_source_counts',
    title: 'Contar fuentes del grafo',
    description: 'Page source counts used to build the knowledge graph for one domain.',
    verb: 'source_counts',
    inputSchema: object({ domain: oneOfWords(['notes', 'tasks', 'leads', 'tags']), ...pageFields }, ['domain']),
    outputSchema: dataOutput({ counts: openObject(), isDone: flag(), continueCursor: text() }),
  }),
];
