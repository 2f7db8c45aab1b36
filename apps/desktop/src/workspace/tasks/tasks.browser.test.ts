import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { toggleHabitCheckIn } from '@quenvarlis/api-client';
import { connectToCloud } from '@dev/testing/cloud-page';
import { fieldsOf } from '@/domain/unknown-value';
import type { CrmAutomationRule } from '../crm/flow-records';
import type { TaskRow } from './task-rows';
import type { TaskInput } from './tasks-backend';

const cloud = await connectToCloud();
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { backendMutation } = await import('@/foundation/cloud/backend/backend-client');
const { crmBackend } = await import('../crm/crm-backend');
const { useCrmStore } = await import('../crm/crm-store');
const { useTasksStore } = await import('./tasks-store');
const { useTaskProjectsStore } = await import('./task-projects');
const { tasksBackend } = await import('./tasks-backend');
const { taskProjectsBackend } = await import('./task-projects-backend');
// Texts whose place is gone would become notes.
await import('../notes/documents-store');
const { diffTaskMetadata } = await import('./task-edits');
const { documentsBackend } = await import('../notes/documents-backend');
await import('../notes/documents-store');

const tasks = useTasksStore.getState;
const projects = useTaskProjectsStore.getState;
const titles = () => tasks().tasks.map(({ title }) => title);
const byId = (id: string) => tasks().tasks.find((row) => row.id === id);
const callsOf = async (name: string) => (await cloud.requests()).filter(({ call }) => call === name);
const make = (title: string, input: TaskInput = {}): Promise<TaskRow> => tasks().createTask({ title, ...input });

let people = 0;
const signInAsNew = () => cloud.signIn(`person${(people += 1)}@example.org`);

beforeAll(signInAsNew);

