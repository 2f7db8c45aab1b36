/** Finds the folder, project, flow or source of the graph that a model means, by its id or its exact name. */
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '../translate';
import { refused } from '../calls/tool-refusal';
import type { ToolRefusal } from '../calls/turn-types';
import { isNativeRootId } from '@host-shared/vault-ids';
import type { UiModule } from './ui-actions';
import type { Named, ScreenReference, UiScreenPort } from './ui-screen-port';

/** What the model calls the lists that gather each module's things, and how a link names them. */
export const TARGET_KINDS = {
  notes: { kind: 'folder', reference: 'folder' },
  tasks: { kind: 'project', reference: 'task-project' },
  flows: { kind: 'flow', reference: 'flow' },
  graph: { kind: 'graph_source', reference: 'graph-source' },
} as const satisfies Record<UiModule, { readonly kind: string; readonly reference: ScreenReference['kind'] }>;

const GRAPH_SOURCES: readonly (readonly [id: string, name: TextKey])[] = [
  ['notes', 'graph.modeNotes'],
  ['tasks', 'graph.modeTasks'],
  ['leads', 'graph.modeLeads'],
  ['transcriptions', 'graph.modeTranscriptions'],
  ['imports', 'graph.sourceImports'],
  ['manual', 'graph.sourceManual'],
];

function targetsOf(module: UiModule, port: UiScreenPort): readonly Named[] {
  switch (module) {
    case 'notes':
      return port.folders();
    case 'tasks':
      return port.projects();
    case 'flows':
      return port.flows();
    case 'graph':
      return [...GRAPH_SOURCES.map(([id, name]) => ({ id, name: translateNow(name) })), ...port.vaults()];
  }
}

export function resolveUiTarget(module: UiModule, name: string, port: UiScreenPort): Named | ToolRefusal {
  // The graph calls the flows by their cards.
  const wanted = module === 'graph' && sameName(name, 'flows') ? 'leads' : name;
  const found = findNamed(targetsOf(module, port), wanted);
  if (found === 'ambiguous') {
    const text = `More than one ${TARGET_KINDS[module].kind} is named "${name}". Use its ID from workspace.get_map.`;
    return refused('ui_target_ambiguous', text);
  }
  if (found) return found;
  if (module === 'notes' && isNativeRootId(name)) return { id: name, name: '' };
  const text = `${module} has no ${TARGET_KINDS[module].kind} "${name}". Read the IDs with workspace.get_map.`;
  return refused('ui_target_missing', text);
}

/** An id counts before any name. */
export function findNamed<Item extends Named>(items: readonly Item[], wanted: string): Item | 'ambiguous' | undefined {
  const byId = items.find(({ id }) => id === wanted);
  if (byId) return byId;
  const [first, ...others] = items.filter(({ name }) => sameName(name, wanted));
  return others.length > 0 ? 'ambiguous' : first;
}

function sameName(a: string, b: string): boolean {
  return comparable(a) === comparable(b);
}

const comparable = (name: string) => name.trim().normalize('NFC').toLocaleLowerCase();
