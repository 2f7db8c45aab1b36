/*
 * Checks what the layout store restores, stores and changes, and that `keepStableRows` reuses
 * rows. The store is set up while its module is evaluated, so `startWith` first writes a record
 * and then imports the module afresh; each call gives a new store. A map takes the place of
 * `localStorage`, and is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { keepStableRows } from '@/domain/stable-rows';

const storage = new Map<string, string>();

beforeEach(() => {
  storage.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
  });
});

/** The store as a start of the app makes it from what the last one left. */
async function startWith(state: object, version = 1) {
  storage.set('quenvarlis-ui', JSON.stringify({ state, version }));
  // Without this, the import would give the module already loaded, with the state of an earlier
  // start.
  vi.resetModules();
  const { useUiStore } = await import('./ui-store');
  return useUiStore;
}

test('the layout comes back, from older records too', async () => {
  // The old field decides the order of the flows only while the newer one doesn't name it:
  // "recent" holds alone, but gives way to "name".
  const orders = async (state: object) => (await startWith(state)).getState().aggregatorSort;
  expect(await orders({ crmFlowSort: 'recent' })).toEqual({ notes: 'manual', tasks: 'manual', flows: 'recent' });
  expect(await orders({ crmFlowSort: 'recent', aggregatorSort: { flows: 'name' } })).toMatchObject({ flows: 'name' });

  // Version 0 sends the record through the migration, which raises 100 to 340. The assistant's
  // width isn't in the record and keeps its default of 360.
  const store = await startWith({ rightRailWidth: 100, sidebarCollapsed: true }, 0);
  expect(store.getState()).toMatchObject({ rightRailWidth: 340, sidebarCollapsed: true, assistantPanelWidth: 360 });
  expect(store.getState()).not.toHaveProperty('crmFlowSort');
});

test('only the layout is stored, not what was asked to be shown', async () => {
  // The timers are faked before the first change, so that a delayed write can be brought about by
  // `runAllTimers`.
  vi.useFakeTimers();
  const store = await startWith({});
  // Rounded to 5000, then held at the upper limit of 4096.
  store.getState().setRightRailWidth(5000.4);
  store.getState().requestPage('tasks');
  vi.runAllTimers();
  vi.useRealTimers();
  const { state } = JSON.parse(storage.get('quenvarlis-ui') ?? '');
  expect(state).toMatchObject({ rightRailWidth: 4096, rightRailOpen: true });
  expect(state).not.toHaveProperty('pendingPage');
});

test('what is taken from the assistant in one window is taken from it in all', async () => {
  // It must be there before the import: the module adds its listener only if it finds a window
  // while it is evaluated.
  const window = new EventTarget();
  vi.stubGlobal('window', window);
  const store = await startWith({ assistantApprovalMode: 'full', rightRailOpen: false });
  // The other window differs in two fields, but only the approval mode may be taken over; the rail
  // stays closed here.
  const newValue = JSON.stringify({ state: { assistantApprovalMode: 'readonly', rightRailOpen: true }, version: 1 });
  window.dispatchEvent(Object.assign(new Event('storage'), { key: 'quenvarlis-ui', newValue }));
  // Takes the window away again, so that stores started by later tests add no listener to it.
  vi.stubGlobal('window', undefined);
  expect(store.getState()).toMatchObject({ assistantApprovalMode: 'readonly', rightRailOpen: false });
});

test('a breadcrumb is cleared by whoever set it, or by somebody who names no owner', async () => {
  const store = await startWith({});
  const { setBreadcrumb } = store.getState();
  setBreadcrumb('Garden', 'notes');
  // Another owner's clearing is ignored; the one below, without an owner, takes effect.
  setBreadcrumb(null, 'tasks');
  expect(store.getState()).toMatchObject({ breadcrumb: 'Garden', breadcrumbOwner: 'notes' });
  setBreadcrumb(null);
  expect(store.getState()).toMatchObject({ breadcrumb: null, breadcrumbOwner: null });
});

test('the same request made twice is seen twice, and settings keep the section asked for', async () => {
  const store = await startWith({});
  store.getState().requestOpenSettings('voice');
  store.getState().requestOpenSettings();
  expect(store.getState()).toMatchObject({ settingsOpenRequest: 2, settingsSection: 'voice' });

  store.getState().openHotkeysLibrary('commands');
  store.getState().toggleHotkeysLibrary();
  expect(store.getState().hotkeysLibraryOpen).toBe(false);
  // Opened by the toggle, the library begins at the shortcuts, not at the tab it showed before.
  store.getState().toggleHotkeysLibrary();
  expect(store.getState()).toMatchObject({ hotkeysLibraryOpen: true, hotkeysLibraryTab: 'shortcuts' });
});

test('rows that did not change stay the same objects', () => {
  const before = [
    { id: 1, title: 'Tomatoes' },
    { id: 2, title: 'Beans' },
  ];
  // Makes new objects on each call, so a row can be the same object only if `keepStableRows` kept
  // the old one.
  const fetched = (...titles: string[]) => titles.map((title, index) => ({ id: index + 1, title }));
  expect(keepStableRows(before, fetched('Tomatoes', 'Beans'))).toBe(before);
  const after = keepStableRows(before, fetched('Tomatoes', 'Peas'));
  expect(after).toEqual(fetched('Tomatoes', 'Peas'));
  expect(after[0]).toBe(before[0]);
  expect(keepStableRows(before, [])).toEqual([]);
});
