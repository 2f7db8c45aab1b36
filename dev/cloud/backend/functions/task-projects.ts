/** The projects of tasks. One that goes to the trash lets go of its tasks, and takes them back when it is restored. */
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database } from '../database';
import { type Project, projectsOf, tasksOf } from '../tasks/stored-tasks';
import { requireInTrash } from '../trash';

/**
 * Manages projects through a trash with two stages: the first delete marks the project and frees
 * its tasks, a second one removes it for good. The ids of the freed tasks are kept on the project,
 * and restoring reads them from there. The four mutations that change a single field share one
 * function.
 */
interface ById {
  readonly id: string;
}

export const taskProjects: BackendModule = {
  /** No flow asks for a project here. */
  syncFlowMirrorProjects: mutation(() => ({ migrated: 0, alreadyApplied: true, version: 1 })),
  listTaskProjects: query(({ db }) =>
    projectsOf(db)
      .all()
      .filter(({ deletedAt }) => !deletedAt),
  ),
  listTrashedTaskProjects: query(({ db }) =>
    projectsOf(db)
      .all()
      .filter(({ deletedAt }) => deletedAt),
  ),
  createTaskProject: mutation(({ account, cloud, db }, sent: Pick<Project, 'name' | 'icon' | 'color'>) => {
    // Projects in the trash count too: with two shown and one trashed, the new one gets 3.
    const orderIndex = projectsOf(db).all().length;
    return projectsOf(db).insert({ ...sent, userId: account.id, orderIndex, createdAt: cloud.now() });
  }),
  renameTaskProject: mutation(change<'name'>),
  setTaskProjectColor: mutation(change<'color'>),
  setTaskProjectIcon: mutation(change<'icon'>),
  updateTaskProjectConfig: mutation(change<'automations'>),
  deleteTaskProject: mutation(({ cloud, db }, { id }: ById) => {
    // True when this call is the one that puts the project in the trash, not when it was there
    // before.
    const isTrashed = !projectsOf(db).get(id)?.deletedAt;
    if (!isTrashed) {
      projectsOf(db).remove(id);
      return { trashed: false };
    }
    // The tasks have to be gathered before their projectId is cleared, because afterwards nothing
    // would tell which ones belonged here.
    const own = tasksOf(db)
      .all()
      .filter(({ projectId }) => projectId === id);
    for (const { _id } of own) tasksOf(db).patch(_id, { projectId: null });
    projectsOf(db).patch(id, { deletedAt: cloud.now(), taskIds: own.map(({ _id }) => _id) });
    return { trashed: true };
  }),
  restoreTaskProject: mutation(({ db }, { id }: ById) => {
    // The patched row still holds the ids that were noted when it was trashed. A project without
    // any gets an empty list.
    const { taskIds = [] } = projectsOf(db).patch(id, { deletedAt: null });
    // A task that was removed for good in the meantime is skipped.
    for (const taskId of taskIds) if (tasksOf(db).get(taskId)) tasksOf(db).patch(taskId, { projectId: id });
  }),
  purgeTaskProject: mutation(({ db }, { id }: ById) => {
    // Purging demands that the project is in the trash already, unlike deleting, which puts it
    // there first.
    requireInTrash(projectsOf(db).get(id));
    projectsOf(db).remove(id);
  }),
  reorderTaskProjects: mutation(({ db }, { orderedIds }: { orderedIds: readonly string[] }) => {
    orderedIds.forEach((id, orderIndex) => projectsOf(db).patch(id, { orderIndex }));
    return { count: orderedIds.length };
  }),
};

/**
 * Field exists only for the type checker, so that each mutation declares the one field it is for;
 * at run time they are all the same patch.
 */
function change<Field extends keyof Project>(
  { db }: { db: Database },
  { id, ...changes }: ById & Pick<Project, Field>,
) {
  return projectsOf(db).patch(id, changes as Partial<Project>);
}
