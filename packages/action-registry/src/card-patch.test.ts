/*
 * Checks how `parseBulkCardUpdate` sorts raw input into its two kinds and which complaint a bad
 * batch gets. Each table row pairs an exact message with an input. The row with 101 ids and an
 * empty patch breaks two rules at once, so it also fixes the order of the checks.
 */
import { expect, test } from 'vitest';
import { parseBulkCardUpdate } from './card-patch';

const patch = { stage: 'won' };
/**
 * `ids(101)` runs from `card 0` to `card 100`, one more than a batch may hold.
 */
const ids = (count: number) => Array.from({ length: count }, (_, index) => `card ${index}`);

test('a bulk update is one of two kinds', () => {
  expect(parseBulkCardUpdate({ ids: [7, 'a'], patch, request_id: 'r' })).toEqual({
    modality: 'shared',
    ids: ['7', 'a'],
    patch,
  });
  expect(parseBulkCardUpdate({ items: [{ id: 'a', patch }] })).toEqual({
    modality: 'items',
    items: [{ id: 'a', patch }],
  });
});

// `JSON.parse` makes `__proto__` an own key; in an object literal it would set the prototype and
// `Object.keys` would not list it.
test.each<[string, Record<string, unknown>]>([
  ['Provide exactly one of ids+patch or items', { ids: ['a'], items: [{ id: 'a', patch }], patch }],
  ['Provide exactly one of ids+patch or items', {}],
  ['Provide exactly one of ids+patch or items', { ids: 'a', patch }],
  ['Unknown bulk update field: __proto__', JSON.parse('{"ids":["a"],"patch":{"name":"b"},"__proto__":{}}')],
  ['ids modality requires a patch object', { ids: ['a'] }],
  ['ids modality requires a patch object', { ids: ['a'], patch: [] }],
  ['Flow card patch must include at least one field', { ids: ids(101), patch: {} }],
  ['Unknown flow card patch field: constructor', { ids: ['a'], patch: { constructor: 1 } }],
  ['Bulk update accepts 1 to 100 cards', { ids: ids(101), patch }],
  ['Bulk update accepts 1 to 100 cards', { ids: [], patch }],
  ['items modality must not include a shared patch', { items: [{ id: 'a', patch }], patch }],
  ['Bulk update accepts 1 to 100 cards', { items: [] }],
  ['Each items entry must be an object with id and patch', { items: [{ id: 'a', patch }, null] }],
  ['Unknown bulk item field: name', { items: [{ id: 'a', patch, name: 'b' }] }],
  ['Each items entry requires a string id', { items: [{ id: '', patch }] }],
  ['Each items entry requires a patch object', { items: [{ id: 'a' }] }],
  ['Flow card patch must include at least one field', { items: [{ id: 'a', patch: {} }] }],
])('%s', (message, input) => {
  // An `Error` compares the whole message, where a string would match a part of it.
  expect(() => parseBulkCardUpdate(input)).toThrow(new Error(message));
});
