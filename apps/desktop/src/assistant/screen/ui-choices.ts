/** The views and orders of each module: how a model names them, and how the screen does. */
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import type { UiModule } from './ui-actions';

interface ViewChoice {
  readonly view: string;
  readonly label: TextKey;
}

const view = (name: string, label: TextKey): ViewChoice => ({ view: name, label });

export const VIEWS: Readonly<Record<UiModule, ReadonlyMap<string, ViewChoice>>> = {
  notes: new Map([
    ['gallery', view('grid', 'toolbar.viewGrid')],
    ['list', view('list', 'toolbar.viewList')],
  ]),
  tasks: new Map([
    ['list', view('date', 'tasks.context.list')],
    ['board', view('board', 'tasks.topView.board')],
    ['calendar', view('calendar', 'tasks.topView.calendar')],
    ['metrics', view('metrics', 'tasks.topView.metrics')],
  ]),
  flows: new Map([
    ['board', view('pipeline', 'crm.tab.kanban')],
    ['table', view('records', 'crm.tab.table')],
    ['records', view('agenda', 'crm.tab.registers')],
    ['metrics', view('insights', 'crm.tab.metrics')],
  ]),
  graph: new Map([
    ['network', view('network', 'graph.view.network')],
    ['hierarchy', view('hierarchy', 'graph.view.hierarchy')],
  ]),
};

/** Of all flows together. */
export const FLOWS_HOME_VIEWS: ReadonlyMap<string, ViewChoice> = new Map([
  ['gallery', view('grid', 'notes.gallery')],
  ['list', view('list', 'notes.list')],
]);

/** What is ordered: how an answer names it, and by what. */
interface Orders {
  readonly context: string;
  readonly what: string;
  /** The folders, projects or flows, which keep their own order. */
  readonly group: string;
  readonly orders: readonly string[];
}

export const ORDERS: Readonly<Record<Exclude<UiModule, 'graph'> | 'flowsHome', Orders>> = {
  notes: {
    context: 'notes',
    what: 'notes',
    group: 'folders',
    orders: ['updated', 'viewed', 'created', 'name', 'opened'],
  },
  tasks: { context: 'tasks', what: 'tasks', group: 'projects', orders: ['manual', 'priority', 'due'] },
  flows: {
    context: 'A Flow',
    what: 'cards of the open Flow',
    group: 'Flows',
    orders: ['manual', 'urgency', 'recent', 'name', 'value', 'generated'],
  },
  flowsHome: {
    context: 'The Home of flows',
    what: 'activities on the Home of flows',
    group: 'Flows',
    orders: ['due', 'flow', 'card'],
  },
};

/** The screen of the notes calls one of its orders otherwise. */
export function screenOrder(module: UiModule, order: string): string {
  return module === 'notes' && order === 'name' ? 'alpha' : order;
}
