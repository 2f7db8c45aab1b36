/** Short lists of flows and cards, for assistants. */
import { type BackendModule, query } from '../backend-module';
import type { Database, Row } from '../database';
import { type PageRequest, paginateRows } from '../paginate';
import { type Card, cardsOf, type Flow, flowOfCard, flowsOf, isLive, isShownCard, liveFlow } from './stored-crm';

interface OffsetPage {
  readonly cursor?: number;
  readonly limit?: number;
}

interface OfFlow {
  readonly flowId?: string;
}

export const crmShortLists: BackendModule = {
  listFlowsCompactPage: query(({ db }, page: OffsetPage) => {
    // Read once for the whole answer, because the count below goes through these cards again for
    // each flow on the page.
    const cards = shownCards(db);
    const list = offsetPage(flowsOf(db).all().filter(isLive), page);
    const compact = ({ _id: id, name: title, stages, flowType }: Row<Flow>) => {
      // Asks for the flow through `flowOfCard` instead of comparing `flowId`, so that cards kept
      // under "default" count for the flow that stands for it.
      const cardCount = cards.filter((card) => flowOfCard(db, card)?._id === id).length;
      return { id, title, stageCount: stages.length, cardCount, ...(flowType && { flowType }) };
    };
    return { ...list, items: list.items.map(compact) };
  }),
  flowStageCardCounts: query(({ db }, { id: flowId }: { id: string }) => {
    const { _id, stages } = liveFlow(db, flowId);
    // Archived and deleted cards stay in, because the trash is counted from the same list. Only
    // purged ones are gone for good.
    const cards = cardsOf(db)
      .all()
      .filter((card) => !card.isPurged && flowOfCard(db, card)?._id === _id);
    const countOf = (stage: string, isMeant: (card: Card) => boolean) =>
      cards.filter((card) => card.stage === stage && isMeant(card)).length;
    // A stage with three live cards, two archived and one purged gives a `cardCount` of 3 and a
    // `trashedCount` of 2. A card whose stage isn't among those of the flow is counted nowhere.
    const counts = stages.map(({ id, name }) => {
      return { id, name, cardCount: countOf(id, isLive), trashedCount: countOf(id, (card) => !isLive(card)) };
    });
    return { stages: counts };
  }),
  listActiveCardsPage: query(({ db }, { flowId, paginationOpts }: OfFlow & { paginationOpts: PageRequest }) => {
    const list = paginateRows(cardsIn(db, flowId), paginationOpts);
    // The length stands in for the note itself, which keeps the list short. A card without a note
    // gives 0.
    const compact = ({ _id: id, name: title, flowId: own, stage, note = '', updatedAt }: Row<Card>) => {
      return { id, title, flowId: own, stage, totalChars: note.length, updatedAt };
    };
    return { ...list, page: list.page.map(compact) };
  }),
  listCardsPage: query(({ db }, { flowId, ...page }: OfFlow & OffsetPage) => offsetPage(cardsIn(db, flowId), page)),
};

const shownCards = (db: Database) =>
  cardsOf(db)
    .all()
    .filter((card) => isShownCard(db, card));

/**
 * Without a flow these are the shown cards of all flows. A flow that is missing or archived throws
 * instead of giving an empty list.
 */
function cardsIn(db: Database, flowId: string | undefined): readonly Row<Card>[] {
  const flow = flowId === undefined ? undefined : liveFlow(db, flowId);
  return shownCards(db).filter((card) => !flow || flowOfCard(db, card)?._id === flow._id);
}

/**
 * The cursor is a position in the list, not the id of a row, so rows that come or go between two
 * calls shift the pages. With 45 rows and a limit of 20, cursor 20 gives 20 rows and a next cursor
 * of 40, and cursor 40 gives the last five and null.
 */
function offsetPage<Item>(all: readonly Item[], { cursor = 0, limit = 20 }: OffsetPage) {
  const end = cursor + limit;
  return { total: all.length, cursor, nextCursor: end < all.length ? end : null, items: all.slice(cursor, end) };
}
