/**
 * Flows, cards and all that belongs to them on the reactive backend. A write answers everything anew, or, where the backend can, a
 * receipt that names only what it changed.
 */
import { fieldsOf, numberFrom, type UnknownRecord, textsOf } from '@/domain/unknown-value';
import { isBackendCrmEnabled } from '@/foundation/cloud/backend/backend-areas';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { withRowErrorMessages } from '@/foundation/failures/server-codes';
import { currentUiLocale } from '@/workspace/translate';
import { EntityRevisionError } from '../entities/entity-revision-error';
import { propertiesBackend } from '../entities/properties-backend';
import {
  type CrmAutomationEventPage,
  type CrmChangePage,
  type CrmSnapshot,
  type CrmWriteResult,
  toAutomationEventPage,
  toCrmChangePage,
  toCrmSnapshot,
  toCrmWriteResult,
} from './crm-answers';
import { eventFromBackend, flowFromBackend, leadFromBackend, rowsFrom } from './crm-rows';
import type { CrmCardEvent, CrmFlow, CrmLead } from './flow-records';
import { systemTimeZone } from './time-zone';

/**
 * One switch for the whole module. Until the setter is called, writes don't ask for a receipt.
 */
let wantsReceipts = false;

/** Notes whether the backend gives receipts. */
export function setCrmMutationReceiptsEnabled(enabled: boolean): void {
  wantsReceipts = enabled;
}

/**
 * Evaluated for each call, so a change of the switch holds from the next write on.
 */
const receiptWish = () => (wantsReceipts ? { withReceipt: true } : {});

/** Fields without a value aren't sent. */
function mutate(name: string, args: object): Promise<unknown> {
  // The wish is spread last and wins over a field of the same name in the arguments. Calls that go
  // straight to backendMutation, as the two for purging and migrating archives do, don't carry it.
  return backendMutation(`crm:${name}`, withoutUndefined({ ...args, ...receiptWish() }));
}

/**
 * Serves the writes whose reply is nothing but rows. Those that need more of the reply call mutate
 * themselves and read it twice. A failed call rejects here and reaches the caller as it is.
 */
async function write(name: string, args: object): Promise<CrmWriteResult> {
  return toCrmWriteResult(await mutate(name, args));
}

/**
 * This list decides what updateFlow sends. A new field of a flow has to be added here, or it is
 * left out without an error.
 */
const UPDATABLE_FLOW_FIELDS = [
  'name',
  'trackingStatus',
  'followUpMode',
  'stages',
  'flowType',
  'fields',
  'currency',
  'currencySymbolPosition',
  'defaultView',
  'goalConfig',
  'automations',
  'stageMoves',
] as const;

export type FlowPatch = Partial<Record<(typeof UPDATABLE_FLOW_FIELDS)[number], unknown>>;

/** An activity that stands for a task is changed through the task. */
const activityCall = (ofTask: string, plain: string, id: string, taskId: string | null | undefined) =>
  taskId ? { name: ofTask, args: { taskId } } : { name: plain, args: { id } };

/**
 * The whole record goes to the backend. The counts and errors also serve importSummary as
 * fallbacks where the reply is silent.
 */
export interface LeadImport extends UnknownRecord {
  readonly leads: readonly UnknownRecord[];
  readonly totalRows?: number;
  /** Rows of the file that held no card. */
  readonly skippedRows?: number;
  readonly errors?: readonly string[];
}

