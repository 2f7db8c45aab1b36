/*
 * Drives the history's store in a browser page, with a test cloud behind it and a fake host bridge
 * whose clipboard is a plain variable. Before each test a new account signs in, polling starts and
 * a first look takes what already lies on the clipboard as seen. The tests then change that
 * variable, move the faked clock on by one polling interval and read the store, the notices and
 * the cloud's requests. Those requests add up across tests, so later tests compare with a count
 * taken earlier.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { useNotificationsStore } from '@/foundation/failures/notifications';

const cloud = await connectToCloud();
/**
 * Imported only once the cloud is connected, because this module reads stored settings and
 * registers its account steps as soon as it loads.
 */
const { useClipboardHistoryStore } = await import('./clipboard-history');
const { copyTextWithNotice } = await import('./clipboard-utils');

const STORED = 'quenvarlis-clipboard-history-v1';

const store = useClipboardHistoryStore.getState;
const texts = () => store().entries.map(({ text }) => text);
const sent = async () => {
  const calls = (await cloud.requests()).filter(({ call }) => call === 'clipboardSync:add');
  return calls.length;
};
const notices = () => useNotificationsStore.getState().items.map(({ message }) => message);

/** What lies on the system's clipboard. */
let clipboard = '';
const excluded = vi.fn<(text: string, options?: unknown) => Promise<boolean>>();
const written = vi.fn<(text: string) => Promise<void>>();
let stop = () => {};
let people = 0;

/** Lets the app look at the clipboard once. */
const look = () => vi.advanceTimersByTimeAsync(2_000);
const copyElsewhere = (text: string) => {
  clipboard = text;
  return look();
};

beforeEach(async () => {
  // Only intervals and the date are faked. `setTimeout` stays real, so what waits for it goes on
  // without the clock being moved.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'], now: Date.now() });
  excluded.mockReset().mockImplementation(async (text) => text.includes('secret'));
  // A write lands in `clipboard`, so the next look finds it there and the tests can tell whether
  // it is recorded twice.
  written.mockReset().mockImplementation(async (text) => void (clipboard = text));
  window.quenvarlis = {
    readClipboard: async () => clipboard,
    writeClipboard: async (text) => written(String(text)),
    // Spreading passes on just the arguments that were given, so a call without options is
    // recorded as `['plan']`, with one element.
    clipboardHistoryExcluded: async (text, ...options) => excluded(String(text), ...options),
    clipboardSourceApp: async () => 'Letters',
  };
  clipboard = 'before';
  useNotificationsStore.getState().clear();
  await cloud.signIn(`person${++people}@example.org`);
  stop = store().startPolling();
  // The first look for a new account only notes 'before' as seen. Without it, the first text of a
  // test would be taken for a leftover and not recorded.
  await look();
});
afterEach(() => {
  // Comes before the real timers return, while `clearInterval` is still the faked one that knows
  // this interval.
  stop();
  vi.useRealTimers();
  delete window.quenvarlis;
});

test('what is copied anywhere is kept, except for what the host excludes', async () => {
  store().applySync(true);
  await copyElsewhere('plan\r\n');
  await copyElsewhere('my secret');
  await copyElsewhere('plan');
  expect(store().entries).toMatchObject([{ text: 'plan', sourceApp: 'Letters', pinned: false }]);
  // The second 'plan' isn't asked about: it is still the latest entry, so the look ends before the
  // check.
  expect(excluded.mock.calls).toEqual([['plan'], ['my secret']]);

  // The next look comes 2 s after this event, within the 4 s in which a new text counts as copied
  // in this app. Hence `secretOnly` and the app's own name as source.
  document.dispatchEvent(new ClipboardEvent('copy'));
  await copyElsewhere('from this page');
  expect(excluded).toHaveBeenLastCalledWith('from this page', { secretOnly: true });
  expect(store().entries[0]).toMatchObject({ text: 'from this page', sourceApp: 'Quenvarlis' });
  await copyElsewhere('plan');
  expect(excluded).toHaveBeenLastCalledWith('plan');
  expect(await copyTextWithNotice('by a button')).toBe(true);
  await look();
  expect(texts()).toEqual(['by a button', 'plan', 'from this page']);
  // 'plan' was recorded twice but is shared once, which leaves three requests. The bare number
  // works because no earlier test has sent anything.
  await vi.waitFor(async () => expect(await sent()).toBe(3));
});

test('a text that could not be checked is checked again, and the person hears of it once', async () => {
  excluded.mockRejectedValue(new Error('no answer'));
  await copyElsewhere('plan');
  // The failed check put the previous text back as the last one seen, so this look asks about
  // 'plan' again. It fails too, but adds no second notice.
  await look();
  expect([texts(), notices().length]).toEqual([[], 1]);
  excluded.mockResolvedValue(false);
  await look();
  expect(texts()).toEqual(['plan']);
});

test('nothing is recorded during a pause, nor what lies on the clipboard at its end', async () => {
  store().toggleRecording();
  // During a pause a look still notes the text as seen, but neither asks the host nor records it.
  await copyElsewhere('between us');
  store().toggleRecording();
  await vi.waitFor(() => expect(store().recordingEnabled).toBe(true));
  await look();
  expect(texts()).toEqual([]);
  await copyElsewhere('after');
  expect(texts()).toEqual(['after']);
});

