/** Finds entities by the values of their custom fields, and lists the fields there are. So far notes can be found. */
import { hasPropertyValue, type PropertyValue } from '@quenvarlis/api-client';
import { isDeepStrictEqual } from 'node:util';
import { fieldsOf } from '../../../apps/desktop/src/domain/unknown-value';
import { type BackendModule, query } from './backend-module';
import type { Database } from './database';
import { definitionsOf, valuesOf } from './field-values';
import { notesOf } from './notes/stored-notes';
import { type PageRequest, paginate } from './paginate';

interface Filter {
  readonly fieldId: string;
  readonly op: string;
  readonly value?: unknown;
  readonly to?: unknown;
}

interface EntityQuery {
  readonly entityType: string;
  readonly aggregatorId?: string;
  readonly filters: readonly Filter[];
  readonly sort?: { readonly fieldId: string; readonly order?: 'asc' | 'desc' };
  readonly paginationOpts: PageRequest;
}

export const fieldQueries: BackendModule = {
  list: query(({ db }, { paginationOpts, trash = false }: { paginationOpts: PageRequest; trash?: boolean }) => {
    const definitions = definitionsOf(db)
      .all()
      .filter(({ deletedAt }) => (deletedAt !== null) === trash);
    return paginate(
      definitions.map(({ _id, ...definition }) => ({ ...definition, id: _id })),
      paginationOpts,
    );
  }),
  queryEntities: query(({ db }, { entityType, aggregatorId, filters, sort, paginationOpts }: EntityQuery) => {
    if (entityType !== 'note')
      throw new Error(`Entities of the type ${entityType} can't be found by their fields yet.`);
    const notes = notesOf(db)
      .all()
      .filter(({ archivedAt, folderId }) => !archivedAt && (aggregatorId === undefined || folderId === aggregatorId));
    const valueOf = valuesOfNotes(db);
    const found = notes.filter(({ _id }) => filters.every((filter) => holds(valueOf(_id, filter.fieldId), filter)));
    const sorted = sort
      ? found.toSorted((a, b) => {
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

function valuesOfNotes(db: Database): (noteId: string, fieldId: string) => unknown {
  const kept = valuesOf(db)
    .all()
    .filter(({ entity, removed }) => entity.type === 'note' && !removed);
  const values = new Map(kept.map(({ entity, fieldId, value }) => [`${entity.id} ${fieldId}`, value]));
  return (noteId, fieldId) => values.get(`${noteId} ${fieldId}`) ?? null;
}

function holds(value: unknown, { op, value: asked, to }: Filter): boolean {
  const list: unknown[] = Array.isArray(value) ? value : [value];
  const wanted: unknown[] = Array.isArray(asked) ? asked : [asked];
  const isGiven = hasPropertyValue(value as PropertyValue);
  switch (op) {
    case 'eq':
      return isDeepStrictEqual(value, asked);
    case 'not_eq':
      return !isDeepStrictEqual(value, asked);
    case 'contains':
      return typeof value === 'string'
        ? value.toLowerCase().includes(String(asked).toLowerCase())
        : list.includes(asked);
    case 'any':
      return wanted.some((one) => list.includes(one));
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
    case 'between':
      return isGiven && compare(value, asked) >= 0 && compare(value, to) <= 0;
    case 'exists':
      return isGiven;
    case 'empty':
      return !isGiven;
    case 'checked':
      return value === true;
    case 'unchecked':
      return value !== true;
    default:
      throw new Error(`ArgumentValidationError: There is no operator "${op}".`);
  }
}

/** By the amount, the day or the moment that a value holds. */
function compare(a: unknown, b: unknown): number {
  const [first, second] = [a, b].map((value) => {
    const { amount, date, instant } = fieldsOf(value);
    return amount ?? date ?? instant ?? value;
  });
  if (typeof first === 'number' && typeof second === 'number') return first - second;
  return JSON.stringify(first ?? '').localeCompare(JSON.stringify(second ?? ''));
}
