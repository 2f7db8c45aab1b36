/*
 * Runs the reporting functions against a recording host bridge and the real notifications store,
 * with a faked clock. Each test passes failures in and then reads both ends: the store's items for
 * what a person would see, and the recorded host calls for what reached the error log. The store
 * and the maps in the reporting module outlive a single test, so the setup empties the store and
 * replaces the global window before each one. Time moves only when a test advances it, which makes
 * timestamps and the ten-second joining window exact.
 */
import { ApiNetworkError, abortError } from '@quenvarlis/api-client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type RecordingHost, recordingHost } from '@dev/host/recording-host';
import { useNotificationsStore } from './notifications';
import { logErrorOnly, reportError } from './report-error';
import { runStoreAction, withStoreError } from './store-action';

const store = useNotificationsStore.getState;
let host: RecordingHost;

beforeEach(() => {
  // Date.now() starts at 1_000_000 in each test, and both the expected timestamps and the age of a
  // network notification count from there.
  vi.useFakeTimers({ now: 1_000_000 });
  host = recordingHost();
  vi.stubGlobal('window', { quenvarlis: host.bridge });
  // The module's memory of earlier failures can't be reset from here, but isUnread looks only
  // among the current items, so clearing them keeps remembered ids from joining reports across
  // tests.
  store().clear();
});

