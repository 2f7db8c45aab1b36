/** The notes that stand side by side on the notes page. Each change is kept at once; the page takes the layout back with `rehydrate`. */
import { create } from 'zustand';
import { clamp } from '@/domain/numbers';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { onDocumentIdAlias } from './document-id-alias';
import {
  clearSplitLayout,
  MAX_SPLIT_PANELS,
  NEW_PANEL,
  panelWeight,
  readSplitLayout,
  saveSplitLayout,
  type SplitLayout,
} from './note-split-layout';

const EMPTY: SplitLayout = { panels: [], sizes: [], activeId: null };

interface SplitFields extends SplitLayout {
  /** What another page wants to see here. */
  readonly requestedPanels: readonly string[] | null;
}

type NoteSplitState = SplitFields & ReturnType<typeof splitActions>;

export const useNoteSplitStore = create<NoteSplitState>()((set, get) => ({
  ...EMPTY,
  requestedPanels: null,
  ...splitActions(set, get),
}));

let blanks = 0;

export function freshBlankId(): string {
  blanks += 1;
  return `${NEW_PANEL}:${blanks}`;
}

function splitActions(set: (change: Partial<SplitFields>) => void, get: () => SplitFields) {
  const show = (layout: Partial<SplitLayout>) => {
    set(layout);
    saveSplitLayout(get());
  };
  /** Inserts a panel and makes it the active one. */
  const insert = (id: string, index: number) => {
    const { panels, sizes } = get();
    show({ panels: panels.toSpliced(index, 0, id), sizes: sizes.toSpliced(index, 0, 1), activeId: id });
  };
  const remove = (index: number, activeId: string | null) => {
    const { panels, sizes } = get();
    show({ panels: panels.toSpliced(index, 1), sizes: sizes.toSpliced(index, 1), activeId });
  };
  const canAddPanel = () => get().panels.length < MAX_SPLIT_PANELS;
  const setActive = (id: string) => {
    if (get().panels.includes(id)) show({ activeId: id });
  };
  const openInPanel = (id: string) => {
    if (get().panels.includes(id)) setActive(id);
    else if (canAddPanel()) insert(id, get().panels.length);
  };
  const replacePanel = (oldId: string, newId: string) => {
    const { panels, activeId } = get();
    const index = panels.indexOf(oldId);
    if (index < 0 || oldId === newId) return;
    const active = activeId === oldId ? newId : activeId;
    if (panels.includes(newId)) remove(index, active);
    else show({ panels: panels.with(index, newId), activeId: active });
  };

  return {
    isSplit: () => get().panels.length >= 2,
    canAddPanel,
    initSplit(id: string) {
      if (get().panels.length === 0) insert(id, 0);
    },
    openInPanel,
    /** Also when there is no room: then in the place of the active one. */
    revealPanel(id: string) {
      const { panels, activeId } = get();
      const replaced = activeId ?? panels.at(-1);
      if (panels.includes(id) || canAddPanel() || replaced === undefined) openInPanel(id);
      else replacePanel(replaced, id);
    },
    showPanels(ids: readonly string[]) {
      const { panels, sizes, activeId } = get();
      const isSplit = panels.length >= 2;
      const before = isSplit ? panels : [];
      const all = [...new Set([...before, ...ids])].slice(0, Math.max(MAX_SPLIT_PANELS, before.length));
      show({
        panels: all,
        sizes: all.map((_, index) => (isSplit ? (sizes[index] ?? 1) : 1)),
        activeId: ids.find((id) => all.includes(id)) ?? activeId,
      });
    },
    requestPanels: (ids: readonly string[]) => set({ requestedPanels: [...ids] }),
    takeRequestedPanels() {
      const { requestedPanels } = get();
      if (requestedPanels) set({ requestedPanels: null });
      return requestedPanels;
    },
    openBeside(id: string, besideId: string | null = get().activeId) {
      const { panels } = get();
      const index = besideId === null ? -1 : panels.indexOf(besideId);
      if (panels.includes(id)) setActive(id);
      else if (canAddPanel()) insert(id, index < 0 ? panels.length : index + 1);
    },
    addBlankPanel() {
      if (canAddPanel()) insert(freshBlankId(), get().panels.length);
    },
    setPanelCount(count: number, seedId?: string) {
      const { panels, sizes, activeId } = get();
      const first = panels.length > 0 ? panels : seedId === undefined ? [] : [seedId];
      if (first.length === 0) return;
      const target = clamp(Math.floor(count), 1, MAX_SPLIT_PANELS);
      const shown = Array.from({ length: target }, (_, index) => first[index] ?? freshBlankId());
      const stays = activeId !== null && shown.includes(activeId);
      show({
        panels: shown,
        sizes: shown.map((_, index) => sizes[index] ?? 1),
        activeId: stays ? activeId : (shown.at(-1) ?? null),
      });
    },
    closePanel(id: string) {
      const { panels, activeId } = get();
      const index = panels.indexOf(id);
      if (index < 0) return;
      const left = panels.toSpliced(index, 1);
      remove(index, activeId === id ? (left[Math.max(0, index - 1)] ?? null) : activeId);
    },
    setActive,
    replacePanel,
    /** Of the panel at the index and the one after it. */
    resizePair(index: number, first: number, second: number) {
      const { sizes } = get();
      if (index < 0 || index + 1 >= sizes.length) return;
      show({ sizes: sizes.with(index, panelWeight(first)).with(index + 1, panelWeight(second)) });
    },
    reorderPanels(from: number, to: number) {
      const { panels, sizes } = get();
      const [id, size] = [panels[from], sizes[from]];
      if (from === to || id === undefined || size === undefined || panels[to] === undefined) return;
      show({
        panels: panels.toSpliced(from, 1).toSpliced(to, 0, id),
        sizes: sizes.toSpliced(from, 1).toSpliced(to, 0, size),
      });
    },
    /** What was kept can be taken back. */
    exitSplit: () => set(EMPTY),
    leaveSplit() {
      set(EMPTY);
      clearSplitLayout();
    },
    /** Takes back what was kept, as far as its notes still exist. False when there is nothing to take back. */
    rehydrate(exists: (id: string) => boolean): boolean {
      if (get().panels.length >= 2) return true;
      const layout = readSplitLayout(exists);
      if (layout) show(layout);
      else clearSplitLayout();
      return layout !== null;
    },
  };
}

onDocumentIdAlias((oldId, newId) => useNoteSplitStore.getState().replacePanel(oldId, newId));
registerAccountSteps({ reset: () => useNoteSplitStore.setState({ ...EMPTY, requestedPanels: null }) });
