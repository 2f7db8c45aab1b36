/** The dock as a store of its own, for what shows or steers its entries and nothing else of the processes. */
import { create } from 'zustand';
import type { DockPatch } from './dock';
import type { DockEntity } from './processes-state';
import { useProcessesStore } from './processes-store';

interface ShownDock {
  readonly items: ReadonlyMap<string, DockEntity>;
  readonly order: readonly string[];
}

const { registerDock, updateDock, removeDock, clearCompletedDock } = useProcessesStore.getState();

const dockActions = {
  register: registerDock,
  update: updateDock,
  remove: removeDock,
  clearCompleted: clearCompletedDock,
  list: (): readonly DockEntity[] => {
    const { items, order } = useProcessDockStore.getState();
    return order.flatMap((id) => items.get(id) ?? []);
  },
};

function shown(): ShownDock {
  const { dockEntities: items, dockOrder: order } = useProcessesStore.getState();
  return { items, order };
}

export const useProcessDockStore = create<ShownDock & typeof dockActions>()(() => ({ ...shown(), ...dockActions }));

useProcessesStore.subscribe(({ dockEntities, dockOrder }) => {
  const { items, order } = useProcessDockStore.getState();
  if (items !== dockEntities || order !== dockOrder) useProcessDockStore.setState(shown());
});

export function updateDockItem(id: string, patch: DockPatch): void {
  updateDock(id, patch);
}

export function finishDockItem(
  id: string,
  status: 'completed' | 'failed' | 'canceled' = 'completed',
  error?: string,
): void {
  updateDock(id, { status, error, progress: status === 'completed' ? 1 : undefined });
}
