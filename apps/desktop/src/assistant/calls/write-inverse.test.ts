import { expect, test } from 'vitest';
import { hashText36 } from '@/domain/text-hash';
import { buildWriteInverse, captureUndoBefore } from './write-inverse';

const undoOf = async (actionId: string, input: object, there: object = {}, row?: object) => {
  const given = { ...input };
  const before = await captureUndoBefore(actionId, given, async () => ({ ...there }));
  return buildWriteInverse({ actionId, input: given, before, row, verified: true });
};
const fields = (a: string, set: object, exp: object) => ({ kind: 'fields', a, id: 'x', set, exp });

test.each<[name: string, actionId: string, input: object, there: object, undo: object | null]>([
  ['a title', 'tasks.update', { title: 'B' }, { title: 'A' }, fields('tasks.update', { title: 'A' }, { title: 'B' })],
  ['a field that isn’t kept', 'tasks.update', { title: 'B', body: 'b' }, { title: 'A' }, null],
  ['nothing new', 'tasks.update', { title: 'A' }, { title: 'A' }, null],
  [
    'a note out of a folder',
    'notes.update',
    { folderId: null },
    { folderId: 'f' },
    fields('notes.update', { folderId: 'f' }, { folderId: null }),
  ],
  [
    'a note into a folder',
    'notes.update',
    { folderId: 'f' },
    {},
    fields('notes.update', { folderId: null }, { folderId: 'f' }),
  ],
  [
    'the first phone number of a card',
    'flow_cards.update',
    { phone: '600' },
    {},
    fields('flow_cards.update', { phone: '' }, { phone: '600' }),
  ],
  ['a name that wasn’t there', 'folders.update', { name: 'B' }, {}, null],
  [
    'a done task',
    'tasks.complete',
    {},
    { status: 'doing' },
    fields('tasks.update', { status: 'doing' }, { status: 'completed' }),
  ],
  ['a done task that comes again', 'tasks.complete', {}, { status: 'doing', taskType: 'recurring' }, null],
  [
    'a card in another flow',
    'flow_cards.move',
    { stage: 's2', flowId: 'f2' },
    { stage: 's1', flowId: 'f1' },
    fields('flow_cards.move', { stage: 's1', flowId: 'f1' }, { stage: 's2', flowId: 'f2' }),
  ],
  ['an archived note', 'notes.archive', {}, {}, { kind: 'inverse', a: 'notes.restore', id: 'x', archived: true }],
  ['a note that came back elsewhere', 'notes.restore', { folderId: 'f' }, {}, null],
  ['a long value', 'notes.update', { icon: 'x'.repeat(1_200) }, { icon: null }, null],
])('%s', async (_name, actionId, input, there, undo) => {
  expect(await undoOf(actionId, { id: 'x', ...input }, there)).toEqual(undo);
});

test('what was made is archived, known by its title', async () => {
  const undo = await undoOf('notes.create', { title: 'A' }, {}, { id: 'y', title: 'A' });
  expect(undo).toEqual({ kind: 'trash', a: 'notes.archive', id: 'y', h: `1.${hashText36('A')}` });
  expect(await undoOf('notes.duplicate', { id: 'x' }, {}, { id: 'x', title: 'A' })).toBeNull();
});
