/**
 * Brings rows that changed on the backend into the lists of the store. What didn't change stays the same object, down to the whole
 * list, so that screens draw only what is new.
 */
import type { CrmChangedRows, CrmChangePage, CrmCursors } from '../crm-answers';
import type { CrmActivity, CrmCardEvent, CrmLead } from '../flow-records';
import { reconcileLeadStage } from '../normalize-card';
import { compareFlowsByOrder } from '../normalize-flow';
import { type CrmFields, type CrmSyncCursors, cursorsOf, toSyncCursors } from './crm-state';

type CrmRows = Pick<CrmFields, 'flows' | 'leads' | 'activities'>;

/** Rows that are sent again come before those of the page, which hold where both have one. */
export function mergeChangedRows(
  state: CrmRows & CrmSyncCursors,
  page: CrmChangedRows & Pick<CrmChangePage, 'replay' | 'cursors'>,
): CrmRows & CrmSyncCursors {
  const parts = page.replay ? [page.replay, page] : [page];
  const all = <Item>(list: (part: CrmChangedRows) => readonly Item[]) => parts.flatMap(list);

  const flows = mergeRows(
    state.flows,
    all((part) => part.removedFlowIds),
    all((part) => part.flows),
    compareFlowsByOrder,
  );
  const leads = mergeRows(
    state.leads,
    all((part) => part.removedLeadIds),
    all((part) => part.leads).map((lead) => reconcileLeadStage(lead, flows)),
    byLatestChange,
  );
  const activities = mergeRows(
    state.activities,
    all((part) => part.removedActivityIds),
    all((part) => part.activities),
    byDueDate,
  );
  return { flows, leads, activities, ...toSyncCursors(later(cursorsOf(state), page.cursors ?? latestChanges(page))) };
}

function mergeRows<Row extends { readonly id: string }>(
  current: readonly Row[],
  removedIds: readonly string[],
  rows: readonly Row[],
  compare: (a: Row, b: Row) => number,
): readonly Row[] {
  if (removedIds.length === 0 && rows.length === 0) return current;
  const merged = new Map(current.map((row) => [row.id, row]));
  let isChanged = false;
  for (const id of removedIds) isChanged = merged.delete(id) || isChanged;
  for (const row of rows) {
    const known = merged.get(row.id);
    if (known && JSON.stringify(known) === JSON.stringify(row)) continue;
    merged.set(row.id, row);
    isChanged = true;
  }
  return isChanged ? [...merged.values()].toSorted(compare) : current;
}

// Their order

/** Dates are ISO texts. */
const compareTexts = (a: string, b: string): number => (a < b ? -1 : Number(a > b));

export function byLatestChange(a: { readonly updatedAt: string }, b: { readonly updatedAt: string }): number {
  return compareTexts(b.updatedAt, a.updatedAt);
}

export function byDueDate(a: CrmActivity, b: CrmActivity): number {
  return compareTexts(a.dueAt, b.dueAt);
}

export function byLatestEvent(a: CrmCardEvent, b: CrmCardEvent): number {
  return compareTexts(b.occurredAt || b.createdAt, a.occurredAt || a.createdAt);
}

// Cursors

export function later(a: CrmCursors, b: CrmCursors): CrmCursors {
  return {
    leads: Math.max(a.leads, b.leads),
    flows: Math.max(a.flows, b.flows),
    activities: Math.max(a.activities, b.activities),
    tasks: Math.max(a.tasks, b.tasks),
  };
}

/** The time of the latest change of each kind; 0 where there is none. */
export function latestChanges({ flows, leads, activities }: CrmRows): CrmCursors {
  return {
    leads: latestChange(leads),
    flows: latestChange(flows),
    activities: latestChange(activities.filter(({ taskId }) => taskId === null)),
    tasks: latestChange(activities.filter(({ taskId }) => taskId !== null)),
  };
}

function latestChange(rows: readonly Pick<CrmLead, 'updatedAt'>[]): number {
  return rows.reduce((latest, { updatedAt }) => Math.max(latest, Date.parse(updatedAt) || 0), 0);
}
