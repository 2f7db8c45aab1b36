import { fieldsOf } from '@quenvarlis/api-client';
import { expect, test, vi } from 'vitest';
import { createBackendEntities } from './backend-entities';
import { duplicateTaskProject } from './duplicate-task-project';
import { favoriteFolderOps } from './favorites';
import { normalizeTaskKind } from './task-kinds';

const HOUR = 60 * 60_000;

test('who does not know the day of a person leaves the streak alone, and says so', async () => {
  const completeAfter = async (hours: number, timeZone?: string) => {
    const metadata = { streak: 4, record: 4, lastCheckinAt: Date.now() - hours * HOUR };
    const mutation = vi.fn(async () => ({ _id: 'run' }));
    const backend = { query: async () => ({ taskType: 'habit', metadata }), mutation };
    const answer = await createBackendEntities(backend, { timeZone: () => timeZone }).tasks.complete('run');
    return { answer, sent: mutation.mock.calls[0] as unknown };
  };
  const sent = ['tasks:update', { id: 'run', status: 'completed' }];
  const left = expect.stringMatching('cannot tell whether the last check-in is today');
  expect(await completeAfter(25, 'Nowhere/Else')).toEqual({ answer: { _id: 'run', notice: left }, sent });
  const told = { checkinRegistered: false, notice: expect.stringMatching('the day did not count yet') };
  expect(await completeAfter(27)).toEqual({ answer: { _id: 'run', ...told }, sent });
  expect(await completeAfter(24, 'America/Mexico_City')).toMatchObject({
    sent: ['tasks:update', { metadata: { streak: 5 } }],
  });
});

test('a reminder goes with the time at which its task is due', async () => {
  const mutation = vi.fn(async () => ({}));
  const task = { dueAt: 10 * HOUR, metadata: { reminder: '1h' } };
  const { tasks } = createBackendEntities({ query: async () => task, mutation }, {});
  await tasks.create(task);
  await tasks.update({ id: 'dentist', dueAt: 30 * HOUR });
  await tasks.update({ id: 'dentist', metadata: { reminder: '' } });
  await tasks.update({ id: 'dentist', status: 'today' });
  expect(mutation.mock.calls.map(([, sent]: unknown[]) => fieldsOf(sent)['remindAt'])).toEqual([
    9 * HOUR,
    29 * HOUR,
    null,
    undefined,
  ]);
});

test('a change of a few fields of a task leaves the others as they are', async () => {
  const mutation = vi.fn(async () => ({}));
  const task = {
    metadata: { streak: 40, target: 3, period: 'week', goal: '3/sem', recurrenceTimeZone: 'Europe/Madrid' },
    customFields: [
      { key: 'place', value: 'Park' },
      { key: 'with', value: 'Ben' },
    ],
  };
  const { tasks } = createBackendEntities({ query: async () => task, mutation }, { timeZone: () => 'UTC' });
  const fields = [{ key: 'with', value: 'Ana' }];
  await tasks.update({ id: 'run', taskType: 'recurring', metadata: { target: 5 }, customFields: fields });
  expect(mutation).toHaveBeenCalledWith('tasks:update', {
    id: 'run',
    taskType: 'recurring',
    metadata: { ...task.metadata, target: 5, goal: '5/sem' },
    customFields: [{ key: 'place', value: 'Park' }, ...fields],
  });
});

test('when the sign-in ends among many cards, those that were written are named', async () => {
  const ids = Array.from({ length: 100 }, (_, index) => `card ${index}`);
  const update = (signedInFor: number) => {
    let calls = 0;
    const mutation = async (_name: string, args: object) => {
      if (calls === signedInFor) throw new Error('Not authenticated');
      calls += 1;
      return { ...args, ok: true };
    };
    return createBackendEntities({ query: vi.fn(), mutation }).crm.bulkUpdateCards({ ids, patch: { name: 'Plan' } });
  };
  const answer = await update(40);
  expect(answer).toMatchObject({ total: 100, updated: ids.slice(0, 40), failedCount: 60 });
  expect(answer.failed.map(({ id, code }) => `${id} ${code}`)).toEqual(
    ids.slice(40).map((id) => `${id} not_authenticated`),
  );
  await expect(update(0)).rejects.toThrow('Not authenticated');
});

