/*
 * Runs listUpcomingActivities against a backend made of three flows and four cards, with a fixed
 * now, so no result hangs on the real clock. The table asks about one activity at a time, to find
 * which day it falls on in a given zone. The last test mixes activities that count with ones that
 * don't, and checks order, totals and the choice of a flow.
 */
import { expect, test } from 'vitest';
import { listUpcomingActivities } from './upcoming-activities';

/**
 * The first has no zone and so takes the caller's; the second has its own and is also the one that
 * "default" stands for; the third is deleted.
 */
const FLOWS = [
  { _id: 'plain', name: 'Plain' },
  { _id: 'tokyo', name: 'Tokyo', timezone: 'Asia/Tokyo', isDefault: true },
  { _id: 'gone', deletedAt: 1 },
];
const CARDS = [
  { _id: 'a', name: 'A', flowId: 'plain' },
  { _id: 'b', name: 'B', flowId: 'default' },
  { _id: 'archived', flowId: 'plain', archivedAt: 1 },
  { _id: 'of-gone', flowId: 'gone' },
];

function upcoming(activities: readonly object[], now: string, input: object = {}) {
  // The id is the place in the list, so the ids that a test expects point back to what it passed
  // in. The spread comes last to let a case replace the card or the status.
  const planned = activities.map((activity, index) => ({
    _id: `${index}`,
    leadId: 'a',
    status: 'planned',
    ...activity,
  }));
  const crm = { plannedActivities: async () => ({ flows: FLOWS, leads: CARDS, activities: planned }) };
  return listUpcomingActivities({ crm } as never, input, Date.parse(now));
}

// The short day in New York has 23 hours: it is 00:30 on March 14 at 05:30Z, and still 23:30 that
// day at 03:30Z. An hour later it is March 15, though fewer than 24 hours after its midnight at
// 05:00Z. Counting 24 hours would call that today.
test.each([
  ['in the evening before in Mexico', 'America/Mexico_City', '2027-01-02T02:00Z', '2027-01-02T03:00Z', 'today'],
  ['in the evening before in UTC', undefined, '2027-01-01T23:00Z', '2027-01-02T03:00Z', 'upcoming'],
  ['on the short day', 'America/New_York', '2027-03-14T05:30Z', '2027-03-15T03:30Z', 'today'],
  ['after the short day', 'America/New_York', '2027-03-14T05:30Z', '2027-03-15T04:30Z', 'upcoming'],
  ['on the long day', 'America/New_York', '2027-11-07T04:30Z', '2027-11-08T04:30Z', 'today'],
  ['before the long day', 'America/New_York', '2027-11-07T04:30Z', '2027-11-07T03:30Z', 'overdue'],
  ['in a zone that nobody knows', 'Mars/Olympus', '2027-01-02T02:00Z', '2027-01-02T23:00Z', 'today'],
])('what is due has the day of the calendar: %s', async (_, timeZone, now, due, when) => {
  const { activities } = await upcoming([{ dueAt: Date.parse(due) }], now, { timeZone });
  expect(activities).toMatchObject([{ when }]);
});

test('of all flows, what is planned comes soonest first, and all of it is counted', async () => {
  const now = '2027-01-02T16:00Z';
  const dueAt = Date.parse(now);
  // Each of these has one reason to be left out. The last is a number, yet too large to be a date.
  const left = [
    { status: 'done' },
    { leadId: 'archived' },
    { leadId: 'of-gone' },
    { deletedAt: 1 },
    { dueAt: null },
    { dueAt: 1e300 },
  ];
  // Whatever names no time of its own is due right now. Item 2 is due a millisecond earlier and
  // comes first; 0 and 1 are tied and go by id, so the limit of 2 cuts off 1, while total still
  // says 3.
  const planned = [{ leadId: 'b' }, {}, { dueAt: dueAt - 1 }, ...left].map((one) => ({ dueAt, ...one }));
  const zone = { timeZone: 'America/Mexico_City' };
  // In Tokyo it is the next day already, which is the same for the one that is due there now.
  expect(await upcoming(planned, now, { ...zone, limit: 2 })).toMatchObject({
    activities: [{ id: '2' }, { id: '0', flowId: 'tokyo', type: 'todo' }],
    total: 3,
    today: 3,
    overdue: 0,
    upcoming: 0,
    truncated: true,
  });
  // In Tokyo this is 23:00 on January 2 and now is 01:00 on January 3, hence overdue. By the
  // caller's zone both would fall on the same day, so this shows that the flow's zone goes first.
  const inTokyo = [{ leadId: 'b', dueAt: Date.parse('2027-01-02T14:00Z') }];
  expect(await upcoming(inTokyo, now, { ...zone, flowId: 'default' })).toMatchObject({ total: 1, overdue: 1 });
  await expect(upcoming([], now, { flowId: 'gone' })).rejects.toThrow('Flow not found');
});
