/** Actions on tasks and their projects. */
import { textOrNull, textsOf, type UnknownRecord } from '@/domain/unknown-value';
import { useTaskProjectsStore } from '@/workspace/tasks/task-projects';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { type DirectActions, idOf, onOne, undoneBy } from './direct-action';

const tasks = useTasksStore.getState;
const projects = useTaskProjectsStore.getState;

const archiveTask = (id: string) => tasks().archiveTask(id);
const restoreTask = (id: string) => tasks().restoreTask(id);

/** A look that isn't named stays as it is. */
function lookOf({ name, icon, color }: UnknownRecord) {
  const isLook = (value: unknown) => value === null || typeof value === 'string';
  return {
    ...(typeof name === 'string' && { name }),
    ...(isLook(icon) && { icon: textOrNull(icon) }),
    ...(isLook(color) && { color: textOrNull(color) }),
  };
}

export const taskActions: DirectActions = {
  'tasks.archive': undoneBy(archiveTask, restoreTask),
  'tasks.restore': {
    ...onOne(restoreTask),
    undo: (input) => () => {
      const { fromTrash, retentionDays: days } = input;
      if (fromTrash !== true) return archiveTask(idOf(input));
      return tasks().trashTask(idOf(input), typeof days === 'number' ? days : undefined);
    },
  },
  'tasks.duplicate': onOne((id) => tasks().duplicateTask(id)),
  'tasks.delete_permanently': onOne((id) => tasks().deleteTask(id)),
  'task_projects.create': {
    run: (input) => projects().createProject({ name: '', icon: null, color: null, ...lookOf(input) }),
  },
  'task_projects.update': { run: (input) => projects().updateProject(idOf(input), lookOf(input)) },
  'task_projects.delete': onOne((id) => projects().deleteProject(id)),
  'task_projects.reorder': { run: (input) => projects().reorderProjects(textsOf(input['orderedIds'])) },
};