describe('the list', () => {
  beforeEach(signInAsNew);

  test('shows its first page at once, and keeps what is made meanwhile', async () => {
    for (let index = 0; index < 450; index += 1) await backendMutation('tasks:create', { title: `Task ${index}` });
    const before = (await callsOf('taskPages:listActive')).length;
    const counts = new Set<number>();
    const unsubscribe = useTasksStore.subscribe((state) => counts.add(state.tasks.length));
    const fetching = tasks().fetchTasks();
    await expect.poll(() => tasks().tasks.length, { interval: 1 }).toBeGreaterThan(0);
    const made = await make('Made meanwhile');
    await fetching;
    unsubscribe();
    expect(tasks().tasks).toHaveLength(451);
    expect(byId(made.id)).toBeDefined();
    expect([...counts]).toContain(200);
    expect((await callsOf('taskPages:listActive')).length - before).toBe(3);
  });

  test('what was archived or deleted while a list was on its way doesn’t come back with it', async () => {
    const [one, two] = [await make('one'), await make('two')];
    await cloud.order({ call: 'taskPages:listActive', pauseMs: 1 });
    const listing = tasks().fetchTasks();
    await tasks().archiveTask(one.id);
    await listing;
    expect(titles()).toEqual(['two']);
    expect((await tasks().fetchTaskById(one.id)).archived_at).not.toBeNull();
    expect(titles()).toEqual(['two']);

    await tasks().trashTask(two.id);
    await cloud.order({ call: 'tasks:listTrashed', pauseMs: 1 });
    const trash = tasks().fetchTrashedTasks();
    await tasks().deleteTask(two.id);
    await trash;
    expect(tasks().trashedTasks).toEqual([]);
  });

  test('of two orders that follow each other the cloud has the last one', async () => {
    for (const title of ['a', 'b', 'c']) await make(title);
    const [a = '', b = '', c = ''] = tasks().tasks.map(({ id }) => id);
    await cloud.order({ call: 'tasks:reorder', delayMs: 500 });
    await Promise.all(
      [
        [b, a, c],
        [b, c, a],
        [c, b, a],
      ].map((ids) => tasks().reorderTasks(ids)),
    );
    expect(titles()).toEqual(['c', 'b', 'a']);
    await tasks().fetchTasks();
    expect(titles()).toEqual(['c', 'b', 'a']);
  });

  test('takes back an order that the cloud refused', async () => {
    for (const title of ['a', 'b', 'c']) await make(title);
    const ids = tasks().tasks.map(({ id }) => id);
    await cloud.order({ call: 'tasks:reorder', status: 500, body: 'refused', times: 4 });
    const reordering = tasks().reorderTasks(ids.toReversed());
    expect(titles()).toEqual(['c', 'b', 'a']);
    await expect(reordering).rejects.toThrow();
    expect(titles()).toEqual(['a', 'b', 'c']);
    await tasks().fetchTasks();
    expect(titles()).toEqual(['a', 'b', 'c']);
  });

  test('what was just written into a task goes with it when it is deleted', async () => {
    const { id } = await make('one');
    await tasksBackend.trash(id);
    const saving = tasks().updateTask(id, { body: 'Dig' });
    await tasks().deleteTask(id);
    await Promise.allSettled([saving, tasks().updateTask(id, { body: 'Dig deep' })]);
    expect(await callsOf('documents:create')).toEqual([]);
  });

  test('what is written into a task that another window has moved to the trash is kept in a note', async () => {
    const [one, two] = [await make('one'), await make('two')];
    await tasksBackend.trash(one.id);
    await expect(tasks().updateTask(one.id, { body: 'Dig' })).rejects.toThrow('not found');
    const saving = tasks().updateTask(two.id, { body: 'Sow' });
    await Promise.allSettled([saving, tasks().trashTask(two.id)]);
    await Promise.allSettled([tasks().updateTask(two.id, { body: 'Sow peas' })]);
    expect((await documentsBackend.list()).map(({ content }) => content)).toEqual(['Dig']);
    expect([await tasksBackend.get(one.id), await tasksBackend.get(two.id)]).toMatchObject([
      { body: one.body },
      { body: 'Sow peas' },
    ]);
  });

  test('what was trashed and restored is where it was', async () => {
    const [one, two] = [await make('one'), await make('two')];
    expect(await tasks().trashTasks([one.id, one.id])).toEqual([one.id]);
    expect([titles(), tasks().selectedTaskId]).toEqual([['two'], two.id]);
    await tasks().fetchTrashedTasks();
    expect(tasks().trashedTasks.map(({ id }) => id)).toEqual([one.id]);
    await tasks().restoreTasks([one.id]);
    expect([titles(), tasks().trashedTasks]).toEqual([['one', 'two'], []]);
  });
});

