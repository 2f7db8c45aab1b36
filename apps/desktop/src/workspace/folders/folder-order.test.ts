import { expect, test } from 'vitest';
import { applyFavoriteOpsLocally, type FavoriteOp, readFavoriteOps } from './favorite-ops';
import { reorderSiblings, sortSiblings } from './folder-order';
import { buildTree } from './folder-tree';

test.each([
  ['a', 'c', undefined, 'bca'],
  ['c', 'a', undefined, 'cab'],
  ['a', 'c', 'before', 'bac'],
  ['a', 'b', 'after', 'bac'],
  ['a', 'a', 'after', 'abc'],
  ['a', 'z', 'after', 'abc'],
] as const)('%s dropped on %s (%s) gives %s', (id, target, edge, expected) =>
  expect(reorderSiblings(['a', 'b', 'c'], id, target, edge).join('')).toBe(expected),
);

test('folders stand in the order that was given them, new ones after the others', () => {
  const row = (id: string, parent: string | null) => ({ id, parent_id: parent });
  const rows = [row('new', null), row('a', null), row('b', null), row('a1', 'a'), row('a2', 'a'), row('lost', 'gone')];
  const tree = buildTree(rows, { root: ['b', 'a'], a: ['a2', 'a1'] });
  expect(tree.map(({ id }) => id)).toEqual(['b', 'a', 'new', 'lost']);
  expect(tree[1]?.children.map(({ id }) => id)).toEqual(['a2', 'a1']);
  expect(sortSiblings(rows, [])).toBe(rows);
});

test.each<[string, FavoriteOp]>([
  ['abcd', { type: 'add', id: 'd' }],
  ['abc', { type: 'add', id: 'a' }],
  ['ac', { type: 'remove', id: 'b' }],
  ['bac', { type: 'move', id: 'a', targetId: 'b', edge: 'after' }],
  ['adc', { type: 'replace', from: 'b', to: 'd' }],
  ['ac', { type: 'replace', from: 'b', to: 'a' }],
  ['abc', { type: 'replace', from: 'b', to: 'b' }],
  ['abcde', { type: 'merge', ids: ['b', 'd', 'e'] }],
])('the favourites are %s after %j', (expected, op) =>
  expect(applyFavoriteOpsLocally(['a', 'b', '', 'b', 'c'], [op]).join('')).toBe(expected),
);

test('what is no change of favourites is left out', () => {
  const ops = [{ type: 'add', id: 'a' }, { type: 'move', id: 'a', targetId: 'b', edge: 'left' }, { type: 'add' }, 7];
  expect(readFavoriteOps(ops)).toEqual([{ type: 'add', id: 'a' }]);
  expect(readFavoriteOps([{ type: 'remove', id: 'x'.repeat(1_025) }])).toEqual([]);
  expect(readFavoriteOps({})).toEqual([]);
});