test('a backend that knows no filters gives the same tasks', async () => {
  const rows = [
    { _id: 'open', status: 'inbox', dueAt: 10 },
    { _id: 'done', status: 'completed', dueAt: 10 },
    { _id: 'late', status: 'inbox', dueAt: 20 },
    { _id: 'undated', status: 'inbox' },
  ];
  const query = vi.fn(async (_name: string, args: object) => {
    if ('dueBefore' in args) throw new Error('ArgumentValidationError: extra field `dueBefore`');
    return { page: rows, isDone: false, continueCursor: 'next' };
  });
  const { tasks } = createBackendEntities({ query, mutation: vi.fn() });
  const answer = await tasks.listPage({ dueAfter: 10, dueBefore: 20, includeCompleted: false, cursor: 'first' });
  expect(answer).toEqual({ page: [rows[0]], isDone: false, continueCursor: 'next' });
});

test('a copy of a project that came out incomplete is taken back, or named', async () => {
  const source = { _id: 'home', name: 'Home', fields: [] };
  const copyWith = (canRemove: boolean) => {
    const mutation = vi.fn(async (name: string) => {
      if (name === 'taskProjects:createTaskProject') return { _id: 'copy' };
      if (name === 'taskProjects:deleteTaskProject' && canRemove) return null;
      throw new Error('Too many fields.');
    });
    const { projects } = createBackendEntities({ query: async () => [source], mutation });
    return duplicateTaskProject(projects, { id: 'home' });
  };
  await expect(copyWith(true)).rejects.toThrow(/^Too many fields\.$/);
  await expect(copyWith(false)).rejects.toThrow(
    /^The copy "Home \(copy\)" \(copy\) .* Too many fields\. Tell the user/,
  );
});

test.each([
  [['a', 'entity:note:1', 'flow'], [], ['entity:note:1', 'flow']],
  [
    ['a', 'entity:note:1', 'flow', 'b'],
    ['c', 'b'],
    ['c', 'b', 'entity:note:1', 'flow'],
  ],
  [[], ['b', 'a', 'b'], ['b', 'a']],
])('the favourites %j with the folders %j', (current, folders, expected) => {
  const result = [...current];
  for (const op of favoriteFolderOps(current, folders, new Set(['a', 'b', 'c']))) {
    if (op.type === 'merge') result.push(...op.ids.filter((id) => !result.includes(id)));
    else result.splice(result.indexOf(op.id), 1);
    if (op.type === 'move') result.splice(result.indexOf(op.targetId) + (op.edge === 'after' ? 1 : 0), 0, op.id);
  }
  expect(result).toEqual(expected);
});

const NOW = 1_800_000_000_000;

test.each([
  [{ recurrence: 'daily' }, { taskType: 'recurring', metadata: { recurrence: 'daily' } }],
  [
    { habitPeriod: 'month', metadata: { streak: 5 } },
    { taskType: 'habit', metadata: { streak: 5, record: 0, target: 3, period: 'month', goal: '3/mes' } },
  ],
  [{ taskType: 'vice' }, { taskType: 'vice', metadata: { streak: 0, record: 0, reminder: '', startedAt: NOW } }],
  [{ viceStartedAt: NOW + 2 * 60_000 }, { metadata: { startedAt: NOW + 2 * 60_000 } }],
  [{ metadata: ['any'] }, { metadata: ['any'] }],
  [{ viceStartedAt: NOW + 10 * 60_000 }, 'cannot start counting in the future'],
  [{ taskType: 'task', habitTarget: 2 }, 'habitTarget, habitPeriod only applies when taskType is habit.'],
  [{ taskType: 'recurring' }, 'A recurring task needs recurrence'],
  [{ taskType: 'habit', metadata: { target: 0 } }, 'metadata.target must be'],
  [{ taskType: 'habit', metadata: [] }, 'metadata must be an object.'],
])('a task with %j', (input, expected) => {
  const normalize = () => normalizeTaskKind(input, NOW);
  if (typeof expected === 'string') expect(normalize).toThrow(expected);
  else expect(normalize()).toMatchObject(expected);
});
