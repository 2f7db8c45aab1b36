/** Flows, their cards, and what happens to these. A write answers everything anew, or a receipt to those who want one. */
import { ConvexError } from 'convex/values';
import type { StageSeed } from '../../../../apps/desktop/src/workspace/crm/flow-records';
import { type BackendCall, type BackendFunction, type BackendModule, mutation, query } from '../backend-module';
import { runStageAutomations } from '../crm/automations';
import { cardBelongings } from '../crm/card-belongings';
import {
  automationEvents,
  changedSince,
  type Cursors,
  everything,
  liveEvents,
  receiptSince,
  syncHead,
} from '../crm/changes';
import { changeActivity, placeTask, scheduleLeadTask, taskOf } from '../crm/lead-tasks';
import { storeOwnFields } from '../crm/own-fields';
import { crmShortLists } from '../crm/short-lists';
import {
  type Activity,
  addEvent,
  type Card,
  cardOf,
  cardsOf,
  eventsOf,
  findCard,
  type Flow,
  flowsOf,
  isLive,
  latestTimeOf,
  liveFlow,
  withStageIds,
} from '../crm/stored-crm';
import type { Database, Row } from '../database';
import { editEntity, type EntityEdit } from '../entity-edits';
import { type PageRequest, paginate } from '../paginate';
import { projectsOf, tasksOf } from '../tasks/stored-tasks';
import { requireInTrash } from '../trash';

const DAY_MS = 86_400_000;

type ById<Fields = object> = Fields & { readonly id: string };
type OfTask<Fields = object> = Fields & { readonly taskId: string };

interface Membership {
  readonly leadId: string | null;
  readonly previous: { readonly leadId: string | null };
}

/**
 * Wraps a change so that its answer covers what it wrote. withReceipt is taken out first, as
 * several runs spread the rest of their arguments into a row. What the run returns is laid over
 * the answer, so importSummary or editConflict come beside the data.
 */
function write<Args>(run: (call: BackendCall, args: Args) => object | void): BackendFunction {
  return mutation((call, { withReceipt, ...args }: Args & { readonly withReceipt?: boolean }) => {
    const { db } = call;
    // Has to be read before the run, as the receipt is reckoned from this time.
    const before = latestTimeOf(db);
    const more = run(call, args as Args) ?? {};
    return { ...(withReceipt ? receiptSince(db, before) : everything(db)), ...more };
  });
}

