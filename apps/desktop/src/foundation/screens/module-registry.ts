/** The parts of the workspace that its navigation lists, and which of them a person may switch off. */
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import type { PageId } from './ui-store';

export interface NavModule {
  readonly id: string;
  readonly labelKey: TextKey;
  readonly descriptionKey?: TextKey;
  /** A glyph of the icon font. */
  readonly icon: string;
  readonly defaultEnabled: boolean;
  readonly canDisable: boolean;
  readonly pages: readonly PageId[];
  readonly nav: {
    /** The one that the entry opens. */
    readonly page: PageId;
    readonly group: 'primary' | 'footer';
    readonly context: string;
    readonly order: number;
  };
}

export const DEFAULT_MODULE_ID = 'notes';

export const MODULE_REGISTRY: readonly NavModule[] = [
  {
    id: DEFAULT_MODULE_ID,
    labelKey: 'nav.notes',
    descriptionKey: 'modulos.notesDesc',
    icon: 'note_stack',
    defaultEnabled: true,
    canDisable: false,
    pages: ['dictate', 'vault'],
    nav: { page: 'dictate', group: 'primary', context: 'notes', order: 10 },
  },
  {
    id: 'bitacora',
    labelKey: 'nav.tasks',
    descriptionKey: 'modulos.tasksDesc',
    icon: 'task_alt',
    defaultEnabled: true,
    canDisable: true,
    pages: ['tasks'],
    nav: { page: 'tasks', group: 'primary', context: 'tasks', order: 20 },
  },
  {
    id: 'crm',
    labelKey: 'nav.crm',
    descriptionKey: 'modulos.flowsDesc',
    icon: 'view_kanban',
    defaultEnabled: true,
    canDisable: true,
    pages: ['crm'],
    nav: { page: 'crm', group: 'primary', context: 'crm', order: 30 },
  },
  {
    id: 'graph',
    labelKey: 'nav.graph',
    descriptionKey: 'modulos.graphDesc',
    icon: 'hub',
    defaultEnabled: true,
    canDisable: true,
    pages: ['graph'],
    nav: { page: 'graph', group: 'primary', context: 'graph', order: 40 },
  },
  {
    id: 'activity',
    labelKey: 'nav.activity',
    icon: 'progress_activity',
    defaultEnabled: true,
    canDisable: false,
    pages: ['processes', 'history', 'clipboard', 'logs'],
    nav: { page: 'processes', group: 'footer', context: 'processes', order: 5 },
  },
];

export const MODULES_BY_ID: ReadonlyMap<string, NavModule> = new Map(MODULE_REGISTRY.map((each) => [each.id, each]));

/** By the ids of modules. Without an entry, a module's default holds. */
export type EnabledModules = Readonly<Partial<Record<string, boolean>>>;

export function isModuleEnabled(id: string, enabled: EnabledModules): boolean {
  const known = MODULES_BY_ID.get(id);
  return known !== undefined && (!known.canDisable || (enabled[id] ?? known.defaultEnabled));
}

export function enabledModules(enabled: EnabledModules): readonly NavModule[] {
  return MODULE_REGISTRY.filter(({ id }) => isModuleEnabled(id, enabled));
}

/** Whether an enabled module has this page. Ask before opening one for the person. */
export function isPageEnabled(page: string, enabled: EnabledModules): boolean {
  return enabledModules(enabled).some(({ pages }) => pages.some((own) => own === page));
}
