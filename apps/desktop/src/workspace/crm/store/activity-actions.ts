/** What is planned for a card and what was done, its notes, and the tasks that belong to it. */
import type { UnknownRecord } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { reportError } from '@/foundation/failures/report-error';
import type { CrmWriteResult } from '../crm-answers';
import { crmBackend } from '../crm-backend';
import type { CrmPorts } from './crm-state';
import type { CrmWrites } from './writes';

export function activityActions({ get }: CrmPorts, { write }: CrmWrites) {
  const change = async (send: () => Promise<CrmWriteResult>): Promise<void> => {
    await write(send);
  };
  /** An activity that stands for a task is changed through the task. */
  const taskOf = (activityId: string) => get().activities.find(({ id }) => id === activityId)?.taskId ?? null;

  const reported = async <Result>(context: string, action: Promise<Result>): Promise<Result> => {
    const isOurs = followAccount();
    try {
      return await action;
    } catch (failure) {
      if (isOurs()) reportError(context, failure);
      throw failure;
    }
  };

  return {
    createActivity: (input: UnknownRecord) => change(() => crmBackend.createActivity(input)),
    completeActivity: (activityId: string, next?: UnknownRecord) =>
      change(() => crmBackend.completeActivity(activityId, next, taskOf(activityId))),
    cancelActivity: (activityId: string) => change(() => crmBackend.cancelActivity(activityId, taskOf(activityId))),
    updateActivity: (activityId: string, patch: UnknownRecord) =>
      change(() => crmBackend.updateActivity(activityId, patch, taskOf(activityId))),
    deleteActivity: (activityId: string) => change(() => crmBackend.deleteActivity(activityId, taskOf(activityId))),

    addNote: (cardId: string, note: string) => change(() => crmBackend.addNote(cardId, note)),
    updateNote: (eventId: string, note: string) => change(() => crmBackend.updateNote(eventId, note)),
    deleteNote: (eventId: string) => change(() => crmBackend.deleteNote(eventId)),

    attachTaskToLead: (taskId: string, cardId: string) =>
      reported(
        'crm.attachTaskToLead',
        change(() => crmBackend.attachTaskToLead(taskId, cardId)),
      ),
    detachTaskFromLead: (taskId: string) =>
      reported(
        'crm.detachTaskFromLead',
        change(() => crmBackend.detachTaskFromLead(taskId)),
      ),
    /** `previous` is what the backend said of the task's place before. Gives what undoes this. */
    async restoreTaskLeadMembership(taskId: string, cardId: string | null, previous: UnknownRecord): Promise<unknown> {
      const restoring = write(() => crmBackend.restoreTaskLeadMembership(taskId, cardId, previous));
      return (await reported('crm.restoreTaskLeadMembership', restoring)).restore;
    },
  };
}