describe('what the cloud doesn’t have yet', () => {
  const NO_SERVER = { status: 500, body: 'Something broke.' };
  const refusal = { status: 560, body: { status: 'error', errorMessage: 'Not now', logLines: [] } };
  const told = () => useNotificationsStore.getState().items.map(({ message }) => message);
  const stored = (id: string) => tasksBackend.get(id);

  test('shows at once and stays through a refresh, until it is refused', async () => {
    const [{ id }, other] = [await make('Dig'), await make('Sow')];
    await cloud.order({ call: 'tasks:get', delayMs: 800 });
    const reads = (await callsOf('tasks:get')).length;
    const saving = tasks().updateTask(id, { status: 'completed', title: 'Dig deep' });
    expect(byId(id)).toMatchObject({ status: 'completed', title: 'Dig deep' });
    const before = byId(other.id);
    await tasks().fetchTasks();
    expect(byId(id)).toMatchObject({ status: 'completed', title: 'Dig deep' });
    expect(byId(other.id)).toEqual(before);
    await saving;
    expect((await callsOf('tasks:get')).length).toBe(reads + 1);

    await cloud.order({ call: 'tasks:update', ...refusal });
    const refused = tasks().updateTask(id, { priority: 'p1', body: 'Two spades' });
    expect(byId(id)).toMatchObject({ priority: 'p1', body: 'Two spades' });
    await expect(refused).rejects.toThrow('Not now');
    // What was written isn't given up for what was chosen beside it.
    expect(byId(id)).toMatchObject({ priority: 'p4', body: 'Two spades' });
    expect(await stored(id)).toMatchObject({ priority: 'p4', body: 'Two spades' });
    expect(told()).toContain('“Dig deep” isn’t saved: Not now');
  });

  test('is written on by whoever sees it, and kept from those who don’t', async () => {
    const { id } = await make('Garden');
    await cloud.order({ call: 'tasks:get', ...NO_SERVER, times: 2 });
    await expect(tasks().updateTask(id, { body: 'Buy seeds' })).rejects.toThrow('broke');
    await expect(tasks().updateTask(id, { body: 'Buy seeds and soil' })).rejects.toThrow('broke');
    expect(byId(id)?.body).toBe('Buy seeds and soil');
    // A form that has been open since before all that.
    const late = tasks().updateTask(id, { body: 'Ask about the well' }, { basis: { body: '' } });
    await expect(late).rejects.toThrow(/Buy seeds and soil.*Ask about the well/);
    // Nor does whoever types on in it, before they look up.
    const later = tasks().updateTask(
      id,
      { body: 'Ask about the well soon' },
      { basis: { body: 'Ask about the well' } },
    );
    await expect(later).rejects.toThrow(/Buy seeds and soil.*soon/);
    expect((await stored(id)).body).toBe('Buy seeds and soil');
    expect(byId(id)?.body).toBe('Buy seeds and soil');
    await tasks().updateTask(id, { body: 'Buy seeds, soil and a hose' });
    expect((await stored(id)).body).toBe('Buy seeds, soil and a hose');
  });

  test('a name of blanks is none', async () => {
    const { id } = await make('Dig');
    const before = (await callsOf('tasks:update')).length;
    await tasks().updateTask(id, { title: '  ' });
    await tasks().updateTask(id, { title: ' ', priority: 'p2' });
    expect(await stored(id)).toMatchObject({ title: 'Dig', priority: 'p2' });
    expect((await callsOf('tasks:update')).length).toBe(before + 1);
  });
});

test('a task is made once, whatever the line does with the request, and reminds from the start', async () => {
  await signInAsNew();
  const due = Date.UTC(2027, 2, 1, 10);
  await cloud.order({ call: 'tasks:create', doubled: true });
  await cloud.order({ call: 'tasks:create', cutAfterBytes: 0 });
  for (const title of ['Pay', 'Call']) await make(title, { due_at: due, metadata: { reminder: '1h' } });
  await tasks().fetchTasks();
  const remindAt = new Date(due - 3_600_000).toISOString();
  expect(tasks().tasks).toMatchObject([
    { title: 'Pay', remind_at: remindAt },
    { title: 'Call', remind_at: remindAt },
  ]);
  expect(tasks().tasks).toHaveLength(2);
});

test('a monthly task reminds a day before, and knows the zone of its days', async () => {
  const metadata = { recurrence: 'monthly', reminder: '1d', ours: 'kept' };
  const { id } = await make('Rent', { task_type: 'recurring', metadata });
  const due = new Date(2027, 2, 31, 10).getTime();
  await tasks().setDueAndRearmReminder(id, due);
  const sent = JSON.parse((await callsOf('tasks:update')).at(-1)?.body ?? '{}').args[0];
  expect(sent).toMatchObject({ dueAt: due, remindAt: due - 86_400_000 });
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
  expect(sent.metadata).toEqual({ ...metadata, recurrenceDay: 31, recurrenceTimeZone: timeZone });

  await tasks().setReminder(id, ' tomorrow ');
  expect(byId(id)).toMatchObject({ remind_at: null, metadata: { reminder: 'tomorrow', ours: 'kept' } });

  await tasks().setReminder(id, '1h');
  expect(byId(id)?.remind_at).toBe(new Date(due - 3_600_000).toISOString());
  await tasks().updateTask(id, {}, { metadataRemove: ['reminder'] });
  expect(byId(id)?.remind_at).toBeNull();
  await tasks().updateTask(id, { remind_at: due });
  expect(byId(id)?.remind_at).toBe(new Date(due).toISOString());
});

