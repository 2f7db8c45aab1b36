/**
 * The layout of the workspace window, and what other modules ask it to show. Who wants something shown sets its pending
 * field and, when it lives on another page, asks for that page too; the page acts when it sees the field and clears it.
 * The counters only grow, so that the same request made twice is seen twice.
 */
import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { clamp } from '@/domain/numbers';
import { fieldsOf, oneOf, parseRecord } from '@/domain/unknown-value';
import { writeBehindStorage } from '@/foundation/storage/write-behind';

/**
 * Each page stands under one module in `MODULE_REGISTRY`. A page that stands under none counts as
 * not enabled in `isPageEnabled`.
 */
export type PageId = 'dictate' | 'vault' | 'tasks' | 'crm' | 'graph' | 'processes' | 'history' | 'clipboard' | 'logs';

/**
 * The type below is made from this list, so the values checked at run time and those the compiler
 * allows stay the same.
 */
const AGGREGATOR_SORTS = ['manual', 'recent', 'name'] as const;
export type AggregatorSort = (typeof AGGREGATOR_SORTS)[number];
/** The lists that gather what lies in folders, projects or flows. */
export type AggregatorList = 'notes' | 'tasks' | 'flows';

/**
 * For values read from storage: a missing or unknown order becomes "manual".
 */
export function normalizeAggregatorSort(value: unknown): AggregatorSort {
  return oneOf(AGGREGATOR_SORTS, value, 'manual');
}

export const ASSISTANT_ACTIVITY_DETAILS = ['summary', 'normal', 'detailed'] as const;
export type AssistantActivityDetail = (typeof ASSISTANT_ACTIVITY_DETAILS)[number];

/**
 * Takes unknown levels too, which become "normal"; the setter below relies on this, as it accepts
 * a string.
 */
export function sanitizeAssistantActivityDetail(value: unknown): AssistantActivityDetail {
  return oneOf(ASSISTANT_ACTIVITY_DETAILS, value, 'normal');
}

export const ASSISTANT_PANEL_MIN_WIDTH = 340;
const ASSISTANT_PANEL_MAX_WIDTH = 4096;

/** For the assistant's panel and the right rail alike. */
export function clampAssistantPanelWidth(width: number): number {
  // Rounds first, so that the result is whole and within the limits: 339.6 gives 340, and 5000.4
  // gives 4096.
  return clamp(Math.round(width), ASSISTANT_PANEL_MIN_WIDTH, ASSISTANT_PANEL_MAX_WIDTH);
}

/**
 * An id together with the kind of thing it belongs to, for requests that can concern several
 * kinds.
 */
interface Target {
  readonly type: string;
  readonly id: string;
}

/** The part of the layout that the next start finds again. */
const STORED_LAYOUT = {
  sidebarCollapsed: false,
  assistantPanelWidth: 360,
  assistantApprovalMode: 'ask' as 'ask' | 'readonly' | 'full',
  assistantActivityDetail: 'normal' as AssistantActivityDetail,
  /** "asistente" is the assistant, "inspector" the inspector. */
  rightRailTab: 'asistente',
  rightRailOpen: true,
  rightRailWidth: 340,
  aggregatorSort: { notes: 'manual', tasks: 'manual', flows: 'manual' } as Readonly<
    Record<AggregatorList, AggregatorSort>
  >,
  aggregatorCardsOpen: { notes: false, tasks: false, flows: false },
};

/**
 * The whole state at the start. Fields that stand only here last as long as the window; one that
 * should survive a restart belongs in `STORED_LAYOUT`, since its names decide what is written.
 */
