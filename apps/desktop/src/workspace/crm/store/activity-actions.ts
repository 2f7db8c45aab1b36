/** What is planned for a card and what was done, its notes, and the tasks that belong to it. */
import type { UnknownRecord } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { isConnectionLost } from '@/foundation/cloud/backend/backend-retry';
import { reportError } from '@/foundation/failures/report-error';
import { plainText } from '@/foundation/failures/technical-text';
import type { CrmWriteResult } from '../crm-answers';
import { crmBackend } from '../crm-backend';
import { mergeEvents } from './answers';
import type { CrmPorts } from './crm-state';
import type { CrmWrites } from './writes';

export function activityActions({ get, set }: CrmPorts, { write }: CrmWrites) {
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

  /** When the latest known thing happened, for notes of which nobody knows whether they were stored: by card and text. */
  const lostNotes = new Map<string, string>();

  /** Shows the note if the card has got it since the attempt whose answer was lost. */
  const findLostNote = async (cardId: string, note: string, since: string): Promise<boolean> => {
    const isOurs = followAccount();
    const events = await crmBackend.listLeadEvents(cardId);
    const isStored = events.some((event) => event.note === note && event.createdAt > since);
    if (isStored && isOurs()) set({ events: mergeEvents(get().events, events), error: null });
    return isStored;
  };

  /** The backend would take a repeated one for another note, so that after a lost answer the card is asked first. */
  const addNote = async (cardId: string, note: string): Promise<void> => {
    const key = JSON.stringify([cardId, note]);
    const lost = lostNotes.get(key);
    const since = lost ?? get().events.reduce((latest, { createdAt }) => (createdAt > latest ? createdAt : latest), '');
    if (lost === undefined || !(await findLostNote(cardId, note, since))) {
      try {
        await change(() => crmBackend.addNote(cardId, note));
      } catch (failure) {
        if (!isConnectionLost(plainText(failure))) throw failure;
        lostNotes.set(key, since);
        if (!(await findLostNote(cardId, note, since).catch(() => false))) throw failure;
      }
    }
    lostNotes.delete(key);
  };

  return {
    createActivity: (input: UnknownRecord) => change(() => crmBackend.createActivity(input)),
    completeActivity: (activityId: string, next?: UnknownRecord) =>
      change(() => crmBackend.completeActivity(activityId, next, taskOf(activityId))),
    cancelActivity: (activityId: string) => change(() => crmBackend.cancelActivity(activityId, taskOf(activityId))),
    updateActivity: (activityId: string, patch: UnknownRecord) =>
      change(() => crmBackend.updateActivity(activityId, patch, taskOf(activityId))),
    deleteActivity: (activityId: string) => change(() => crmBackend.deleteActivity(activityId, taskOf(activityId))),

    addNote,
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
