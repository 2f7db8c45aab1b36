/** The order in which a person put the folders of one parent, or their favourites. What was never moved keeps its own order, at the end. */
import { isRecord, textsOf } from '@/domain/unknown-value';

/** Ids of folders by their parent key. */
export type FolderOrder = Readonly<Record<string, readonly string[]>>;

export type Edge = 'before' | 'after';

export function parentKeyOf(parentId: string | null | undefined): string {
  return parentId || 'root';
}

export function orderBelow(order: FolderOrder, parentId: string | null): readonly string[] {
  const key = parentKeyOf(parentId);
  return (Object.hasOwn(order, key) && order[key]) || [];
}

export function sortSiblings<Row extends { readonly id: string }>(
  rows: readonly Row[],
  order: readonly string[],
): readonly Row[] {
  if (order.length === 0) return rows;
  const places = new Map(order.map((id, place) => [id, place]));
  const placeOf = ({ id }: Row) => places.get(id) ?? order.length;
  return rows.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/**
 * Moves an id beside the target. Without an edge it takes the target's place, which makes room towards where the id
 * came from.
 */
export function reorderSiblings(ids: readonly string[], id: string, targetId: string, edge?: Edge): readonly string[] {
  const from = ids.indexOf(id);
  const to = ids.indexOf(targetId);
  if (id === targetId || from < 0 || to < 0) return ids;
  const others = ids.filter((one) => one !== id);
  const isAfter = edge === undefined ? from < to : edge === 'after';
  return others.toSpliced(others.indexOf(targetId) + (isAfter ? 1 : 0), 0, id);
}

/** Null for anything that holds no order. */
export function readFolderOrder(value: unknown): FolderOrder | null {
  if (!isRecord(value)) return null;
  return Object.fromEntries(Object.entries(value).map(([key, ids]) => [key, textsOf(ids)]));
}
