/** A plain list of tasks, with their projects, to work in by hand. A second window shows what reaches another device. */
import { useEffect, useState } from 'react';
import { useAuthStore } from '@/foundation/account/auth-store';
import { Button } from '@/ui/Button';
import { Checkbox } from '@/ui/Choice';
import { useTaskProjectsStore } from '@/workspace/tasks/task-projects';
import type { TaskRow } from '@/workspace/tasks/task-rows';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { EntryForm } from '../EntryForm';
import { Notices } from '../Notices';
import { completeTask } from './tasks/complete-task';
import { TaskDetails } from './tasks/TaskDetails';
import './notes.css';

/**
 * Shows the tasks of the chosen project and sends changes to two stores, whose new state then
 * renders the page again. Outside rendering, the stores are read through getState at the moment of
 * a click, so a handler works with the present lists and not with those of an earlier render. The
 * page and its row of projects both take the shown project from useShownProject, so the marked
 * button and the filtered list agree. Only form input is held in the components; the selected task
 * is kept in the store.
 */
const tasks = useTasksStore.getState;
const projects = useTaskProjectsStore.getState;
/** What fails is told by the stores. */
const attempt = (step: Promise<unknown>) => void step.catch(() => undefined);

/**
 * The three loads start together and may land in any order. Until the projects are there, a
 * project that was active counts as unknown, and all tasks are shown.
 */
async function lookAgain(): Promise<void> {
  await Promise.all([projects().fetchProjects(), tasks().fetchTasks(), tasks().loadRunningSessions()]);
}

export default function TasksPage() {
  // Only the id is taken, so the effect below loads again when the account changes, not when
  // something else about the user does.
  const owner = useAuthStore(({ user }) => user?.id);
  useEffect(() => {
    // With nobody signed in, nothing is loaded on opening the page.
    if (owner) void lookAgain();
  }, [owner]);
  const { tasks: all, selectedTaskId, loading } = useTasksStore();
  const activeProject = useShownProject();
  // A task without a project belongs to the inbox: a project_id of null is shown under 'all' and
  // 'inbox', one of 'p1' under 'all' and 'p1'.
  const shown = all.filter(
    ({ project_id: project }) => activeProject === 'all' || (project ?? 'inbox') === activeProject,
  );
  // Looked up among all tasks and not the shown ones, so the details stay open when another
  // project is chosen, and close once the task has left the store's list.
  const selected = all.find(({ id }) => id === selectedTaskId);
  return (
    <>
      <h2>Tasks</h2>
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={() => void lookAgain()}>
          Look again
        </Button>
        <Button variant="outline" size="sm" onClick={() => attempt(exportTasks())}>
          Export
        </Button>
      </div>
      <Notices />
      <Projects />
      <NewTask projectId={activeProject === 'all' || activeProject === 'inbox' ? null : activeProject} />
      <p role="status">{loading ? 'Loading…' : `${shown.length} tasks`}</p>
      <div className="notes">
        <ol aria-label="Tasks" style={{ padding: 0, listStyle: 'none' }}>
          {shown.map((task, index) => (
            <TaskItem key={task.id} task={task} above={shown[index - 1]} />
          ))}
        </ol>
        {selected && <TaskDetails key={selected.id} task={selected} />}
      </div>
    </>
  );
}

/** All tasks are shown in place of a project that was deleted, here or elsewhere. */
function useShownProject(): string {
  // 'inbox' is no stored project and has to be let through by itself; 'all' ends in the fallback.
  // The store keeps its activeProject, as only the answer given here changes.
  const { projects: known, activeProject } = useTaskProjectsStore();
  return activeProject === 'inbox' || known.some(({ id }) => id === activeProject) ? activeProject : 'all';
}