export const crm: BackendModule = {
  ...crmShortLists,
  ...cardBelongings,
  list: query(({ db }) => everything(db)),
  syncHead: query(({ db }) => syncHead(db)),
  listChangedSince: query((call, { replay, ...after }: Cursors & { replay: boolean }) =>
    changedSince(call, after, replay),
  ),

  // Flows
  createFlow: write(createFlow),
  duplicateFlow: write((call, { id }: ById) => {
    // Cards aren't copied. No requestId is passed on, so a repeated call makes another copy;
    // "Ventas" becomes "Ventas 2" each time.
    const { name, stages, fields, automations } = liveFlow(call.db, id);
    createFlow(call, { name: `${name} 2`, stages, ...(fields && { fields }), ...(automations && { automations }) });
  }),
  updateFlow: write(({ db }, { id, stageMoves = [], stages, ...changes }: ById<Partial<Flow> & StageMoves>) => {
    flowsOf(db).patch(id, { ...changes, ...(stages && { stages: withStageIds(stages) }) });
    // Read again after the patch, so cards are held against the new stages, or against the old
    // ones when none were sent.
    const { stages: left } = liveFlow(db, id);
    for (const { _id, stage } of cardsOfFlow(db, id)) {
      if (left.some((one) => one.id === stage)) continue;
      // The stage of this card is gone. A move from it decides where the card goes, otherwise the
      // first stage left. With stages A, B, C cut to B, C and a move from A to C, a card in A goes
      // to C; without the move it goes to B. In a flow left with no stages and no move, the card
      // keeps its stage.
      cardsOf(db).patch(_id, { stage: stageMoves.find(({ from }) => from === stage)?.to ?? left[0]?.id ?? stage });
    }
  }),
  setFlowAutomationEnabled: write(({ db }, { id, ruleId, enabled }: ById<{ ruleId: string; enabled: boolean }>) => {
    const { automations = [] } = liveFlow(db, id);
    const changed = automations.map((rule) => (rule.id === ruleId ? { ...rule, enabled } : rule));
    flowsOf(db).patch(id, { automations: changed });
  }),
  /** Flows come with no automations here. */
  materializeAutomationDefaults: write(() => undefined),
  archiveFlow: write((call, { id }: ById) => changeFlow(call, id, { archivedAt: call.cloud.now() })),
  deleteFlow: write((call, { id }: ById) => {
    requireInTrash(flowsOf(call.db).get(id));
    changeFlow(call, id, { deletedAt: call.cloud.now() });
  }),
  restoreFlow: write((call, { id }: ById) => changeFlow(call, id, { archivedAt: null, deletedAt: null })),
  listArchivedFlows: query(({ db }) =>
    flowsOf(db)
      .all()
      .filter(({ archivedAt, deletedAt }) => archivedAt && !deletedAt),
  ),
  reorderFlows: write(({ db }, { orderedIds }: { orderedIds: readonly string[] }) =>
    orderedIds.forEach((id, order) => flowsOf(db).patch(id, { order })),
  ),

  // Cards
  getLead: query(({ db }, { id }: ById) => findCard(db, id)),
  createLead: write(createCard),
  importLeads: write((call, { leads, skippedRows = 0 }: { leads: readonly NewCard[]; skippedRows?: number }) => {
    leads.forEach((card) => createCard(call, card));
    const totalRows = leads.length + skippedRows;
    return { importSummary: { totalRows, imported: leads.length, duplicates: 0, skipped: skippedRows, errors: [] } };
  }),
  updateLead: write((call, args: ById<EntityEdit & { patch: Partial<Card> }>) => {
    const { patch, ...edit } = args;
    const { flowId, updatedAt } = cardOf(call.db, edit.id);
    // The stage has to be one of the flow that the card will be in, so a flowId in the patch goes
    // before the current one. A wrong stage throws before the edit starts.
    if (patch.stage !== undefined) requireStage(liveFlow(call.db, patch.flowId ?? flowId), patch.stage);
    const answer = editEntity(call, 'lead', cardsOf(call.db), edit, patch);
    if ('editConflict' in answer) return { editConflict: true };
    // An edit that is sent again happens once.
    if (cardOf(call.db, edit.id).updatedAt !== updatedAt) addEvent(call.db, edit.id, 'lead_updated');
    return undefined;
  }),
  /** For many in a row: what came of it is told in a word. */
  updateLeadCompact: mutation((call, { id, patch }: ById<{ patch: Partial<Card> }>) => {
    const card = findCard(call.db, id);
    // Missing and deleted cards are told in the answer instead of thrown, so a long row of calls
    // can go on. A stage that the flow doesn't have still throws.
    if (!card || card.deletedAt) return { ok: false, id, code: 'not_found' };
    if (patch.stage !== undefined) requireStage(liveFlow(call.db, patch.flowId ?? card.flowId), patch.stage);
    changeCard(call.db, id, patch);
    addEvent(call.db, id, 'lead_updated');
    return { ok: true, id };
  }),
  reorderLeads: write(({ db }, { orderedIds, move }: { orderedIds: readonly string[]; move?: Move }) => {
    if (move) moveCard(db, move);
    for (const [index, id] of orderedIds.entries()) {
      // Places count from 1, and cards that are in place already aren't written. With a, b, c at
      // 1, 3, 2 only b and c are patched.
      if (cardOf(db, id).orderIndex !== index + 1) changeCard(db, id, { orderIndex: index + 1 });
    }
  }),
  archiveLead: write(({ cloud, db }, { id }: ById) => changeCard(db, id, { archivedAt: cloud.now() })),
  archiveLeads: write(({ cloud, db }, { ids }: { ids: readonly string[] }) =>
    ids.forEach((id) => changeCard(db, id, { archivedAt: cloud.now() })),
  ),
  deleteLead: write(({ cloud, db }, { id }: ById) => changeCard(db, id, { deletedAt: cloud.now(), archivedAt: null })),
  deleteLeads: write(({ cloud, db }, { ids }: { ids: readonly string[] }) => {
    // Ids without a card are told back as failed and don't stop the others: of a and x, where x is
    // unknown, a is deleted and x failed.
    const deleted = ids.filter((id) => findCard(db, id));
    for (const id of deleted) changeCard(db, id, { deletedAt: cloud.now(), archivedAt: null });
    return { deleteSummary: { deleted, failed: ids.filter((id) => !deleted.includes(id)) } };
  }),
  restoreLead: write(({ db }, { id }: ById) => changeCard(db, id, { archivedAt: null, deletedAt: null })),
  purgeLead: write(({ db }, { id }: ById) => {
    requireInTrash(findCard(db, id));
    // The row stays and is only marked; listDeleted leaves it out from then on.
    changeCard(db, id, { isPurged: true });
  }),
  listArchived: query(({ db }) => cardsOf(db).all().filter(isArchived)),
  listDeleted: query(({ db }) =>
    cardsOf(db)
      .all()
      .filter(({ deletedAt, isPurged }) => deletedAt && !isPurged),
  ),
  purgeExpiredArchived: mutation(({ cloud, db }, { retentionDays }: { retentionDays: number }) => {
    const oldest = cloud.now() - retentionDays * DAY_MS;
    // Only cards that are archived and not deleted are taken, and one archived exactly
    // retentionDays ago stays for now. The 0 is for the type alone, as isArchived already demands
    // a time.
    const expired = cardsOf(db)
      .all()
      .filter((card) => isArchived(card) && (card.archivedAt ?? 0) < oldest);
    for (const { _id } of expired) changeCard(db, _id, { isPurged: true });
    return { purged: expired.length };
  }),
  /** There are none here. */
  migrateLegacyCrmArchives: mutation(() => ({ migrated: 0 })),

  // What is planned for a card, and its tasks
  scheduleLeadTask: write(scheduleLeadTask),
  completeActivity: write(({ db }, { id }: ById) => changeActivity(db, id, { status: 'done' })),
  completeLeadTask: write(({ db }, { taskId }: OfTask) => changeActivity(db, taskId, { status: 'done' })),
  cancelActivity: write(({ db }, { id }: ById) => changeActivity(db, id, { status: 'canceled' })),
  cancelLeadTask: write(({ db }, { taskId }: OfTask) => changeActivity(db, taskId, { status: 'canceled' })),
  updateActivity: write(({ db }, { id, ...changes }: ById<Partial<Activity>>) => changeActivity(db, id, changes)),
  updateLeadTask: write(({ db }, { taskId, ...changes }: OfTask<Partial<Activity>>) =>
    changeActivity(db, taskId, changes),
  ),
  deleteActivity: write(({ cloud, db }, { id }: ById) => changeActivity(db, id, { deletedAt: cloud.now() })),
  removeLeadTask: write(({ cloud, db }, { taskId }: OfTask) => {
    changeActivity(db, taskId, { deletedAt: cloud.now() });
    tasksOf(db).patch(taskId, { deletedAt: cloud.now() });
  }),
  attachTaskToLead: write((call, { taskId, leadId }: OfTask<{ leadId: string }>) => placeTask(call, taskId, leadId)),
  detachTaskFromLead: write((call, { taskId }: OfTask) => placeTask(call, taskId, null)),
  taskLeadMembership: query(({ cloud, db }, { taskId }: OfTask) => {
    const { leadId = null, projectId = null } = taskOf(db, taskId);
    const leadName = leadId && cardsOf(db).get(leadId)?.name;
    const projectName = projectId && projectsOf(db).get(projectId)?.name;
    return { leadId, leadName, projectId, projectName, at: cloud.now() };
  }),
  /** Only while the task is still where the change had put it. */
  restoreTaskLeadMembership: write((call, { taskId, leadId, previous }: OfTask<Membership>) => {
    // After a move from A to B, previous is A, and the task goes back only while it is at B. If it
    // has since gone to C, nothing changes and restored is false. Null counts as a place, so a
    // detached task can be brought back, too.
    const restored = (taskOf(call.db, taskId).leadId ?? null) === leadId;
    if (restored) placeTask(call, taskId, previous.leadId);
    return { restore: { restored } };
  }),

  // What happened to a card
  listEventsPage: query(({ db }, { leadId, paginationOpts }: { leadId: string; paginationOpts: PageRequest }) => {
    const events = liveEvents(db).filter((event) => event.leadId === leadId);
    return paginate(events.toReversed(), paginationOpts);
  }),
  listAutomationEventsSince: query(
    ({ db }, { after, paginationOpts }: { after: number; paginationOpts: PageRequest }) =>
      paginate(
        automationEvents(db).filter(({ _creationTime }) => _creationTime > after),
        paginationOpts,
      ),
  ),
  addNote: write(({ db }, { leadId, note }: { leadId: string; note: string }) => {
    addEvent(db, cardOf(db, leadId)._id, 'note_added', note);
  }),
  updateNote: write(({ db }, { eventId, note }: { eventId: string; note: string }) => {
    eventsOf(db).patch(eventId, { note });
  }),
  deleteNote: write(({ cloud, db }, { eventId }: { eventId: string }) => {
    eventsOf(db).patch(eventId, { deletedAt: cloud.now() });
  }),
};

