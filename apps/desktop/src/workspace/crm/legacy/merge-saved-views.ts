/**
 * Brings the saved filters of two devices together. Deleted ones stay for half a year, so that they don't come back from a device
 * that hasn't heard of it.
 */
import { normalizeSavedCrmViewsState, type SavedCrmViewsState } from './saved-views';
import { assertSavedCrmViewsLimits } from './saved-views-limits';

const SAVED_CRM_VIEW_TOMBSTONE_MS = 180 * 86_400_000;

/** The stored views without those that were deleted long ago. */
export function compactSavedCrmViewsState(raw: unknown, now = Date.now()): SavedCrmViewsState {
  const state = normalizeSavedCrmViewsState(raw);
  const oldest = now - SAVED_CRM_VIEW_TOMBSTONE_MS;
  const views = state.views.filter(({ deletedAt }) => deletedAt === null || deletedAt >= oldest);
  const active = Object.entries(state.activeByScope).filter(
    ([, { viewId, updatedAt }]) => updatedAt >= oldest || views.some(({ id }) => id === viewId),
  );
  return { ...state, views, activeByScope: Object.fromEntries(active) };
}

/**
 * Joins two lists of views; of each view the later version counts. Throws if either side, or the result, is over the
 * limits.
 */
export function mergeSavedCrmViewsStates(first: unknown, second: unknown, now = Date.now()): SavedCrmViewsState {
  const one = compactSavedCrmViewsState(first, now);
  const other = compactSavedCrmViewsState(second, now);
  assertSavedCrmViewsLimits(one);
  assertSavedCrmViewsLimits(other);
  const byId = ({ views }: SavedCrmViewsState) => views.map((view) => [view.id, view] as const);
  const merged = compactSavedCrmViewsState(
    {
      views: [...laterOfEach(byId(one), byId(other)).values()],
      activeByScope: Object.fromEntries(
        laterOfEach(Object.entries(one.activeByScope), Object.entries(other.activeByScope)),
      ),
      updatedAt: Math.max(one.updatedAt, other.updatedAt),
    },
    now,
  );
  assertSavedCrmViewsLimits(merged);
  return merged;
}

interface Version {
  readonly updatedAt: number;
  readonly deletedAt?: number | null;
}

function laterOfEach<Item extends Version>(
  first: readonly (readonly [string, Item])[],
  second: readonly (readonly [string, Item])[],
): ReadonlyMap<string, Item> {
  const merged = new Map(first);
  for (const [key, item] of second) {
    const known = merged.get(key);
    merged.set(key, known ? laterVersion(known, item) : item);
  }
  return merged;
}

/** The later of two versions. If the times don't tell, every device still chooses the same one. */
function laterVersion<Item extends Version>(one: Item, other: Item): Item {
  if (one.updatedAt !== other.updatedAt) return one.updatedAt > other.updatedAt ? one : other;
  const isDeleted = ({ deletedAt = null }: Item) => deletedAt !== null;
  if (isDeleted(one) !== isDeleted(other)) return isDeleted(one) ? one : other;
  return JSON.stringify(one) >= JSON.stringify(other) ? one : other;
}
