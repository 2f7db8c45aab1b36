/** For features with long work: starts a process with its controls and its place in the dock, and gives what they report through. */
import { dockFlags, dockProgress, processDockEntity } from './dock';
import { type DockStatus, type ProcessActions, processById } from './processes-state';
import { useProcessesStore } from './processes-store';
import type { ProcessStart } from './records';

interface ProcessRegistration extends ProcessStart {
  /** Nobody knows how much there is to do. */
  readonly indeterminate?: boolean;
  readonly actions?: ProcessActions;
  /** Names the icon, where it isn't that of the kind of process. */
  readonly dockKind?: string;
  readonly dockLabel?: string;
}

export interface ProcessHandle {
  readonly id: string;
  readonly progress: (done: number, total?: number, stageLabelKey?: string) => void;
  readonly stage: (stageLabelKey: string) => void;
  readonly complete: (stageLabelKey?: string) => void;
  readonly fail: (error: string, stageLabelKey?: string) => void;
  readonly cancel: (stageLabelKey?: string) => void;
  readonly setActions: (actions: ProcessActions) => void;
}

export function registerProcess(registration: ProcessRegistration): ProcessHandle {
  const { indeterminate = false, actions, dockKind, dockLabel, total = 1, ...start } = registration;
  const store = useProcessesStore.getState;
  const id = store().start({ ...start, total: indeterminate ? 0 : Math.max(1, total) });
  if (actions) store().setProcessActions(id, actions);
  const process = processById(store(), id);
  if (process && (actions || dockKind)) {
    const entity = processDockEntity(process, store().processActions.get(id), dockKind);
    store().registerDock({ ...entity, label: dockLabel ?? entity.label });
  }

  const end = (status: DockStatus, error?: string) => {
    if (!store().dockEntities.has(id)) return;
    store().updateDock(id, { status, ...(status === 'completed' && { progress: 1 }), ...(error && { error }) });
  };
  return {
    id,
    progress(done, whole, stageLabelKey) {
      store().setProgress(id, done, whole, stageLabelKey);
      const moved = processById(store(), id);
      if (moved && store().dockEntities.has(id)) store().updateDock(id, dockProgress(moved));
    },
    stage: (stageLabelKey) => store().setStatus(id, 'running', stageLabelKey),
    complete(stageLabelKey) {
      store().complete(id, stageLabelKey);
      end('completed');
    },
    fail(error, stageLabelKey) {
      store().fail(id, error, stageLabelKey);
      end('failed', error);
    },
    cancel(stageLabelKey) {
      store().setStatus(id, 'canceled', stageLabelKey);
      end('canceled');
    },
    setActions(changed) {
      store().setProcessActions(id, changed);
      store().updateDock(id, { ...changed, ...dockFlags(changed) });
    },
  };
}