// Flows

type NewFlow = Partial<Pick<Flow, 'fields' | 'automations'>> & {
  readonly name: string;
  readonly stages?: readonly StageSeed[];
  /** In place of the stages. */
  readonly stageNames?: readonly string[];
  readonly requestId?: string;
};

interface StageMoves {
  readonly stageMoves?: readonly { readonly from: string; readonly to: string }[];
}

const PLAIN_STAGES: readonly StageSeed[] = [
  { name: 'Por hacer', kind: 'open' },
  { name: 'En curso', kind: 'open' },
  { name: 'Hecho', kind: 'won' },
];

function createFlow({ cloud, db }: BackendCall, { requestId, stageNames, ...sent }: NewFlow): void {
  // Sent stages go first, then stageNames, then the plain ones. Stages made from bare names are
  // all open, so none of them counts as won.
  const named = stageNames?.map((name) => ({ name, kind: 'open' }) as const);
  const { stages = named ?? PLAIN_STAGES } = sent;
  const all = flowsOf(db).all();
  // A request that comes again makes nothing, and write answers as usual. Archived and deleted
  // flows are searched as well.
  if (requestId && all.some(({ creationRequestId }) => creationRequestId === requestId)) return;
  // requestId isn't in sent; it is kept as creationRequestId, where the check above finds it. The
  // order is the number of rows, hidden ones included: after three flows at 0 to 2, the new one
  // gets 3.
  flowsOf(db).insert({
    ...sent,
    stages: withStageIds(stages),
    order: all.length,
    createdAt: cloud.now(),
    ...(requestId && { creationRequestId: requestId }),
  });
}