test('a habit that is ticked and unticked on one day has its old streak again', async () => {
  const { id } = await make('Run', {
    task_type: 'habit',
    metadata: { streak: 4, lastCheckinAt: Date.now() - 86_400_000 },
  });
  const tick = async (status: 'completed' | 'inbox') => {
    const { metadata = {} } = byId(id) ?? {};
    const after = toggleHabitCheckIn(metadata, status, Date.now()) ?? metadata;
    await tasks().updateTask(id, { status }, diffTaskMetadata(metadata, after));
    return byId(id)?.metadata['streak'];
  };
  expect([await tick('completed'), await tick('inbox')]).toEqual([5, 4]);
});

test('a long text that another one was faster than is kept in a note, because no notification holds it', async () => {
  const { id } = await make('Dig');
  const long = 'Dig deep. '.repeat(40);
  for (const body of ['Short', 'Sand']) await backendMutation('tasks:update', { id, body });
  await expect(tasks().updateTask(id, { body: long })).rejects.toThrow(/Sand.*Dig deep/);
  const kept = (await documentsBackend.list()).filter(({ title }) => title.startsWith('Dig'));
  expect(kept).toMatchObject([{ content: long }]);
  expect(byId(id)?.body).toBe('Sand');
});

test('of the fields that people add to tasks each is written by itself', async () => {
  const fields = (wood: string, size: string) => Object.entries({ wood, size }).map(([key, value]) => ({ key, value }));
  const { id } = await make('Shelf', { custom_fields: fields('Pine', 'S') });
  const shown = () => byId(id)?.custom_fields;
  await backendMutation('tasks:update', { id, customFields: fields('Oak', 'S') });
  await tasks().updateTask(id, { custom_fields: fields('Pine', 'L') });
  expect(shown()).toEqual(fields('Oak', 'L'));
  await backendMutation('tasks:update', { id, customFields: fields('Elm', 'L') });
  await expect(tasks().updateTask(id, { custom_fields: fields('Ash', 'L') })).rejects.toThrow(/Elm.*Ash/);
  expect(shown()).toEqual(fields('Elm', 'L'));
  await tasks().updateTask(id, { custom_fields: [{ key: 'wood', value: 'Ash' }] });
  expect(shown()).toEqual([{ key: 'wood', value: 'Ash' }]);
});

test('what another device did to a task meanwhile is seen as soon as the task is changed here', async () => {
  const elsewhere = (id: string, changes: object) => backendMutation('tasks:update', { id, ...changes });
  const { id: dig } = await make('Dig');
  await elsewhere(dig, { status: 'completed' });
  await tasks().updateTask(dig, { status: 'completed' });
  expect(byId(dig)?.status).toBe('completed');
  await elsewhere(dig, { priority: 'p1' });
  await expect(tasks().updateTask(dig, { priority: 'p2' })).rejects.toThrow(/p1.*p2/);
  expect(byId(dig)?.priority).toBe('p1');
  await tasks().updateTask(dig, { priority: 'p2' });
  expect(byId(dig)?.priority).toBe('p2');
  await elsewhere(dig, { dueAt: Date.UTC(2027, 2, 1) });
  await expect(tasks().postponeDue(dig, Date.UTC(2027, 2, 2))).rejects.toThrow(/2027-03-01.*2027-03-02/);
  expect(byId(dig)?.due_at).toBe('2027-03-01T00:00:00.000Z');

  const { id: sow } = await make('Sow');
  await tasksBackend.trash(sow);
  await backendMutation('tasks:remove', { id: sow });
  await expect(tasks().updateTask(sow, { body: 'In March' })).rejects.toThrow('not found');
  expect(titles()).not.toContain('Sow');
  expect((await documentsBackend.list()).map(({ content }) => content)).toContain('In March');

  const { id: run, metadata } = await make('Run', { task_type: 'habit', metadata: { streak: 0 } });
  const ticked = (later: number) => toggleHabitCheckIn(metadata, 'completed', Date.now() + later) ?? {};
  await elsewhere(run, { status: 'completed', metadata: ticked(0) });
  await tasks().updateTask(run, { status: 'completed' }, diffTaskMetadata(metadata, ticked(1)));
  expect(byId(run)).toMatchObject({ status: 'completed', metadata: { streak: 1 } });
});

