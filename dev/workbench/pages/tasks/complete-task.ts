/** Ticks a task off, or takes that back. A habit is done once a day. */
import { toggleHabitCheckIn } from '@quenvarlis/api-client';
import { diffTaskMetadata } from '@/workspace/tasks/task-edits';
import type { TaskRow } from '@/workspace/tasks/task-rows';
import { useTasksStore } from '@/workspace/tasks/tasks-store';

export function completeTask(task: TaskRow, isDone: boolean): void {
  const status = isDone ? 'completed' : 'inbox';
  const checkedIn = task.task_type === 'habit' ? toggleHabitCheckIn(task.metadata, status, Date.now()) : undefined;
  const metadata = checkedIn ? diffTaskMetadata(task.metadata, checkedIn) : {};
  const options = { ...metadata, completionReminder: true };
  // What fails is told by the store.
  void useTasksStore
    .getState()
    .updateTask(task.id, { status }, options)
    .catch(() => undefined);
}
