/** How folders lie in each other. Rows may come in any order, and a damaged tree may hold a circle. */
import { type FolderOrder, orderBelow, sortSiblings } from './folder-order';

export interface FolderPlace {
  readonly id: string;
  readonly parent_id: string | null;
}

export type FolderNode<Row extends FolderPlace> = Row & { readonly children: readonly FolderNode<Row>[] };

/** A folder whose parent isn't among the rows stands at the top. */
export function buildTree<Row extends FolderPlace>(
  rows: readonly Row[],
  order: FolderOrder = {},
): readonly FolderNode<Row>[] {
  const known = new Set(rows.map(({ id }) => id));
  const below = childrenByParent(rows, ({ parent_id: parent }) =>
    parent !== null && known.has(parent) ? parent : null,
  );
  const level = (parentId: string | null): readonly FolderNode<Row>[] =>
    sortSiblings(below.get(parentId) ?? [], orderBelow(order, parentId)).map((row) => ({
      ...row,
      children: level(row.id),
    }));
  return level(null);
}

/** The folder itself comes first, then the levels below it. */
export function getDescendantIds(rows: readonly FolderPlace[], id: string): readonly string[] {
  const below = childrenByParent(rows, ({ parent_id: parent }) => parent);
  const found = new Set([id]);
  // The set grows while it is walked.
  for (const parent of found) for (const child of below.get(parent) ?? []) found.add(child.id);
  return [...found];
}

/** The ids of the folders around this one, from its parent to the top. */
export function getAncestorIds(rows: readonly FolderPlace[], id: string): readonly string[] {
  const parents = new Map(rows.map((row) => [row.id, row.parent_id]));
  const found = new Set<string>();
  let parent = parents.get(id);
  while (parent && !found.has(parent)) {
    found.add(parent);
    parent = parents.get(parent);
  }
  return [...found];
}

function childrenByParent<Row extends FolderPlace>(
  rows: readonly Row[],
  parentOf: (row: Row) => string | null,
): ReadonlyMap<string | null, readonly Row[]> {
  const children = new Map<string | null, Row[]>();
  for (const row of rows) {
    const siblings = children.get(parentOf(row));
    if (siblings) siblings.push(row);
    else children.set(parentOf(row), [row]);
  }
  return children;
}
