/*
 * Runs the store of backups and restores against a host that records calls, so that each closing
 * of a backup can be read back as a call. All tests share the one store, and the steps before each
 * test bring it back to no owner and empty the recorded calls and notifications. Each test has to
 * finish the operations it begins, because a change of account waits for the running one to end.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { switchBackupOwner, useBackupRestoreOperationStore, warnEditDuringRestore } from './backup-restore';

const store = useBackupRestoreOperationStore.getState;
const host = recordingHost();
window.quenvarlis = host.bridge;
const closed = () => host.calls.filter(({ member }) => member === 'backup.close').map(({ input }) => input[0]);

beforeEach(async () => {
  // Goes before the splice: dropping an opened backup or a preview records closings of its own,
  // which would otherwise count in the next test.
  await switchBackupOwner(null);
  host.calls.splice(0);
  useNotificationsStore.getState().clear();
});

test('one operation runs at a time, and only its own results count', () => {
  const id = store().tryBegin('export', 'ana') ?? '';
  expect([store().tryBegin('merge', 'ana'), store().update(id, 'ben', { message: 'late' })]).toEqual([null, false]);
  expect(store().update(id, 'ana', { message: 'half' })).toBe(true);
  store().finish(id);
  expect(store().update(id, 'ana', { message: 'late' })).toBe(false);
  // Finishing clears the operation but keeps owner and message. So "half" is still there, ben is
  // refused while ana is served, and nobody can begin without an account.
  expect([store().message, store().tryBegin('merge', 'ben'), store().tryBegin('merge', null)]).toEqual([
    'half',
    null,
    null,
  ]);
});

test('a restore can be cancelled until it begins to change this device', () => {
  const controllers = ['preparing', 'committing'].map((phase) => {
    const controller = new AbortController();
    const id = store().tryBegin('replace', 'ana', controller) ?? '';
    // "committing" is a phase of no return for a restore, so the request to cancel that follows
    // does nothing; in "preparing" it still aborts.
    store().reportProgress(id, { phase, percent: 50 });
    store().requestCancel();
    store().finish(id);
    return controller;
  });
  expect(controllers.map(({ signal }) => signal.aborted)).toEqual([true, false]);
});

test('a change of account cancels what runs, waits for its end, and forgets passwords and the opened backup', async () => {
  const controller = new AbortController();
  const id = store().tryBegin('merge', 'ana', controller) ?? '';
  store().update(id, 'ana', { restorePassword: 'secret', opened: { sessionKey: 'opened' } });
  store().update(id, 'ana', { preview: { sourceScope: 'previewed' } });
  // Both switches are asked for while the merge runs. The first waits for its end and the second
  // for the first, so ben is the owner that remains.
  const changes = Promise.all([switchBackupOwner(null), switchBackupOwner('ben')]);
  await vi.waitFor(() => expect(store()).toMatchObject({ canceling: true, restorePassword: 'secret' }));
  expect(controller.signal.aborted).toBe(true);
  store().finish(id);
  await changes;
  expect(store()).toMatchObject({ ownerId: 'ben', restorePassword: '', opened: null, preview: null });
  // One reset causes both closings: the subscription sees the preview go, and the switch closes
  // the opened session. Sets leave their order open.
  expect(new Set(closed())).toEqual(new Set(['opened', 'previewed']));
});

test('who edits a note during a restore is warned once for each', () => {
  const warnings = () => useNotificationsStore.getState().items.length;
  for (const expected of [1, 2]) {
    const id = store().tryBegin('merge', 'ana') ?? '';
    // Ben's edit doesn't touch ana's restore, ana's brings the warning, and the third finds this
    // operation already warned about.
    warnEditDuringRestore('ben');
    warnEditDuringRestore('ana');
    warnEditDuringRestore();
    expect(warnings()).toBe(expected);
    useNotificationsStore.getState().markAllRead();
    store().finish(id);
    // No restore runs any more, so this adds nothing; a warning here would make the next round
    // count 3 instead of 2.
    warnEditDuringRestore();
  }
});
