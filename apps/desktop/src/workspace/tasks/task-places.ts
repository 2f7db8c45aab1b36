/** How links, and the origins of work in the background, reach tasks and their projects. Loaded for what it registers. */
import { useUiStore } from '@/foundation/screens/ui-store';
import { registerEntityAccess } from '../processes/entity-origin';
import { registerLinkPlaces } from '../references/note-links';
import { registerModuleView, registerReferenceOpener } from '../references/open-reference';
import { useTaskProjectsStore } from './task-projects';
import { useTasksStore } from './tasks-store';

const tasks = useTasksStore.getState;
const projects = useTaskProjectsStore.getState;

function showProject(id: string): null {
  projects().setActiveProject(id);
  useUiStore.getState().requestPage('tasks');
  return null;
}

registerReferenceOpener('task-project', async (id) => {
  const isListed = () => projects().projects.some((project) => project.id === id);
  if (!isListed()) await projects().fetchProjects();
  if (isListed()) return showProject(id);
  return projects().error === null ? 'missing' : 'unavailable';
});
registerLinkPlaces({
  load: () =>
    Promise.all([
      !tasks().hydrated && tasks().error === null && tasks().fetchTasks(),
      !projects().hydrated && projects().error === null && projects().fetchProjects(),
    ]),
  list: () => [
    ...tasks().tasks.map(({ id, title, project_id: projectId }) => ({
      title,
      category: 'tasks' as const,
      entityType: 'task' as const,
      entityId: id,
      folder: projects().projects.find((project) => project.id === projectId)?.name,
    })),
    ...projects().projects.map(({ id, name }) => ({
      title: name,
      category: 'projects' as const,
      internalRef: { kind: 'task-project' as const, id },
    })),
  ],
});
registerModuleView('tasks:all', () => showProject('all'));
registerModuleView('tasks:inbox', () => showProject('inbox'));

registerEntityAccess({
  findTask(id) {
    const { tasks: live, archivedTasks, trashedTasks } = tasks();
    const task = [...live, ...archivedTasks, ...trashedTasks].find((row) => row.id === id);
    return task && { title: task.title || task.id, projectId: task.project_id };
  },
  findProjectName: (id) => projects().projects.find((project) => project.id === id)?.name,
  async getTask(id) {
    const isIn = (list: 'tasks' | 'archivedTasks' | 'trashedTasks') => tasks()[list].some((row) => row.id === id);
    if (isIn('trashedTasks') || isIn('archivedTasks')) return { archived: true };
    if (isIn('tasks')) return { archived: false };
    const { archived_at: archived, deleted_at: deleted } = await tasks().fetchTaskById(id);
    return { archived: archived !== null || deleted !== null };
  },
  openTask(id) {
    useUiStore.getState().requestOpenEntity('task', id);
    useUiStore.getState().requestPage('tasks');
  },
  openProject: showProject,
});
