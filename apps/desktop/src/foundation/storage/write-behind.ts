/**
 * Local storage for stores that change often: values wait in memory until changes pause, then each is written once.
 * They are also written when the page goes away, or at once with `flush`. Where storage refuses, they live in memory.
 */
import type { PersistStorage, StorageValue } from 'zustand/middleware';
import { tryStorage } from './try-storage';

const PAUSE_MS = 800;

interface WriteBehindStorage<State> extends PersistStorage<State> {
  getItem(name: string): StorageValue<State> | null;
  flush(): void;
}

export function writeBehindStorage<State>(): WriteBehindStorage<State> {
  const pending = new Map<string, StorageValue<State>>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const flush = () => {
    clearTimeout(timer);
    for (const [name, value] of pending) tryStorage(() => localStorage.setItem(name, JSON.stringify(value)));
    pending.clear();
  };
  if (typeof window !== 'undefined') {
    window.addEventListener('pagehide', flush);
    window.addEventListener('beforeunload', flush);
  }

  return {
    flush,
    getItem: (name) => pending.get(name) ?? tryStorage(() => JSON.parse(localStorage.getItem(name) ?? 'null')) ?? null,
    setItem(name, value) {
      pending.set(name, value);
      clearTimeout(timer);
      timer = setTimeout(flush, PAUSE_MS);
    },
    removeItem(name) {
      pending.delete(name);
      tryStorage(() => localStorage.removeItem(name));
    },
  };
}
