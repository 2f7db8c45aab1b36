/*
 * Drives the one notification store in a browser, with its record in localStorage and the window
 * events that reach it. Pushes change the items in memory at once, while storage may follow later.
 * Only the items are emptied before each test; the account in use carries over, so the order of
 * the tests matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { setAccountLocalOwner } from '@/foundation/account/account-local';
import { notificationAction, registerNotificationActions, useNotificationsStore } from './notifications';

const KEY = 'quenvarlis-logs:signed-out';
const store = useNotificationsStore.getState;
const messages = () => store().items.map(({ message }) => message);

/** What closing the page and opening it again does to the store. */
async function reload(): Promise<void> {
  // The store writes with a delay. Unless this event makes it write, rehydrating would read an
  // older record and put that in place of the newer items.
  window.dispatchEvent(new Event('pagehide'));
  await useNotificationsStore.persist.rehydrate();
}

beforeEach(() => store().clear());

test('a repeat renews the unread item; anything else is a new one', () => {
  const first = store().push({ message: 'No space', context: 'audio', source: 'live' }, 'warning');
  store().push('Saved', 'success');
  // The first id comes back although another item was told in between. The source stays too,
  // because this push names none.
  expect(store().push({ message: 'No space', context: 'audio', mustSee: true }, 'warning')).toBe(first);
  expect(store().items[0]).toMatchObject({ id: first, source: 'live', mustSee: true });

  store().push({ message: 'No space', context: 'audio', actionId: 'free-space' }, 'warning');
  store().markAllRead();
  store().push({ message: 'No space', context: 'audio' }, 'warning');
  expect(messages()).toEqual(['No space', 'No space', 'No space', 'Saved']);
});

test('a full inbox drops its oldest item and leaves the activity log alone', () => {
  store().pushLog('Synchronized');
  // 0 to 1000 makes 1001 warnings, one over the limit, so Warning 0 goes. The log entry is older
  // still but counts apart: 1000 + 1 items.
  for (let n = 0; n <= 1000; n++) store().push(`Warning ${n}`, 'warning');
  expect(messages()).toHaveLength(1001);
  expect(messages().slice(-2)).toEqual(['Warning 1', 'Synchronized']);

  store().clearInbox();
  expect(messages()).toEqual(['Synchronized']);
});

test('after a reload everything is there that still means something', async () => {
  store().push('Kept', 'warning');
  store().push({ message: 'The meeting is paused', context: 'meeting.paused' }, 'warning');
  store().pushLog({ message: 'Transcribing', context: 'process.transcribe' });
  await reload();
  expect(messages()).toEqual(['Kept']);
  expect(store().items[0]).not.toHaveProperty('detail');
});

test('two windows keep what each of them told, and what one dismisses is gone in both', async () => {
  for (const message of ['Kept', 'Dismissed there']) store().push(message, 'warning');
  await reload();
  // What the other window did is the difference between two values. "Dismissed there" is only in
  // the old one and goes; "Not stored yet" is in neither and stays.
  const oldValue = localStorage.getItem(KEY) ?? '';
  store().push('Not stored yet', 'warning');

  const items = store().items.filter(({ message }) => message === 'Kept');
  const told = { ...items[0], id: 'n-1-1', message: 'Told there', timestamp: 1 };
  const newValue = JSON.stringify({ state: { items: [...items, told] }, version: 7 });
  window.dispatchEvent(new StorageEvent('storage', { key: KEY, oldValue, newValue }));
  expect(messages()).toEqual(['Not stored yet', 'Kept', 'Told there']);
});

test.each([-300, 0, 300])('what two windows tell within %i ms of each other is told once', (laterMs) => {
  store().push('No connection', 'error');
  const [own] = store().items;
  const there = { ...own, id: 'n-1-1', timestamp: (own?.timestamp ?? 0) + laterMs };
  const newValue = JSON.stringify({ state: { items: [there] }, version: 7 });
  window.dispatchEvent(new StorageEvent('storage', { key: KEY, oldValue: null, newValue }));
  // The later one stays: at 300 the one from there, at -300 its own. At 0 its own stays as well.
  expect(store().items).toEqual([laterMs > 0 ? there : own]);
});