/** Its cards come and go with it. */
function changeFlow({ db }: BackendCall, id: string, changes: Partial<Flow>): void {
  flowsOf(db).patch(id, changes);
  // No field of the card is given a new value here. The write is there for its own sake, as the
  // card's own row says nothing of its flow being archived or restored.
  for (const { _id } of cardsOfFlow(db, id)) cardsOf(db).patch(_id, {});
}

/**
 * Takes hidden cards as well, so updateFlow also moves archived and deleted ones out of a stage
 * that goes, and they have a place when they are restored.
 */
function cardsOfFlow(db: Database, id: string): readonly Row<Card>[] {
  return cardsOf(db)
    .all()
    .filter(({ flowId }) => flowId === id);
}

// Cards

type NewCard = Partial<Card> & Pick<Card, 'name'>;

interface Move {
  readonly leadId: string;
  readonly flowId: string;
  readonly stage: string;
}

/**
 * Asks whether the card would be live but for the archive. Whatever else isLive refuses keeps it
 * out, so a deleted card isn't listed as archived.
 */
const isArchived = (card: Card) => Boolean(card.archivedAt) && isLive({ ...card, archivedAt: null });

function createCard({ account, cloud, db }: BackendCall, sent: NewCard): void {
  const { requestId } = sent;
  const isKnown = (card: Card) => card.requestId === requestId;
  // Comes before the checks, so a repeated request ends quietly even if its flow or stage is gone
  // by then.
  if (requestId !== undefined && cardsOf(db).all().some(isKnown)) return;
  if (!sent.name.trim()) throw new ConvexError({ code: 'CRM_FIELD_REQUIRED' });
  const flow = liveFlow(db, sent.flowId ?? 'default');
  // Without a stage the card goes to the first one. A flow with no stages fails in the next line
  // with CRM_STAGE_MISSING.
  const stage = sent.stage ?? flow.stages[0]?.id ?? '';
  requireStage(flow, stage);
  // What is set after the spread wins over what was sent, so the card bears the id of the account
  // that calls.
  const card = cardsOf(db).insert({ ...sent, flowId: flow._id, userId: account.id, stage, createdAt: cloud.now() });
  storeOwnFields(db, card, flow);
  addEvent(db, card._id, 'lead_created');
}

/**
 * The order matters: a wrong stage stops it before anything is written, and the automations run
 * last, when the card is in its new stage and the event is there. updateLeadCompact can change a
 * stage too, but writes lead_updated and doesn't call runStageAutomations.
 */
function moveCard(db: Database, { leadId, flowId, stage }: Move): void {
  requireStage(liveFlow(db, flowId), stage);
  changeCard(db, leadId, { flowId, stage });
  addEvent(db, leadId, 'stage_changed', '', { stage });
  runStageAutomations(db, leadId);
}

function requireStage({ stages }: Flow, stage: string): void {
  if (!stages.some(({ id }) => id === stage)) throw new ConvexError({ code: 'CRM_STAGE_MISSING' });
}

/**
 * Callers that must bear a missing card ask findCard first, as deleteLeads and updateLeadCompact
 * do; here the card is taken to exist.
 */
function changeCard(db: Database, id: string, changes: Partial<Card>): void {
  cardsOf(db).patch(cardOf(db, id)._id, changes);
}
