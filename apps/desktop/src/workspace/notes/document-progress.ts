/** What is being done with a document right now, by its id: it is prepared, converted or saved. */
import { create } from 'zustand';
import type { UnknownRecord } from '@/domain/unknown-value';

interface DocumentProgressState {
  /** "preparing", "processing", "saving", "idle", "error", or a word of the host's. */
  readonly phaseById: ReadonlyMap<string, string>;
  /** What the host told last. */
  readonly lastById: ReadonlyMap<string, UnknownRecord>;
  readonly setPhase: (id: string, phase: string, payload?: UnknownRecord) => void;
  /** Without an id, of all documents. */
  readonly reset: (id?: string) => void;
}

export const useDocumentProgressStore = create<DocumentProgressState>()((set, get) => ({
  phaseById: new Map(),
  lastById: new Map(),
  setPhase(id, phase, payload) {
    const { phaseById, lastById } = get();
    if (phaseById.get(id) === phase && !payload) return;
    set({
      phaseById: new Map(phaseById).set(id, phase),
      ...(payload && { lastById: new Map(lastById).set(id, payload) }),
    });
  },
  reset(id) {
    const without = <Value>(known: ReadonlyMap<string, Value>) =>
      new Map(id === undefined ? [] : [...known].filter(([one]) => one !== id));
    set({ phaseById: without(get().phaseById), lastById: without(get().lastById) });
  },
}));
