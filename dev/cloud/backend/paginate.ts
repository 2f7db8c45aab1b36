/** Gives long lists page by page, as clients of the backend ask for them. */

export interface PageRequest {
  readonly cursor: string | null;
  readonly numItems: number;
}

/** The cursor is the place in the list where the next page begins. */
export function paginate<Item>(items: readonly Item[], { cursor, numItems }: PageRequest) {
  const end = Number(cursor ?? 0) + numItems;
  return { page: items.slice(end - numItems, end), isDone: end >= items.length, continueCursor: String(end) };
}
