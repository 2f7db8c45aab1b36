import { actionBindingForTool, listExecutableBindings } from '@quenvarlis/action-registry';
import { expect, test } from 'vitest';
import { TOOLS } from './tool-families';

/** What is still to be built: the fields of flows, and what else is done with cards. */
const AWAITED = (
  'flow_fields.create flow_fields.get flow_fields.list_trashed flow_fields.restore flow_fields.trash flow_fields.update ' +
  'flow_cards.duplicate flow_cards.set_fields flows.list_upcoming flows.list_views flows.save_view flows.set_card_column ' +
  'tasks.relapse'
).split(' ');

test('every action that the backend runs has a tool, and every tool but three an action', () => {
  const missing = listExecutableBindings().filter(
    ({ handlerBackend, handlerKey }) => handlerBackend === 'backend' && !TOOLS.has(handlerKey),
  );
  expect(missing.map(({ id }) => id).filter((id) => !AWAITED.includes(id))).toEqual([]);
  expect([...TOOLS.keys()].filter((name) => !actionBindingForTool(name))).toEqual([
    'quenvarlis_list_trashed_tasks',
    'quenvarlis_trash_task',
    'quenvarlis_trash_tasks',
  ]);
});