export const crmBackend = {
  isAutomationEngineAvailable: isBackendCrmEnabled,
  list: async (): Promise<CrmSnapshot> => toCrmSnapshot(await backendQuery('crm:list')),

  // Changes
  /** Whether anything changed, in the backend's own words. */
  getSyncHead: (): Promise<unknown> => backendQuery('crm:syncHead', {}),
  listChangedSince: async (cursors: UnknownRecord): Promise<CrmChangePage> =>
    toCrmChangePage(await backendQuery('crm:listChangedSince', cursors)),
  /** What automations did after a time on the backend's clock. */
  async listAutomationEventsSince(after: number, cursor: unknown = null): Promise<CrmAutomationEventPage> {
    // One call fetches one page of up to 100 events. To read on, a caller passes the
    // continueCursor of the last page with the same time, until isDone. The time is also the floor
    // of the watermark.
    const args = { after, paginationOpts: { numItems: 100, cursor } };
    return toAutomationEventPage(await backendQuery('crm:listAutomationEventsSince', args), after);
  },
  async listLeadEvents(leadId: string, count = 20): Promise<CrmCardEvent[]> {
    const args = { leadId, paginationOpts: { numItems: count, cursor: null } };
    // Just the first page is read and its cursor is dropped, so count is the limit of what a
    // caller can get from one call.
    return rowsFrom(fieldsOf(await backendQuery('crm:listEventsPage', args))['page'], eventFromBackend);
  },

  // Flows
  materializeAutomationDefaults: (timezone: string) => write('materializeAutomationDefaults', { timezone }),
  setFlowAutomationEnabled: (id: string, ruleId: string, enabled: boolean) =>
    write('setFlowAutomationEnabled', { id, ruleId, enabled }),
  // A time zone given with the flow wins, then that of the system. If neither is known, the null
  // becomes undefined, so that mutate leaves the field out.
  createFlow: (flow: UnknownRecord) =>
    write('createFlow', { ...flow, timezone: flow['timezone'] ?? systemTimeZone() ?? undefined }),
  duplicateFlow: (id: string) => write('duplicateFlow', { id }),
  updateFlow(id: string, patch: FlowPatch) {
    // Each listed name gets an entry, undefined where the patch lacks it, and mutate drops those.
    // A patch of { name: 'A' } thus sends the id and the name and leaves the other fields of the
    // flow alone.
    const known = UPDATABLE_FLOW_FIELDS.map((name) => [name, patch[name]] as const);
    return write('updateFlow', { id, ...Object.fromEntries(known) });
  },
  archiveFlow: (id: string) => write('archiveFlow', { id }),
  listArchivedFlows: async (): Promise<CrmFlow[]> =>
    rowsFrom(await backendQuery('crm:listArchivedFlows'), flowFromBackend),
  restoreFlow: (id: string) => write('restoreFlow', { id }),
  deleteFlow: (id: string) => write('deleteFlow', { id }),
  reorderFlows: (orderedIds: readonly string[]) => write('reorderFlows', { orderedIds }),

  // Cards
  getLead: async (id: string): Promise<CrmLead | null> => {
    // Null stands for two cases: the backend gave no card, or leadFromBackend couldn't read the
    // one it gave.
    const card = await backendQuery('crm:getLead', { id });
    return card ? leadFromBackend(card) : null;
  },
  createLead: (card: UnknownRecord) => write('createLead', card),
  async importLeads(params: LeadImport) {
    // Uses mutate instead of write because the summary lies in the same reply as the rows, and
    // toCrmWriteResult would drop it.
    const reply = fieldsOf(await mutate('importLeads', params));
    return { result: toCrmWriteResult(reply), summary: importSummary(reply['importSummary'], params) };
  },
  /** Sent again with the same `operationId`, an edit happens once. */
  async updateLead(
    id: string,
    patch: object,
    expectedUpdatedAt?: number,
    operationId?: string,
  ): Promise<CrmWriteResult> {
    // An empty operation id counts as none and isn't sent; as an id it would be shared by
    // unrelated edits. Without expectedUpdatedAt the backend isn't told which state of the card
    // the edit was based on.
    const reply = await mutate('updateLead', { id, patch, expectedUpdatedAt, operationId: operationId || undefined });
    // A conflict arrives as an ordinary reply, not as a failed call. It has to be noticed before
    // the reply is read as rows, since a reply without a receipt would pass for a snapshot and
    // could empty the lists.
    if (fieldsOf(reply)['editConflict']) throw new EntityRevisionError();
    return toCrmWriteResult(reply);
  },
  /** The card as the edit with this operation id left it; null when the backend knows no such edit. */
  async editReceipt(id: string, operationId: string): Promise<CrmLead | null> {
    const card = await propertiesBackend.editReceipt({ type: 'lead', id }, operationId);
    return card ? leadFromBackend(card) : null;
  },
  // With an empty list and a move, one card changes its stage without a new order for the others;
  // the store's tests call it that way.
  reorderLeads: (orderedIds: readonly string[], move?: object) => write('reorderLeads', { orderedIds, move }),
  archiveLead: (id: string) => write('archiveLead', { id }),
  deleteLead: (id: string, retentionDays = 7) => write('deleteLead', { id, retentionDays }),
  async deleteLeads(ids: readonly string[], retentionDays = 7) {
    const reply = fieldsOf(await mutate('deleteLeads', { ids, retentionDays }));
    // Some cards may go while others stay. The ids that failed are returned, not thrown, so the
    // caller has to look at them.
    const { deleted, failed } = fieldsOf(reply['deleteSummary']);
    return { result: toCrmWriteResult(reply), deleted: textsOf(deleted), failed: textsOf(failed) };
  },
  listArchived: async (): Promise<CrmLead[]> => rowsFrom(await backendQuery('crm:listArchived'), leadFromBackend),
  listDeleted: async (): Promise<CrmLead[]> => rowsFrom(await backendQuery('crm:listDeleted'), leadFromBackend),
  restoreLead: (id: string) => write('restoreLead', { id }),
  purgeLead: (id: string) => write('purgeLead', { id }),
  purgeExpiredArchived: (retentionDays: number) => backendMutation('crm:purgeExpiredArchived', { retentionDays }),
  migrateLegacyCrmArchives: () => backendMutation('crm:migrateLegacyCrmArchives', {}),

  // Activities and notes of a card
  createActivity: (activity: UnknownRecord) => write('scheduleLeadTask', activity),
  // With the ids a1 and t1 this calls completeLeadTask with { taskId: 't1', next: null }. If the
  // task id is null, missing or empty, it calls completeActivity with { id: 'a1', next: null }.
  // The three methods below choose in the same way.
  completeActivity(id: string, next: UnknownRecord | null = null, taskId?: string | null) {
    const { name, args } = activityCall('completeLeadTask', 'completeActivity', id, taskId);
    return write(name, { ...args, next });
  },
  cancelActivity(id: string, taskId?: string | null) {
    const { name, args } = activityCall('cancelLeadTask', 'cancelActivity', id, taskId);
    return write(name, args);
  },
  updateActivity(id: string, patch: UnknownRecord, taskId?: string | null) {
    const { name, args } = activityCall('updateLeadTask', 'updateActivity', id, taskId);
    // A task gets the whole patch, a plain activity just these four fields. Those the patch lacks
    // are undefined and fall away in mutate, so they don't clear anything.
    const { type, summary, note, dueAt } = patch;
    return write(name, { ...args, ...(taskId ? patch : { type, summary, note, dueAt }) });
  },
  deleteActivity(id: string, taskId?: string | null) {
    const { name, args } = activityCall('removeLeadTask', 'deleteActivity', id, taskId);
    return write(name, args);
  },
  addNote: (leadId: string, note: string) => write('addNote', { leadId, note }),
  updateNote: (eventId: string, note: string) => write('updateNote', { eventId, note }),
  deleteNote: (eventId: string) => write('deleteNote', { eventId }),

  // Tasks of a card
  attachTaskToLead: (taskId: string, leadId: string) => write('attachTaskToLead', { taskId, leadId }),
  detachTaskFromLead: (taskId: string) => write('detachTaskFromLead', { taskId }),
  /** Where a task belongs, in the backend's own words. */
  taskLeadMembership: (taskId: string): Promise<unknown> => backendQuery('crm:taskLeadMembership', { taskId }),
  async restoreTaskLeadMembership(taskId: string, leadId: string | null, membership: UnknownRecord) {
    // The membership is taken apart before it goes back: its time travels separately as since, the
    // two names are left out, and the rest is sent as previous.
    const { at: since, leadName: _lead, projectName: _project, ...previous } = membership;
    const reply = fieldsOf(await mutate('restoreTaskLeadMembership', { taskId, leadId, previous, since }));
    return { result: toCrmWriteResult(reply), restore: reply['restore'] };
  },
};

