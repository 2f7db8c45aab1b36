/**
 * Flows and their cards, as calls of the backend. Of a write, only what it changed comes back: all flows and cards of a person fill
 * a model's memory. Where an older backend lacks a short list, it is made here from the long one.
 */
import { type BackendCaller, fieldsOf } from '@quenvarlis/api-client';
import { backendCalls, orWithoutFunction, pageOf, type PageWish, withoutUnset } from '../entities/backend-calls';
import { bulkUpdateCards } from '../entities/bulk-card-update';
import { existing, rowWithId } from '../entities/entity-rows';
import { messageOf } from '../results/connector-errors';
import {
  cardPageFromSnapshot,
  flowMetadataListPage,
  type FlowPageRequest,
  stageCardCountsFromSnapshot,
} from './flow-discovery';

/**
 * Without flowId, a page made from the long list takes the cards of all flows. There the cursor is
 * a place in that list, written as text, so a later page must use the cursor that the page before
 * it gave.
 */
export interface CardPageRequest {
  readonly flowId?: string | undefined;
  readonly cursor: string | null;
  readonly limit?: number | undefined;
}

interface CardMove {
  readonly id: string;
  readonly stage: string;
  readonly flowId?: string | undefined;
}

/**
 * Calls are bound here by name, and the names after the first are those under which positional
 * arguments are sent: updateLead(id, patch) sends { id, patch }. Two kinds of write exist side by
 * side, one that asks for a receipt and one that does not, so a new entry must pick the one its
 * function can answer.
 */
export function createFlowEntities(caller: BackendCaller) {
  const { read, write: writePlainly } = backendCalls(caller);
  // The wish for a receipt goes into a copy of the caller. The caller itself stays as it was for
  // reads, for plain writes and for bulkUpdateCards.
  const { write } = backendCalls({ ...caller, mutation: withReceipt(caller.mutation) });
  const snapshot = read('crm:list');
  const activeCards = read('crm:listActiveCardsPage');
  const automationEvents = read('crm:listAutomationEventsSince');
  const updateLead = write('crm:updateLead', 'id', 'patch');
  return {
    snapshot,
    listFlowsCompactPage: (page: FlowPageRequest) =>
      orWithoutFunction(
        () => caller.query('crm:listFlowsCompactPage', page),
        async () => flowMetadataListPage(await snapshot(), page),
      ),
    // Unlike the other fallbacks, this one hands back the long list as it is, so whoever reads the
    // answer must cope with both forms.
    plannedActivities: () => orWithoutFunction(read('crm:listPlannedActivities'), snapshot),
    stageCardCounts: (id: string) =>
      orWithoutFunction(
        () => caller.query('crm:flowStageCardCounts', { id }),
        async () => stageCardCountsFromSnapshot(await snapshot(), id),
      ),
    listActiveCardsPage: ({ flowId, cursor, limit: numItems }: CardPageRequest) => {
      // Both ways get the same options, so a page cut from the long list keeps to the size and
      // cursor that the backend would have been given.
      const paginationOpts = pageOf({ cursor, numItems }, 20);
      return orWithoutFunction(
        () => activeCards({ flowId, paginationOpts }),
        async () => cardPageFromSnapshot(await snapshot(), flowId, paginationOpts),
      );
    },

    // No short call is tried first: the long list is read and one row taken from it. The search
    // goes by id alone, without the step to the default flow that stageCardCounts and the card
    // pages take for "default" when they work from the long list.
    getFlow: async (id: string) => existing(rowWithId(fieldsOf(await snapshot())['flows'], id), 'Flow'),
    createFlow: write('crm:createFlow'),
    updateFlow: write('crm:updateFlow'),
    duplicateFlow: write('crm:duplicateFlow', 'id'),
    archiveFlow: write('crm:archiveFlow', 'id'),
    restoreFlow: write('crm:restoreFlow', 'id'),
    removeFlow: write('crm:deleteFlow', 'id'),
    listArchivedFlows: read('crm:listArchivedFlows'),
    reorderFlows: write('crm:reorderFlows', 'orderedIds'),
    setAutomationEnabled: write('crm:setFlowAutomationEnabled', 'id', 'ruleId', 'enabled'),
    listAutomationEvents: ({ after, ...page }: PageWish & { readonly after: number }) =>
      automationEvents({ after, paginationOpts: pageOf(page) }),

    createLead: write('crm:createLead'),
    // A move is a patch of stage and flowId, sent through the same call as updateCard.
    moveLead: ({ id, ...place }: CardMove) => updateLead(id, withoutUnset(place)),
    getCard: read('crm:getLead', 'id'),
    listCards: read('crm:listCardsPage'),
    updateCard: ({ id, patch }: { readonly id: string; readonly patch: object }) => updateLead(id, withoutUnset(patch)),
    bulkUpdateCards: (input: object) => bulkUpdateCards(caller, input),
    reorderCards: write('crm:reorderLeads'),
    importCards: write('crm:importLeads', 'leads'),
    bulkArchiveCards: write('crm:archiveLeads', 'ids'),
    attachTask: write('crm:attachTaskToLead', 'leadId', 'taskId'),
    detachTask: write('crm:detachTaskFromLead', 'taskId'),
    addNote: write('crm:addNote', 'leadId', 'note'),
    completeLeadTask: write('crm:completeLeadTask', 'taskId', 'next'),
    cancelLeadTask: write('crm:cancelLeadTask', 'taskId'),
    archiveCard: write('crm:archiveLead', 'id'),
    restoreCard: write('crm:restoreLead', 'id'),
    removeCard: write('crm:purgeLead', 'id'),
    listArchivedCards: read('crm:listArchived'),
    scheduleActivity: write('crm:scheduleLeadTask'),
    createLinkedNote: writePlainly('crm:createLinkedNote'),
    listAttachments: read('crm:listCardAttachments', 'cardId'),
    deleteAttachment: writePlainly('crm:deleteCardAttachment', 'id'),
  };
}

/** A backend that gives no receipts refuses the wish before it writes anything. */
function withReceipt(mutation: BackendCaller['mutation']): BackendCaller['mutation'] {
  return async (name, args) => {
    try {
      return await mutation(name, { ...args, withReceipt: true });
    } catch (failure) {
      // Just this refusal is known to come before any writing, so just this one may be tried
      // again. After a lost connection the first write may have happened, and a second could make
      // a card twice. If the arguments were wrong by themselves, the second call fails too and its
      // error is the one that comes out.
      if (!messageOf(failure).includes('ArgumentValidationError')) throw failure;
      return mutation(name, args);
    }
  };
}
