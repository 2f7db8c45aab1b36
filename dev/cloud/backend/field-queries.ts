/** Finds entities by the values of their custom fields, and lists the fields there are. */
import { hasPropertyValue, type PropertyValue } from '@quenvarlis/api-client';
import { isDeepStrictEqual } from 'node:util';
import { fieldsOf } from '../../../apps/desktop/src/domain/unknown-value';
import { type BackendModule, query } from './backend-module';
import { cardsOf, isShownCard } from './crm/stored-crm';
import type { Database, Row } from './database';
import { definitionsOf, shownDefinition, valuesOf } from './field-values';
import { notesOf } from './notes/stored-notes';
import { type PageRequest, paginate } from './paginate';
import { isLive as isLiveTask, tasksOf } from './tasks/stored-tasks';

interface Filter {
  readonly fieldId: string;
  readonly op: string;
  readonly value?: unknown;
  /**
   * The upper end for `between`; the other operators don't read it.
   */
  readonly to?: unknown;
}

interface EntityQuery {
  readonly entityType: 'note' | 'task' | 'lead';
  /** The folder, project or flow. */
  readonly aggregatorId?: string;
  /**
   * The status of a task or the stage of a card. For notes it is ignored.
   */
  readonly status?: string;
  readonly filters: readonly Filter[];
  readonly sort?: { readonly fieldId: string; readonly order?: 'asc' | 'desc' };
  readonly paginationOpts: PageRequest;
}

export const fieldQueries: BackendModule = {
  list: query(({ db }, { paginationOpts, trash = false }: { paginationOpts: PageRequest; trash?: boolean }) => {
    // A definition counts as live only while its `deletedAt` is null, so the two lists never share
    // one.
    const definitions = definitionsOf(db)
      .all()
      .filter(({ deletedAt }) => (deletedAt !== null) === trash);
    return paginate(definitions.map(shownDefinition), paginationOpts);
  }),
  queryEntities: query(({ db }, { entityType, aggregatorId, status, filters, sort, paginationOpts }: EntityQuery) => {
    // Reads the values into a map once, so that filters and sorting don't search the whole table
    // for each entity.
    const valueOf = valuesOfType(db, entityType);
    // All filters must hold; an empty list of them lets every entity of the place through.
    const found = ENTITIES[entityType](db, { aggregatorId, status }).filter(({ _id }) =>
      filters.every((filter) => holds(valueOf(_id, filter.fieldId), filter)),
    );
    const sorted = sort
      ? found.toSorted((a, b) => {
          // Descending order swaps the two sides. Since sorting is stable, entities with equal
          // values keep their order from the table in both directions.
          const [first, second] = sort.order === 'desc' ? [b, a] : [a, b];
          return compare(valueOf(first._id, sort.fieldId), valueOf(second._id, sort.fieldId));
        })
      : found;
    const page = paginate(sorted, paginationOpts);
    return {
      ...page,
      coverage: 'complete',
      page: page.page.map(({ _id: id, title, updatedAt }) => ({ id, title, updatedAt })),
    };
  }),
};

interface Entity {
  readonly title: string;
}

type Place = Pick<EntityQuery, 'aggregatorId' | 'status'>;

/**
 * Each kind has its own idea of what is still there: notes that aren't archived, live tasks, and
 * cards that are shown together with their flow.
 */
const ENTITIES: Readonly<Record<EntityQuery['entityType'], (db: Database, place: Place) => readonly Row<Entity>[]>> = {
  note: (db, { aggregatorId }) =>
    notesOf(db)
      .all()
      .filter(({ archivedAt, folderId }) => !archivedAt && isIn(aggregatorId, folderId)),
  task: (db, { aggregatorId, status }) =>
    tasksOf(db)
      .all()
      .filter((task) => isLiveTask(task) && isIn(aggregatorId, task.projectId) && isIn(status, task.status)),
  // Cards have a name where notes and tasks have a title, so the name is copied for the common
  // answer.
  lead: (db, { aggregatorId, status }) =>
    cardsOf(db)
      .all()
      .filter((card) => isShownCard(db, card) && isIn(aggregatorId, card.flowId) && isIn(status, card.stage))
      .map((card) => ({ ...card, title: card.name })),
};

