/** The tools of flows, their cards, and what is planned for these. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf } from '@quenvarlis/api-client';
import { toolsOf, withoutRequest } from '../entities/action-calls';
import type { BackendEntities } from '../entities/backend-entities';
import { existing, recordsOf } from '../entities/entity-rows';
import { runPropertyQuery, usesPropertyQuery } from '../entities/property-query';
import { boundedTitlePage, discoveryPageRequest, nextCursorOf } from '../notes/bounded-documents';
import { shortRows } from '../results/answer-size';
import { ToolRefusal } from '../results/tool-refusal';
import { UNNAMED_ACCOUNT } from '../results/tool-result';
import type { ToolFamily } from '../tool-family';
import { createFlow } from './create-flow';
import { requireOwnChanges, requireOwnValues } from './custom-values';
import { createFlowCard, duplicateFlowCard } from './duplicate-card';
import {
  compactCardFromPageRow,
  flowCardContentWindow,
  flowPageRequest,
  normalizeCompactFlowsPage,
} from './flow-discovery';
import { requireStagesOfCards } from './flow-stages';
import { listFlowViews, saveFlowView } from './flow-views';
import { requireIsoDates } from './iso-dates';
import { listUpcomingActivities } from './upcoming-activities';

/**
 * Maps the name of each tool to what carries it out, mostly one call to the backend. Where input
 * needs checking, the check is awaited or run before the call that writes, so that a refusal
 * leaves everything as it was. A new tool that writes dates, persons or fields of a flow should
 * keep that order.
 */