/**
 * Fills gaps in the backend's summary from what the caller knew. With 10 leads, 2 skipped rows and
 * no answer, totalRows is 12, imported 0 and skipped 2. If the backend tells of 3 duplicates but
 * not of skipped rows, skipped is 2 + 3 = 5.
 */
function importSummary(answer: unknown, { leads, totalRows, skippedRows = 0, errors = [] }: LeadImport) {
  const summary = fieldsOf(answer);
  const number = (name: string) => numberFrom(summary[name]);
  // The backend's list replaces the caller's errors and isn't joined to them. An empty list from
  // the backend therefore leaves none.
  const told = Array.isArray(summary['errors']) ? summary['errors'].map(String) : errors;
  return {
    totalRows: number('totalRows') ?? totalRows ?? leads.length + skippedRows,
    imported: number('imported') ?? 0,
    duplicates: number('duplicates') ?? 0,
    skipped: number('skipped') ?? skippedRows + (number('duplicates') ?? 0),
    errors: withRowErrorMessages(told, summary['errorDetails'], currentUiLocale()),
  };
}

/** Whether a backend of an older version lacks the function. It may name the function with its file. */
export function isMissingPublicFunction(failure: unknown, functionName: string): boolean {
  // Failures may be thrown as an Error or as plain text. Anything else gives an empty message and
  // so the answer false.
  const message = failure instanceof Error ? failure.message : typeof failure === 'string' ? failure : '';
  const named = /Could not find public function for ['"]([^'"]+)['"]/.exec(message)?.[1] ?? '';
  // Takes out ".js" where a colon follows: "crm.js:syncHead" becomes "crm:syncHead". Both names go
  // through it, so either spelling matches.
  const plain = (name: string) => name.replace(/\.js(?=:)/, '');
  // The first check keeps a message without a function name from matching an empty functionName.
  return named !== '' && plain(named) === plain(functionName);
}
