/** The filters for cards that people saved under names, read from whatever an older version left of them on the device. */
import {
  fieldsOf,
  finiteNumber,
  isRecord,
  listOf,
  numberFrom,
  oneOf,
  textsOf,
  trimmedText,
  type UnknownRecord,
} from '@/domain/unknown-value';

/**
 * Written into every state that is read or made; the version in the stored data isn't looked at.
 */
const SAVED_CRM_VIEWS_VERSION = 2;
/** How far another device's clock may be ahead. */
const MOST_AHEAD_MS = 300_000;

/**
 * A test compares this list, order included, with the operators in the action registry, so a
 * change here needs the same one there.
 */
export const PREDICATE_OPS = [
  'eq',
  'not_eq',
  'in',
  'contains',
  'not_contains',
  'exists',
  'not_exists',
  'on',
  'between',
  'within_last_days',
  'before',
  'after',
] as const;
type SavedViewPredicateOp = (typeof PREDICATE_OPS)[number];
type Combinator = 'and' | 'or';

export interface SavedCrmViewPredicate {
  readonly id: string;
  /** Of a card. */
  readonly field: string;
  readonly op: SavedViewPredicateOp;
  /**
   * Numbers are kept as text, 5 as "5". Left out if nothing usable was stored.
   */
  readonly value?: string | readonly string[];
}

interface SavedCrmViewGroup {
  readonly id: string;
  readonly combinator: Combinator;
  readonly predicates: readonly SavedCrmViewPredicate[];
}

export interface SavedCrmView {
  readonly id: string;
  readonly name: string;
  /** "*" stands for every flow. */
  readonly scope: { readonly module: 'crm'; readonly flowId: string };
  readonly combinator: Combinator;
  readonly groups: readonly SavedCrmViewGroup[];
  readonly createdAt: number;
  /**
   * Decides which version stays when two devices are joined. Falls back to createdAt, and to 0
   * without either.
   */
  readonly updatedAt: number;
  /** Null while it lives. */
  readonly deletedAt: number | null;
}

interface SavedCrmViewActivation {
  /** Null for none. */
  readonly viewId: string | null;
  /**
   * 0 if none was stored, so that an activation with a real time wins the merge.
   */
  readonly updatedAt: number;
}

export interface SavedCrmViewsState {
  readonly version: typeof SAVED_CRM_VIEWS_VERSION;
  readonly views: readonly SavedCrmView[];
  /** Which view is in use, by the place where. */
  readonly activeByScope: Readonly<Record<string, SavedCrmViewActivation>>;
  /**
   * The stored time, or else that of the latest change among the views.
   */
  readonly updatedAt: number;
}

export function emptySavedCrmViewsState(): SavedCrmViewsState {
  return { version: SAVED_CRM_VIEWS_VERSION, views: [], activeByScope: {}, updatedAt: 0 };
}

export function isSavedViewPredicateOp(value: unknown): value is SavedViewPredicateOp {
  return PREDICATE_OPS.some((op) => op === value);
}

// Whatever is stored

export function normalizeSavedCrmViewsState(raw: unknown, defaultFlowId = '*'): SavedCrmViewsState {
  // Takes a state or a bare list of views; anything else gives the empty state. Entries that can't
  // be used are dropped one by one, without failing the rest.
  if (!Array.isArray(raw) && !isRecord(raw)) return emptySavedCrmViewsState();
  const state: UnknownRecord = Array.isArray(raw) ? { views: raw } : fieldsOf(raw);
  // The index counts dropped entries as well. Ids made from it therefore come out the same each
  // time the same data is read.
  const views = listOf(state['views']).flatMap((view, index) => readView(view, index, defaultFlowId) ?? []);
  const activeByScope = readActivations(state);
  const oldActive = trimmedText(state['activeViewId']);
  // The single old choice counts for all flows, but only if the stored places have no entry for
  // that. With the time 0 it gives way to any later choice in a merge.
  if (oldActive && !activeByScope.has('crm:*')) activeByScope.set('crm:*', { viewId: oldActive, updatedAt: 0 });
  return {
    version: SAVED_CRM_VIEWS_VERSION,
    views,
    activeByScope: Object.fromEntries(activeByScope),
    updatedAt: timeFrom(state['updatedAt']) ?? latestOf(views),
  };
}

/**
 * A view without a name is dropped. The flow is taken from the scope, then from the view itself,
 * then from the default.
 */