test('what needs attention is stored at once, the rest after a pause', () => {
  const stored = () => localStorage.getItem(KEY) ?? '';
  store().pushLog('Quiet');
  expect(stored()).not.toContain('Quiet');
  // Writing at once takes the whole state along, so the quiet entry that was still waiting is
  // stored too.
  store().pushLog('Look here', 'warning', { notify: true });
  expect(JSON.parse(stored())).toMatchObject({ version: 7, state: { items: [{ read: false }, { read: true }] } });
});

test('old and damaged records are read as far as they make sense', async () => {
  const item = { id: 'n-1-1', timestamp: 1, source: 'renderer', read: false };
  const items = [
    null,
    { ...item, tone: 'info', message: 'Chatter' },
    { ...item, tone: 'error', message: 'Server', detail: '[SERVER] at run (main.js:1)' },
    { ...item, tone: 'warning', message: 'Slow', detail: 'timeout' },
    { ...item, tone: 'error', message: 'Gone', context: 'processes.dock' },
    { tone: 'error', text: 'no item at all' },
  ];
  // Lets the store write what clearing it left waiting, so that this can't land on the record put
  // in by hand.
  await reload();
  localStorage.setItem(KEY, JSON.stringify({ version: 2, state: { items } }));
  await useNotificationsStore.persist.rehydrate();
  // Two of the six entries remain. A detail survives only as its code in brackets, so "timeout"
  // goes altogether.
  expect(store().items).toEqual([
    { ...item, tone: 'error', message: 'Server', detail: '[SERVER]' },
    { ...item, tone: 'warning', message: 'Slow' },
  ]);

  await reload();
  localStorage.setItem(KEY, '{"version": 7, "sta');
  await useNotificationsStore.persist.rehydrate();
  // The reload had brought two items back, so the empty list shows that a cut-off record replaces
  // them and doesn't throw.
  expect(messages()).toEqual([]);
});

test('the first feature that knows an action answers', () => {
  const remove = registerNotificationActions((id) =>
    id === 'retry' ? { labelKey: 'errors.genericRetry', run: () => undefined } : undefined,
  );
  expect(notificationAction('retry')).toMatchObject({ labelKey: 'errors.genericRetry' });
  expect(notificationAction('other')).toBeUndefined();
  remove();
  expect(notificationAction('retry')).toBeUndefined();
});

// Stands last because it leaves the store on another account's record, where KEY no longer fits.
test('each account sees its own notifications, and the first one those from before it', () => {
  // Reads what the account finds before adding to it, without waiting: the switch has to load the
  // record synchronously.
  const told = (owner: string | null, message: string) => {
    setAccountLocalOwner(owner);
    const found = messages();
    store().push(message, 'warning');
    return found;
  };
  store().push('Before', 'warning');
  expect(told('ana', 'For Ana')).toEqual(['Before']);
  expect(told('ben', 'For Ben')).toEqual([]);
  expect(told(null, 'For nobody')).toEqual([]);
  // Only the first account inherits, so "For nobody" stays with the signed-out record.
  expect(told('eva', 'For Eva')).toEqual([]);
  expect(told('ana', 'More')).toEqual(['For Ana', 'Before']);

  // What an earlier version stored for everybody goes to one account, once.
  localStorage.setItem('quenvarlis-logs', localStorage.getItem('quenvarlis-logs:ben') ?? '');
  // The shared record moves to Max and is removed, which leaves nothing for Mia.
  expect(told('max', 'For Max')).toEqual(['For Ben']);
  expect(told('mia', 'For Mia')).toEqual([]);
});