test('after a change of account nothing of the first is there, nor comes from the clipboard', async () => {
  const before = await sent();
  await copyElsewhere('of the first');
  const [first] = store().entries;
  store().remove(first?.id ?? '');
  store().undoRemove();
  // Removed a second time because the undo emptied `removed`. Now the first account leaves
  // something behind that the undo after the sign-in could bring back.
  store().remove(first?.id ?? '');
  // Not seen yet when the account changes.
  clipboard = 'the last of the first';
  await cloud.signIn(`person${++people}@example.org`);
  store().applySync(true);
  // The first look for the new account takes the leftover text as seen instead of recording it.
  await look();
  store().undoRemove();
  expect([texts(), localStorage.getItem(STORED)]).toEqual([[], null]);

  await copyElsewhere('of the second');
  expect(texts()).toEqual(['of the second']);
  await vi.waitFor(async () => expect(await sent()).toBe(before + 1));
});

test('a text from the phone can be pasted here while it is fresh, and is not recorded once more', async () => {
  // 90 s is within the 120 s in which a sent text goes onto the system's clipboard; the 180 s of
  // the next item are not.
  const item = { device: 'android', kind: 'sent', seq: 1, text: 'fresh', createdAt: Date.now() - 90_000 };
  store().addRemote(item, true);
  store().addRemote({ ...item, seq: 2, text: 'older', createdAt: Date.now() - 180_000 }, true);
  await look();
  expect(written.mock.calls).toEqual([['fresh']]);
  expect(store().entries.map(({ id, remote }) => [id, remote])).toEqual([
    ['sync-1', 'android'],
    ['sync-2', 'android'],
  ]);
});

test('the switch for sharing goes back when the cloud refuses it, and a text is shared once', async () => {
  const before = await sent();
  await cloud.order({ call: 'clipboardSync:setEnabled', status: 560, body: { status: 'error', errorMessage: 'No' } });
  store().toggleSync();
  expect(store().syncEnabled).toBe(true);
  await vi.waitFor(() => expect(store().syncEnabled).toBe(false));
  store().toggleSync();
  await vi.waitFor(() => expect(localStorage.getItem('quenvarlis-clipboard-sync-v1')).toBe('on'));
  // The faked clock stands still here, so all three get the same time. 'a' ends on top because
  // `withEntry` puts the new entry in front and the sort is stable.
  for (const text of ['a', 'b', 'a']) store().add(text);
  await vi.waitFor(async () => expect(await sent()).toBe(before + 2));
  expect(texts()).toEqual(['a', 'b']);
});

test('who agreed to share did so for themselves: for the next person it is off until the cloud says that they want it', async () => {
  // The first address is the one that `beforeEach` signed in; the second takes the next number.
  const [ana, ben] = [`person${people}@example.org`, `person${++people}@example.org`];
  store().toggleSync();
  await vi.waitFor(() => expect(localStorage.getItem('quenvarlis-clipboard-sync-v1')).toBe('on'));
  const before = await sent();
  await cloud.signIn(ben);
  expect(store().syncEnabled).toBe(false);
  store().add('of Ben alone');
  store().applySync(true);
  store().add('to be shared');
  await vi.waitFor(async () => expect(await sent()).toBe(before + 1));
  expect((await cloud.requests()).at(-1)?.body).toContain('to be shared');

  await cloud.signIn(ana);
  expect(store().syncEnabled).toBe(true);
  // A version that knew nobody's name left "on" for everybody.
  for (const key of Object.keys(localStorage)) if (key.includes('chosen-by')) localStorage.removeItem(key);
  // Leaving the account and coming back makes the store read the setting again, now without a
  // record of who chose it.
  await cloud.signIn(ben);
  await cloud.signIn(ana);
  expect(store().syncEnabled).toBe(false);
});

test('a damaged list keeps what is whole, and a text that is copied before it was read replaces nothing', () => {
  const whole = { id: 'a', text: 'whole', createdAt: new Date(0).toISOString() };
  const damaged = JSON.stringify([whole, { id: 'b' }]);
  localStorage.setItem(STORED, damaged);
  // Puts the store back to where it was before its first read, so `add` has to load the stored
  // list before it writes.
  useClipboardHistoryStore.setState({ entries: [], hydrated: false });
  store().add('new');
  expect(texts()).toEqual(['new', 'whole']);
  expect(notices()[0]).toMatch('damaged');
  const aside = Object.keys(localStorage).find((key) => key.startsWith(`${STORED}:corrupt:`));
  expect(localStorage.getItem(aside ?? '')).toBe(damaged);
});

test('what another window removes, pauses and resumes is so in this one', async () => {
  const writeElsewhere = (key: string, value: string) => {
    localStorage.setItem(key, value);
    // Browsers don't send this event to the window that made the change, so it is dispatched by
    // hand.
    window.dispatchEvent(new StorageEvent('storage', { key }));
  };
  const recording = 'quenvarlis-clipboard-recording-v1';
  await copyElsewhere('plan');
  writeElsewhere(STORED, '[]');
  writeElsewhere(recording, 'paused');
  await copyElsewhere('between us');
  // No look happens between this and the resuming, so the text is still unseen when recording
  // comes back, and the look after it must not record it.
  clipboard = 'also between us';
  writeElsewhere(recording, 'active');
  await look();
  await copyElsewhere('after');
  expect(texts()).toEqual(['after']);
});