describe('projects', () => {
  const rule: CrmAutomationRule = {
    id: 'r',
    name: 'Next',
    when: '',
    then: '',
    enabled: true,
    status: 'active',
    trigger: { type: 'stage_entered', stageIds: ['completed'] },
    action: { type: 'create_task', title: 'Next step' },
    source: 'custom',
    sourcePreset: '',
    version: 1,
  };

  test('what a rule makes appears by itself, and logging the time is asked for once', async () => {
    const project = await projects().createProject({ name: 'Garden', icon: null, color: null });
    const config = { automations: [rule], tracking: { trackTime: true } };
    await projects().updateProjectConfig(project.id, config);
    const { id } = await make('Dig', { project_id: project.id });
    useNotificationsStore.setState({ items: [] });
    for (const _ of [1, 2]) await tasks().updateTask(id, { status: 'completed' }, { completionReminder: true });
    await expect.poll(titles).toContain('Next step');
    expect(useNotificationsStore.getState().items.map(({ context }) => context)).toEqual(['tasks.time']);
  });

  test('one that is deleted lets its tasks go, and brings them back', async () => {
    const project = await projects().createProject({ name: 'Trip', icon: null, color: null });
    const { id } = await make('Pack', { project_id: project.id });
    await projects().deleteProject(project.id);
    expect([byId(id)?.project_id, projects().trashedProjects[0]?.id]).toEqual([null, project.id]);
    await tasks().fetchTasks();
    expect(byId(id)?.project_id).toBeNull();
    await projects().restoreProject(project.id);
    expect(byId(id)?.project_id).toBe(project.id);
  });

  test('one that is made, deleted or restored while a list is on its way is where it belongs', async () => {
    await signInAsNew();
    const names = () => projects().projects.map(({ name }) => name);
    const during = async (call: string, list: () => Promise<void>, change: () => Promise<unknown>) => {
      await cloud.order({ call: `taskProjects:${call}`, pauseMs: 1 });
      await Promise.all([list(), change()]);
    };
    const { fetchProjects, fetchTrashedProjects } = projects();
    await during('listTaskProjects', fetchProjects, () =>
      projects().createProject({ name: 'Garden', icon: null, color: null }),
    );
    expect(names()).toEqual(['Garden']);
    const id = projects().projects[0]?.id ?? '';
    await during('listTaskProjects', fetchProjects, () => projects().deleteProject(id));
    expect(names()).toEqual([]);
    await during('listTrashedTaskProjects', fetchTrashedProjects, () => projects().restoreProject(id));
    expect([names(), projects().trashedProjects]).toEqual([['Garden'], []]);
  });

  test('a change of nothing is refused before anything is sent', async () =>
    expect(projects().updateProject('any', {})).rejects.toThrow('nothing to update'));
});

test('the time of many tasks comes in one stream, of few one by one', async () => {
  await signInAsNew();
  const made = [await make('a'), await make('b')];
  const ids = made.map(({ id }) => id);
  await tasksBackend.startSession(ids[0] ?? '');
  await signInAsNew();
  await cloud.signIn(`person${people - 1}@example.org`);
  await tasks().fetchTasks();
  await tasks().loadSessionsForTasks([...ids, ...Array.from({ length: 20 }, (_, index) => `other${index}`)]);
  expect((await callsOf('tasks:listSessionsSince')).length).toBe(1);
  expect(tasks().sessionsByTask.get(ids[0] ?? '')).toHaveLength(1);
});

test('a clock whose start was never answered runs once, and shows, also when it is started again', async () => {
  const { id } = await make('Dig');
  const running = () =>
    tasks()
      .sessionsByTask.get(id)
      ?.map(({ status }) => status);
  await cloud.order({ call: 'tasks:startSession', cutAfterBytes: 0 });
  await cloud.order({ call: 'tasks:listSessions', status: 560, body: { status: 'error', errorMessage: 'Not now' } });
  await expect(tasks().startSession(id)).rejects.toThrow();
  await Promise.all([tasks().startSession(id), tasks().startSession(id)]);
  expect(running()).toEqual(['running']);

  const [session] = tasks().sessionsByTask.get(id) ?? [];
  await cloud.order({ call: 'tasks:updateSession', cutAfterBytes: 0 });
  await expect(tasks().updateSession(id, session?.id ?? '', { action: 'pause' })).rejects.toThrow();
  expect(running()).toEqual(['paused']);
});

