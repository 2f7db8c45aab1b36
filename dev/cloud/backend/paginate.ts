/** Gives long lists page by page, as clients of the backend ask for them. */
import type { Row } from './database';

export interface PageRequest {
  readonly cursor: string | null;
  readonly numItems: number;
}

/** The cursor is the place in the list where the next page begins. */
export function paginate<Item>(items: readonly Item[], { cursor, numItems }: PageRequest) {
  if (!/^\d+$/.test(cursor ?? '0')) throw new Error('InvalidCursor');
  const end = Number(cursor ?? 0) + numItems;
  return { page: items.slice(end - numItems, end), isDone: end >= items.length, continueCursor: String(end) };
}

/**
 * The same for rows that come and go between two pages: none is given twice, and none that stays is left out. They come in the order
 * in which they were made, and the cursor names the last one.
 */
export function paginateRows<Fields>(rows: readonly Row<Fields>[], { cursor, numItems }: PageRequest) {
  if (!/^(?:[\d.]+:\w+)?$/.test(cursor ?? '')) throw new Error('InvalidCursor');
  const rest = rows
    .filter((row) => !cursor || isLater(row, cursor))
    .toSorted((a, b) => (isLater(a, cursorAt(b)) ? 1 : -1));
  const page = rest.slice(0, numItems);
  const last = page.at(-1);
  return { page, isDone: rest.length <= numItems, continueCursor: last ? cursorAt(last) : (cursor ?? '') };
}

const cursorAt = ({ _creationTime, _id }: Row) => `${_creationTime}:${_id}`;

function isLater({ _creationTime, _id }: Row, cursor: string): boolean {
  const [time = '', id = ''] = cursor.split(':');
  return _creationTime > Number(time) || (_creationTime === Number(time) && _id > id);
}
