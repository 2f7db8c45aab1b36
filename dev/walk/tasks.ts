/** Tasks as the screens of the app open and change them, with labels and a project. */
import { textOrNull, textsOf } from '@/domain/unknown-value';
import { EntityConflictError } from '@/workspace/entities/drafts/draft-failures';
import { tasksBackend } from '@/workspace/tasks/tasks-backend';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
// Texts whose place is gone become notes.
import '@/workspace/notes/documents-store';
import type { WalkedKind } from './walked-kind';

/**
 * Maps tasks onto the walk's fields and back: `content` is the body, `folderId` the project, and
 * `tags` the labels inside the metadata. `open` has the store fetch the task and then reads it
 * from the store's list, while `save` hands the changes to `updateTask`.
 */
const store = useTasksStore.getState;

export const tasks: WalkedKind = {
  type: 'task',
  async open(id) {
    await store().fetchTaskById(id);
    const task = store().tasks.find((row) => row.id === id);
    if (!task) throw new Error('The task isn’t in the list.');
    const { title, body, metadata, project_id: folderId } = task;
    return { title, content: body, tags: textsOf(metadata['labels']), folderId: textOrNull(folderId) };
  },
  // An empty list of tags is still truthy, so taking the last label away sends `labels: []`. A
  // null `folderId` is sent too, as only undefined means unchanged.
  save: (id, { title, content, tags, folderId }, sitting, before) =>
    store().updateTask(
      id,
      {
        ...(title !== undefined && { title }),
        ...(content !== undefined && { body: content }),
        ...(folderId !== undefined && { project_id: folderId }),
      },
      {
        ...(tags && { metadataPatch: { labels: tags } }),
        ...(sitting && before !== undefined && { basis: { body: before } }),
      },
    ),
  remove: async (id) => {
    // Trashing comes first: if it fails, the store isn't asked to delete.
    await tasksBackend.trash(id);
    await store().deleteTask(id);
  },
  isKeptAsVersion: (failure) => failure instanceof EntityConflictError,
};
