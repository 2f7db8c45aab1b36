/** What the assistant's screen actions ask of the workspace, and how they move its screens. */
import { isNativeRootId, isVaultFolderId } from '@host-shared/vault-ids';
import type { InternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { fieldsOf, listOf, trimmedText } from '@/domain/unknown-value';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { isPageEnabled } from '@/foundation/screens/module-registry';
import { useModulesStore } from '@/foundation/screens/modules-store';
import { type ScreenRequest, useScreenRequestsStore } from '@/foundation/screens/screen-requests';
import { type AggregatorList, type AggregatorSort, type PageId, useUiStore } from '@/foundation/screens/ui-store';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { flowHasCurrency } from '@/workspace/crm/flow-preset';
import { propertiesBackend } from '@/workspace/entities/properties-backend';
import { listUnifiedNoteFolders, useFoldersStore } from '@/workspace/folders/folders-store';
import { useNotesActionsStore } from '@/workspace/notes/notes-actions';
import { useNoteSplitStore } from '@/workspace/notes/note-split';
import {
  classifyOriginError,
  openEntityOrigin,
  type OpenOutcome,
  shownNote,
} from '@/workspace/processes/entity-origin';
import { type GraphLayout, useGraphViewStore } from '@/workspace/references/graph-view';
import { openInternalReference } from '@/workspace/references/open-reference';
import { useTaskProjectsStore } from '@/workspace/tasks/task-projects';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { findLiveFlowCard } from './live-flow-card';
import type { UiModule } from './ui-actions';

export interface Named {
  readonly id: string;
  readonly name: string;
}

export type ScreenReference = Extract<InternalReference, { readonly id: string }>;

export interface UiScreenPort {
  readonly moduleEnabled: (module: UiModule) => boolean;
  /** Loads what the module shows. Fails when that isn't to be had. */
  readonly ready: (module: UiModule) => Promise<void>;
  /** Those of vaults, too. */
  readonly folders: () => readonly Named[];
  /** One that is locked follows a flow, and is configured there. */
  readonly projects: () => readonly (Named & { readonly locked: boolean })[];
  readonly flows: () => readonly (Named & { readonly money: boolean })[];
  readonly vaults: () => readonly Named[];
  /** The id of a project, "all" or "inbox". */
  readonly activeProject: () => string;
  readonly activeFlow: () => string | undefined;
  readonly atFlowsHome: () => boolean;
  readonly open: (reference: ScreenReference) => Promise<boolean>;
  readonly showPage: (module: UiModule) => void;
  readonly showNotesList: () => void;
  readonly request: (module: UiModule, request: ScreenRequest) => void;
  readonly setGraphLayout: (layout: GraphLayout) => void;
  readonly setAggregatorSort: (module: AggregatorList, sort: AggregatorSort) => void;
  readonly setFlowsHomeLayout: (layout: string) => void;
  readonly openItem: (
    kind: 'task' | 'flow_card',
    id: string,
  ) => Promise<{ readonly outcome: OpenOutcome; readonly title?: string | undefined }>;
  readonly savedViews: (flowId: string) => Promise<readonly Named[]>;
  /** Whether the note can be opened, without opening it. */
  readonly findNote: (id: string) => Promise<{ readonly status: OpenOutcome; readonly title: string }>;
  /** What stands side by side now. */
  readonly openPanels: () => readonly string[];
  readonly splitNotes: (ids: readonly string[]) => void;
  readonly openSettings: (section: string) => void;
}

const PAGES = { notes: 'dictate', tasks: 'tasks', flows: 'crm', graph: 'graph' } as const satisfies Record<
  UiModule,
  PageId
>;

const crm = useCrmStore.getState;
const ui = useUiStore.getState;

export const uiScreenPort: UiScreenPort = {
  moduleEnabled: (module) => isPageEnabled(PAGES[module], useModulesStore.getState().enabled),
  ready,
  folders: () => listUnifiedNoteFolders().map(({ id, name }) => ({ id, name })),
  projects: () =>
    useTaskProjectsStore.getState().projects.map(({ id, name, is_system_mirror: locked }) => ({ id, name, locked })),
  flows: () => liveFlows().map((flow) => ({ id: flow.id, name: flow.name, money: flowHasCurrency(flow) })),
  vaults: () => useSettingsStore.getState().vaultSources.map(({ vaultId, name }) => ({ id: `vault:${vaultId}`, name })),
  activeProject: () => useTaskProjectsStore.getState().activeProject,
  activeFlow: () => crm().activeFlowId || undefined,
  atFlowsHome: () => crm().flowsHome && liveFlows().length > 0,
  async open(reference) {
    if (reference.kind !== 'folder' || !(isVaultFolderId(reference.id) || isNativeRootId(reference.id))) {
      return (await openInternalReference(reference)).status === 'opened';
    }
    useFoldersStore.getState().selectFolder(reference.id);
    showNotesList();
    ui().requestPage('dictate');
    return true;
  },
  showPage: (module) => ui().requestPage(PAGES[module]),
  showNotesList,
  request: (module, request) => useScreenRequestsStore.getState().request(module, request),
  setGraphLayout: (layout) => useGraphViewStore.getState().setLayout(layout),
  setAggregatorSort: (module, sort) => ui().setAggregatorSort(module, sort),
  setFlowsHomeLayout: (layout) => crm().setFlowsHomeToolbar((toolbar) => ({ ...toolbar, layout })),
  async openItem(kind, id) {
    if (kind === 'task') {
      const outcome = await openEntityOrigin({ entityType: 'task', entityId: id });
      return { outcome, title: useTasksStore.getState().tasks.find((task) => task.id === id)?.title };
    }
    try {
      const card = await findLiveFlowCard(id);
      if (!card) return { outcome: 'missing' };
      return { outcome: await openEntityOrigin({ entityType: 'lead', entityId: id }), title: card.name };
    } catch (failure) {
      return { outcome: classifyOriginError(failure) };
    }
  },
  async savedViews(flowId) {
    const views = listOf(await propertiesBackend.listViews({ type: 'flow', id: flowId })).map(fieldsOf);
    const live = views.filter((view) => view['deletedAt'] == null);
    return live.map((view) => ({ id: trimmedText(view['id']), name: trimmedText(view['name']) }));
  },
  async findNote(id) {
    const status = await openEntityOrigin({ entityType: 'note', entityId: id }, { openNote: () => undefined });
    return { status, title: shownNote(id)?.title ?? '' };
  },
  openPanels: () => (useNoteSplitStore.getState().isSplit() ? useNoteSplitStore.getState().panels : []),
  splitNotes(ids) {
    useNoteSplitStore.getState().requestPanels(ids);
    ui().requestPage('dictate');
  },
  openSettings: (section) => ui().requestOpenSettings(section),
};

async function ready(module: UiModule): Promise<void> {
  if (module === 'flows') {
    if (!crm().hydrated || crm().loadError !== null) await crm().fetchCrm();
    check(crm().loadError);
  } else if (module === 'tasks') {
    const projects = useTaskProjectsStore.getState;
    if (!projects().hydrated) await projects().fetchProjects();
    if (!projects().hydrated) check(projects().error);
  } else if (module === 'notes') {
    const folders = useFoldersStore.getState;
    if (!folders().hydrated || folders().error !== null) await folders().fetchFolders();
    // Those of vaults are there without the cloud.
    if (listUnifiedNoteFolders().length === 0) check(folders().error);
  }
}

/** Stores keep the failure of a load, and don't throw it. */
function check(error: string | null): void {
  if (error !== null) throw new PersonFacingError(error);
}

function showNotesList(): void {
  useNotesActionsStore.getState().requestFolderView();
}

const liveFlows = () => crm().flows.filter(({ deletedAt }) => !deletedAt);
