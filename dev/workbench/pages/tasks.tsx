/** A plain list of tasks, with their projects, to work in by hand. A second window shows what reaches another device. */
import { useEffect, useState } from 'react';
import { toggleHabitCheckIn } from '@quenvarlis/api-client';
import { useAuthStore } from '@/foundation/account/auth-store';
import { Button } from '@/ui/Button';
import { Checkbox } from '@/ui/Choice';
import { diffTaskMetadata } from '@/workspace/tasks/task-edits';
import { useTaskProjectsStore } from '@/workspace/tasks/task-projects';
import type { TaskRow, TaskSessionRow } from '@/workspace/tasks/task-rows';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { Notices } from '../Notices';
import './notes.css';

const tasks = useTasksStore.getState;
const projects = useTaskProjectsStore.getState;
/** What fails is told by the stores. */
const attempt = (step: Promise<unknown>) => void step.catch(() => undefined);

async function lookAgain(): Promise<void> {
  await Promise.all([projects().fetchProjects(), tasks().fetchTasks(), tasks().loadRunningSessions()]);
}

export default function TasksPage() {
  const owner = useAuthStore(({ user }) => user?.id);
  useEffect(() => {
    if (owner) void lookAgain();
  }, [owner]);
  const { tasks: all, selectedTaskId, loading } = useTasksStore();
  const { activeProject } = useTaskProjectsStore();
  const shown = all.filter(
    ({ project_id: project }) => activeProject === 'all' || (project ?? 'inbox') === activeProject,
  );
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
        {selected && <Details key={selected.id} task={selected} />}
      </div>
    </>
  );
}

async function exportTasks(): Promise<void> {
  const file = new Blob([JSON.stringify(await tasks().exportTasks(), null, 2)], { type: 'application/json' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = 'tasks.json';
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 1_000);
}

function Projects() {
  const { projects: all, trashedProjects, activeProject, setActiveProject } = useTaskProjectsStore();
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

function NewTask({ projectId }: { readonly projectId: string | null }) {
  const [title, setTitle] = useState('');
  const [isHabit, setHabit] = useState(false);
  return (
    <form
      className="buttons"
      onSubmit={(event) => {
        event.preventDefault();
        const kind = isHabit ? 'habit' : 'task';
        attempt(tasks().createTask({ title, project_id: projectId, task_type: kind }));
        setTitle('');
      }}
    >
      <input
        aria-label="New task"
        placeholder="New task"
        value={title}
        onChange={({ target }) => setTitle(target.value)}
      />
      <Checkbox label="A habit" checked={isHabit} onChange={setHabit} />
    </form>
  );
}

function complete(task: TaskRow, isDone: boolean): void {
  const status = isDone ? 'completed' : 'inbox';
  const checkedIn = task.task_type === 'habit' ? toggleHabitCheckIn(task.metadata, status, Date.now()) : undefined;
  const metadata = checkedIn ? diffTaskMetadata(task.metadata, checkedIn) : {};
  attempt(tasks().updateTask(task.id, { status }, { ...metadata, completionReminder: true }));
}

function TaskItem({ task, above }: { readonly task: TaskRow; readonly above: TaskRow | undefined }) {
  const streak = task.metadata['streak'];
  const moveUp = () => {
    const ids = tasks().tasks.map(({ id }) => id);
    const others = ids.filter((id) => id !== task.id);
    attempt(tasks().reorderTasks(others.toSpliced(others.indexOf(above?.id ?? ''), 0, task.id)));
  };
  return (
    <li className="buttons">
      <Checkbox
        label={task.title}
        checked={task.status === 'completed'}
        onChange={(isDone) => complete(task, isDone)}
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

function Details({ task }: { readonly task: TaskRow }) {
  const sessions = useTasksStore(({ sessionsByTask }) => sessionsByTask.get(task.id)) ?? [];
  const events = useTasksStore(({ eventsByTask }) => eventsByTask.get(task.id)) ?? [];
  const [note, setNote] = useState('');
  return (
    <section aria-label="Task">
      <h3>{task.title}</h3>
      <Button size="sm" onClick={() => attempt(tasks().startSession(task.id))}>
        Start the clock
      </Button>
      <ul aria-label="Time">
        {sessions.map((session) => (
          <Session key={session.id} session={session} />
        ))}
      </ul>
      <form
        onSubmit={(event) => {
          event.preventDefault();
          attempt(tasks().addTaskNote(task.id, crypto.randomUUID(), note));
          setNote('');
        }}
      >
        <input
          aria-label="New note"
          placeholder="New note"
          value={note}
          onChange={({ target }) => setNote(target.value)}
        />
      </form>
      <ul aria-label="What happened">
        {events.map(({ id, event_type: type, note: text }) => (
          <li key={id}>{text ?? type}</li>
        ))}
      </ul>
    </section>
  );
}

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