const LAYOUT = {
  ...STORED_LAYOUT,
  focusMode: false,
  breadcrumb: null as string | null,
  /** The component that set the breadcrumb; no other may clear it. */
  breadcrumbOwner: null as string | null,
  noteOpen: false,
  openNoteId: null as string | null,
  assistantExpanded: false,
  assistantAgentActive: false,
  assistantAgentSuggestOff: false,
  assistantAgentTab: 'place',
  rightRailInspectorRequest: 0,
  pendingPage: null as PageId | null,
  /** Written by the window's shell. */
  shownPage: null as PageId | null,
  archivedRequest: 0,
  archivedFocus: null as Target | null,
  activityTab: 'work',
  activityType: 'all',
  activityNavigation: 0,
  activityFocusProcessId: null as string | null,
  settingsSection: null as string | null,
  settingsOpenRequest: 0,
  pendingOpenDocId: null as string | null,
  pendingOpenLeadId: null as string | null,
  pendingFlowAction: null as { readonly flowId: string; readonly kind: string } | null,
  pendingLeadRailAction: null as { readonly flowId: string; readonly leadId: string; readonly kind: string } | null,
  pendingFlowCreation: null as Readonly<Record<string, unknown>> | null,
  pendingOpenEntity: null as (Target & { readonly intent?: 'rename' }) | null,
  hotkeysLibraryOpen: false,
  hotkeysLibraryTab: 'shortcuts',
};

type Layout = Readonly<typeof LAYOUT>;
/**
 * Taken from what `uiActions` returns, so a new action needs no declaration of its own.
 */
type UiState = Layout & ReturnType<typeof uiActions>;

const STORAGE_KEY = 'quenvarlis-ui';

/**
 * A stored record of another version goes through `migrate` first; then `merge` lays it over the
 * initial state. `uiActions` is called while this statement runs, and the two functions for the
 * record are read by it. They stand further down, so they must remain function declarations: as
 * constants they would not be set yet.
 */
export const useUiStore = create<UiState>()(
  persist((set) => ({ ...LAYOUT, ...uiActions(set) }), {
    name: STORAGE_KEY,
    version: 1,
    storage: writeBehindStorage<Partial<Layout>>(),
    // Leaves out the actions as well as the passing requests, so that a restart doesn't repeat a
    // page or a note that was asked for earlier.
    partialize: (state) => Object.fromEntries(Object.entries(state).filter(([name]) => name in STORED_LAYOUT)),
    migrate: withClampedWidths,
    merge: withStoredLayout,
  }),
);

// What the assistant may do holds in all windows. This one would give back what was taken away, with the next panel that is moved.
if (typeof window !== 'undefined') {
  // The event comes from other windows only. Of their record just the approval mode is taken;
  // widths, tabs and the like stay each window's own.
  window.addEventListener('storage', ({ key, newValue }) => {
    // A removed record has no new value, and tells nothing about the mode.
    if (key !== STORAGE_KEY || newValue === null) return;
    const { assistantApprovalMode: current, setAssistantApprovalMode } = useUiStore.getState();
    // A missing or unknown mode falls back to the current one, so that nothing is set below.
    const chosen = fieldsOf(parseRecord(newValue)?.['state'])['assistantApprovalMode'];
    const mode = oneOf(['ask', 'readonly', 'full'], chosen, current);
    // The setter makes this window store its own layout, which the others hear in turn. Skipping
    // an equal mode is what ends that exchange.
    if (mode !== current) setAssistantApprovalMode(mode);
  });
}

/** The first version took any width. */
function withClampedWidths(stored: unknown): Partial<Layout> {
  // Runs only for records whose version isn't the current one.
  const record = fieldsOf(stored);
  // A width that is missing or no number is left out instead of being made up, so `{
  // rightRailWidth: 100 }` gives only `{ rightRailWidth: 340 }`, and the merge supplies the other
  // default.
  const widths = ['assistantPanelWidth', 'rightRailWidth'].flatMap((name) => {
    const width = record[name];
    return typeof width === 'number' ? [[name, clampAssistantPanelWidth(width)]] : [];
  });
  return { ...record, ...Object.fromEntries(widths) };
}

/** Lists that the record doesn't know keep their defaults. Older records hold the order of the flows in `crmFlowSort`. */
function withStoredLayout(stored: unknown, state: UiState): UiState {
  // These three are taken out of the record because they need more than a plain overwrite.
  // `crmFlowSort` thereby never enters the state. In the order of the flows the later spread wins:
  // the default, then the old field, then `aggregatorSort`. With "recent" in the old field and
  // "name" in the new one, the result is "name".
  const { crmFlowSort, aggregatorSort, aggregatorCardsOpen, ...fields } = fieldsOf(stored);
  return {
    ...state,
    ...fields,
    aggregatorSort: {
      ...state.aggregatorSort,
      flows: normalizeAggregatorSort(crmFlowSort),
      ...fieldsOf(aggregatorSort),
    },
    aggregatorCardsOpen: { ...state.aggregatorCardsOpen, ...fieldsOf(aggregatorCardsOpen) },
  };
}

