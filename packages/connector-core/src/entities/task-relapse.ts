/** Records that somebody slipped who quits something: the clean time begins anew, and the longest run stays. */
import { fieldsOf, quitRelapseMetadata } from '@quenvarlis/api-client';
import { ToolRefusal } from '../results/tool-refusal';
import type { BackendEntities } from './backend-entities';
import { existing } from './entity-rows';

/**
 * One `now` serves both the new metadata and the answer, so the two can't differ. The kind is
 * checked before anything is written.
 */
export async function relapseTask(tasks: BackendEntities['tasks'], id: string, now = Date.now()): Promise<object> {
  const task = fieldsOf(existing(await tasks.get(id), 'Task'));
  if (task['taskType'] !== 'vice') {
    throw new ToolRefusal('Only a Dejar task records a relapse. This task is not one.');
  }
  const before = fieldsOf(task['metadata']);
  const created = task['createdAt'] ?? task['created_at'];
  // The creation time is read under either spelling; 0 stands for one that is neither a number nor
  // a string.
  const createdAt = typeof created === 'number' || typeof created === 'string' ? created : 0;
  const metadata = quitRelapseMetadata(before, createdAt, now);
  return { ...fieldsOf(await tasks.update({ id, metadata })), relapsedAt: now };
}
