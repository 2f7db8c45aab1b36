/** The dock as a store of its own, for what shows or steers its entries and nothing else of the processes. */
import { create } from 'zustand';
import { type DockPatch, withControls } from './dock';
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
  const { dockEntities, dockOrder: order, processActions } = useProcessesStore.getState();
  return {
    items: new Map([...dockEntities].map(([id, entry]) => [id, withControls(entry, processActions.get(id))])),
    order,
  };
}

export const useProcessDockStore = create<ShownDock & typeof dockActions>()(() => ({ ...shown(), ...dockActions }));

useProcessesStore.subscribe(({ dockEntities, dockOrder, processActions }, before) => {
  const isSame = dockEntities === before.dockEntities && dockOrder === before.dockOrder;
  if (!isSame || processActions !== before.processActions) useProcessDockStore.setState(shown());
});

/** Changes an entry of the dock. For the screen whose work it shows. */
export function updateDockItem(id: string, patch: DockPatch): void {
  updateDock(id, patch);
}

/** Ends an entry of the dock. For the screen whose work it shows. */
export function finishDockItem(
  id: string,
  status: 'completed' | 'failed' | 'canceled' = 'completed',
  error?: string,
): void {
  updateDock(id, { status, error, progress: status === 'completed' ? 1 : undefined });
}