afterEach(() => {
  // Also restores the window for the test that sets it to undefined.
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * Each call builds a new error object, so two of them can't be joined through the WeakMap of
 * failures. Only the pair of context and message can link them. The signature in the address and
 * the bearer text in the cause are what the log assertions search for.
 */
const offline = () =>
  new ApiNetworkError('GET', 'https://files.example/a.mp3?sig=Zm9v&part=1', new Error('Bearer abc.def was not sent'));
/**
 * Flattens a call into one string, the member first and then each input on a row of its own, so
 * that one pattern can cover the context, the message and the detail together.
 */
const logLines = () => host.calls.map(({ member, input }) => [member, ...input].join('\n'));

test('a network that fails twice within seconds is told once, and no secret gets out', () => {
  reportError('notes.sync', offline(), { message: 'Could not send https://files.example/a.mp3?sig=Zm9v' });
  // Five seconds is inside SAME_OUTAGE_MS, so the second report finds the unread item under the
  // same context and message and returns before it reaches the sink.
  vi.advanceTimersByTime(5000);
  reportError('notes.sync', offline(), { message: 'Could not send https://files.example/a.mp3?sig=Zm9v' });

  // toMatchObject compares the length of arrays too, so this also proves that there is no second
  // item. The timestamp stays that of the first report.
  expect(store().items).toMatchObject([
    {
      message: 'Could not send https://files.example/a.mp3?sig=[hidden]',
      detail: '[NETWORK]',
      context: 'notes.sync',
      tone: 'error',
      timestamp: 1_000_000,
      read: false,
    },
  ]);
  const lines = logLines();
  // A report that makes an item accounts for two calls here and one that joins for a single call:
  // 2 + 1 = 3. The later report makes it 3 + 2 = 5.
  expect(lines).toHaveLength(3);
  for (const line of lines) {
    expect(line).toMatch(/^logs\.appendErrorLog\nnotes\.sync\n/);
    // The ordinary parameter part=1 survives next to the hidden signature, and the text of the
    // cause is masked as well.
    expect(line).toContain('a.mp3?sig=[hidden]&part=1): Bearer [hidden] was not sent');
    expect(line).not.toMatch(/Zm9v|abc\.def/);
  }

  // The clock now reads 1_000_000 + 5_000 + 11_000 = 1_016_000. A joined report doesn't renew the
  // remembered time, so the outage counts as 16 seconds old, past the limit of 10, and the report
  // goes to the sink again.
  vi.advanceTimersByTime(11_000);
  reportError('notes.sync', offline(), { message: 'Could not send https://files.example/a.mp3?sig=Zm9v' });
  // The list still holds a single item, now with the time of the latest report.
  expect(store().items).toMatchObject([{ timestamp: 1_016_000 }]);
  expect(host.calls).toHaveLength(5);
});

test('the same failure is told again only once its notification was read', () => {
  const failure = new Error('The folder is locked');
  reportError('notes.move', failure);
  // The same error object comes back under another context. It is matched by identity, so the
  // first item keeps its context and merely gains the action and the mustSee mark.
  reportError('notes.moveAll', failure, { actionId: 'retry-move', mustSee: true });
  expect(store().items).toMatchObject([{ context: 'notes.move', actionId: 'retry-move', mustSee: true }]);

  // Once read, the remembered item no longer passes isUnread, so the next report of the same
  // object makes a second item.
  store().markAllRead();
  reportError('notes.move', failure);
  expect(store().items).toHaveLength(2);
});

test('a cancellation is a quiet record', () => {
  // A cancelled failure skips the search for a shown item. The inbox sink files it through pushLog
  // and returns no id, so nothing is remembered for later reports to join.
  reportError('notes.export', abortError());
  expect(store().items).toMatchObject([{ channel: 'activity', tone: 'info', read: true, detail: '[CANCELLED]' }]);
  expect(host.calls).toHaveLength(1);
});

test('a log that is missing or fails disturbs nobody', () => {
  // Three ways to lose the log follow in turn: the host's answer throws, the logs member is
  // absent, and there is no window at all. None of them may throw into the caller.
  host.answers.set('logs.appendErrorLog', () => {
    throw new Error('The disk is full');
  });
  logErrorOnly('notes.index', new Error('first'));
  host.missing.add('logs');
  logErrorOnly('notes.index', new Error('second'));
  vi.stubGlobal('window', undefined);
  reportError('notes.index', new Error('third'));
  // Only the first attempt reached the host, and it is recorded although its answer threw. The
  // exact comparison works because logErrorOnly adds no stack, unlike reportError.
  expect(logLines()).toEqual(['logs.appendErrorLog\nnotes.index\nGENERIC: first\n[GENERIC] first']);
  // The first two failures went through logErrorOnly, which makes no item. The third still reaches
  // the inbox although its log line had nowhere to go.
  expect(store().items).toMatchObject([{ message: 'third' }]);
});

test('a store action shows what failed, unless its caller deals with it', async () => {
  const state: { error: string | null } = { error: 'old' };
  const set = (changes: typeof state) => Object.assign(state, changes);
  // A new error for each call matters: one shared object would join the unread item of an earlier
  // step by identity and change the list expected at the end.
  const fail = () => Promise.reject(new Error('The folder is locked'));

  // When handled returns true the caller still gets the rejection, but the state keeps its old
  // error and no notification appears.
  await expect(runStoreAction('notes.move', fail, set, { handled: () => true })).rejects.toThrow('locked');
  expect(state.error).toBe('old');
  expect(store().items).toHaveLength(0);

  // With rethrow set to false the promise resolves to undefined, so the failure shows only in the
  // state and in the inbox.
  await expect(runStoreAction('notes.move', fail, set, { rethrow: false })).resolves.toBeUndefined();
  expect(state.error).toBe('The folder is locked');
  // The action may return a plain value instead of a promise. Success passes 7 through and sets
  // the error that the previous step left to null.
  await expect(runStoreAction('notes.move', () => 7, set)).resolves.toBe(7);
  expect(state.error).toBeNull();

  await expect(withStoreError('notes.open', fail)).rejects.toThrow('locked');
  await expect(withStoreError('notes.open', fail, { swallow: true, source: 'notes' })).resolves.toBeUndefined();
  // Later items stand first. The two withStoreError calls leave one item, which bears the source
  // given in the second, while the item from runStoreAction has the source "renderer", the default
  // of reportError.
  expect(store().items.map(({ context, source }) => [context, source])).toEqual([
    ['notes.open', 'notes'],
    ['notes.move', 'renderer'],
  ]);
});
