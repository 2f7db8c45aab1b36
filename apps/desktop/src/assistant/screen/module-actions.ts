/** The screen actions that show one of the modules, which is on and loaded by now. */
import { trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { translateNow } from '../translate';
import { isRefusal, refused } from '../calls/tool-refusal';
import { FLOWS_HOME_VIEWS, ORDERS, screenOrder, VIEWS } from './ui-choices';
import type { UiActionId, UiModule } from './ui-actions';
import { shownIn, type UiActionResult } from './ui-results';
import type { Named, ScreenReference, UiScreenPort } from './ui-screen-port';
import { findNamed, resolveUiTarget, TARGET_KINDS } from './ui-targets';

interface Asked {
  readonly module: UiModule;
  readonly input: UnknownRecord;
  readonly port: UiScreenPort;
}

type ModuleAction = (asked: Asked) => UiActionResult | Promise<UiActionResult>;

type ModuleActionId = Exclude<UiActionId, 'ui.split_notes' | 'ui.open_settings' | 'ui.export'>;

export const MODULE_ACTIONS: Readonly<Record<ModuleActionId, ModuleAction>> = {
  'ui.open_module': openModule,
  'ui.set_view': setView,
  'ui.set_sort': setSort,
  'ui.open_config': openConfig,
  'ui.open_item': openItem,
  'ui.apply_view': applySavedView,
};

const HOMES = {
  notes: 'notes:all',
  tasks: 'tasks:all',
  flows: 'crm:all',
  graph: 'graph:all',
} as const satisfies Record<UiModule, string>;

const homeCrumb = () => translateNow('notes.homeCrumb');
const choice = (value: unknown) => trimmedText(value).toLowerCase();
const hasItems = (module: UiModule) => module === 'tasks' || module === 'flows';

/** A place in which the module can be, and what the person sees of it. */
interface Place {
  readonly reference: ScreenReference;
  readonly crumb: string;
}

function fixedPlace(module: UiModule, target: string): Place | undefined {
  const all: Place = { reference: { kind: 'module-view', id: HOMES[module] }, crumb: homeCrumb() };
  if (target === 'home') return all;
  if (module !== 'tasks') return undefined;
  if (target === 'all') return all;
  const inbox = { kind: 'module-view', id: 'tasks:inbox' } as const;
  return target === 'inbox' ? { reference: inbox, crumb: translateNow('tasks.projectInbox') } : undefined;
}

async function openModule({ module, input, port }: Asked): Promise<UiActionResult> {
  const wanted = trimmedText(input['target']);
  if (wanted === '') {
    port.showPage(module);
    return shownIn(module, []);
  }
  const place = fixedPlace(module, wanted.toLowerCase());
  if (place) {
    if (!(await port.open(place.reference))) return notOpened(module, wanted);
    closeItem(module, port);
    return shownIn(module, [place.crumb]);
  }
  const target = resolveUiTarget(module, wanted, port);
  if (isRefusal(target)) return target;
  if (!(await openTarget(module, target, port))) return notOpened(module, wanted);
  closeItem(module, port);
  return shownIn(module, [target.name || target.id], { target: targetOf(module, target) });
}

/** The task or card that is open would stand in front of what was asked for. */
function closeItem(module: UiModule, port: UiScreenPort): void {
  if (hasItems(module)) port.request(module, { close: true });
}

const openTarget = (module: UiModule, { id }: Named, port: UiScreenPort) =>
  port.open({ kind: TARGET_KINDS[module].reference, id });

const targetOf = (module: UiModule, { id, name }: Named) => ({
  kind: TARGET_KINDS[module].kind,
  id,
  ...(name && { label: name }),
});

const notOpened = (module: UiModule, name: string) =>
  refused(
    'ui_target_missing',
    `No ${TARGET_KINDS[module].kind} "${name}" could be opened in ${module}. Read the IDs with workspace.get_map.`,
  );

// Views

function setView({ module, input, port }: Asked): UiActionResult {
  const wanted = choice(input['view']);
  if (module === 'flows' && port.flows().length === 0) {
    return refused('ui_flows_empty', 'There is no Flow yet, so there is nothing to show in another view.');
  }
  if (module === 'flows' && port.atFlowsHome()) return setFlowsHomeView(wanted, port);
  const known = VIEWS[module].get(wanted);
  if (!known) {
    const names = [...VIEWS[module].keys()].join(', ');
    return refused(
      'ui_view_unknown',
      `${module} has no "${trimmedText(input['view'])}" view. Its views are: ${names}.`,
    );
  }
  if (module === 'graph') port.setGraphLayout(wanted === 'network' ? 'network' : 'hierarchy');
  else port.request(module, { view: known.view, close: true });
  if (module === 'notes') port.showNotesList();
  port.showPage(module);
  return shownIn(module, [translateNow(known.label)]);
}

function setFlowsHomeView(wanted: string, port: UiScreenPort): UiActionResult {
  const known = FLOWS_HOME_VIEWS.get(wanted);
  if (!known) {
    return refused(
      'ui_view_needs_flow',
      'The Home of flows shows gallery or list. For board, table, records or metrics open a Flow first with ui.open_module, then set its view.',
    );
  }
  port.setFlowsHomeLayout(known.view);
  port.showPage('flows');
  return shownIn('flows', [homeCrumb(), translateNow(known.label)]);
}

// Orders

const AGGREGATOR_SORTS = {
  manual: 'aggregatorCards.sort.manual',
  recent: 'aggregatorCards.sort.recent',
  name: 'aggregatorCards.sort.name',
} as const;

const isAggregatorSort = (order: string): order is keyof typeof AGGREGATOR_SORTS =>
  Object.hasOwn(AGGREGATOR_SORTS, order);

const isMoney = (order: string) => order === 'value' || order === 'generated';

function setSort({ module, input, port }: Asked): UiActionResult {
  if (module === 'graph') return refused('ui_sort_unavailable', 'The graph has no order to change.');
  const order = choice(input['sort']);
  const direction = trimmedText(input['direction']);
  if (input['of'] === 'aggregators') return setAggregatorSort(module, order, direction, port);
  if (module === 'flows' && port.flows().length === 0) {
    return refused('ui_flows_empty', 'There is no Flow yet, so there is nothing to order.');
  }
  const isHome = module === 'flows' && port.atFlowsHome();
  const { context, what, group, orders } = ORDERS[isHome ? 'flowsHome' : module];
  if (!orders.includes(order)) {
    const others = module === 'flows' ? ' Folders, projects and Flows themselves take of "aggregators".' : '';
    return refused('ui_sort_unknown', `${context} is ordered by: ${orders.join(', ')}.${others}`);
  }
  if (direction !== '' && (order === 'manual' || order === 'urgency')) {
    return refused('ui_sort_direction', `The ${order} order has no direction. Leave direction out.`);
  }
  const shown = port.flows().find(({ id }) => id === port.activeFlow());
  if (module === 'flows' && isMoney(order) && !shown?.money) {
    return refused('ui_sort_unavailable', `The open Flow carries no amounts, so it cannot be ordered by ${order}.`);
  }
  port.request(module, { sort: screenOrder(module, order), ...(direction && { direction }), close: true });
  if (module === 'notes') port.showNotesList();
  port.showPage(module);
  const stayed = isAggregatorSort(order)
    ? ` The ${group} themselves were not reordered: that takes of "aggregators".`
    : '';
  return shownIn(module, [], { note: `Ordered the ${what} by ${order}.${stayed}` });
}

function setAggregatorSort(
  module: Exclude<UiModule, 'graph'>,
  order: string,
  direction: string,
  port: UiScreenPort,
): UiActionResult {
  if (!isAggregatorSort(order)) {
    const names = Object.keys(AGGREGATOR_SORTS).join(', ');
    return refused('ui_sort_unknown', `Folders, projects and Flows are ordered by: ${names}.`);
  }
  if (direction !== '') {
    return refused(
      'ui_sort_direction',
      'The order of folders, projects and Flows has no direction. Leave direction out.',
    );
  }
  port.setAggregatorSort(module, order);
  port.showPage(module);
  return shownIn(module, [translateNow(AGGREGATOR_SORTS[order])]);
}

// Configure

async function openConfig({ module, input, port }: Asked): Promise<UiActionResult> {
  const configure = translateNow('entity.action.configure');
  if (module === 'graph') {
    port.request(module, { config: true });
    port.showPage(module);
    return shownIn(module, [configure]);
  }
  const name = trimmedText(input['id']) || targetOnScreen(module, port);
  if (!name) {
    const { kind } = TARGET_KINDS[module];
    return refused(
      'ui_config_needs_id',
      `Send id: the ${kind} whose Configure opens. Read the IDs with workspace.get_map.`,
    );
  }
  const target = resolveUiTarget(module, name, port);
  if (isRefusal(target)) return target;
  if (module === 'notes' && /^(?:vaultdir:|__)/.test(target.id)) {
    return refused('ui_config_unavailable', 'Only folders of the app have Configure. Folders of a vault do not.');
  }
  if (module === 'tasks' && port.projects().some(({ id, locked }) => locked && id === target.id)) {
    return refused(
      'ui_config_unavailable',
      `The project "${target.name}" belongs to a Flow and is configured there. Open Configure of that Flow with module flows.`,
    );
  }
  if (!(await openTarget(module, target, port))) return notOpened(module, name);
  port.request(module, {
    config: module === 'tasks' ? true : target.id,
    ...(hasItems(module) && { close: true }),
  });
  return shownIn(module, [target.name || target.id, configure], { target: targetOf(module, target) });
}

function targetOnScreen(module: UiModule, port: UiScreenPort): string | undefined {
  if (module === 'flows') return port.atFlowsHome() ? undefined : port.activeFlow();
  const project = port.activeProject();
  return module === 'tasks' && project !== 'all' && project !== 'inbox' ? project : undefined;
}

// Tasks and cards

const NOT_OPENED = {
  missing: 'It is not among the active items: it may be in Trash or the ID may be wrong. Search for it again.',
  deleted: 'It no longer exists.',
  archived: 'It is in Trash. The person can restore it from Activity › Trash.',
  forbidden: 'It belongs to another account.',
  unavailable: 'It could not be opened right now. Try again later.',
} as const;

async function openItem({ module, input, port }: Asked): Promise<UiActionResult> {
  const id = trimmedText(input['id']);
  const kind = module === 'tasks' ? 'task' : 'flow_card';
  const { outcome, title } = await port.openItem(kind, id);
  if (outcome !== 'ok') {
    const item = kind === 'task' ? 'task' : 'card';
    return refused(
      `ui_item_${outcome}`,
      `The ${item} "${id}" was not opened. ${NOT_OPENED[outcome]} Nothing changed on screen.`,
    );
  }
  return shownIn(module, [title || id], { target: { kind, id, ...(title && { label: title }) } });
}

// Saved views

async function applySavedView({ module, input, port }: Asked): Promise<UiActionResult> {
  const given = trimmedText(input['flow']);
  const flowName = given || targetOnScreen(module, port);
  if (!flowName) {
    return refused(
      'ui_view_needs_flow',
      'No Flow is open on screen. Send flow: the Flow whose view applies, by ID or exact name.',
    );
  }
  const flow = resolveUiTarget(module, flowName, port);
  if (isRefusal(flow)) return flow;
  const wanted = trimmedText(input['view']);
  let views: readonly Named[];
  try {
    views = await port.savedViews(flow.id);
  } catch (failure) {
    return moduleUnavailable(module, failure);
  }
  const found = findNamed(views, wanted);
  if (found === 'ambiguous') {
    return refused(
      'ui_saved_view_ambiguous',
      `More than one saved view of "${flow.name}" is named "${wanted}". Use its ID from flows.list_views.`,
    );
  }
  if (!found) {
    return refused(
      'ui_saved_view_missing',
      `The Flow "${flow.name}" has no saved view "${wanted}". Read its views with flows.list_views.`,
    );
  }
  if (given !== '' && !(await openTarget(module, flow, port))) {
    return refused(
      'ui_target_missing',
      `The Flow "${given}" could not be opened. Read the IDs with workspace.get_map.`,
    );
  }
  port.request(module, { savedView: { id: found.id, aggregator: flow.id }, close: true });
  port.showPage(module);
  return shownIn(module, [flow.name, found.name], { target: targetOf(module, flow) });
}

export function moduleUnavailable(module: UiModule, failure: unknown): UiActionResult {
  return refused(
    'ui_module_unavailable',
    `${module} could not be loaded: ${personFacingMessage(failure)}. Nothing changed on screen. Tell the person and try again later.`,
  );
}
