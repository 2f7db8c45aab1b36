/** Which notes and things stand side by side, how wide each is, and how the layout is kept for the next start. */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';
import { tryStorage } from '@/foundation/storage/try-storage';

export const MAX_SPLIT_PANELS = 4;
export const MIN_PANEL_WEIGHT = 0.12;

export interface SplitLayout {
  readonly panels: readonly string[];
  /** One for each panel. They say how the panels share the width. */
  readonly sizes: readonly number[];
  readonly activeId: string | null;
}

export function panelWeight(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? Math.max(MIN_PANEL_WEIGHT, value) : 1;
}

// What a panel shows

export const NEW_PANEL = '__new__';
export const ENTITY_PANEL_PREFIX = '__entity__:';

export type SplitPanelTarget = { readonly kind: 'note' | 'lead' | 'task'; readonly id: string };

export function isBlankPanel(id: unknown): boolean {
  return typeof id === 'string' && id.startsWith(NEW_PANEL);
}

/** Names the panel of a card or task that stands beside notes. For the split view. */
export function entitySplitPanelId(kind: 'lead' | 'task', id: string): string {
  return `${ENTITY_PANEL_PREFIX}${kind}:${encodeURIComponent(id)}`;
}

export function splitPanelTarget(panelId: string): SplitPanelTarget {
  const rest = panelId.startsWith(ENTITY_PANEL_PREFIX) ? panelId.slice(ENTITY_PANEL_PREFIX.length) : '';
  const [, kind, id = ''] = /^(lead|task):(.+)$/s.exec(rest) ?? [];
  if (kind !== 'lead' && kind !== 'task') return { kind: 'note', id: panelId };
  return { kind, id: tryStorage(() => decodeURIComponent(id)) ?? id };
}

export function isEntitySplitPanel(panelId: string): boolean {
  return splitPanelTarget(panelId).kind !== 'note';
}

// For the next start

const record = accountRecord<unknown>({ key: 'qv.note-split.v1', wasShared: true, read: (stored) => stored });

/** The layout without what the next start couldn't show: new notes, and things that are no notes. */
export function storableSplit({ panels, sizes, activeId }: SplitLayout): SplitLayout {
  const kept = panels.flatMap((id, index) => (isBlankPanel(id) || isEntitySplitPanel(id) ? [] : { id, index }));
  const ids = kept.map(({ id }) => id);
  return {
    panels: ids,
    sizes: kept.map(({ index }) => panelWeight(sizes[index])),
    activeId: activeId !== null && ids.includes(activeId) ? activeId : (ids[0] ?? null),
  };
}

export function saveSplitLayout(layout: SplitLayout): void {
  const storable = storableSplit(layout);
  if (storable.panels.length < 2) return clearSplitLayout();
  record.set(storable);
}

export function clearSplitLayout(): void {
  record.set(null);
}

/** `exists` tells whether there still is a note of this id. Null when fewer than two are left. */
export function readSplitLayout(exists: (id: string) => boolean): SplitLayout | null {
  const { panels, sizes, activeId } = fieldsOf(record.get());
  if (!Array.isArray(panels)) return null;
  const weights: readonly unknown[] = Array.isArray(sizes) ? sizes : [];
  const kept = new Map<string, number>();
  panels.forEach((id: unknown, index) => {
    const isShown = typeof id === 'string' && !isBlankPanel(id) && !kept.has(id) && kept.size < MAX_SPLIT_PANELS;
    if (isShown && exists(id)) kept.set(id, panelWeight(weights[index]));
  });
  const ids = [...kept.keys()];
  if (ids.length < 2) return null;
  const active = textOrNull(activeId);
  return {
    panels: ids,
    sizes: [...kept.values()],
    activeId: active !== null && kept.has(active) ? active : (ids[0] ?? null),
  };
}