export const flowTools: ToolFamily = toolsOf({
  'flows.list': (_, { crm }) => crm.snapshot(),
  'flows.list_compact': async (input, { crm }) =>
    normalizeCompactFlowsPage(await crm.listFlowsCompactPage(flowPageRequest(input))),
  'flows.get': ({ id }, { crm }) => crm.getFlow(id),
  'flows.create': (input, entities) => createFlow(entities, input),
  'flows.update': async (input, { crm }) => {
    // Needs the backend to answer, so it has to be awaited: without that, the update would start
    // before a refusal could stop it.
    await requireStagesOfCards(crm, input);
    return crm.updateFlow(withoutRequest(input));
  },
  'flows.duplicate': ({ id }, { crm }) => crm.duplicateFlow(id),
  'flows.list_archived': (_, { crm }) => crm.listArchivedFlows(),
  'flows.archive': ({ id }, { crm }) => crm.archiveFlow(id),
  'flows.restore': ({ id }, { crm }) => crm.restoreFlow(id),
  'flows.delete_permanently': ({ id }, { crm }) => crm.removeFlow(id),
  'flows.reorder': ({ orderedIds }, { crm }) => crm.reorderFlows(orderedIds),
  'flows.set_automation_enabled': ({ id, ruleId, enabled }, { crm }) => crm.setAutomationEnabled(id, ruleId, enabled),
  'flows.list_automation_events': (input, { crm }) => crm.listAutomationEvents(input),
  'flows.list_upcoming': (input, entities) => listUpcomingActivities(entities, input),
  'flows.list_views': ({ flowId }, entities) => listFlowViews(entities, flowId),
  'flows.save_view': (input, entities) => saveFlowView(entities, input),

  'flow_cards.create': async (input, entities) => {
    // From here on the card is used and not the input, because requireIsoDates gives back a copy
    // in which dueAt is a moment. The input would still have the text as it was sent.
    const card = requireIsoDates(input);
    await requireOwnValues(entities, card);
    return createFlowCard(entities, card);
  },
  'flow_cards.update': async ({ id, ...changes }, entities) => {
    // The id is split off first, so that the patch holds nothing but changes. Persons are checked
    // on what was sent, and then the dates are checked and dueAt is made a moment.
    const patch = withoutRequest(requireIsoDates(requirePersons(changes)));
    // A single change goes in as a list of one, so that one card and many are held to the same
    // rules.
    await requireOwnChanges(entities, [{ id, patch }]);
    return entities.crm.updateCard({ id, patch });
  },
  'flow_cards.bulk_update': async (input, entities) => {
    // Cards can be named in two ways, together or apart: ids that share one patch, and items that
    // have their own. Either may be missing.
    const { ids = [], patch: shared = {}, items = [] } = input;
    // Brings both ways into one shape for the checks. Ids a and b with patch p, and an item c with
    // patch q, become three changes: a with p, b with p, c with q.
    const changes = [...ids.map((id) => ({ id, patch: shared })), ...items];
    for (const { patch } of changes) requireIsoDates(requirePersons(patch));
    // Sees all changes at once and comes before the one call that writes, so that a refusal for
    // one card keeps the others from being changed as well.
    await requireOwnChanges(entities, changes);
    return entities.crm.bulkUpdateCards(withoutRequest(input));
  },
  'flow_cards.get': async ({ id, ...window }, { crm }) =>
    flowCardContentWindow(existing(await crm.getCard(id), 'Flow card'), window),
  'flow_cards.list': async (input, { crm, properties }) => {
    // Input that asks by properties takes another path altogether, in which cards go by the type
    // "lead". The rest of this handler is for a plain page.
    if (usesPropertyQuery(input)) return runPropertyQuery(properties, 'lead', input, input.flowId);
    const { flowId, cursor, limit } = input;
    const page = fieldsOf(await crm.listCards({ flowId, cursor, limit }));
    // Only the rows are shortened. Whatever else the page holds, such as what is needed to ask for
    // the next one, passes through as it came.
    return { ...page, items: shortRows(page['items']) };
  },
  'flow_cards.list_active': listActiveCards,
  'flow_cards.move': (input, { crm }) => crm.moveLead(withoutRequest(input)),
  'flow_cards.duplicate': (input, entities) => duplicateFlowCard(entities, input),
  'flow_cards.reorder': (input, { crm }) => crm.reorderCards(withoutRequest(input)),
  'flow_cards.import': ({ cards }, { crm }) =>
    crm.importCards(
      cards.map(({ nextActivity, ...card }) => ({
        ...requireIsoDates(card),
        ...(nextActivity && { nextActivity: requireIsoDates(nextActivity) }),
      })),
    ),
  'flow_cards.bulk_archive': ({ ids }, { crm }) => crm.bulkArchiveCards(ids),
  'flow_cards.list_archived': async (_, { crm }) => shortRows(await crm.listArchivedCards()),
  'flow_cards.archive': ({ id }, { crm }) => crm.archiveCard(id),
  'flow_cards.restore': ({ id }, { crm }) => crm.restoreCard(id),
  'flow_cards.delete_permanently': ({ id }, { crm }) => crm.removeCard(id),
  'flow_cards.list_attachments': ({ cardId }, { crm }) => crm.listAttachments(cardId),
  'flow_cards.delete_attachment': ({ id }, { crm }) => crm.deleteAttachment(id),
  'flow_cards.attach_task': ({ cardId, taskId }, { crm }) => crm.attachTask(cardId, taskId),
  'flow_cards.detach_task': ({ taskId }, { crm }) => crm.detachTask(taskId),
  'flow_cards.add_note': ({ cardId, note }, { crm }) => crm.addNote(cardId, note),
  'notes.create_linked_to_card': ({ request_id: requestId, ...note }, { crm }) =>
    crm.createLinkedNote({ ...note, requestId }),

  'flow_activities.create': (input, { crm }) => {
    // Both names for the card are taken out of the rest, because scheduleActivity gets it under
    // one name, leadId. Where both are sent, cardId wins.
    const { cardId, leadId, ...activity } = withoutRequest(requireIsoDates(input));
    // The schema lets both be left out, so that one of them is there has to be checked here,
    // before anything is planned.
    if (!cardId && !leadId) throw new ToolRefusal('cardId (or legacy leadId) is required');
    return crm.scheduleActivity({ ...activity, leadId: cardId ?? leadId });
  },
  'flow_activities.complete': ({ id, next }, { crm }) => crm.completeLeadTask(id, next && requireIsoDates(next)),
  'flow_activities.cancel': ({ id }, { crm }) => crm.cancelLeadTask(id),
});

/** The list replaces the one that the card has, in which answers leave out who it is. */
function requirePersons<Fields extends object>(changes: Fields): Fields {
  // Looks for the exact words that answers put in place of a person. A card read and sent back
  // whole would otherwise store those words as the value. Changes without them are returned as the
  // same object, which lets callers nest this in requireIsoDates.
  const hidden = recordsOf(fieldsOf(changes)['customFields']).find(({ value }) => value === UNNAMED_ACCOUNT);
  if (!hidden) return changes;
  // Names the first such field only; one is enough to refuse the whole call.
  throw new ToolRefusal(
    `customFields would replace the person in "${String(hidden['key'])}" by the words "${UNNAMED_ACCOUNT}". Nothing was changed. Send only the fields that change, with quenvarlis_set_flow_card_fields.`,
  );
}

async function listActiveCards(input: ActionInput<'flow_cards.list_active'>, { crm }: Pick<BackendEntities, 'crm'>) {
  // Blank text counts as no flow: "  " becomes undefined, and " f1 " becomes "f1".
  const flowId = input.flowId?.trim() || undefined;
  const answer = fieldsOf(await crm.listActiveCardsPage({ flowId, ...discoveryPageRequest(input) }));
  // The cursor is read from the answer itself, not from the compacted rows, which no longer carry
  // it.
  return boundedTitlePage(recordsOf(answer['page']).map(compactCardFromPageRow), nextCursorOf(answer));
}
