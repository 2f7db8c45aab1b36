/** Whether the layer of the page that a component stands in is in front. Overlays of a layer behind don't show. */
import { createContext, useContext, useSyncExternalStore } from 'react';

export interface LayerActivity {
  readonly getSnapshot: () => boolean;
  /** Gives the function that ends the subscription. */
  readonly subscribe: (listener: () => void) => () => void;
  readonly setActive: (active: boolean) => void;
}

export function createLayerActivity(initial: boolean): LayerActivity {
  const listeners = new Set<() => void>();
  let current = initial;
  return {
    getSnapshot: () => current,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    setActive(active) {
      if (active === current) return;
      current = active;
      for (const listener of listeners) listener();
    },
  };
}

export const LayerActivityContext = createContext(createLayerActivity(true));

/** Overlays pass whether they are open: a closed one counts as active and follows nothing. */
export function useLayerActive(enabled = true): boolean {
  const layer = useContext(LayerActivityContext);
  return useSyncExternalStore(enabled ? layer.subscribe : followNothing, enabled ? layer.getSnapshot : alwaysActive);
}

const followNothing = () => () => undefined;
const alwaysActive = () => true;
