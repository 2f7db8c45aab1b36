/** Brings in the tasks that rules of a project have made in answer to a change, and those that they led to in turn. */
import { followAccount } from '@/foundation/account/account-action';
import { reportError } from '@/foundation/failures/report-error';
import { textOrNull } from '@/domain/unknown-value';
import { projectCreatesFollowUpTasks } from './task-projects';
import type { TaskEventRow } from './task-rows';
import { tasksBackend } from './tasks-backend';
import { putTask, findTask, type TasksPorts } from './tasks-state';

/** Loads the tasks that rules have made after these events, and the tasks that follow those. Never throws. */
export async function pullRuleFollowUpTasks(ports: TasksPorts, events: readonly TaskEventRow[]): Promise<void> {
  const isOurs = followAccount();
  const pull = async (from: readonly TaskEventRow[]): Promise<void> => {
    const latest = from.reduce((newest, { created_at: at }) => (at > newest ? at : newest), '');
    const runs = from.filter((event) => event.event_type === 'automation_run' && event.created_at === latest);
    for (const { payload } of runs) {
      const id = textOrNull(payload['taskId']);
      if (!id || findTask(ports, id)) continue;
      const task = await tasksBackend.get(id);
      if (!isOurs()) return;
      putTask(ports, task);
      if (projectCreatesFollowUpTasks(task)) await pull(await tasksBackend.listEvents(id));
    }
  };
  try {
    await pull(events);
  } catch (failure) {
    reportError('tasks.ruleFollowUps', failure);
  }
}
