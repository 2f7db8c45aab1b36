/*
 * Holds the tool table against the action registry in both directions; a failure names whatever
 * lacks its counterpart.
 */
import { actionBindingForTool, listExecutableBindings } from '@quenvarlis/action-registry';
import { expect, test } from 'vitest';
import { TOOLS } from './tool-families';

test('every action that the backend runs has a tool, and every tool but three an action', () => {
  const missing = listExecutableBindings().filter(
    ({ handlerBackend, handlerKey }) => handlerBackend === 'backend' && !TOOLS.has(handlerKey),
  );
  expect(missing.map(({ id }) => id)).toEqual([]);
  // The order counts too: it is that in which the families put their tools into `TOOLS`.
  expect([...TOOLS.keys()].filter((name) => !actionBindingForTool(name))).toEqual([
    'quenvarlis_list_trashed_tasks',
    'quenvarlis_trash_task',
    'quenvarlis_trash_tasks',
  ]);
});
