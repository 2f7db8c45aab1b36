/** What clients are told of flows and cards: everything, what changed since a time, or what one write changed. */
import type { BackendCall } from '../backend-module';
import type { Database, Row } from '../database';
import {
  type Activity,
  activitiesOf,
  cardsOf,
  type CardEvent,
  eventsOf,
  flowsOf,
  isLive,
  isShownCard,
  latestTimeOf,
  tagChangesOf,
} from './stored-crm';

/**
 * Counted from the end of the table, where the newest rows stand: of 620 live events the first 120
 * are left out.
 */
const EVENTS_WINDOW = 500;
/**
 * Holds for each of the four kinds on its own, so one answer of `changedSince` can carry up to
 * 2000 rows beside its replay.
 */
const ROWS_AT_ONCE = 500;
/** Two writes can end in another order than they began. */
const REPLAYED_MS = 10_000;

export function everything(db: Database) {
  const events = liveEvents(db);
  return {
    flows: flowsOf(db).all().filter(isLive),
    leads: cardsOf(db)
      .all()
      .filter((card) => isShownCard(db, card)),
    activities: activitiesOf(db).all().filter(isLive),
    events: events.slice(-EVENTS_WINDOW),
    automationEventWatermark: latest(automationEvents(db)),
  };
}

/**
 * Gives the newest time of each kind without any rows, so a client can compare them with its own
 * cursors. Deleted rows count for flows, cards, activities and tasks, because a deletion is a
 * write that clients must hear of too. The automation time looks at live events alone, as it does
 * in `everything`.
 */
export function syncHead(db: Database) {
  const { plain, ofTasks } = activityKinds(db);
  return {
    leadsWatermark: latest(cardsOf(db).all()),
    flowsWatermark: latest(flowsOf(db).all()),
    activitiesWatermark: latest(plain),
    tasksWatermark: latest(ofTasks),
    tagsWatermark: latest(tagChangesOf(db).all()),
    automationWatermark: latest(automationEvents(db)),
    mutationReceipts: true,
  };
}

export interface Cursors {
  readonly leadsAfter: number;
  readonly flowsAfter: number;
  readonly activitiesAfter: number;
  readonly tasksAfter: number;
}

/**
 * Each kind moves on by its own cursor, so a long list of cards doesn't hold back the flows. Plain
 * activities and those of tasks lie in one table but are paged apart, and are joined again for the
 * answer. The client has to ask again with the new cursors while `hasMore` is true.
 */
export function changedSince({ cloud, db }: BackendCall, after: Cursors, replay: boolean) {
  const { plain, ofTasks } = activityKinds(db);
  const flows = pageAfter(flowsOf(db).all(), after.flowsAfter);
  const leads = pageAfter(cardsOf(db).all(), after.leadsAfter);
  const activities = pageAfter(plain, after.activitiesAfter);
  const tasks = pageAfter(ofTasks, after.tasksAfter);
  // The replay ends at the highest time that the client knows in any kind, and begins ten seconds
  // before now. When that highest time is older than those ten seconds, the replay has empty
  // lists.
  const latestKnown = Math.max(...Object.values(after));
  return {
    ...toldRows(db, flows.rows, leads.rows, [...activities.rows, ...tasks.rows]),
    ...(replay && { replay: rowsWithin(db, cloud.now() - REPLAYED_MS, latestKnown) }),
    hasMore: [flows, leads, activities, tasks].some(({ hasMore }) => hasMore),
    flowsCursor: flows.cursor,
    leadsCursor: leads.cursor,
    activitiesCursor: activities.cursor,
    tasksCursor: tasks.cursor,
  };
}

/** What was written since a time, for the client that wrote it. */
export function receiptSince(db: Database, since: number) {
  // Deleted events are kept here, because the answer names them by id below.
  const events = eventsOf(db)
    .all()
    .filter(({ updatedAt }) => updatedAt > since);
  // Nothing is cut to a page here, so `hasMore` is false whatever the number of rows.
  return {
    receipt: true,
    ...rowsWithin(db, since, latestTimeOf(db)),
    hasMore: false,
    events: events.filter(isLive),
    removedEventIds: idsOf(events.filter((event) => !isLive(event))),
  };
}

export function liveEvents(db: Database): readonly Row<CardEvent>[] {
  return eventsOf(db).all().filter(isLive);
}

export function automationEvents(db: Database): readonly Row<CardEvent>[] {
  return liveEvents(db).filter(({ eventType }) => eventType === 'automation_run');
}

// Rows

interface Changed {
  readonly _id: string;
  readonly updatedAt: number;
}

/**
 * The oldest changes must come first: the cursor is the time of the last row given, and whatever
 * is older than it won't be asked for again. With 501 changed rows the first 500 go out, `hasMore`
 * is true, and the next call finds the last one. The CRM tables give each write a time of its own,
 * so a page can't end between two rows of the same time. Without changes the cursor stays where it
 * was.
 */
function pageAfter<Item extends Changed>(all: readonly Item[], after: number) {
  const changed = all.filter(({ updatedAt }) => updatedAt > after).toSorted((a, b) => a.updatedAt - b.updatedAt);
  const rows = changed.slice(0, ROWS_AT_ONCE);
  return { rows, hasMore: changed.length > rows.length, cursor: rows.at(-1)?.updatedAt ?? after };
}

/**
 * The start is left out and the end is included, so a row whose time equals `after` isn't told
 * again.
 */
function rowsWithin(db: Database, after: number, until: number) {
  const isMeant = ({ updatedAt }: Changed) => updatedAt > after && updatedAt <= until;
  return toldRows(
    db,
    flowsOf(db).all().filter(isMeant),
    cardsOf(db).all().filter(isMeant),
    activitiesOf(db).all().filter(isMeant),
  );
}

/**
 * Splits changed rows into those to show and the ids of those to drop. A card is judged together
 * with its flow: a changed card that is live itself still goes out as removed while its flow is
 * archived.
 */
function toldRows(
  db: Database,
  flows: ReturnType<ReturnType<typeof flowsOf>['all']>,
  cards: ReturnType<ReturnType<typeof cardsOf>['all']>,
  activities: readonly Row<Activity>[],
) {
  const isShown = (card: (typeof cards)[number]) => isShownCard(db, card);
  return {
    flows: flows.filter(isLive),
    leads: cards.filter(isShown),
    activities: activities.filter(isLive),
    removedFlowIds: idsOf(flows.filter((flow) => !isLive(flow))),
    removedLeadIds: idsOf(cards.filter((card) => !isShown(card))),
    removedActivityIds: idsOf(activities.filter((activity) => !isLive(activity))),
  };
}

function activityKinds(db: Database) {
  const all = activitiesOf(db).all();
  return { plain: all.filter(({ taskId }) => !taskId), ofTasks: all.filter(({ taskId }) => taskId) };
}

/**
 * An empty table gives 0, which lies before the time of any row.
 */
function latest(rows: readonly Changed[]): number {
  return rows.reduce((time, { updatedAt }) => Math.max(time, updatedAt), 0);
}

function idsOf(rows: readonly Changed[]): string[] {
  return rows.map(({ _id }) => _id);
}
