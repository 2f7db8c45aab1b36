/** How many saved filters for cards one person may have, and how large they may be. */
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/workspace/translate';
import type { SavedCrmViewPredicate, SavedCrmViewsState } from './saved-views';

const MAX_SAVED_CRM_VIEWS = 100;
const MAX_SAVED_CRM_VIEW_GROUPS = 10;
const MAX_SAVED_CRM_VIEW_PREDICATES = 20;
const MAX_SAVED_CRM_VIEW_ACTIVATIONS = 200;
const MAX_SAVED_CRM_VIEW_PAYLOAD_CHARS = 80_000;
/**
 * For one condition, as is the length below for one value.
 */
const MAX_VALUES = 50;
const MAX_VALUE_CHARS = 2_000;

/** Throws, in words for people, the first limit that is passed. */
export function assertSavedCrmViewsLimits(state: SavedCrmViewsState): void {
  const { views, activeByScope } = state;
  // The number is checked before the single views. Deleted views that are still in the list count
  // too.
  requireAtMost(views, MAX_SAVED_CRM_VIEWS, 'crm.views.tooMany');
  for (const [place, { id, name, scope, groups }] of views.entries()) {
    requireBounded(id, 128, 'viewId');
    // Ids have to differ only within their own list: the same group id may appear in two views,
    // and the same condition id in two groups.
    requireNew(views, place, 'crm.views.viewIdsUnique');
    requireBounded(name, 200, 'viewName');
    requireBounded(scope.flowId, 128, 'flowId');
    requireAtMost(groups, MAX_SAVED_CRM_VIEW_GROUPS, 'crm.views.tooManyGroups');
    for (const [groupPlace, group] of groups.entries()) {
      requireBounded(group.id, 128, 'groupId');
      requireNew(groups, groupPlace, 'crm.views.groupIdsUnique');
      requireAtMost(group.predicates, MAX_SAVED_CRM_VIEW_PREDICATES, 'crm.views.tooManyConditions');
      for (const [predicatePlace, predicate] of group.predicates.entries()) {
        requireBounded(predicate.id, 128, 'conditionId');
        requireNew(group.predicates, predicatePlace, 'crm.views.conditionIdsUnique');
        requireBounded(predicate.field, 128, 'conditionField');
        requireShortValues(predicate);
      }
    }
  }
  const activations = Object.entries(activeByScope);
  requireAtMost(activations, MAX_SAVED_CRM_VIEW_ACTIVATIONS, 'crm.views.tooManyActivations');
  for (const [scope, { viewId }] of activations) {
    requireBounded(scope, 160, 'activationScope');
    // Null means that no view is in use there, which is allowed.
    if (viewId !== null) requireBounded(viewId, 128, 'activeViewId');
  }
  // Counts the characters of the JSON, not bytes. It can be passed although every other limit
  // holds: 50 views with a value of 1,900 characters each make over 95,000.
  if (JSON.stringify(state).length > MAX_SAVED_CRM_VIEW_PAYLOAD_CHARS) refuse('crm.views.payloadTooLarge');
}

function refuse(key: TextKey, params?: { readonly max?: number; readonly label?: string }): never {
  throw new Error(translateNow(key, params));
}

function requireAtMost(list: readonly unknown[], max: number, key: TextKey): void {
  // The limit itself is still allowed: 100 views pass, 101 don't.
  if (list.length > max) refuse(key, { max });
}

type Label =
  | 'viewId'
  | 'viewName'
  | 'flowId'
  | 'groupId'
  | 'conditionId'
  | 'conditionField'
  | 'activationScope'
  | 'activeViewId';

/**
 * Blanks alone count as empty, but the length is taken with the outer blanks.
 */
function requireBounded(text: string, max: number, label: Label): void {
  if (text.trim() !== '' && text.length <= max) return;
  refuse('crm.views.boundedString', { label: translateNow(`crm.views.label.${label}`), max });
}

/** Refuses an item whose id an earlier one of the list has. */
function requireNew(list: readonly { readonly id: string }[], place: number, key: TextKey): void {
  // Looks for the first place with this id. In a, b, a the third item has place 2 but is found at
  // 0, so it is refused; an item found at its own place is the first of its id.
  if (list.findIndex(({ id }) => id === list[place]?.id) < place) refuse(key);
}

/**
 * A single text is measured like a list of one, and a condition without a value passes as an empty
 * list.
 */
function requireShortValues({ value = [] }: SavedCrmViewPredicate): void {
  const values = typeof value === 'string' ? [value] : value;
  if (values.length > MAX_VALUES) refuse('crm.views.tooManyValues');
  if (values.some(({ length }) => length > MAX_VALUE_CHARS)) refuse('crm.views.valueTooLong');
}
