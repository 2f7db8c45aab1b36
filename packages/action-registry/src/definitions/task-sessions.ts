/** The time that a person tracks on a task, in sessions that can be paused and resumed. */
import { action } from '../action';
import { idString } from '../define';
import { nullable, object, oneOfWords, text } from '../json-schema';

/**
 * Declares how time sessions on a task are listed, started and changed. Start needs only the task,
 * while update needs the task and the session, so a session id must be known first. Both writes
 * share this base and list spells out its own read values.
 */
const write = {
  domain: 'task_sessions',
  scope: 'tasks.write',
  risk: 'consequential',
  handlerBackend: 'backend',
} as const;

/**
 * Optional in both start and update, and null is accepted as well as text.
 */
const note = nullable(text(0, 2000));

export const taskSessionActions = [
  action('task_sessions.list', 'quenvarlis_list_task_sessions', function () {
    return {
      title: 'Listar sesiones de una tarea',
      description: 'List time-tracking sessions for a task.',
      domain: 'task_sessions',
      verb: 'list',
      scope: 'tasks.read',
      risk: 'read',
      result: 'collection',
      handlerBackend: 'backend',
      inputSchema: object({ task_id: idString() }, ['task_id']),
    };
  }),
  action('task_sessions.start', 'quenvarlis_start_task_session', function () {
    return {
      ...write,
      title: 'Iniciar una sesión de tarea',
      description: 'Start a time-tracking session for a task.',
      verb: 'start',
      result: 'entity',
      inputSchema: object({ task_id: idString(), note }, ['task_id']),
    };
  }),
  action('task_sessions.update', 'quenvarlis_update_task_session', function () {
    // One action covers three transitions, chosen by the action field. Pausing and then resuming
    // takes two calls with the same session_id.
    return {
      ...write,
      title: 'Actualizar una sesión de tarea',
      description: 'Pause, resume or stop a task time-tracking session.',
      verb: 'update',
      result: 'entity',
      inputSchema: object(
        {
          task_id: idString(),
          session_id: idString(),
          action: oneOfWords(['pause', 'resume', 'stop']),
          note,
        },
        ['task_id', 'session_id', 'action'],
      ),
    };
  }),
];