/**
 * Undefined means that nothing was asked, and everything passes. When something was asked, an
 * entity without a folder, project or status doesn't match.
 */
const isIn = (asked: string | undefined, own: string | null | undefined) => asked === undefined || own === asked;

/**
 * Removed values count as absent, and an absent value reads as null, which is what the filters and
 * the sorting then see. Should two rows hold the same field of one entity, the later one counts.
 */
function valuesOfType(db: Database, type: string): (entityId: string, fieldId: string) => unknown {
  const kept = valuesOf(db)
    .all()
    .filter(({ entity, removed }) => entity.type === type && !removed);
  const values = new Map(kept.map(({ entity, fieldId, value }) => [`${entity.id} ${fieldId}`, value]));
  return (entityId, fieldId) => values.get(`${entityId} ${fieldId}`) ?? null;
}

function holds(value: unknown, { op, value: asked, to }: Filter): boolean {
  // Single values and lists are brought to one shape, so that a field with one choice and one with
  // several can be asked in the same way.
  const list: unknown[] = Array.isArray(value) ? value : [value];
  const wanted: unknown[] = Array.isArray(asked) ? asked : [asked];
  // Guards the comparisons by size. An absent value would otherwise be compared as an empty text
  // and could pass as less than what was asked.
  const isGiven = hasPropertyValue(value as PropertyValue);
  switch (op) {
    // Compares by content, and the order within a list matters: a, b isn't equal to b, a.
    case 'eq':
      return isDeepStrictEqual(value, asked);
    // Holds for entities without the value as well, unless null was asked.
    case 'not_eq':
      return !isDeepStrictEqual(value, asked);
    // In a text any part will do, whatever the case of its letters. In a list one whole item must
    // be the same.
    case 'contains':
      return typeof value === 'string'
        ? value.toLowerCase().includes(String(asked).toLowerCase())
        : list.includes(asked);
    case 'any':
      return wanted.some((one) => list.includes(one));
    // Asked for an empty list, this holds for every entity, while `any` holds for none.
    case 'all':
      return wanted.every((one) => list.includes(one));
    case 'gt':
      return isGiven && compare(value, asked) > 0;
    case 'gte':
      return isGiven && compare(value, asked) >= 0;
    case 'lt':
      return isGiven && compare(value, asked) < 0;
    case 'lte':
      return isGiven && compare(value, asked) <= 0;
    // Both ends belong to the range: from 1 to 5 takes in 1 and 5.
    case 'between':
      return isGiven && compare(value, asked) >= 0 && compare(value, to) <= 0;
    case 'exists':
      return isGiven;
    case 'empty':
      return !isGiven;
    case 'checked':
      return value === true;
    // A box that was never touched has no value and counts as unchecked.
    case 'unchecked':
      return value !== true;
    default:
      throw new Error(`ArgumentValidationError: There is no operator "${op}".`);
  }
}

/** By the amount, the day or the moment that a value holds. */
function compare(a: unknown, b: unknown): number {
  // Takes the comparable part out of a value that is an object, and leaves plain numbers and texts
  // as they are.
  const [first, second] = [a, b].map((value) => {
    const { amount, date, instant } = fieldsOf(value);
    return amount ?? date ?? instant ?? value;
  });
  // Amounts of 20 and 5 give 15, so the first is the larger. Anything else, also a number beside a
  // text, is compared as JSON text, where an absent value stands as an empty text.
  if (typeof first === 'number' && typeof second === 'number') return first - second;
  return JSON.stringify(first ?? '').localeCompare(JSON.stringify(second ?? ''));
}
