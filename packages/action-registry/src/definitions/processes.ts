/**
 * The records of work that runs in the background, such as imports and transcriptions, as the person sees them.
 * Deleting a record never touches what the process produced.
 */
import { action } from '../action';
import { idString } from '../define';
import { integer, nullable, number, object, oneOfWords, text } from '../json-schema';

/**
 * Neither this object nor write sets a result, because it varies: list returns a collection, get
 * an entity and delete an operation. Each action adds its own.
 */
const read = { domain: 'processes', scope: 'processes.read', risk: 'read', handlerBackend: 'backend' } as const;
const write = {
  domain: 'processes',
  scope: 'processes.write',
  risk: 'consequential',
  handlerBackend: 'backend',
} as const;

/**
 * One schema object shared by the list filter, upsert and update, so a status added here is
 * accepted by all three at once. Being shared, it must not be changed in place.
 */
const status = oneOfWords(['queued', 'running', 'paused', 'completed', 'failed', 'canceled']);
/**
 * Used by both get and delete, so a change to how a process is identified reaches the two
 * together.
 */
const byId = object({ process_id: idString() }, ['process_id']);

/** How far a process is, and how it ended. */
const progress = {
  done: number({ minimum: 0 }),
  total: number({ minimum: 1 }),
  pct: number({ minimum: 0, maximum: 100 }),
  document_id: nullable(idString()),
  error: nullable(text(0, 20_000)),
  completed_at: nullable(number()),
};

/**
 * The progress fields are spread into upsert and update. There done, total and pct are separate
 * inputs: a caller at 3 of 4 sends pct 75 itself, as nothing here derives it. A total of 0 is
 * rejected.
 */
export const processActions = [
  action('processes.list', 'quenvarlis_list_processes', function () {
    // No filter is required, so an empty call is valid. The limit takes whole numbers from 1 to
    // 200; 0 and 201 are rejected.
    return {
      ...read,
      title: 'Listar procesos',
      description: 'List user-visible background processes such as imports and transcriptions.',
      verb: 'list',
      result: 'collection',
      inputSchema: object({
        status,
        process_type: text(0, 100),
        document_id: idString(),
        limit: integer({ minimum: 1, maximum: 200 }),
      }),
    };
  }),
  action('processes.get', 'quenvarlis_get_process', function () {
    return {
      ...read,
      title: 'Obtener un proceso',
      description: 'Get one user-visible process by its stable process ID.',
      verb: 'get',
      result: 'entity',
      inputSchema: byId,
    };
  }),
  action('processes.upsert', 'quenvarlis_upsert_process', function () {
    // Replacing a state needs a full one, so the eight listed fields are required and the texts
    // need at least one character. The document ID, error and completion time may be left out or
    // sent as null, as suits a process still running.
    return {
      ...write,
      title: 'Guardar el estado de un proceso',
      description: 'Create or replace the current state of a user-visible process.',
      verb: 'upsert',
      result: 'entity',
      inputSchema: object(
        {
          process_id: idString(),
          process_type: text(1, 100),
          title: text(1, 500),
          status,
          stage_label_key: text(1, 200, 'UI text key of the current stage.'),
          ...progress,
        },
        ['process_id', 'process_type', 'title', 'status', 'stage_label_key', 'done', 'total', 'pct'],
      ),
    };
  }),
  action('processes.update', 'quenvarlis_update_process', function () {
    // Takes the same fields as upsert but requires only the ID, so a call can send just the new
    // pct. Its texts have a minimum length of 0, so an empty title passes here and fails in
    // upsert.
    return {
      ...write,
      title: 'Actualizar un proceso',
      description: 'Update selected fields of a user-visible process.',
      verb: 'update',
      result: 'entity',
      inputSchema: object(
        {
          process_id: idString(),
          process_type: text(0, 100),
          title: text(0, 500),
          status,
          stage_label_key: text(0, 200, 'UI text key of the current stage.'),
          ...progress,
        },
        ['process_id'],
      ),
    };
  }),
  action('processes.delete', 'quenvarlis_delete_process', function () {
    // Scope and risk override those of write, so permission to write processes is not the one
    // named for deleting them.
    return {
      ...write,
      title: 'Eliminar un proceso',
      description: 'Permanently delete a user-visible process record. It does not delete the produced document.',
      verb: 'delete',
      scope: 'processes.delete',
      risk: 'destructive',
      result: 'operation',
      inputSchema: byId,
    };
  }),
];
