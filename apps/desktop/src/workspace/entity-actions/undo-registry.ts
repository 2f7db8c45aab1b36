/**
 * Where actions on notes, folders, tasks and cards leave what undoes them: with whoever handles that kind of thing. Notes and folders
 * share one stack, so they are undone in the order in which they were done.
 */
import type { EntityKind } from '@quenvarlis/action-registry';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { createAsyncUndoStack, type EntityUndoOperation } from './async-undo-stack';

/** The history of the surface on which a person acted. */
export interface EntityHistoryContext {
  /** False once that surface shows something else. */
  readonly isCurrent: () => boolean;
}

/** False when it doesn't take the operation. */
type EntityActionHandler = (operation: EntityUndoOperation, historyContext?: EntityHistoryContext) => boolean;

const ENTITY_UNDO_LIMIT = 50;

export const entityUndoStack = createAsyncUndoStack(ENTITY_UNDO_LIMIT);

const handlers = new Map<EntityKind, EntityActionHandler>();
const resetListeners = new Set<() => void>();
/** The latest operation that nobody took. */
let pending: { readonly kind: EntityKind; readonly operation: EntityUndoOperation } | null = null;

/** The handler gets at once what waited for one. Gives the function that takes it out again. */
export function registerEntityActionHandler(kind: EntityKind, handler: EntityActionHandler): () => void {
  handlers.set(kind, handler);
  if (pending?.kind === kind) {
    const { operation } = pending;
    pending = null;
    handler(operation);
  }
  return () => {
    if (handlers.get(kind) === handler) handlers.delete(kind);
  };
}

export function deliverEntityAction(
  kind: EntityKind,
  operation: EntityUndoOperation,
  historyContext?: EntityHistoryContext,
): void {
  const isTaken = handlers.get(kind)?.(operation, historyContext) ?? false;
  if (!isTaken) pending = { kind, operation };
  else if (pending?.kind === kind) pending = null;
}

/** Undoes this one by itself. No later undo finds it again. */
export async function undoEntityAction(operation: EntityUndoOperation): Promise<void> {
  if (entityUndoStack.canUndoOperation(operation)) await entityUndoStack.undoOperation(operation);
  else await operation.undo();
  if (pending?.operation === operation) pending = null;
}

/** Hears when nothing that was done can be undone any more. Gives the function that ends it. */
export function addEntityActionResetListener(listener: () => void): () => void {
  resetListeners.add(listener);
  return () => resetListeners.delete(listener);
}

export function resetEntityActions(): void {
  entityUndoStack.clear();
  pending = null;
  for (const listener of resetListeners) listener();
}

const pushToStack: EntityActionHandler = (operation, historyContext) => {
  if (historyContext?.isCurrent() === false) return false;
  entityUndoStack.push(operation);
  return true;
};
registerEntityActionHandler('note', pushToStack);
registerEntityActionHandler('folder', pushToStack);

// The next account must not undo what was done in this one.
registerAccountSteps({ reset: resetEntityActions });
