/** Brings what a person changed in a list on this device to what their other devices made of it meanwhile. */
import { isRecord } from '@/domain/unknown-value';

export interface Identified {
  readonly id: string;
  /** Its place, where the list has one of its own. It changes with every item before it, so it says nothing of the item. */
  readonly order?: number;
}

/**
 * `known` is the list when this device and the cloud last agreed. What either side added since stays, what either deleted goes, and
 * of an item that both changed this device's counts. Without a `copy` in the cloud, this device's list is all there is.
 */
export function mergeWithCopy(
  known: readonly Identified[],
  ours: readonly Identified[],
  copy: unknown,
): readonly unknown[] {
  if (!Array.isArray(copy)) return ours;
  const theirs = new Map(copy.filter(isRecord).map((item) => [item['id'], item]));
  const before = new Map(known.map((item) => [item.id, contentOf(item)]));
  const kept = ours.flatMap((item): readonly unknown[] => {
    if (before.get(item.id) !== contentOf(item)) return [item];
    const left = theirs.get(item.id);
    return left ? [{ ...left, ...(item.order !== undefined && { order: item.order }) }] : [];
  });
  const isTheirs = (id: unknown) => !before.has(String(id)) && !ours.some((item) => item.id === id);
  return [...kept, ...[...theirs].flatMap(([id, item]) => (isTheirs(id) ? [item] : []))];
}

function contentOf({ order: _order, ...content }: Identified): string {
  return JSON.stringify(content);
}
