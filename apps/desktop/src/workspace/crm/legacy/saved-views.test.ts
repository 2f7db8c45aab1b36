/*
 * Checks the way of saved views from stored data to a joined state: reading makes them whole,
 * merging picks a version of each, and the limits refuse what is too much. Most inputs go through
 * the normalizer first, so the merge and limit tests see states as the app would read them. Times
 * are counted from one fixed moment, which is also handed to the merge. The last test ties the
 * operators to those that the action registry offers.
 */
import { actionBindingForId } from '@quenvarlis/action-registry';
import { expect, test } from 'vitest';
import { compactSavedCrmViewsState, mergeSavedCrmViewsStates } from './merge-saved-views';
import { emptySavedCrmViewsState, normalizeSavedCrmViewsState, PREDICATE_OPS } from './saved-views';
import { assertSavedCrmViewsLimits } from './saved-views-limits';

const DAY_MS = 86_400_000;
const NOW = Date.now();
/**
 * Without a time of its own a view gets 1, so that a single higher number makes it the later one.
 */
const view = (id: string, more: object = {}) => ({ id, name: id, updatedAt: 1, ...more });
const stateOf = (...views: readonly object[]) => normalizeSavedCrmViewsState({ views });

test('whatever an older version left becomes whole views', () => {
  // "like" is no known operator and becomes "eq". The number 1 drops out of the list, whereas 5 as
  // the whole value turns into text, and the blank field drops its condition.
  const predicates = [{ field: 'tags', op: 'like', value: ['a', 1, 'b'] }, { field: ' ' }, { field: 'city', value: 5 }];
  const old = { name: ' Mine ', flowId: 'f', deletedAt: null, groups: [null, { combinator: 'or', predicates }] };
  // Only the third entry has a name. The ids still count the dropped ones: view 2, group 1 after
  // the null, and conditions 0 and 2 around the one without a field.
  const { views } = normalizeSavedCrmViewsState([{ name: '' }, null, old]);
  expect(views).toEqual([
    {
      id: 'legacy-view-2',
      name: 'Mine',
      scope: { module: 'crm', flowId: 'f' },
      combinator: 'and',
      groups: [
        {
          id: 'legacy-g-2-1',
          combinator: 'or',
          predicates: [
            { id: 'legacy-p-2-1-0', field: 'tags', op: 'eq', value: ['a', 'b'] },
            { id: 'legacy-p-2-1-2', field: 'city', op: 'eq', value: '5' },
          ],
        },
      ],
      createdAt: 0,
      updatedAt: 0,
      deletedAt: null,
    },
  ]);
  for (const nothing of [null, 5, 'text'])
    expect(normalizeSavedCrmViewsState(nothing)).toEqual(emptySavedCrmViewsState());

  // An empty text means that no view is in use and stays as null, while the 5 under "crm:d" is no
  // view id and drops the entry. The fourth key comes from activeViewId.
  const active = {
    'crm:a': 'one',
    'crm:b': '',
    'crm:c': { viewId: ' two ', updatedAt: NOW + DAY_MS },
    'crm:d': { viewId: 5 },
  };
  const { activeByScope } = normalizeSavedCrmViewsState({ activeViewByScope: active, activeViewId: 'all' });
  expect(activeByScope).toMatchObject({
    'crm:a': { viewId: 'one' },
    'crm:b': { viewId: null },
    'crm:c': { viewId: 'two' },
    'crm:*': { viewId: 'all' },
  });
  // The time a day ahead is cut to 300,000 ms after the clock at reading. The other 100,000 leave
  // room for the time since NOW was taken.
  expect(activeByScope['crm:c']?.updatedAt).toBeLessThan(NOW + 400_000);
  expect(Object.keys(activeByScope)).toHaveLength(4);
});

test('of two devices the later version of each view stays, and what was deleted stays away for half a year', () => {
  // View a is won by its later time. View b has equal times, so the deleted version wins. View d
  // was deleted 181 days ago, past the 180 that are kept.
  const first = stateOf(view('a', { name: 'Old' }), view('b', { deletedAt: NOW }), view('c'));
  const second = stateOf(
    view('a', { name: 'New', updatedAt: 2 }),
    view('b'),
    view('d', { deletedAt: NOW - 181 * DAY_MS }),
  );
  const merged = mergeSavedCrmViewsStates(first, second, NOW);
  expect(merged.views).toMatchObject([{ name: 'New' }, { id: 'b', deletedAt: NOW }, { id: 'c' }]);
  // The result must not depend on which device comes first; the order of the views isn't compared.
  expect(mergeSavedCrmViewsStates(second, first, NOW).views).toEqual(expect.arrayContaining([...merged.views]));

  const gone = {
    views: [view('a', { deletedAt: NOW - 181 * DAY_MS })],
    activeByScope: { x: { viewId: 'a', updatedAt: 1 } },
  };
  // The activation goes as well, because its own time is old and its view is gone.
  expect(compactSavedCrmViewsState(gone, NOW)).toMatchObject({ views: [], activeByScope: {} });
  expect(compactSavedCrmViewsState(stateOf(view('a', { deletedAt: NOW - 179 * DAY_MS })), NOW).views).toHaveLength(1);
});

const groups = (predicate: object) => ({ groups: [{ predicates: [{ field: 'a', ...predicate }] }] });

// Each row breaks one limit and names part of the message. The 101 views also share an id, but the
// number is checked first. In the last row every value is within its limit, and only the 95,000
// characters together are too many.
test.each([
  ['at most 100 saved views', Array.from({ length: 101 }, () => view('same'))],
  ['Two saved views have the same id', [view('a'), view('a')]],
  ['The name of a view needs between 1 and 200', [view('a', { name: 'n'.repeat(201) })]],
  ['at most 10 groups', [view('a', { groups: Array.from({ length: 11 }, () => ({})) })]],
  ['too many values', [view('a', groups({ value: Array.from({ length: 51 }, () => 'v') }))]],
  ['is too long', [view('a', groups({ value: 'v'.repeat(2_001) }))]],
  ['are too large', Array.from({ length: 50 }, (_, id) => view(`${id}`, groups({ value: 'v'.repeat(1_900) })))],
])('too much is refused: %s', (message, views) => {
  expect(() => assertSavedCrmViewsLimits(stateOf(...views))).toThrow(message);
});

test('assistants save views with the same conditions as older versions of the app', () => {
  // Compares the order too. If the action or the property is missing, the chain gives undefined
  // and the test fails.
  const { conditions } = actionBindingForId('flows.save_view')?.action.inputSchema.properties ?? {};
  expect(conditions?.items?.properties?.['op']?.enum).toEqual(PREDICATE_OPS);
});
