/*
 * Checks how records of an assistant's review are validated, found, moved and replaced in
 * `localStorage`. Most records are written straight into storage by `store`, past
 * `saveReviewCheckpoint`, so that old, damaged and foreign ones can be set up. Each test starts
 * with empty storage and the same account signed in, because the account decides which key is
 * read.
 */
import { beforeEach, expect, test } from 'vitest';
import { setAccountSession } from '@/foundation/account/account-session';
import {
  isReviewCheckpoint,
  loadReviewCheckpoint,
  moveReviewCheckpoint,
  saveReviewCheckpoint,
} from './review-checkpoint';

const KEY = 'quenvarlis-editorial-checkpoint-v1:';
const RECORD = {
  version: 1,
  entityId: 'a',
  noteTitle: 'Garden',
  request: 'Shorter',
  status: 'finished',
  session: { id: 's', original: 'Peas and beans', working: 'Peas' },
  revision: 2,
  toolCalls: [],
  updatedAt: '2027-01-02T00:00:00Z',
};
const store = (key: string, more: object = {}) =>
  localStorage.setItem(KEY + key, JSON.stringify({ ...RECORD, ...more }));

beforeEach(async () => {
  localStorage.clear();
  await setAccountSession({ ownerId: 'ana@1', token: 'ana' });
});

test.each([
  [{}, true],
  [{ status: 'paused' }, false],
  [{ toolCalls: undefined }, false],
  [{ session: { original: 'Peas' } }, false],
  [{ updatedAt: 'soon' }, false],
  [{ ownerAccountId: null }, false],
])('a record with %j is valid: %s', (change, isValid) => {
  expect(isReviewCheckpoint({ ...RECORD, ...change })).toBe(isValid);
});

test('a review is found by its account alone, and follows its note unless a younger one is there', () => {
  // On loading, the number in `stableId` becomes null, the unknown field `kept` survives, and the
  // second decision is dropped for lack of its other fields.
  const decision = { oldText: 'a', newText: 'b', from: 1, to: 2, stableId: 7, kept: true };
  store('a', { hunkDecisions: [decision, { oldText: 'a' }] });
  expect(loadReviewCheckpoint('a')?.hunkDecisions).toEqual([{ ...decision, stableId: null }]);
  // With a record under either key, the one that names the account wins.
  store('account:ana%401:a', { ownerAccountId: 'ana@1', request: 'Longer' });
  expect(loadReviewCheckpoint('a')?.request).toBe('Longer');

  // Ben's record lies under the key without an account, yet its owner field hides it from Ana. The
  // move finds no source and leaves it in place.
  store('b', { ownerAccountId: 'ben@1' });
  moveReviewCheckpoint('b', 'c');
  expect([loadReviewCheckpoint('b'), loadReviewCheckpoint('c')]).toEqual([null, null]);
  expect(localStorage.getItem(`${KEY}b`)).not.toBeNull();

  moveReviewCheckpoint('a', 'c');
  expect(loadReviewCheckpoint('c')).toMatchObject({ entityId: 'c', request: 'Longer' });
  // A day younger than the record moved from "c", so it stays and the moved one is dropped.
  store('d', { request: 'Newest', updatedAt: '2027-01-03T00:00:00Z' });
  moveReviewCheckpoint('c', 'd');
  expect([loadReviewCheckpoint('c'), loadReviewCheckpoint('d')?.request]).toEqual([null, 'Newest']);
});

test('a review takes the place of the one before, and a long note leaves the room to what the person writes', () => {
  const kept = { ...RECORD, version: 1, status: 'finished', hunkDecisions: [] } as const;
  saveReviewCheckpoint(kept);
  expect(loadReviewCheckpoint('a')).toMatchObject({ ownerAccountId: 'ana@1', session: RECORD.session });
  // Five letters 100,000 times fill the limit of 500,000, and the other fields exceed it. The
  // earlier record is gone as well, since saving clears it before looking at the length.
  saveReviewCheckpoint({ ...kept, session: { original: 'Peas', working: 'Peas '.repeat(100_000) } });
  expect(loadReviewCheckpoint('a')).toBeNull();
});
