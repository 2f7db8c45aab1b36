/*
 * Checks the rules of discovery through the real stores, local storage and window events: when
 * hints appear, how progress is kept per account and merged, and what the launches open. Importing
 * the store registers it for moments and account steps, so the tests report a moment or recall a
 * session and then read the state. The stores live as long as the module, so beforeEach resets the
 * discovery store and the storage. The state of the interface carries over from test to test, and
 * those that need a certain page or module set it themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { recallAccountSession } from '@/foundation/account/account-session';
import { useModulesStore } from '@/foundation/screens/modules-store';
import { useUiStore } from '@/foundation/screens/ui-store';
import { takePendingAssistantPrompt } from './assistant-prompt';
import { recordDiscoverMoment } from './discover-moments';
import { useDiscoverStore } from './discover-store';
import { DISCOVER_ITEMS } from './discovery-catalog';
import { LAUNCHES } from './discovery-launch';
import { newMission, storeMission } from './mission';
import { useOnboardingStore } from './onboarding-store';

const discovery = useDiscoverStore.getState;

beforeEach(() => {
  // Only Date is replaced, so real timers and promises go on running.
  vi.useFakeTimers({ now: new Date('2027-01-01T12:00:00Z'), toFake: ['Date'] });
  localStorage.clear();
  // Going by way of null is needed: activate ignores the account that is already active, so ana
  // would keep the progress of the test before, although storage is empty.
  discovery().activate(null);
  discovery().activate('ana');
  // Vitest runs the function that beforeEach returns as cleanup after the test.
  return () => void vi.useRealTimers();
});

test('a hint shows once, at its moment, and no second one that day', () => {
  recordDiscoverMoment('copy_text');
  expect(discovery().hint).toBe('copy_text');
  discovery().closeHint(false);
  recordDiscoverMoment('big_undo');
  recordDiscoverMoment('copy_text');
  expect(discovery().hint).toBeNull();

  // One minute into the next UTC day, so the limit of one a day no longer applies. That copy_text
  // is still refused now comes from hintsSeen alone, and big_undo may show.
  vi.setSystemTime(new Date('2027-01-02T00:01:00Z'));
  recordDiscoverMoment('copy_text');
  expect(discovery().hint).toBeNull();
  recordDiscoverMoment('big_undo');
  expect(discovery().hint).toBe('big_undo');
  discovery().turnOffHints();
  // Another new day, so the refusal can only come from the hints being off.
  vi.setSystemTime(new Date('2027-01-03T12:00:00Z'));
  expect([discovery().hint, discovery().offerHint('wikilink')]).toEqual([null, false]);
});

test('who turns the hints off in one window gets none in another', () => {
  localStorage.setItem('quenvarlis-discover:v1:ana', '{"hintsOff":true}');
  // Sent by hand, because a browser tells only the other windows of a change to storage, not the
  // one that made it.
  window.dispatchEvent(new StorageEvent('storage'));
  recordDiscoverMoment('copy_text');
  expect(discovery().hint).toBeNull();
});

test('each account has its own progress, and nobody has none', () => {
  discovery().markDone('tasks');
  discovery().countRecordings(3);
  discovery().activate('ben');
  expect(discovery().progress).toMatchObject({ done: [], recordings: 0 });
  discovery().activate(null);
  discovery().markDone('tasks');
  expect(discovery().progress.done).toEqual([]);
  discovery().activate('ana');
  expect(discovery().progress.done).toEqual(['tasks']);
  // Ana's 3 recordings are back from her record: max(3 + 2, 10) gives 10, and adding 0 leaves 10.
  expect([discovery().countRecordings(2, 10), discovery().countRecordings(0)]).toEqual([10, 10]);
});

test('other devices add to the progress, and take nothing away', () => {
  discovery().markDone('tasks');
  // Of the four ids only flows is new and known, and it is added once, after tasks.
  discovery().applyRemote({
    discovered: ['flows', 'unknown', 'tasks', 'flows'],
    hintsSeen: ['copy_text'],
    hintsOffAt: 5,
  });
  // Empty lists and a missing hintsOffAt must not undo what the first record brought.
  discovery().applyRemote({ discovered: [], hintsSeen: [] });
  expect(discovery().progress).toMatchObject({ done: ['tasks', 'flows'], hintsSeen: ['copy_text'], hintsOff: true });
});

test('a damaged record starts from nothing', () => {
  // Only the damaged field is lost: done falls back to an empty list, while hintsOff stays true.
  localStorage.setItem('quenvarlis-discover:v1:ben', '{"done":5,"hintsOff":true}');
  discovery().activate('ben');
  expect(discovery().progress).toMatchObject({ done: [], hintsOff: true });
});

test('a feature of a module that is switched off opens nothing', async () => {
  useUiStore.setState({ pendingPage: null });
  useModulesStore.setState({ enabled: { crm: false, bitacora: false, graph: false } });
  for (const id of ['flows', 'tasks', 'graph_links'] as const) expect(await LAUNCHES[id]?.()).toBe(false);
  expect(useUiStore.getState().pendingPage).toBeNull();
  useModulesStore.setState({ enabled: {} });
  expect(await LAUNCHES.flows?.()).toBe(true);
  expect(useUiStore.getState().pendingPage).toBe('crm');
});

test('the assistant gets the words of a feature, for the open note or for the person to send', async () => {
  // No note is open yet, so there is nothing to summarize.
  expect(await LAUNCHES.summary?.()).toBe(false);
  useUiStore.getState().setNoteOpen(true, 'n1');
  expect(await LAUNCHES.summary?.()).toBe(true);
  expect(takePendingAssistantPrompt()).toMatchObject({ send: true, noteId: 'n1' });
  // Picked by prefix, so a new feature of this kind is covered without a change here.
  const asking = DISCOVER_ITEMS.filter(({ id }) => id.startsWith('assistant_'));
  for (const { id } of asking) {
    await LAUNCHES[id]?.();
    // Asks for three characters in a row that aren't spaces, which a blank text doesn't have.
    expect(takePendingAssistantPrompt()).toMatchObject({ send: false, text: expect.stringMatching(/\S{3}/) });
  }
});

test('a start without a network finds how far somebody has come', () => {
  localStorage.setItem('quenvarlis-discover:v1:eva', '{"done":["tasks"]}');
  storeMission('eva', { ...newMission(undefined), welcomed: true });
  // One recall has to bring back both stores, each from what this device holds for eva.
  recallAccountSession({ ownerId: 'eva', token: 'unconfirmed' });
  expect(discovery().progress.done).toEqual(['tasks']);
  expect(useOnboardingStore.getState()).toMatchObject({ accountId: 'eva', mission: { welcomed: true } });
});
