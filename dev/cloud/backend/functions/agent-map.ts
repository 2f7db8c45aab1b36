/** The workspace at a glance, for assistants: what things lie in, and what they are called. */
import { type BackendModule, query } from '../backend-module';
import { flowsOf, isLive as isLiveInFlow, isShownCard, cardsOf } from '../crm/stored-crm';
import type { Database, Row } from '../database';
import { notesOf } from '../notes/stored-notes';
import { type PageRequest, paginateRows } from '../paginate';
import { isLive, projectsOf, tasksOf } from '../tasks/stored-tasks';
import { foldersOf } from './folders';

interface TitleList {
  readonly module: 'notes' | 'tasks' | 'flows';
  /** A folder, a project or a flow. */
  readonly aggregatorId?: string | null;
  readonly paginationOpts: PageRequest;
}

export const agentMap: BackendModule = {
  getAppMap: query(({ db }) => ({
    notes: mapOf(foldersOf(db).all(), itemsOf(db, 'notes')),
    tasks: mapOf(projectsOf(db).all(), itemsOf(db, 'tasks')),
    flows: mapOf(flowsOf(db).all().filter(isLiveInFlow), itemsOf(db, 'flows')),
  })),
  listTitlesPaged: query(({ db }, { module, aggregatorId, paginationOpts }: TitleList) => {
    // Null and undefined both mean no narrowing, so items that lie nowhere can't be asked for by
    // themselves; they come with the whole list.
    const items = itemsOf(db, module).filter((item) => aggregatorId == null || item.aggregatorId === aggregatorId);
    const list = paginateRows(items, paginationOpts);
    return {
      ...list,
      page: list.page.map(({ _id: id, title, aggregatorId: of = null }) => ({ id, title, aggregatorId: of })),
    };
  }),
};

interface Item {
  readonly title: string;
  readonly aggregatorId?: string | null | undefined;
}

/**
 * Folders, projects and flows all pass as this; a time that a row doesn't have counts as not set.
 */
interface Aggregator {
  readonly name: string;
  readonly archivedAt?: number | null;
  readonly deletedAt?: number | null;
}

/**
 * Brings three tables to one shape, with the place of an item under aggregatorId. The map and the
 * title list both read from here, so what is filtered out is missing from both, and their numbers
 * agree.
 */
function itemsOf(db: Database, module: TitleList['module']): readonly Row<Item>[] {
  switch (module) {
    case 'notes': {
      const notes = notesOf(db).all();
      return notes.filter(({ archivedAt }) => !archivedAt).map((note) => ({ ...note, aggregatorId: note.folderId }));
    }
    case 'tasks':
      return tasksOf(db)
        .all()
        .filter(isLive)
        .map((task) => ({ ...task, aggregatorId: task.projectId }));
    case 'flows': {
      const cards = cardsOf(db).all();
      return cards
        .filter((card) => isShownCard(db, card))
        .map((card) => ({ ...card, title: card.name, aggregatorId: card.flowId }));
    }
  }
}

/**
 * The count at the top takes in items without a place and those whose place is archived or
 * deleted, so it can be more than the sum below. Five notes, two in a live folder, two in an
 * archived one and one loose, give 5, and a single folder with 2.
 */
function mapOf(aggregators: readonly Row<Aggregator>[], items: readonly Item[]): object {
  const live = aggregators.filter(({ archivedAt, deletedAt }) => !archivedAt && !deletedAt);
  const countOf = (id: string) => items.filter(({ aggregatorId }) => aggregatorId === id).length;
  return { count: items.length, aggregators: live.map(({ _id: id, name }) => ({ id, name, count: countOf(id) })) };
}
