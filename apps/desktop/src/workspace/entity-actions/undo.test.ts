/*
 * Checks the undo stack by itself and then the registry in front of it, with steps that only write
 * down that they ran. The stack and the registry's maps belong to the module, so they outlive a
 * test, and what one test leaves there the next one meets. Whatever a test registers beyond the
 * stack and the waiting operation it has to take out by itself.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createAsyncUndoStack } from './async-undo-stack';
import {
  addEntityActionResetListener,
  deliverEntityAction,
  entityUndoStack,
  registerEntityActionHandler,
  resetEntityActions,
} from './undo-registry';

const done: string[] = [];
const step = (name: string) => ({
  undo: async () => void done.push(`undo ${name}`),
  redo: async () => void done.push(`redo ${name}`),
});

// Empties the shared stack and the waiting operation, but handlers and reset listeners stay
// registered.
beforeEach(() => {
  done.length = 0;
  resetEntityActions();
});

test('steps are undone from the last, redone from the first, and a new one ends the redoing', async () => {
  const stack = createAsyncUndoStack(2);
  const [a, b, c] = [step('a'), step('b'), step('c')];
  // With room for two, the third push drops a. Two undos then run c and b, and the third finds
  // nothing and answers false.
  for (const operation of [a, b, c]) stack.push(operation);
  expect([await stack.undo(), await stack.undo(), await stack.undo()]).toEqual([true, true, false]);
  await stack.redo();
  expect(done).toEqual(['undo c', 'undo b', 'redo b']);
  stack.push(a);
  // The entries are evaluated from left to right: the push of a has already ended the redoing of
  // c, then b is undone from below a, and c is no longer known.
  expect([stack.canRedo(), await stack.undoOperation(b), await stack.undoOperation(c)]).toEqual([false, true, false]);
  expect(stack.nextUndoOperation()).toBe(a);
  expect(createAsyncUndoStack(0.5).push(a)).toBeUndefined();
});

test('a step that fails stays where it was, and the caller hears of it', async () => {
  const stack = createAsyncUndoStack();
  const broken = { ...step('b'), undo: () => Promise.reject(new Error('offline')) };
  for (const operation of [step('a'), broken, step('c')]) stack.push(operation);
  await expect(stack.undoOperation(broken)).rejects.toThrow('offline');
  // The failed step still lies between the other two: this undo takes c, and the broken one comes
  // next.
  await stack.undo();
  expect(stack.nextUndoOperation()).toBe(broken);
});

test('while a step runs no other begins or is recorded, and after a reset it doesn’t come back', async () => {
  // Replaced when the slow undo begins. Calling this first function instead would leave the
  // promise open for good.
  let end = () => {};
  entityUndoStack.push({ ...step('slow'), undo: () => new Promise<void>((resolve) => (end = resolve)) });
  const undoing = entityUndoStack.undo();
  expect(await entityUndoStack.undo()).toBe(false);
  // The note handler pushes this while the slow step still runs, as an editor might report the
  // change that an undo makes.
  deliverEntityAction('note', step('of the undoing'));
  resetEntityActions();
  end();
  expect(await undoing).toBe(true);
  expect([entityUndoStack.canUndo(), entityUndoStack.canRedo()]).toEqual([false, false]);
});

test('what nobody takes waits for a handler of its kind, until the next such operation or a reset', async () => {
  const [first, second] = [step('first'), step('second')];
  // The surface has moved on, so the note handler refuses the operation, and it waits instead of
  // reaching the stack.
  deliverEntityAction('note', first, { isCurrent: () => false });
  expect(entityUndoStack.canUndo()).toBe(false);
  // Only one operation can wait, so this one takes the place of the refused note.
  deliverEntityAction('task', second);
  const handler = vi.fn(() => true);
  const remove = registerEntityActionHandler('task', handler);
  expect(handler.mock.calls).toEqual([[second]]);

  const newer = registerEntityActionHandler('task', () => false);
  // Does nothing, because the newer handler has taken the place of the one that this would remove.
  remove();
  deliverEntityAction('task', first);
  newer();
  const told = vi.fn();
  const end = addEntityActionResetListener(told);
  resetEntityActions();
  end();
  // The reset dropped the waiting operation, so the handler stays at its one call. The second pair
  // of brackets takes it out again at once.
  registerEntityActionHandler('task', handler)();
  expect([told, handler].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});
