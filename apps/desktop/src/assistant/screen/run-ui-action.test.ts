import { expect, test } from 'vitest';
import type { UnknownRecord } from '@/domain/unknown-value';
import { runUiAction } from './run-ui-action';
import type { UiScreenPort } from './ui-screen-port';

const NOTES: Readonly<Record<string, string>> = { n1: 'Plan', n2: 'Peas', n3: 'Beans', n4: 'Beds' };

/** A workspace of which every move is written down. */
function workspace(state: Partial<UiScreenPort> = {}) {
  const moves: string[] = [];
  const move =
    (name: string) =>
    (...args: readonly unknown[]) =>
      void moves.push([name, ...args.map((arg) => (typeof arg === 'string' ? arg : JSON.stringify(arg)))].join(' '));
  const port: UiScreenPort = {
    moduleEnabled: () => true,
    ready: async () => undefined,
    folders: () => [
      { id: 'f1', name: 'Projects' },
      { id: 'f2', name: 'projects ' },
      { id: 'f3', name: 'Café' },
      { id: 'vaultdir:a', name: 'Disk' },
    ],
    projects: () => [
      { id: 'p1', name: 'Garden', locked: false },
      { id: 'p2', name: 'Sales', locked: true },
    ],
    flows: () => [{ id: 'w1', name: 'Sales', money: false }],
    vaults: () => [{ id: 'vault:v1', name: 'Disk' }],
    activeProject: () => 'inbox',
    activeFlow: () => 'w1',
    atFlowsHome: () => false,
    open: async ({ kind, id }) => {
      move('open')(kind, id);
      return true;
    },
    showPage: move('page'),
    showNotesList: move('notes list'),
    request: move('request'),
    setGraphLayout: move('graph'),
    setAggregatorSort: move('sort'),
    setFlowsHomeLayout: move('home'),
    openItem: async (_, id) => (id === 't1' ? { outcome: 'ok', title: 'Sow' } : { outcome: 'archived' }),
    savedViews: async () => [{ id: 'v1', name: 'Mine' }],
    findNote: async (id) => ({ status: Object.hasOwn(NOTES, id) ? 'ok' : 'deleted', title: NOTES[id] ?? '' }),
    openPanels: () => [],
    splitNotes: move('split'),
    openSettings: move('settings'),
    ...state,
  };
  const run = async (id: string, input: UnknownRecord = {}) => {
    moves.length = 0;
    const result = await runUiAction(id, input, port);
    return result.status === 'ok' ? { ...result, moves } : { code: result.code, error: result.error, moves };
  };
  return run;
}

test.each<[string, UnknownRecord, string, string[]]>([
  ['ui.open_module', { module: 'graph' }, 'Graph', ['page graph']],
  [
    'ui.open_module',
    { module: 'tasks', target: 'Inbox' },
    'Tasks › Inbox',
    ['open module-view tasks:inbox', 'request tasks {"close":true}'],
  ],
  ['ui.open_module', { module: 'notes', target: 'HOME' }, 'Notes › Home', ['open module-view notes:all']],
  ['ui.open_module', { module: 'notes', target: 'cafe\u0301' }, 'Notes › Café', ['open folder f3']],
  ['ui.open_module', { module: 'notes', target: 'f2' }, 'Notes › projects ', ['open folder f2']],
  ['ui.open_module', { module: 'graph', target: 'flows' }, 'Graph › Flows', ['open graph-source leads']],
  [
    'ui.set_view',
    { module: 'notes', view: 'gallery' },
    'Notes › Gallery',
    ['request notes {"view":"grid","close":true}', 'notes list', 'page notes'],
  ],
  ['ui.set_view', { module: 'graph', view: 'hierarchy' }, 'Graph › Hierarchy', ['graph hierarchy', 'page graph']],
  [
    'ui.set_sort',
    { module: 'notes', sort: 'name', direction: 'desc' },
    'Notes',
    ['request notes {"sort":"alpha","direction":"desc","close":true}', 'notes list', 'page notes'],
  ],
  [
    'ui.set_sort',
    { module: 'tasks', sort: 'name', of: 'aggregators' },
    'Tasks › By name',
    ['sort tasks name', 'page tasks'],
  ],
  [
    'ui.open_config',
    { module: 'flows' },
    'Flows › Sales › Configure',
    ['open flow w1', 'request flows {"config":"w1","close":true}'],
  ],
  ['ui.open_item', { kind: 'task', id: 't1' }, 'Tasks › Sow', []],
  [
    'ui.apply_view',
    { view: 'mine' },
    'Flows › Sales › Mine',
    ['request flows {"savedView":{"id":"v1","aggregator":"w1"},"close":true}', 'page flows'],
  ],
  ['ui.split_notes', { ids: ['n1', 'n2 ', 'n1'] }, 'Notes › 2 notes side by side', ['split ["n1","n2"]']],
  ['ui.open_settings', { section: 'Account' }, 'Settings › Account', ['settings account']],
  ['ui.export', { kind: 'note', id: 'n1', format: 'pdf' }, 'Plan', []],
])('%s %j shows %s', async (id, input, shown, moves) => {
  expect(await workspace()(id, input)).toMatchObject({ status: 'ok', shown, moves });
});

