/*
 * Pins down the three-way merge of drafts with plain values, always in the order base, server,
 * desired. The cases go from single values and lists through whole records and long texts to lists
 * shared by windows, and end with the flat form of metadata. Nothing is shared or mocked, so the
 * tests can run in any order.
 */
import { expect, test } from 'vitest';
import {
  flattenEntityMetadata,
  mergeDraftValue,
  mergeEntityDraft,
  mergeListField,
  unflattenEntityMetadata,
} from './draft-merge';

/**
 * Both have the identity key [1,null], so the merge sees one element that changed, not one removed
 * and another added.
 */
const open = { id: 1, done: false };
const done = { id: 1, done: true };

// Columns after the name: base, server, desired, merged value, conflict. Lists of texts keep the
// server's order, lists with records the desired one. Elements are keyed by identity, so ['b',
// 'b'] collapses to one 'b' behind the server's 'a'.
test.each([
  ['both changed a name', 'a', 'b', 'c', 'c', true],
  ['only the server did', 'a', 'b', 'a', 'b', false],
  ['both emptied it', 'a', null, undefined, undefined, false],
  ['one removed a tag, the other added one', ['a', 'b'], ['a', 'b', 'c'], ['b'], ['b', 'c'], false],
  ['removed there, changed here', [open], [], [done], [done], true],
  ['changed there, removed here', [open], [done], [], [done], true],
  ['changed there, added here', [open], [done], [open, { id: 2 }], [done, { id: 2 }], false],
  ['ids count with their type', null, [{ id: 1, type: 'a' }], [{ id: 1 }], [{ id: 1 }, { id: 1, type: 'a' }], false],
  ['the same element twice', [], ['a'], ['b', 'b'], ['a', 'b'], false],
  ['members added on both sides', { a: 1 }, { a: 1, b: 1 }, { a: 2, c: 1 }, { a: 2, b: 1, c: 1 }, false],
  ['the same member set on both sides', null, { x: 1 }, { x: 2 }, { x: 2 }, true],
  ['a list became a text', ['a'], ['a', 'b'], 'a', 'a', true],
])('%s', (_, base, server, desired, value, conflict) => {
  expect(mergeDraftValue(base, server, desired)).toEqual({ value, conflict });
});

test('of a record only the changed fields are merged, and each conflict names its three sides', () => {
  const server = { title: 'theirs', content: 'new', folder: 'f' };
  expect(mergeEntityDraft({ title: 'old', content: 'old' }, server, { title: 'mine', content: 'old' })).toEqual({
    desired: { title: 'mine', content: 'new' },
    conflicts: { title: { base: 'old', server: 'theirs', desired: 'mine' } },
  });
  // A missing base and a missing server value both count as null, so the server hasn't changed and
  // 'mine' stands.
  expect(mergeEntityDraft({}, {}, { title: 'mine' }).conflicts).toEqual({});
});

test('what two wrote into a long text stands there together, and of a short one the person chooses', () => {
  const [base, server, desired] = ['Peas\nCorn', 'Peas, early\nCorn', 'Peas\nCorn, late'] as const;
  const each = (text: string) => ({ content: text, body: text, note: text, title: text.replace('\n', ', ') });
  const { desired: joined, conflicts } = mergeEntityDraft(each(base), each(server), each(desired));
  const both = 'Peas, early\nCorn, late';
  expect(joined).toMatchObject({ content: both, body: both, note: both });
  expect(Object.keys(conflicts)).toEqual(['title']);
  // No side has a line break, so this note isn't joined; a content field would be.
  const short = mergeEntityDraft({ note: 'Peas' }, { note: 'Early peas' }, { note: 'Peas, late' });
  expect(Object.keys(short.conflicts)).toEqual(['note']);
});

// Undefined means that some side holds no list. In the last row the server added 'b' while 'a'
// moved to done, and each inner list merges by itself.
test.each([
  [null, null, 'text', undefined],
  [null, [], null, null],
  [null, [], [], []],
  [
    { items: ['a'], done: [] },
    { items: ['a', 'b'], done: [] },
    { items: [], done: ['a'] },
    { items: ['b'], done: ['a'] },
  ],
])('lists of two windows: %j, %j and %j give %j', (base, server, desired, merged) => {
  expect(mergeListField(base, server, desired)).toEqual(merged);
});

test('metadata travels flat, and what a change doesn’t name stays', () => {
  const row = { title: 'T', metadata: { reminder: 'R', color: 'red' } };
  expect(flattenEntityMetadata(row)).toEqual({ title: 'T', 'metadata.reminder': 'R', 'metadata.color': 'red' });
  // Null deletes the reminder, while color is carried over from the row.
  expect(unflattenEntityMetadata({ 'metadata.reminder': null, title: 'U' }, row)).toEqual({
    title: 'U',
    metadata: { color: 'red' },
  });
  expect(unflattenEntityMetadata({ title: 'U' }, row)).toEqual({ title: 'U' });
});
