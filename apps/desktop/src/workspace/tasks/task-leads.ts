/** Tasks that belong to a card of a flow. The card's side is the flows' own; here the task shows where it belongs now. */
import { followAccount, runAccountAction } from '@/foundation/account/account-action';
import { fieldsOf, type UnknownRecord } from '@/domain/unknown-value';
import { useCrmStore } from '../crm/crm-store';
import { tasksBackend } from './tasks-backend';
import { putTask, type TasksPorts } from './tasks-state';

export function taskLeads(ports: TasksPorts) {
  const crm = useCrmStore.getState;

  /** Changes the card's side, and then reads the task anew unless there is nothing new to see. */
  const change = async <Result>(
    context: string,
    taskId: string,
    send: () => Promise<Result>,
    isChanged: (result: Result) => boolean = () => true,
  ): Promise<Result> => {
    const isOurs = followAccount();
    const result = await send();
    if (!isOurs() || !isChanged(result)) return result;
    const refresh = async (isStillOurs: () => boolean) => {
      const task = await tasksBackend.get(taskId);
      if (isStillOurs()) putTask(ports, task);
    };
    await runAccountAction(`tasks.${context}`, refresh, ports.set);
    return result;
  };

  return {
    attachToLead: (taskId: string, cardId: string): Promise<void> =>
      change('attachToLead', taskId, () => crm().attachTaskToLead(taskId, cardId)),
    detachFromLead: (taskId: string): Promise<void> =>
      change('detachFromLead', taskId, () => crm().detachTaskFromLead(taskId)),
    /** Undoes a change: `previous` is what the backend said of the task's place before it. */
    restoreLeadMembership: (taskId: string, cardId: string | null, previous: UnknownRecord): Promise<unknown> =>
      change(
        'restoreLeadMembership',
        taskId,
        () => crm().restoreTaskLeadMembership(taskId, cardId, previous),
        (restore) => fieldsOf(restore)['restored'] === true,
      ),
  };
}
