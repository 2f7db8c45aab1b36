/*
 * Checks the draft records in the browser's own database, without a cloud: changes to one record,
 * the start from local storage, and a connection that has to give way. The tests share one
 * database but use separate keys, and the last one deletes it.
 */
import { expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import {
  DRAFTS_CHANGED_EVENT,
  DRAFTS_WINDOW_ID,
  listDraftKeys,
  readDraftRecord,
  updateDraftRecord,
} from './draft-storage';

const titled = (title: string) => ({
  base: {},
  desired: { title },
  revision: null,
  counter: 1,
  windowId: 'w',
  submitted: true,
  meta: [],
});

test('a record changes as a whole, one change after the other, and other windows hear of each', async () => {
  expect(await readDraftRecord('a')).toEqual({ counter: 0, windowId: DRAFTS_WINDOW_ID, channels: {} });
  const heard = vi.fn();
  window.addEventListener(DRAFTS_CHANGED_EVENT, heard);
  // All ten start at once. Without the lock and the single transaction, several could read the
  // same counter and lose a step.
  const changes = Array.from({ length: 10 }, () => updateDraftRecord('a', (record) => ++record.counter));
  expect(await Promise.all(changes)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
  expect(heard).toHaveBeenCalledTimes(10);

  // The counter is changed before the throw, but only on the copy in memory: the transaction
  // aborts before anything is put.
  const failing = updateDraftRecord('a', (record) => {
    record.counter = 0;
    throw new Error('No room for this.');
  });
  await expect(failing).rejects.toThrow('No room for this.');
  expect(await readDraftRecord('a')).toMatchObject({ version: 10, counter: 10 });
  const told = useNotificationsStore.getState().items.filter(({ context }) => context === 'entity.desired.storage');
  expect(told).toHaveLength(1);
});

test('a record of an earlier version is where the first change starts', async () => {
  const legacy = { version: 4, counter: 1, windowId: 'w', channels: { 'domain:note': titled('Old') } };
  localStorage.setItem('b:state', JSON.stringify(legacy));
  expect(await readDraftRecord('b')).toEqual(legacy);
  await updateDraftRecord('b', (record) => (record.counter = 2));
  // With the old entry gone, the next read can only come from the database.
  localStorage.removeItem('b:state');
  expect(await readDraftRecord('b')).toEqual({ ...legacy, version: 5, counter: 2 });
});

test('a newer version may open the drafts, and this window finds them again afterwards', async () => {
  // `of:anastasia:1` is the near miss: it lacks the colon after "ana".
  for (const key of ['of:ana:2', 'of:ana:1', 'of:anastasia:1']) await updateDraftRecord(key, () => undefined);
  expect(await listDraftKeys('of:ana:')).toEqual(['of:ana:1', 'of:ana:2']);
  const deleted = indexedDB.deleteDatabase('quenvarlis-entity-edits');
  // This succeeds only because the open connection closes itself on the version change.
  await new Promise((resolve) => (deleted.onsuccess = resolve));
  expect(await listDraftKeys('of:ana:')).toEqual([]);
});
