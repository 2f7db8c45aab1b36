/*
 * Checks the module switches together with `localStorage` and its events. Neither the store nor
 * the storage is emptied between tests, so each test sets the switches it relies on.
 */
import { expect, test, vi } from 'vitest';
import { isPageEnabled } from './module-registry';
import { useModulesStore, whenRetiredModuleIsOff } from './modules-store';

const modules = useModulesStore.getState;
const stored = () => localStorage.getItem('quenvarlis-modules');

test('what can be switched off stays off; the rest can’t be', () => {
  modules().setEnabled('crm', false);
  modules().setEnabled('notes', false);
  // Empties the memory, so that what `load` brings back can only come from the storage.
  useModulesStore.setState({ enabled: {} });
  modules().load();
  const pages = ['crm', 'tasks', 'dictate', 'logs', 'settings'];
  expect(pages.filter((page) => isPageEnabled(page, modules().enabled))).toEqual(['tasks', 'dictate', 'logs']);
  expect(modules().isEnabled('unknown')).toBe(false);
});

test('switches that two windows turn one after the other are all kept', () => {
  modules().setEnabled('crm', true);
  localStorage.setItem('quenvarlis-modules', '{"enabled":{"crm":false}}');
  // Browsers send this event only to other windows, so the test sends it itself. Without the
  // `load` it causes, the next switch would write `crm` back as true.
  window.dispatchEvent(new StorageEvent('storage', { key: 'quenvarlis-modules' }));
  modules().setEnabled('graph', false);
  expect(stored()).toBe('{"enabled":{"crm":false,"graph":false}}');
});

test('what is left of a retired module hears that it was off, once', () => {
  localStorage.setItem('quenvarlis-modules', JSON.stringify({ enabled: { clipboard: false, crm: true } }));
  modules().load();
  expect(stored()).toBe('{"enabled":{"crm":true}}');
  const act = vi.fn<() => void>();
  // The module was found off before anybody listened, so `act` runs at once. The next `load` finds
  // no trace of it, as the first one rewrote the record.
  whenRetiredModuleIsOff('clipboard', act);
  modules().load();
  expect(act).toHaveBeenCalledTimes(1);
});
