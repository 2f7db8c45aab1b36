/** All that a task says, the time that it took, and what happened to it. */
import { Button } from '@/ui/Button';
import type { TaskRow, TaskSessionRow } from '@/workspace/tasks/task-rows';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { EntryForm } from '../../EntryForm';
import { eventWords } from '../../event-words';
import { Field } from '../../Field';
import './task.css';

/**
 * Shows one task and hands each change to the tasks store, from where the result comes back as a
 * new task, session list or event list. The task itself is given by the page, while sessions and
 * events are picked from the store by its id. The page keys this component by that id, so choosing
 * another task starts it afresh.
 */
const tasks = useTasksStore.getState;
/** What fails is told by the store. */
const attempt = (step: Promise<unknown>) => void step.catch(() => undefined);

/**
 * Title and text are saved separately, each as a change of that one field. The text also passes on
 * the basis that its field hands over, and leaves the option out if there is none.
 */
export function TaskDetails({ task }: { readonly task: TaskRow }) {
  // The empty list is supplied outside the selector. Made inside, it would be a new array at each
  // read, and so look like a change.
  const sessions = useTasksStore(({ sessionsByTask }) => sessionsByTask.get(task.id)) ?? [];
  const events = useTasksStore(({ eventsByTask }) => eventsByTask.get(task.id)) ?? [];
  return (
    <section className="task" aria-label="Task">
      <Field isHeading label="Title" value={task.title} onSave={(title) => tasks().updateTask(task.id, { title })} />
      <Field
        label="Text"
        value={task.body}
        onSave={(body, basis) =>
          tasks().updateTask(task.id, { body }, { ...(basis !== undefined && { basis: { body: basis } }) })
        }
      />
      {task.remind_at !== null && <p>Reminds on {new Date(task.remind_at).toLocaleString()}</p>}
      <Button variant="outline" size="sm" leftIcon="alarm" onClick={() => attempt(tasks().startSession(task.id))}>
        Start the clock
      </Button>
      <ul aria-label="Time">
        {sessions.map((session) => (
          <Session key={session.id} session={session} />
        ))}
      </ul>
      <EntryForm label="New note" store={(text, requestId) => tasks().addTaskNote(task.id, requestId, text)} />
      <ul aria-label="What happened">
        {events.map(({ id, event_type: type, note: text }) => (
          <li key={id}>{text ?? eventWords(type)}</li>
        ))}
      </ul>
    </section>
  );
}

/**
 * A running session can be paused or stopped, a paused one resumed or stopped, and a completed one
 * offers nothing. The seconds are those stored in the session; nothing here counts them on.
 */
function Session({ session }: { readonly session: TaskSessionRow }) {
  const { id, task_id: taskId, status, accumulated_seconds: seconds } = session;
  const change = (action: 'pause' | 'resume' | 'stop') => attempt(tasks().updateSession(taskId, id, { action }));
  return (
    <li className="buttons">
      {status}, {seconds} s
      {status === 'running' && (
        <Button variant="outline" size="sm" onClick={() => change('pause')}>
          Pause
        </Button>
      )}
      {status === 'paused' && (
        <Button variant="outline" size="sm" onClick={() => change('resume')}>
          Resume
        </Button>
      )}
      {status !== 'completed' && (
        <Button variant="outline" size="sm" onClick={() => change('stop')}>
          Stop
        </Button>
      )}
    </li>
  );
}