function readView(raw: unknown, index: number, defaultFlowId: string): SavedCrmView | null {
  const view = fieldsOf(raw);
  const name = trimmedText(view['name']);
  if (name === '') return null;
  const flowId = trimmedText(fieldsOf(view['scope'])['flowId']) || trimmedText(view['flowId']) || defaultFlowId;
  // 0 rather than the present, or a view without times would look newer than a dated one from
  // another device.
  const createdAt = timeFrom(view['createdAt']) ?? 0;
  // A deletion whose time can't be read still counts as one, with the time 0, and so falls out
  // when the state is compacted.
  return {
    id: trimmedText(view['id']) || `legacy-view-${index}`,
    name,
    scope: { module: 'crm', flowId },
    combinator: combinatorOf(view),
    groups: listOf(view['groups']).flatMap((group, place) => readGroup(group, `${index}-${place}`) ?? []),
    createdAt,
    updatedAt: timeFrom(view['updatedAt']) ?? createdAt,
    deletedAt: (view['deletedAt'] ?? null) === null ? null : (timeFrom(view['deletedAt']) ?? 0),
  };
}

/**
 * Only what isn't a record is dropped; a group without any usable condition stays, with an empty
 * list.
 */
function readGroup(raw: unknown, place: string): SavedCrmViewGroup | null {
  if (!isRecord(raw)) return null;
  return {
    id: trimmedText(raw['id']) || `legacy-g-${place}`,
    combinator: combinatorOf(raw),
    predicates: listOf(raw['predicates']).flatMap((one, index) => readPredicate(one, `${place}-${index}`) ?? []),
  };
}

/**
 * Without a field there is no condition. An unknown operator becomes "eq" instead of dropping it.
 */
function readPredicate(raw: unknown, place: string): SavedCrmViewPredicate | null {
  const { id, field: written, op, value: given } = fieldsOf(raw);
  const field = trimmedText(written);
  if (field === '') return null;
  const value = predicateValue(given);
  return {
    id: trimmedText(id) || `legacy-p-${place}`,
    field,
    op: isSavedViewPredicateOp(op) ? op : 'eq',
    ...(value !== undefined && { value }),
  };
}

/**
 * Text stays as written, without trimming, and a list keeps only its texts: ['a', 1, 'b'] gives
 * ['a', 'b'].
 */
function predicateValue(value: unknown): SavedCrmViewPredicate['value'] {
  if (typeof value === 'string') return value;
  if (Array.isArray(value)) return textsOf(value);
  return finiteNumber(value)?.toString();
}

/** A map, because the places are named from outside. */
function readActivations(state: UnknownRecord): Map<string, SavedCrmViewActivation> {
  // The first of the two that is a record is used alone, even if it is empty; they aren't joined.
  const stored = fieldsOf([state['activeByScope'], state['activeViewByScope']].find(isRecord));
  return new Map(
    Object.entries(stored).flatMap(([scope, given]): [string, SavedCrmViewActivation][] => {
      if (typeof given === 'string' || given === null) return [[scope, { viewId: given || null, updatedAt: 0 }]];
      const { viewId: written, updatedAt } = fieldsOf(given);
      const viewId = trimmedText(written) || null;
      // A null that was written means "no view here" and is kept. A missing or unusable id, as in
      // { viewId: 5 }, says nothing and drops the entry.
      if (viewId === null && written !== null) return [];
      return [[scope, { viewId, updatedAt: timeFrom(updatedAt) ?? 0 }]];
    }),
  );
}

const combinatorOf = (fields: UnknownRecord): Combinator => oneOf(['and', 'or'], fields['combinator'], 'and');

/**
 * Only numbers from 0 up are times; a date as text gives undefined. A time further ahead than the
 * allowance is cut to it, since otherwise a device with a wrong clock would win merges until that
 * time had come.
 */
function timeFrom(value: unknown): number | undefined {
  const time = typeof value === 'number' ? numberFrom(value) : undefined;
  return time === undefined || time < 0 ? undefined : Math.min(time, Date.now() + MOST_AHEAD_MS);
}

/**
 * Gives 0 for an empty list. The upload puts it behind the number of views to tell whether
 * something changed, such as "3:1700".
 */
export function latestOf(views: readonly SavedCrmView[]): number {
  return views.reduce((latest, { updatedAt }) => Math.max(latest, updatedAt), 0);
}
