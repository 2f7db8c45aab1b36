/*
 * Registers hooks out of order and checks which ones run, and when.
 */
import { afterEach, expect, test } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { flushAtOnce, registerDocumentsFlushHook, runDocumentsFlushHooks } from './documents-flush';

const stops: (() => void)[] = [];
// The hooks outlive a test in their module's map, so each is taken out again.
afterEach(() => stops.splice(0).forEach((stop) => stop()));

test('a quit ends recordings, then takes what was typed, then the rest; a window that hides takes what was typed alone', async () => {
  const done: string[] = [];
  const hook = (name: string) => async () => {
    done.push(name);
    await new Promise((resolve) => setTimeout(resolve, 1));
    done.push(`${name} stored`);
  };
  stops.push(
    registerDocumentsFlushHook(hook('list')),
    registerDocumentsFlushHook(hook('words'), 'at-once'),
    registerDocumentsFlushHook(() => Promise.reject(new Error('The disk is full')), 'at-once'),
    registerDocumentsFlushHook(hook('sound'), 'capture'),
  );

  flushAtOnce();
  // Nothing was awaited yet, so only the part before the hook's first wait has run.
  expect(done.splice(0)).toEqual(['words']);
  await expect.poll(() => useNotificationsStore.getState().items).toMatchObject([{ context: 'window.flush' }]);
  // Drops "words stored", which came in before the failure was reported.
  done.splice(0);

  await expect(runDocumentsFlushHooks()).rejects.toThrow('The disk is full');
  // The failing hook holds up neither its neighbour nor the later mode.
  expect(done).toEqual(['sound', 'sound stored', 'words', 'words stored', 'list', 'list stored']);
});
