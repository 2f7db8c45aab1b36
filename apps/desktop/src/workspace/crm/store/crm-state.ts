/** What the store of flows holds, and how its parts reach it. */
import { createRestoreTicket } from '@/domain/restore-ticket';
import type { CrmCursors } from '../crm-answers';
import type { CrmActivity, CrmCardEvent, CrmFlow, CrmLead } from '../flow-records';
import { type FlowsHomeToolbar, loadCrmActiveFlowId, loadCrmFlowsHome, loadCrmHomeToolbar } from '../ui-prefs';

export interface CrmFields {
  /** In the person's order. */
  readonly flows: readonly CrmFlow[];
  /** The cards of all flows, the latest change first. */
  readonly leads: readonly CrmLead[];
  /** The next one first. */
  readonly activities: readonly CrmActivity[];
  /** The latest first. */
  readonly events: readonly CrmCardEvent[];
  /** There are more events than these. */
  readonly eventsWindowFull: boolean;

  readonly archivedFlows: readonly CrmFlow[];
  readonly archivedFlowsLoading: boolean;
  readonly archivedFlowsError: string | null;
  readonly failedRestoreFlowId: string | null;
  readonly restoringFlowIds: readonly string[];
  readonly archivedLeads: readonly CrmLead[];
  /** Deleted, and kept for a while. */
  readonly trashedLeads: readonly CrmLead[];
  readonly archivingLeadIds: readonly string[];

  /** True from the start of the page until everything was loaded once. */
  readonly loading: boolean;
  /** True once everything was asked for, even in vain. */
  readonly hydrated: boolean;
  readonly loadError: string | null;
  /** A change is on its way. */
  readonly saving: boolean;
  /** For people: what failed last. */
  readonly error: string | null;

  readonly automationEngineAvailable: boolean;
  readonly automationEventPollingReady: boolean;
  /** Up to which time on the backend's clock the events of automations are known. */
  readonly automationEventCursor: number;
  /** Where the next page of them begins, and the latest time in those before it. */
  readonly automationEventPageCursor: string | null;
  readonly automationEventPageWatermark: number;

  /** Up to which time on the backend's clock the changes of each kind are known. */
  readonly leadsSyncCursor: number;
  readonly flowsSyncCursor: number;
  readonly activitiesSyncCursor: number;
  readonly tasksSyncCursor: number;
  /** Everything was loaded, so the cursors mean something. */
  readonly crmSyncReady: boolean;
  /** The backend tells of changes. */
  readonly crmSyncSupported: boolean;
  /** Another one whenever the backend answered everything, or a change. */
  readonly snapshotRevision: number;

  /** Empty for none. */
  readonly activeFlowId: string;
  /** All flows are shown in place of one. */
  readonly flowsHome: boolean;
  readonly flowsHomeRequest: number;
  readonly flowOpenRequest: number;
  /** The person is to choose the flow of a new card. */
  readonly pendingCardDestination: boolean;
  readonly flowsHomeToolbar: FlowsHomeToolbar;
}

export interface CrmPorts {
  readonly get: () => CrmFields;
  readonly set: (change: Partial<CrmFields>) => void;
}

export interface SubscribedCrmPorts extends CrmPorts {
  readonly subscribe: (listener: (state: CrmFields, before: CrmFields) => void) => () => void;
}

/** Keeps an archived list that is on its way from showing a flow or a card that was restored meanwhile. */
export const crmRestores = createRestoreTicket();

/** Changes of the backend wait while this device is about to write. */
export function isCrmBusy({ saving, loading, archivingLeadIds, restoringFlowIds }: CrmFields): boolean {
  return saving || loading || archivingLeadIds.length > 0 || restoringFlowIds.length > 0;
}

/** Finds a card in the first of the lists that has it. */
export function findCard(cardId: string, ...lists: readonly (readonly CrmLead[])[]): CrmLead | undefined {
  return lists.flat().find(({ id }) => id === cardId);
}

export function cursorsOf(state: CrmSyncCursors): CrmCursors {
  return {
    leads: state.leadsSyncCursor,
    flows: state.flowsSyncCursor,
    activities: state.activitiesSyncCursor,
    tasks: state.tasksSyncCursor,
  };
}

export type CrmSyncCursors = Pick<
  CrmFields,
  'leadsSyncCursor' | 'flowsSyncCursor' | 'activitiesSyncCursor' | 'tasksSyncCursor'
>;

export function toSyncCursors({ leads, flows, activities, tasks }: CrmCursors): CrmSyncCursors {
  return {
    leadsSyncCursor: leads,
    flowsSyncCursor: flows,
    activitiesSyncCursor: activities,
    tasksSyncCursor: tasks,
  };
}

/** Without any record, and with what this device knows of the account's screens. */
export function emptyCrm(): Omit<
  CrmFields,
  'crmSyncSupported' | 'snapshotRevision' | 'flowsHomeRequest' | 'flowOpenRequest'
> {
  return {
    flows: [],
    leads: [],
    activities: [],
    events: [],
    eventsWindowFull: false,
    archivedFlows: [],
    archivedFlowsLoading: false,
    archivedFlowsError: null,
    failedRestoreFlowId: null,
    restoringFlowIds: [],
    archivedLeads: [],
    trashedLeads: [],
    archivingLeadIds: [],
    loading: false,
    hydrated: false,
    loadError: null,
    saving: false,
    error: null,
    automationEngineAvailable: false,
    automationEventPollingReady: false,
    automationEventCursor: 0,
    automationEventPageCursor: null,
    automationEventPageWatermark: 0,
    ...toSyncCursors({ leads: 0, flows: 0, activities: 0, tasks: 0 }),
    crmSyncReady: false,
    activeFlowId: loadCrmActiveFlowId(),
    flowsHome: loadCrmFlowsHome(),
    pendingCardDestination: false,
    flowsHomeToolbar: loadCrmHomeToolbar(),
  };
}
