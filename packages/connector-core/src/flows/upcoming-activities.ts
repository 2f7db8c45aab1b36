/** What is planned for the cards of all flows, soonest first. Whether that is today is a question of the flow's own calendar. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { entityRowId, recordsOf } from '../entities/entity-rows';
import { clampWholeNumber } from '../notes/bounded-documents';
import { textOf } from '../record-values';

type Fields = Readonly<Record<string, unknown>>;

/**
 * The most that one answer lists, whatever limit was asked for. The counts aren't cut by it.
 */
const MOST = 200;

export async function listUpcomingActivities(
  { crm }: Pick<BackendEntities, 'crm'>,
  { limit, flowId, timeZone }: ActionInput<'flows.list_upcoming'>,
  now = Date.now(),
) {
  const { flows, leads, activities: all } = fieldsOf(await crm.plannedActivities());
  // Deleted flows go here, so that a card in one finds no flow below and its activities drop out
  // with it.
  const living = recordsOf(flows).filter(({ deletedAt }) => !deletedAt);
  const defaultFlow = living.find(({ isDefault }) => isDefault === true);
  const flowOf = new Map(living.map((flow) => [entityRowId(flow), flow]));
  // Cards and callers may both say "default" for the flow that is marked so. Where none is marked,
  // the text is looked up like any other id.
  const findFlow = (id: string) => (id === 'default' && defaultFlow) || flowOf.get(id);
  const asked = flowId === undefined ? undefined : findFlow(flowId);
  // Undefined has two causes that must stay apart: no flow was asked for, or the one asked for
  // isn't there. Without this check an unknown id would list the activities of all flows.
  if (flowId !== undefined && !asked) throw new Error('Flow not found');

  const cardOf = new Map(
    recordsOf(leads)
      .filter(isThere)
      .map((card) => [entityRowId(card), card]),
  );
  // Made once for the whole list, so that all activities are measured against the same now and
  // share the calendars.
  const whenIn = calendars(now);
  const activities = recordsOf(all).flatMap((activity) => {
    const { leadId, taskId, type, summary, status, dueAt } = activity;
    const card = cardOf.get(textOf(leadId));
    const flow = card && findFlow(textOf(card['flowId']));
    // Comparing the objects themselves works because both come from the same rows: a card under
    // "default" and one under the real id reach the same flow. The check of dueAt has to stay
    // ahead of toISOString, which throws for a time that is no date.
    if (!flow || (asked && flow !== asked) || status !== 'planned' || !isThere(activity) || !isTime(dueAt)) return [];
    return [
      {
        id: entityRowId(activity),
        ...(taskId != null && { taskId: textOf(taskId) }),
        type: textOf(type) || 'todo',
        summary: textOf(summary),
        dueAt: new Date(dueAt).toISOString(),
        when: whenIn(textOf(flow['timezone']) || timeZone || 'UTC', dueAt),
        cardId: entityRowId(card),
        card: textOf(card['name']),
        flowId: entityRowId(flow),
        flow: textOf(flow['name']),
      },
    ];
  });
  // 50 where no limit is given. Only the list is cut; total and the counts by day cover everything
  // found, and truncated tells that some aren't shown.
  const most = clampWholeNumber(limit, 50, 1, MOST);
  const countOf = (when: When) => activities.filter((activity) => activity.when === when).length;
  return {
    activities: activities
      .toSorted((a, b) => compareTexts(a.dueAt, b.dueAt) || a.id.localeCompare(b.id))
      .slice(0, most),
    total: activities.length,
    overdue: countOf('overdue'),
    today: countOf('today'),
    upcoming: countOf('upcoming'),
    truncated: activities.length > most,
  };
}

const isThere = ({ deletedAt, archivedAt }: Fields) => !deletedAt && !archivedAt;

/**
 * A number can still be no date: beyond 8.64e15 milliseconds from 1970 either way, Date has no
 * valid time.
 */
const isTime = (value: unknown): value is number =>
  typeof value === 'number' && !Number.isNaN(new Date(value).getTime());

/**
 * For ISO texts in UTC with years of four digits, the order of the characters is the order of
 * time. The 0 for equal texts lets the sort go on to the id.
 */
const compareTexts = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

type When = 'overdue' | 'today' | 'upcoming';

/** Keeps a calendar for each zone: to make one takes longer than to ask it a thousand times. */
function calendars(now: number): (timeZone: string, time: number) => When {
  const known = new Map<string, { readonly dayOf: (time: number) => string; readonly today: string }>();
  return (timeZone, time) => {
    // The first activity in a zone makes its calendar and works out today there; later ones find
    // both.
    const dayOf = known.get(timeZone)?.dayOf ?? calendarOf(timeZone);
    const today = known.get(timeZone)?.today ?? dayOf(now);
    known.set(timeZone, { dayOf, today });
    const day = dayOf(time);
    // Days are compared as text, which works because year, month and day come in that order with
    // leading zeros. Only the day counts: what was due at 09:00 is still "today" at 17:00, not
    // "overdue".
    return day === today ? 'today' : day < today ? 'overdue' : 'upcoming';
  };
}

/** Gives days as "2027-01-31". A zone that this platform doesn't know has the days of UTC. */
function calendarOf(timeZone: string): (time: number) => string {
  // Making the format throws for a zone that isn't known, so the attempt itself is the test. One
  // flow with an odd zone thus doesn't cost the whole list.
  try {
    // Canadians write their dates so.
    const format = new Intl.DateTimeFormat('en-CA', { timeZone, year: 'numeric', month: '2-digit', day: '2-digit' });
    return (time) => format.format(time);
  } catch {
    // Has to give the same shape as the format above, since its days are compared in the same way.
    return (time) => new Date(time).toISOString().slice(0, 10);
  }
}