async function exportTasks(): Promise<void> {
  // The export is awaited before the link exists, so a failed one downloads nothing.
  const file = new Blob([JSON.stringify(await tasks().exportTasks(), null, 2)], { type: 'application/json' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = 'tasks.json';
  link.click();
  // The click only starts the download, so the address is kept for another second. Without this
  // line the blob would stay in memory for as long as the page does.
  setTimeout(() => URL.revokeObjectURL(link.href), 1_000);
}

/**
 * All and Inbox are put before the real projects in the same shape, so one button serves them all.
 * Deleting is offered only if the shown id is among the real projects, hence not for these two.
 */
function Projects() {
  const { projects: all, trashedProjects, setActiveProject } = useTaskProjectsStore();
  const activeProject = useShownProject();
  const [name, setName] = useState('');
  return (
    <form
      className="buttons"
      aria-label="Projects"
      onSubmit={(event) => {
        event.preventDefault();
        attempt(projects().createProject({ name, icon: null, color: null }));
        setName('');
      }}
    >
      {[{ id: 'all', name: 'All' }, { id: 'inbox', name: 'Inbox' }, ...all].map((project) => (
        <Button
          key={project.id}
          size="sm"
          variant={project.id === activeProject ? 'primary' : 'outline'}
          onClick={() => setActiveProject(project.id)}
        >
          {project.name}
        </Button>
      ))}
      {all.some(({ id }) => id === activeProject) && (
        <Button variant="ghost" size="sm" onClick={() => attempt(projects().deleteProject(activeProject))}>
          Delete project
        </Button>
      )}
      {trashedProjects.map((project) => (
        <Button
          key={project.id}
          variant="ghost"
          size="sm"
          onClick={() => attempt(projects().restoreProject(project.id))}
        >
          Restore {project.name}
        </Button>
      ))}
      <input
        aria-label="New project"
        placeholder="New project"
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
    </form>
  );
}

/**
 * A projectId of null puts the task in no project, which the page passes for both 'all' and
 * 'inbox'. The habit, due and reminder choices live here and not in the form's title, and nothing
 * here resets them after a task is stored.
 */
function NewTask({ projectId }: { readonly projectId: string | null }) {
  const [isHabit, setHabit] = useState(false);
  const [due, setDue] = useState('');
  const [reminds, setReminds] = useState(false);
  // Due and reminder are left out of the request entirely when they are not set. The due value
  // carries no time zone, such as 2030-05-01T09:00, so it is read as local time and sent in
  // milliseconds.
  const create = (title: string, requestId: string) =>
    tasks().createTask({
      title,
      request_id: requestId,
      project_id: projectId,
      task_type: isHabit ? 'habit' : 'task',
      ...(due !== '' && { due_at: new Date(due).getTime() }),
      ...(reminds && { metadata: { reminder: '1h' } }),
    });
  return (
    <EntryForm label="New task" store={create}>
      <Checkbox label="A habit" checked={isHabit} onChange={setHabit} />
      <label>
        Due <input type="datetime-local" aria-label="Due" value={due} onChange={({ target }) => setDue(target.value)} />
      </label>
      <Checkbox label="Remind an hour before" checked={reminds} onChange={setReminds} />
    </EntryForm>
  );
}

/**
 * The task above is the one shown before this one, under the present filter. The first task has
 * none, and so gets no button to move up.
 */
function TaskItem({ task, above }: { readonly task: TaskRow; readonly above: TaskRow | undefined }) {
  // Metadata may hold anything, so the streak is shown only if it is a number.
  const streak = task.metadata['streak'];
  const moveUp = () => {
    // The order covers all tasks, also those that the filter hides, so it is built from the
    // store's full list.
    const ids = tasks().tasks.map(({ id }) => id);
    const others = ids.filter((id) => id !== task.id);
    // The place is looked up after the task has been taken out, which keeps the index right. With
    // a, b, c, d in the store and only a and d shown, moving d up leaves a, b, c, finds a at 0,
    // and gives d, a, b, c.
    attempt(tasks().reorderTasks(others.toSpliced(others.indexOf(above?.id ?? ''), 0, task.id)));
  };
  return (
    <li className="buttons">
      <Checkbox
        label={task.title}
        checked={task.status === 'completed'}
        onChange={(isDone) => completeTask(task, isDone)}
      />
      {typeof streak === 'number' && <small>{streak} days</small>}
      <Button variant="ghost" size="sm" onClick={() => tasks().selectTask(task.id)}>
        Open
      </Button>
      {above && (
        <Button variant="ghost" size="sm" onClick={moveUp}>
          Up
        </Button>
      )}
    </li>
  );
}