/**
 * The actions get no way to read the store, only `set`. It merges one level deep: a change names
 * just its own fields, but an object within the state has to be copied by the action. Where the
 * new value depends on the old one, the function form gives the state as it is at that moment.
 */
function uiActions(set: (change: Partial<Layout> | ((state: Layout) => Partial<Layout>)) => void) {
  return {
    toggleSidebar: () => set(({ sidebarCollapsed }) => ({ sidebarCollapsed: !sidebarCollapsed })),
    setSidebarCollapsed: (sidebarCollapsed: boolean) => set({ sidebarCollapsed }),
    toggleFocusMode: () => set(({ focusMode }) => ({ focusMode: !focusMode })),
    setFocusMode: (focusMode: boolean) => set({ focusMode }),
    setBreadcrumb: (value: string | null, owner: string | null = null) =>
      set(({ breadcrumbOwner }) => {
        // Setting asks for no permission: the newest breadcrumb takes over, with its owner. An
        // empty string counts as clearing, like null.
        if (value) return { breadcrumb: value, breadcrumbOwner: owner };
        // When a component goes away after another has set its breadcrumb, its clearing must not
        // remove the new one. With the owner "notes", a clearing by "tasks" changes nothing; one
        // without an owner always clears.
        return owner && owner !== breadcrumbOwner ? {} : { breadcrumb: null, breadcrumbOwner: null };
      }),
    // When no note is open, the id is dropped even if one was passed, so the two fields can't
    // contradict each other.
    setNoteOpen: (noteOpen: boolean, id: string | null = null) => set({ noteOpen, openNoteId: noteOpen ? id : null }),

    setAssistantPanelWidth: (width: number) => set({ assistantPanelWidth: clampAssistantPanelWidth(width) }),
    // The listener for other windows uses this as well, so a mode taken over from them is stored
    // like one chosen here.
    setAssistantApprovalMode: (assistantApprovalMode: Layout['assistantApprovalMode']) =>
      set({ assistantApprovalMode }),
    setAssistantActivityDetail: (level: string) =>
      set({ assistantActivityDetail: sanitizeAssistantActivityDetail(level) }),
    setAssistantExpanded: (assistantExpanded: boolean) => set({ assistantExpanded }),
    setAssistantAgentActive: (assistantAgentActive: boolean) => set({ assistantAgentActive }),
    setAssistantAgentSuggestOff: (assistantAgentSuggestOff: boolean) => set({ assistantAgentSuggestOff }),
    setAssistantAgentTab: (assistantAgentTab: string) => set({ assistantAgentTab }),

    setRightRailTab: (rightRailTab: string) => set({ rightRailTab }),
    setRightRailOpen: (rightRailOpen: boolean) => set({ rightRailOpen }),
    // Opens the rail and chooses the tab in one change. The counter grows even if both were so
    // already, which lets a repeated request be noticed.
    showRightRailInspector: () =>
      set(({ rightRailInspectorRequest }) => ({
        rightRailOpen: true,
        rightRailTab: 'inspector',
        rightRailInspectorRequest: rightRailInspectorRequest + 1,
      })),
    setRightRailWidth: (width: number) => set({ rightRailWidth: clampAssistantPanelWidth(width) }),

    // Copies the orders of the other lists; without that, `set` would replace the whole object and
    // lose them.
    setAggregatorSort: (list: AggregatorList, order: AggregatorSort) =>
      set(({ aggregatorSort }) => ({ aggregatorSort: { ...aggregatorSort, [list]: order } })),
    setAggregatorCardsOpen: (list: AggregatorList, open: boolean) =>
      set(({ aggregatorCardsOpen }) => ({ aggregatorCardsOpen: { ...aggregatorCardsOpen, [list]: open } })),

    // Only notes the wish, and replaces one that is still waiting. It doesn't ask whether the
    // page's module is on; that is for the caller, with `isPageEnabled`.
    requestPage: (pendingPage: PageId) => set({ pendingPage }),
    clearPendingPage: () => set({ pendingPage: null }),
    // Without a focus, one left from an earlier request is removed too.
    requestArchived: (focus: Target | null = null) =>
      set(({ archivedRequest }) => ({ archivedRequest: archivedRequest + 1, archivedFocus: focus })),
    clearArchivedFocus: () => set({ archivedFocus: null }),

    // A type that isn't given becomes "all", so a filter from an earlier visit doesn't carry over.
    openActivity: (activityTab: string, activityType = 'all') =>
      set(({ activityNavigation }) => ({ activityTab, activityType, activityNavigation: activityNavigation + 1 })),
    setActivityTab: (activityTab: string) => set({ activityTab }),
    setActivityType: (activityType: string) => set({ activityType }),
    // Also turns to the "work" tab. `focusProcessActivity` calls this before it asks for the page,
    // so the focus is already set when the page shows.
    requestActivityFocus: (processId: string) => set({ activityFocusProcessId: processId, activityTab: 'work' }),
    clearActivityFocus: () => set({ activityFocusProcessId: null }),

    // Unlike `requestOpenSettings` this leaves the counter alone: it chooses a section without
    // asking for settings to open.
    requestSettingsSection: (settingsSection: string) => set({ settingsSection }),
    clearSettingsSection: () => set({ settingsSection: null }),
    /** Without a section, settings open where they were asked to before. */
    requestOpenSettings: (section?: string) =>
      set(({ settingsOpenRequest, settingsSection }) => ({
        settingsOpenRequest: settingsOpenRequest + 1,
        settingsSection: section ?? settingsSection,
      })),

    // Doesn't lead to the notes page by itself; `openNoteOnNotesPage` adds the request for the
    // page.
    requestOpenNote: (id: string) => set({ pendingOpenDocId: id }),
    clearPendingOpenNote: () => set({ pendingOpenDocId: null }),
    requestOpenLead: (id: string) => set({ pendingOpenLeadId: id }),
    clearPendingOpenLead: () => set({ pendingOpenLeadId: null }),
    // Only "rename" is written down. A pending entity without an intent is simply to be opened.
    requestOpenEntity: (type: string, id: string, intent: 'open' | 'rename' = 'open') =>
      set({ pendingOpenEntity: intent === 'rename' ? { type, id, intent } : { type, id } }),
    clearPendingOpenEntity: () => set({ pendingOpenEntity: null }),

    // There is room for one action: a second request replaces the first if that is still pending.
    requestFlowAction: (flowId: string, kind: string) => set({ pendingFlowAction: { flowId, kind } }),
    clearPendingFlowAction: () => set({ pendingFlowAction: null }),
    requestLeadRailAction: (flowId: string, leadId: string, kind: string) =>
      set({ pendingLeadRailAction: { flowId, leadId, kind } }),
    clearPendingLeadRailAction: () => set({ pendingLeadRailAction: null }),
    // Without options an empty object is set, not null, because null means that no creation was
    // asked for.
    requestFlowCreation: (options: Readonly<Record<string, unknown>> = {}) => set({ pendingFlowCreation: options }),
    clearPendingFlowCreation: () => set({ pendingFlowCreation: null }),

    openHotkeysLibrary: (tab = 'shortcuts') => set({ hotkeysLibraryOpen: true, hotkeysLibraryTab: tab }),
    setHotkeysLibraryTab: (hotkeysLibraryTab: string) => set({ hotkeysLibraryTab }),
    closeHotkeysLibrary: () => set({ hotkeysLibraryOpen: false }),
    // Closing leaves the tab as it is; opening goes back to the shortcuts. To open at another tab,
    // use `openHotkeysLibrary`.
    toggleHotkeysLibrary: () =>
      set(({ hotkeysLibraryOpen }) =>
        hotkeysLibraryOpen
          ? { hotkeysLibraryOpen: false }
          : { hotkeysLibraryOpen: true, hotkeysLibraryTab: 'shortcuts' },
      ),
  };
}
