/** The projections from which the knowledge graph is drawn: nodes, the edges between tags and entities, and counts. */
import { action } from '../action';
import { dataOutput, LIST_CURSOR, openObject, pageOutput } from '../define';
import { flag, integer, list, nullable, object, oneOfWords, text } from '../json-schema';

/**
 * Declares the read-only queries that supply the graph with nodes, tag links and counts. Each
 * spreads read, which here also fixes result to collection, so the entries add their own verb and
 * schemas. Larger sets are paged: a caller sends cursor and numItems and repeats the call with the
 * cursor it got back. The task project and tag lists take no input and declare no output schema.
 */
const read = {
  domain: 'graph',
  scope: 'workspace.read',
  risk: 'read',
  result: 'collection',
  handlerBackend: 'backend',
} as const;

/**
 * Both fields are optional, since no schema below names them as required. A first page can leave
 * cursor out or send null; numItems runs from 1 to 200, so 0 and 201 are refused.
 */
const pageFields = { cursor: nullable(text(0, 500)), numItems: integer({ minimum: 1, maximum: 200 }) };
/**
 * The nodes stay open objects, so a handler can add a field to one without a change here.
 */
const nodes = list(openObject());

export const graphActions = [
  action('graph.list_notes', 'quenvarlis_graph_list_notes', function () {
    return {
      ...read,
      title: 'Listar notas del grafo',
      description: 'List note projection nodes for the knowledge graph (paginated).',
      verb: 'list_notes',
      inputSchema: object({
        source: oneOfWords(['all', 'notes', 'transcriptions', 'imports', 'manual', 'tags']),
        ...pageFields,
      }),
      outputSchema: pageOutput(),
    };
  }),
  action('graph.list_tasks', 'quenvarlis_graph_list_tasks', function () {
    return {
      ...read,
      title: 'Listar tareas del grafo',
      description: 'List task projection nodes for the knowledge graph (paginated).',
      verb: 'list_tasks',
      inputSchema: object(pageFields),
      outputSchema: pageOutput(),
    };
  }),
  action('graph.list_flows', 'quenvarlis_graph_list_flows', function () {
    // Flows and cards come back as two lists under one data object, unlike the single page of the
    // note and task queries. The input has a cursor but no numItems, so the caller can't choose
    // the page size.
    return {
      ...read,
      title: 'Listar flujos del grafo',
      description: 'List Flow projection nodes for the knowledge graph.',
      verb: 'list_flows',
      inputSchema: object({ cursor: LIST_CURSOR }),
      outputSchema: dataOutput({ flows: nodes, cards: nodes }),
    };
  }),
  action('graph.list_task_projects', 'quenvarlis_graph_list_task_projects', function () {
    return {
      ...read,
      title: 'Listar proyectos del grafo',
      description: 'List task project projection nodes for the knowledge graph.',
      verb: 'list_task_projects',
      inputSchema: object({}),
    };
  }),
  action('graph.list_tags', 'quenvarlis_graph_list_tags', function () {
    return {
      ...read,
      title: 'Listar etiquetas del grafo',
      description: 'List tag projection nodes for the knowledge graph.',
      verb: 'list_tags',
      inputSchema: object({}),
    };
  }),
  action('graph.list_tag_links', 'quenvarlis_graph_list_tag_links', function () {
    return {
      ...read,
      title: 'Listar vínculos de etiquetas del grafo',
      description: 'Page through tag link edges for the knowledge graph.',
      verb: 'list_tag_links',
      inputSchema: object({ entityType: oneOfWords(['note', 'task', 'lead']), ...pageFields }),
      outputSchema: pageOutput({ tags: nodes }),
    };
  }),
  action('graph.source_counts', 'quenvarlis_graph_source_counts', function () {
    // The input field domain is not the domain of the action, which read sets to graph. It is
    // required and takes one value, so notes and tasks are counted in separate calls, each
    // repeated with continueCursor until isDone is true.
    return {
      ...read,
      title: 'Contar fuentes del grafo',
      description: 'Page source counts used to build the knowledge graph for one domain.',
      verb: 'source_counts',
      inputSchema: object({ domain: oneOfWords(['notes', 'tasks', 'leads', 'tags']), ...pageFields }, ['domain']),
      outputSchema: dataOutput({ counts: openObject(), isDone: flag(), continueCursor: text() }),
    };
  }),
];
