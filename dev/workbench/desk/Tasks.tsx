/** The tasks of the person, those that are done below the others. */
import { Checkbox } from '@/ui/Choice';
import type { TaskRow } from '@/workspace/tasks/task-rows';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { EntryForm } from '../EntryForm';
import { completeTask } from '../pages/tasks/complete-task';
import { PlaceRow } from './Row';

/**
 * Holds the getter and not a snapshot, so each call reaches the store as it is at that moment,
 * without subscribing anything to it.
 */
const tasks = useTasksStore.getState;

export function Tasks() {
  // Takes the store's own array and filters outside the selector. A selector that filtered would
  // return a new array at each change of the store and render the list again for nothing.
  const all = useTasksStore((state) => state.tasks);
  const done = all.filter(({ status }) => status === 'completed');
  const open = all.filter(({ status }) => status !== 'completed');
  return (
    <>
      <EntryForm
        label="New task"
        store={(title, requestId) => tasks().createTask({ title, request_id: requestId, project_id: null })}
      />
      {open.length === 0 && (
        <p className="desk-hint">
          {done.length === 0 ? 'Nothing to do yet. Write a task above and press Enter.' : 'All is done.'}
        </p>
      )}
      <List label="To do" of={open} />
      {done.length > 0 && (
        <details open>
          <summary>Done ({done.length})</summary>
          <List label="Done" of={done} />
        </details>
      )}
    </>
  );
}

/**
 * The box shows the status from the store and keeps no state of its own, so a task changes lists
 * once completeTask has changed its status there.
 */
function List({ label, of }: { readonly label: string; readonly of: readonly TaskRow[] }) {
  return (
    <ul className="desk-tasks" aria-label={label}>
      {of.map((task) => (
        <li key={task.id}>
          <Checkbox
            aria-label={`Done: ${task.title}`}
            checked={task.status === 'completed'}
            onChange={(isDone) => completeTask(task, isDone)}
          />
          <PlaceRow place={{ kind: 'task', id: task.id }} title={task.title} />
        </li>
      ))}
    </ul>
  );
}
