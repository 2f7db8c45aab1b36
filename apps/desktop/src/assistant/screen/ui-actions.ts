/**
 * What the assistant can do to the person's screen. Models find these beside the actions of the catalog and run them in the same way,
 * but they run in the page alone, and change nothing that is kept.
 */
import { type ActionDefinition, list, object, oneOfWords, text } from '@quenvarlis/action-registry';
import { refused } from '../calls/tool-refusal';
import { SETTINGS_SECTIONS } from './settings-sections';

export const UI_ACTION_DOMAIN = 'ui';

const UI_MODULES = ['notes', 'tasks', 'flows', 'graph'] as const;

export type UiModule = (typeof UI_MODULES)[number];

const MODULE = oneOfWords(UI_MODULES, 'The module: notes, tasks, flows or graph.');
const name = (description: string) => text(1, 300, description);

const ACTIONS = [
  screenAction(
    'open_module',
    'Mostrar un módulo o una de sus listas',
    'Shows a module; with target its Home, or a folder, project, Flow or graph source. Inputs: module, target (optional).',
    object(
      {
        module: MODULE,
        target: name(
          '"home", for tasks also "all" or "inbox", or a folder, project, Flow or graph source by ID or exact name.',
        ),
      },
      ['module'],
    ),
  ),
  screenAction(
    'set_view',
    'Cambiar la vista de un módulo',
    'Shows a module in another view. Inputs: module, view. Notes: gallery, list. Tasks: list, board, calendar, metrics. An open Flow: board, table, records, metrics; the Home of flows: gallery, list. Graph: network, hierarchy.',
    object({ module: MODULE, view: name('One of the views of the module.') }, ['module', 'view']),
  ),
  screenAction(
    'set_sort',
    'Cambiar el orden de un módulo',
    'Orders what a module lists, or with of "aggregators" its folders, projects or Flows. Inputs: module, sort, of (optional), direction (optional). Notes: updated, viewed, created, name, opened. Tasks: manual, priority, due. An open Flow: manual, urgency, recent, name, value, generated; the Home of flows: due, flow, card. Aggregators: manual, recent, name.',
    object(
      {
        module: MODULE,
        sort: name('One of the orders of the module.'),
        of: oneOfWords(['aggregators'], 'Orders the folders, projects or Flows themselves.'),
        direction: oneOfWords(['asc', 'desc'], 'Not for manual and urgency, nor for aggregators.'),
      },
      ['module', 'sort'],
    ),
  ),
  screenAction(
    'open_config',
    'Abrir Configurar',
    'Opens Configure of a folder, project or Flow, or of the graph. Inputs: module, id (optional: without it the project or Flow on screen).',
    object({ module: MODULE, id: name('A folder, project or Flow, by ID or exact name.') }, ['module']),
  ),
  screenAction(
    'open_item',
    'Abrir una tarea o una tarjeta',
    'Opens one task or one card of a Flow. Inputs: kind, id.',
    object({ kind: oneOfWords(['task', 'flow_card']), id: name('The ID of the task or card.') }, ['kind', 'id']),
  ),
  screenAction(
    'apply_view',
    'Aplicar una vista guardada de un flujo',
    'Applies a saved view of a Flow. Inputs: view, flow (optional: without it the Flow on screen).',
    object({ flow: name('The Flow, by ID or exact name.'), view: name('The saved view, by ID or exact name.') }, [
      'view',
    ]),
  ),
  screenAction(
    'split_notes',
    'Mostrar notas lado a lado',
    'Shows two to four notes side by side, next to those that are already so. Inputs: ids.',
    object({ ids: list(name('The ID of a note.'), 1, 20) }, ['ids']),
  ),
  screenAction(
    'open_settings',
    'Abrir una sección de los ajustes',
    `Opens a section of the settings. Inputs: section. Sections: ${[...SETTINGS_SECTIONS.keys()].join(', ')}.`,
    object({ section: name('The name of the section.') }, ['section']),
  ),
  screenAction(
    'export',
    'Ofrecer una exportación',
    'Offers a button under the reply that exports a note or a Flow when the person presses it. Inputs: kind, id, format.',
    object(
      {
        kind: name('"flow" or "note".'),
        id: name('The ID of the note, or the Flow by ID or exact name.'),
        format: oneOfWords(['txt', 'md', 'docx', 'pdf']),
      },
      ['kind', 'id', 'format'],
    ),
  ),
] as const;

export type UiActionId = (typeof ACTIONS)[number]['id'];

type UiAction = Pick<
  ActionDefinition,
  | 'toolName'
  | 'title'
  | 'description'
  | 'domain'
  | 'verb'
  | 'scope'
  | 'risk'
  | 'confirmation'
  | 'idempotent'
  | 'handlerBackend'
  | 'inputSchema'
> & { readonly id: UiActionId };

export const UI_ACTIONS: readonly UiAction[] = ACTIONS;

function screenAction<const Verb extends string>(
  verb: Verb,
  title: string,
  description: string,
  inputSchema: ActionDefinition['inputSchema'],
) {
  const id = `${UI_ACTION_DOMAIN}.${verb}` as const;
  return {
    id,
    toolName: id,
    title,
    description,
    domain: UI_ACTION_DOMAIN,
    verb,
    scope: 'ui',
    risk: 'read',
    confirmation: 'none',
    idempotent: true,
    handlerBackend: 'desktop',
    inputSchema,
  } as const;
}

export function findUiAction(id: unknown): UiAction | undefined {
  const wanted = typeof id === 'string' ? id.trim() : undefined;
  return UI_ACTIONS.find((action) => action.id === wanted);
}

/** For the instructions of the model. */
export const UI_ACTIONS_GUIDE =
  'To move the screen call run_registry_action with ui.open_module {module, target?: "home" or a folder, project or Flow ID or exact name}, ui.set_view {module, view}, ui.set_sort {module, sort, of?: "aggregators" to order them}, ui.open_config {module, id?}, ui.open_item {kind, id}, ui.apply_view {flow?, view}. module: notes, tasks, flows or graph. Say it moved only after status ok.';

/** For an export when the reply has all the buttons that fit. */
export const UI_EXPORT_FULL_RESULT = refused(
  'ui_export_full',
  'This reply already shows as many buttons as it can. Nothing was offered: ask the person to use the export buttons already there first.',
);
