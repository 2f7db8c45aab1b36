/** What the backend answers about flows: everything, or what changed since it was asked last. */
import { fieldsOf, numberFrom, textsOf } from '@/domain/unknown-value';
import { activityFromBackend, eventFromBackend, flowFromBackend, leadFromBackend, rowsFrom } from './crm-rows';
import type { CrmActivity, CrmCardEvent, CrmFlow, CrmLead } from './flow-records';
import { reconcileLeadStage } from './normalize-card';

/**
 * The leads in it have been matched against the flows of the same answer, so both lists belong
 * together. The watermark is undefined when the answer held no number for it, which is a different
 * thing from a watermark of 0.
 */
export interface CrmSnapshot {
  readonly flows: readonly CrmFlow[];
  readonly leads: readonly CrmLead[];
  readonly activities: readonly CrmActivity[];
  readonly events: readonly CrmCardEvent[];
  readonly automationEventWatermark: number | undefined;
}

export interface CrmChangedRows {
  readonly leads: readonly CrmLead[];
  readonly flows: readonly CrmFlow[];
  readonly activities: readonly CrmActivity[];
  /**
   * Removals come as bare ids beside the rows. Leaving a row out of the lists above therefore says
   * nothing about its removal.
   */
  readonly removedLeadIds: readonly string[];
  readonly removedFlowIds: readonly string[];
  readonly removedActivityIds: readonly string[];
}

interface CrmReceipt extends CrmChangedRows {
  readonly hasMore: boolean;
}

export type CrmWriteResult =
  | { readonly kind: 'snapshot'; readonly snapshot: CrmSnapshot }
  | {
      readonly kind: 'receipt';
      readonly changed: CrmReceipt;
      readonly events: readonly CrmCardEvent[];
      readonly removedEventIds: readonly string[];
    };

export function snapshotResult(snapshot: CrmSnapshot): CrmWriteResult {
  return { kind: 'snapshot', snapshot };
}

export function toCrmSnapshot(value: unknown): CrmSnapshot {
  const { flows: storedFlows, leads, activities, events, automationEventWatermark } = fieldsOf(value);
  // The flows are read first because each card is then checked against them. A card whose stage
  // its flow no longer has gets a stage of that flow, as the tests show with "gone" becoming
  // "por_hacer".
  const flows = rowsFrom(storedFlows, flowFromBackend);
  return {
    flows,
    leads: rowsFrom(leads, leadFromBackend).map((lead) => reconcileLeadStage(lead, flows)),
    activities: rowsFrom(activities, activityFromBackend),
    events: rowsFrom(events, eventFromBackend),
    automationEventWatermark: numberFrom(automationEventWatermark),
  };
}

export function toCrmWriteResult(value: unknown): CrmWriteResult {
  const reply = fieldsOf(value);
  // Just the literal true makes a receipt. Any other reply is read as a whole snapshot, so an
  // empty record gives a snapshot with empty lists, which is not the same as "nothing changed".
  if (reply['receipt'] !== true) return snapshotResult(toCrmSnapshot(reply));
  return {
    kind: 'receipt',
    changed: { ...toChangedRows(reply), hasMore: reply['hasMore'] === true },
    events: rowsFrom(reply['events'], eventFromBackend),
    removedEventIds: textsOf(reply['removedEventIds']),
  };
}

/** Reads changed rows. Their cards may be in stages that a change of the flow has taken away. */
function toChangedRows(value: unknown): CrmChangedRows {
  const rows = fieldsOf(value);
  // Unlike in toCrmSnapshot, the leads skip reconcileLeadStage: the flows here are the changed
  // ones, and a card's own flow may not be among them. Whoever merges these rows has to match
  // stages against the full list of flows.
  return {
    leads: rowsFrom(rows['leads'], leadFromBackend),
    flows: rowsFrom(rows['flows'], flowFromBackend),
    activities: rowsFrom(rows['activities'], activityFromBackend),
    removedLeadIds: textsOf(rows['removedLeadIds']),
    removedFlowIds: textsOf(rows['removedFlowIds']),
    removedActivityIds: textsOf(rows['removedActivityIds']),
  };
}

// Changes

/** How far the changes of each kind were read. */
export interface CrmCursors {
  readonly leads: number;
  readonly flows: number;
  readonly activities: number;
  readonly tasks: number;
}

export interface CrmChangePage extends CrmChangedRows {
  /** What changed in the last moments is sent again, because two writes can end in another order than they began. */
  readonly replay?: CrmChangedRows;
  readonly hasMore: boolean;
  readonly cursors?: CrmCursors;
  /** Too much changed: everything is to be loaded anew. */
  readonly resync: boolean;
}

export function toCrmChangePage(value: unknown): CrmChangePage {
  const page = fieldsOf(value);
  const [leads, flows, activities, tasks] = ['leadsCursor', 'flowsCursor', 'activitiesCursor', 'tasksCursor'].map(
    (name) => (typeof page[name] === 'number' ? page[name] : undefined),
  );
  // The four cursors count together or not at all. With 1, 2 and 3 but no tasksCursor the page has
  // no cursors property, so a reader can't move on in three kinds and stand still in the fourth. A
  // cursor of 0 is valid, hence the comparison with undefined.
  const isWhole = leads !== undefined && flows !== undefined && activities !== undefined && tasks !== undefined;
  return {
    ...toChangedRows(page),
    ...(page['replay'] !== undefined && page['replay'] !== null && { replay: toChangedRows(page['replay']) }),
    hasMore: page['hasMore'] === true,
    ...(isWhole && { cursors: { leads, flows, activities, tasks } }),
    resync: page['resync'] === true,
  };
}

// Events

export interface CrmAutomationEventPage {
  readonly events: readonly CrmCardEvent[];
  /**
   * Kept exactly as it came, to be handed back to listAutomationEventsSince for the next page.
   */
  readonly continueCursor: unknown;
  readonly isDone: boolean;
  /** The latest time among them, on the backend's clock. */
  readonly watermark: number;
}

export function toAutomationEventPage(value: unknown, after: number): CrmAutomationEventPage {
  const { page, continueCursor, isDone } = fieldsOf(value);
  // Times are taken from the raw rows, before eventFromBackend may drop some, so a row that can't
  // be read still moves the watermark on.
  const times = (Array.isArray(page) ? page : []).map(
    (event: unknown) => numberFrom(fieldsOf(event)['_creationTime']) ?? 0,
  );
  // The watermark starts from the time asked for and can't fall behind it. After 50, times of 40
  // and 60 give 60, and an empty page gives 50.
  return {
    events: rowsFrom(page, eventFromBackend),
    continueCursor,
    isDone: isDone === true,
    watermark: times.reduce((latest, time) => Math.max(latest, time), after),
  };
}