test('a note that is added while a task is still being opened stays there', async () => {
  const { id } = await make('Dig');
  await tasks().addTaskNote(id, 'first', 'Clay');
  await cloud.order({ call: 'tasks:listEvents', pauseMs: 1 });
  const opening = tasks().fetchTaskDetails(id);
  await tasks().addTaskNote(id, 'second', 'Stones');
  await opening;
  const notes = tasks()
    .eventsByTask.get(id)
    ?.map(({ note }) => note);
  expect(notes?.toSorted()).toEqual(['Clay', 'Stones']);
});

test('another account sees nothing of the first', async () => {
  await make('secret');
  await signInAsNew();
  expect([tasks().tasks, tasks().sessionsByTask.size, projects().projects]).toEqual([[], 0, []]);
});

test('“[[” in a note finds tasks, projects, cards and flows, also those that no page has asked for yet', async () => {
  await Promise.all([import('./task-places'), import('../crm/flow-places')]);
  const { noteLinks } = await import('../references/note-links');
  await signInAsNew();
  await taskProjectsBackend.create({ name: 'Lamps', icon: null, color: null });
  await tasksBackend.create({ title: 'Buy a lamp' });
  const { createFlow, createLeadAndReturn } = useCrmStore.getState();
  const flow = await createFlow({ name: 'Lamp makers' });
  await createLeadAndReturn({ name: 'Old lamp', flowId: flow?.id ?? '' });
  const found = async () => {
    const items = (await noteLinks.wikiSearchProvider?.('lamp')) ?? [];
    return items.map(({ category, title, folder = '' }) => `${category}: ${title} ${folder}`.trim());
  };
  const others = ['projects: Lamps', 'tasks: Buy a lamp', 'flows: Lamp makers', 'leads: Old lamp Lamp makers'];
  await expect.poll(found).toEqual(expect.arrayContaining(others));
});

test('a task that joins a card shows there, and goes back to where it was', async () => {
  await signInAsNew();
  await tasks().fetchTasks();
  const crm = useCrmStore.getState;
  await crm().fetchCrm();
  const flow = await crm().createFlow({ name: 'Board' });
  const [lamp, table] = [
    await crm().createLeadAndReturn({ name: 'Lamp', flowId: flow?.id ?? '' }),
    await crm().createLeadAndReturn({ name: 'Table', flowId: flow?.id ?? '' }),
  ];
  const { id } = await make('Buy wood');
  const shown = () => crm().activities.map(({ leadId, summary, taskId }) => [leadId, summary, taskId]);
  await tasks().attachToLead(id, lamp.id);
  expect([byId(id)?.lead_id, shown()]).toEqual([lamp.id, [[lamp.id, 'Buy wood', id]]]);
  const before = fieldsOf(await crmBackend.taskLeadMembership(id));
  await tasks().attachToLead(id, table.id);
  expect(shown()).toEqual([[table.id, 'Buy wood', id]]);
  expect(await tasks().restoreLeadMembership(id, table.id, before)).toEqual({ restored: true });
  expect([byId(id)?.lead_id, shown()]).toEqual([lamp.id, [[lamp.id, 'Buy wood', id]]]);
  expect(await tasks().restoreLeadMembership(id, table.id, before)).toEqual({ restored: false });
  await tasks().detachFromLead(id);
  expect([byId(id)?.lead_id, shown()]).toEqual([null, []]);
  await expect(tasks().attachToLead(id, 'gone')).rejects.toThrow();

  // What mirrors flows is loaded anew when one gets another name.
  const lists = (await callsOf('taskPages:listActive')).length;
  await crm().updateFlow(flow?.id ?? '', { name: 'Workshop' });
  await expect.poll(async () => (await callsOf('taskPages:listActive')).length).toBeGreaterThan(lists);
});
