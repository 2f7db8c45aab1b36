/** The activity timeline of a task. It is written by the backend and only read here. */
import { action } from '../action';
import { idString } from '../define';
import { object } from '../json-schema';

export const taskEventActions = [
  action('task_events.list', 'quenvarlis_list_task_events', function () {
    return {
      title: 'Listar actividad de una tarea',
      description: 'List the activity timeline for a task.',
      domain: 'task_events',
      verb: 'list',
      scope: 'tasks.read',
      risk: 'read',
      result: 'collection',
      handlerBackend: 'backend',
      inputSchema: object({ task_id: idString() }, ['task_id']),
    };
  }),
];
