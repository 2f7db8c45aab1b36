import { actionBindingForId } from '@quenvarlis/action-registry';
import { expect, test } from 'vitest';
import type { UnknownRecord } from '@/domain/unknown-value';
import { compactToolArgs, toolCallFactArgs } from './compact-arguments';
import { localToolFacts, registryActionFacts } from './turn-facts';
import { splitWhyArgument, whyFromText, withWhyParameter } from './why-argument';

const written = { applied: true, persisted: true, verified: true };
const factsOf = (id: string, input: UnknownRecord, data: unknown) =>
  registryActionFacts({ action: actionBindingForId(id)!.action, input, structuredContent: { data } });

test.each<[string, UnknownRecord, unknown, object]>([
  ['tasks.list', {}, { total: 37, items: [{ id: 't' }] }, { targets: [], receipt: null, count: 37 }],
  [
    'notes.update',
    { id: 'n' },
    { document: { id: 'n', title: 'Plan', folderId: 'f', contentHash: 'abc' }, ...written },
    {
      targets: [{ kind: 'note', id: 'n', label: 'Plan', container: { kind: 'folder', id: 'f' }, hash: 'abc' }],
      receipt: written,
    },
  ],
  [
    'notes.update',
    { id: 'n', folderId: null },
    { id: 'n', folder_id: 'f', updatedAt: 7, ...written },
    { targets: [{ kind: 'note', id: 'n', version: '7' }], receipt: written },
  ],
  [
    'tags.assign',
    { tagId: 'g', entityType: 'note', entityId: 'n' },
    written,
    { targets: [{ kind: 'note', id: 'n', container: { kind: 'tag', id: 'g' } }], receipt: written },
  ],
  [
    'web.fetch',
    { url: 'https://example.org/reset/a1b2c3d4e5f6a7b8c9d0e1f2a3b4?token=x' },
    { title: 'Reset', totalChars: 12 },
    { targets: [{ kind: 'page', id: 'https://example.org/reset/…', label: 'Reset' }], receipt: null, chars: 12 },
  ],
  ['notes.archive', { ids: ['a', 'b'] }, null, { targets: [{ id: 'a' }, { id: 'b' }], count: 2 }],
])('the trace of %s with %j', (id, input, data, expected) => expect(factsOf(id, input, data)).toMatchObject(expected));

test('the trace of the assistant’s own tools', () => {
  const notes = {
    notes: [
      { id: 'a', title: 'A' },
      { id: 'b', error: 'gone' },
    ],
  };
  const target = { kind: 'note', id: 'a', label: 'A' };
  expect(localToolFacts('read_notes', {}, JSON.stringify(notes))).toEqual({ targets: [target], count: 2 });
  expect(localToolFacts('search_in_note', { id: 'a' }, 'No encontré nada')).toMatchObject({ count: 0 });
});

test('of long arguments the names and ids stay, and never what was written', () => {
  const ids = Array.from({ length: 8 }, (_, index) => `n${index}`);
  const args = { ids, path: 'C:\\Users\\ana\\Plan.md', url: 'mailto:ana@example.org', content: 'secret', why: 'x' };
  expect(compactToolArgs(args)).toEqual({
    name: 'Plan.md',
    ids: ids.slice(0, 6),
    idCount: 8,
    fields: ['ids', 'path', 'url', 'content'],
  });
  const call = { actionId: ' tasks.create ', input: { title: 'Milk', body: 'secret' } };
  expect(toolCallFactArgs('run_registry_action', call)).toEqual({
    actionId: 'tasks.create',
    input: { title: 'Milk', fields: ['title', 'body'] },
  });
});

test('a call’s reason is taken from wherever the model put it, and out of what runs', () => {
  const input = { title: 'Milk', why: 'She  asked' };
  expect(splitWhyArgument('run_registry_action', { actionId: 'tasks.create', input })).toEqual({
    args: { actionId: 'tasks.create', input: { title: 'Milk' } },
    why: 'She asked',
  });
  expect(splitWhyArgument('read_note', { why: '', id: 'n' })).toEqual({ args: { id: 'n' } });
  expect(whyFromText('```js\nx. y\n```\n**First** I look at v1.2 of it. Then more.')).toBe(
    'First I look at v1.2 of it.',
  );
  const tool = (name: string) => ({
    type: 'function' as const,
    function: { name, description: '', parameters: { type: 'object' as const } },
  });
  expect(withWhyParameter(tool('read_note')).function.parameters.properties).toHaveProperty('why');
  expect(withWhyParameter(tool('set_plan'))).toEqual(tool('set_plan'));
});
