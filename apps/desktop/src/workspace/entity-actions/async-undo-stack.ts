/**
 * Undo and redo of steps that take their time, such as those that the cloud carries out. While one runs, no other one begins, and
 * what it records itself is no new step.
 */

export interface EntityUndoOperation {
  readonly undo: () => Promise<unknown>;
  readonly redo: () => Promise<unknown>;
}

export type AsyncUndoStack = ReturnType<typeof createAsyncUndoStack>;

export const DEFAULT_UNDO_LIMIT = 100;

/** The oldest steps beyond the limit are forgotten. */
export function createAsyncUndoStack(limit = DEFAULT_UNDO_LIMIT) {
  const most = Math.max(1, Math.floor(limit));
  const steps: Readonly<Record<'undo' | 'redo', EntityUndoOperation[]>> = { undo: [], redo: [] };
  let isRunning = false;
  /** Another one once the stack was emptied, after which a step that still runs comes back to neither side. */
  let revision = 0;

  const run = async (way: 'undo' | 'redo', index: number): Promise<boolean> => {
    const operation = steps[way][index];
    if (isRunning || !operation) return false;
    steps[way].splice(index, 1);
    const before = revision;
    isRunning = true;
    try {
      await operation[way]();
      if (revision === before) steps[way === 'undo' ? 'redo' : 'undo'].push(operation);
      return true;
    } catch (failure) {
      if (revision === before) steps[way].splice(index, 0, operation);
      throw failure;
    } finally {
      isRunning = false;
    }
  };

  const forget = (operation: EntityUndoOperation): void => {
    for (const side of Object.values(steps)) {
      const index = side.lastIndexOf(operation);
      if (index !== -1) side.splice(index, 1);
    }
  };

  return {
    canUndo: () => steps.undo.length > 0,
    canRedo: () => steps.redo.length > 0,
    nextUndoOperation: (): EntityUndoOperation | null => steps.undo.at(-1) ?? null,
    push(operation: EntityUndoOperation): void {
      if (isRunning) return;
      steps.undo.push(operation);
      steps.undo.splice(0, steps.undo.length - most);
      steps.redo.length = 0;
    },
    /** False when there is nothing to undo, or a step still runs. One that fails can be tried again. */
    undo: () => run('undo', steps.undo.length - 1),
    redo: () => run('redo', steps.redo.length - 1),
    canUndoOperation: (operation: EntityUndoOperation) => steps.undo.includes(operation),
    /** Undoes this one, though others came after it. */
    undoOperation: (operation: EntityUndoOperation) => run('undo', steps.undo.lastIndexOf(operation)),
    forget,
    clear(): void {
      revision += 1;
      steps.undo.length = 0;
      steps.redo.length = 0;
    },
  };
}
