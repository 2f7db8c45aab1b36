/** What a context menu consists of, and the order in which it shows it: what the assistant can do comes first. */
import type { IconName } from '@quenvarlis/design-tokens';

export interface ContextMenuAction {
  readonly type?: 'item';
  readonly id: string;
  readonly label: string;
  readonly icon?: IconName;
  /** Short text at the end of the line. */
  readonly hint?: string;
  readonly shortcut?: string;
  readonly tone?: 'default' | 'primary' | 'danger' | 'ai';
  /** A second line, such as why the action is disabled. */
  readonly reason?: string;
  readonly title?: string;
  readonly disabled?: boolean;
  readonly testId?: string;
  readonly onSelect: () => void;
}

export type ContextMenuItem =
  | ContextMenuAction
  | { readonly type: 'separator'; readonly id?: string }
  | { readonly type: 'header'; readonly id?: string; readonly label: string };

export function orderContextMenuItems(items: readonly ContextMenuItem[]): ContextMenuItem[] {
  const forAssistant = items.filter(isForAssistant);
  const others = withoutLooseSeparators(items.filter((item) => !isForAssistant(item)));
  if (forAssistant.length === 0 || others.length === 0) return [...forAssistant, ...others];
  return [...forAssistant, { type: 'separator', id: 'ai-priority-separator' }, ...others];
}

/** How high the menu will be, for as long as it can't be measured. */
export function estimateContextMenuHeight(
  items: readonly ContextMenuItem[],
  { title, note }: { readonly title?: unknown; readonly note?: unknown } = {},
): number {
  const rows = items.reduce((sum, item) => sum + rowHeight(item), 0);
  return 8 + rows + (title ? 24 : 0) + (note ? 48 : 0);
}

function rowHeight(item: ContextMenuItem): number {
  if (item.type === 'separator') return 9;
  if (item.type === 'header') return 26;
  return item.reason ? 46 : 34;
}

function isForAssistant(item: ContextMenuItem): boolean {
  return item.type !== 'separator' && item.type !== 'header' && item.tone === 'ai';
}

/** A separator stands between two things. */
function withoutLooseSeparators(items: readonly ContextMenuItem[]): ContextMenuItem[] {
  const isSeparator = (item: ContextMenuItem | undefined) => !item || item.type === 'separator';
  const last = items.findLastIndex((item) => !isSeparator(item));
  return items.slice(0, last + 1).filter((item, index) => !isSeparator(item) || !isSeparator(items[index - 1]));
}
