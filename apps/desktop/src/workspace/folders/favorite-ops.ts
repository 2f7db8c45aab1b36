/**
 * Changes of the list of favourites. The cloud owns the list and is told of changes alone, so that two devices never undo what the
 * other one did.
 */
import { fieldsOf } from '@/domain/unknown-value';
import { type Edge, reorderSiblings } from './folder-order';

export type FavoriteOp =
  | { readonly type: 'add' | 'remove'; readonly id: string }
  | { readonly type: 'move'; readonly id: string; readonly targetId: string; readonly edge: Edge }
  | { readonly type: 'replace'; readonly from: string; readonly to: string }
  | { readonly type: 'merge'; readonly ids: readonly string[] };

type Ids = readonly string[];

/** Names a favourite that is no folder; a folder goes by its own id. */
export function favoriteEntityId(kind: string, id: string): string {
  return `entity:${kind}:${id}`;
}

export function isFavoriteEntity(favorites: Ids, kind: string, id: string): boolean {
  return favorites.includes(favoriteEntityId(kind, id));
}

export function isFavoriteId(id: unknown): id is string {
  return typeof id === 'string' && id !== '' && id.length <= 1_024;
}

export function applyFavoriteOpsLocally(favorites: Ids, ops: readonly FavoriteOp[]): Ids {
  return ops.reduce(applyFavoriteOp, unique(favorites));
}

function applyFavoriteOp(ids: Ids, op: FavoriteOp): Ids {
  switch (op.type) {
    case 'add':
      return unique([...ids, op.id]);
    case 'merge':
      return unique([...ids, ...op.ids]);
    case 'remove':
      return ids.filter((id) => id !== op.id);
    case 'move':
      return reorderSiblings(ids, op.id, op.targetId, op.edge);
    case 'replace': {
      if (op.from === op.to) return ids;
      const taken = ids.includes(op.to) ? ids.filter((id) => id !== op.from) : ids;
      return taken.map((id) => (id === op.from ? op.to : id));
    }
  }
}

function unique(ids: Ids): Ids {
  return [...new Set(ids)].filter((id) => id !== '');
}

/** Leaves out what is no change, or names what can't be a favourite. */
export function readFavoriteOps(value: unknown): readonly FavoriteOp[] {
  return Array.isArray(value) ? value.flatMap((item) => readFavoriteOp(item) ?? []) : [];
}

function readFavoriteOp(value: unknown): FavoriteOp | undefined {
  const { type, id, targetId, edge, from, to, ids } = fieldsOf(value);
  if ((type === 'add' || type === 'remove') && isFavoriteId(id)) return { type, id };
  if (type === 'replace' && isFavoriteId(from) && isFavoriteId(to)) return { type, from, to };
  if (type === 'merge' && Array.isArray(ids)) return { type, ids: ids.filter(isFavoriteId) };
  const isMove = type === 'move' && isFavoriteId(id) && isFavoriteId(targetId);
  return isMove && (edge === 'before' || edge === 'after') ? { type, id, targetId, edge } : undefined;
}

// Ids that change, or mean nothing any more

export function idsOfFavoriteOp(op: FavoriteOp): Ids {
  switch (op.type) {
    case 'merge':
      return op.ids;
    case 'move':
      return [op.id, op.targetId];
    case 'replace':
      return [op.from, op.to];
    default:
      return [op.id];
  }
}

export function withFavoriteId(op: FavoriteOp, from: string, to: string): FavoriteOp {
  const renamed = (id: string) => (id === from ? to : id);
  switch (op.type) {
    case 'merge':
      return { ...op, ids: op.ids.map(renamed) };
    case 'move':
      return { ...op, id: renamed(op.id), targetId: renamed(op.targetId) };
    case 'replace':
      return { ...op, from: renamed(op.from), to: renamed(op.to) };
    default:
      return { ...op, id: renamed(op.id) };
  }
}

/** The changes that still mean something without these ids. */
export function withoutFavorites(ops: readonly FavoriteOp[], isGone: (id: string) => boolean): readonly FavoriteOp[] {
  return ops.flatMap((op) => {
    if (!idsOfFavoriteOp(op).some(isGone)) return op;
    const ids = op.type === 'merge' ? op.ids.filter((id) => !isGone(id)) : [];
    return ids.length > 0 ? { type: 'merge', ids } : [];
  });
}