test.each<[string, string, UnknownRecord, Partial<UiScreenPort>?]>([
  ['ui_action_unknown', 'constructor', {}],
  ['invalid_tool_arguments', 'ui.open_module', { module: 'notes', constructor: 1 }],
  ['ui_target_ambiguous', 'ui.open_module', { module: 'notes', target: 'projects' }],
  ['ui_target_missing', 'ui.open_module', { module: 'tasks', target: 'constructor' }],
  ['ui_target_missing', 'ui.open_module', { module: 'tasks', target: 'Garden' }, { open: async () => false }],
  ['ui_module_off', 'ui.open_module', { module: 'graph' }, { moduleEnabled: () => false }],
  [
    'ui_module_unavailable',
    'ui.open_item',
    { kind: 'flow_card', id: 'c' },
    { ready: () => Promise.reject(new Error('No network')) },
  ],
  [
    'ui_module_unavailable',
    'ui.apply_view',
    { view: 'Mine' },
    { savedViews: () => Promise.reject(new Error('No network')) },
  ],
  ['ui_flows_empty', 'ui.set_view', { module: 'flows', view: 'board' }, { flows: () => [] }],
  ['ui_flows_empty', 'ui.set_sort', { module: 'flows', sort: 'name' }, { flows: () => [] }],
  ['ui_view_needs_flow', 'ui.set_view', { module: 'flows', view: 'board' }, { atFlowsHome: () => true }],
  ['ui_view_needs_flow', 'ui.apply_view', { view: 'Mine' }, { atFlowsHome: () => true }],
  ['ui_view_unknown', 'ui.set_view', { module: 'notes', view: 'constructor' }],
  ['ui_sort_unavailable', 'ui.set_sort', { module: 'flows', sort: 'value' }],
  ['ui_sort_unknown', 'ui.set_sort', { module: 'tasks', sort: 'value' }],
  ['ui_sort_direction', 'ui.set_sort', { module: 'tasks', sort: 'manual', direction: 'asc' }],
  ['ui_sort_direction', 'ui.set_sort', { module: 'tasks', sort: 'name', of: 'aggregators', direction: 'asc' }],
  ['ui_config_needs_id', 'ui.open_config', { module: 'tasks' }],
  ['ui_config_unavailable', 'ui.open_config', { module: 'tasks', id: 'Sales' }],
  ['ui_config_unavailable', 'ui.open_config', { module: 'notes', id: 'Disk' }],
  ['ui_item_archived', 'ui.open_item', { kind: 'task', id: 't2' }],
  ['ui_saved_view_missing', 'ui.apply_view', { view: 'constructor' }],
  ['ui_split_needs_two', 'ui.split_notes', { ids: ['n1', 'n1'] }],
  ['ui_split_full', 'ui.split_notes', { ids: ['n1', 'n2', 'n3'] }, { openPanels: () => ['a', 'b'] }],
  ['ui_note_deleted', 'ui.split_notes', { ids: ['n1', 'constructor'] }],
  ['ui_settings_unknown', 'ui.open_settings', { section: 'constructor' }],
  ['ui_target_missing', 'ui.export', { kind: 'flow', id: 'None', format: 'pdf' }],
])('%s: %s %j moves nothing', async (code, id, input, state) => {
  const error = expect.stringMatching(/^["\w].+\.$/);
  expect(await workspace(state)(id, input)).toEqual({ code, error, moves: [] });
});

test('answers say how to name what is meant, and what an order left alone', async () => {
  const run = workspace({ openPanels: () => ['n1', 'n2'] });
  expect(await run('ui.open_module', { module: 'notes', target: 'projects' })).toMatchObject({
    error: 'More than one folder is named "projects". Use its ID from workspace.get_map.',
  });
  expect(await run('ui.set_sort', { module: 'notes', sort: 'name' })).toMatchObject({
    note: 'Ordered the notes by name. The folders themselves were not reordered: that takes of "aggregators".',
  });
  expect(await run('ui.split_notes', { ids: ['n2', 'n3', 'n4'] })).toMatchObject({
    shown: 'Notes › 4 notes side by side',
    target: { kind: 'note', id: 'n2', label: 'Peas' },
  });
  expect(await run('ui.export', { kind: 'note', id: 'n1', format: 'pdf' })).toMatchObject({
    offer: { kind: 'export', target: 'note', id: 'n1', format: 'pdf', label: 'Plan' },
  });
});
