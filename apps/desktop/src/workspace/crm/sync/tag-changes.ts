/** Tags that were renamed, merged or deleted, on the cards that carry them by their names. */
import { fieldsOf, numberFrom, textOrNull, trimmedText } from '@/domain/unknown-value';

export interface TagChange {
  /** "delete"; anything else renames, or merges into another one. */
  readonly kind: string;
  readonly from: string;
  readonly to?: string;
}

/** The same list where nothing changed. Markers of colours are no tags. */
export function applyTagChanges(tags: readonly string[], changes: readonly TagChange[]): readonly string[] {
  return changes.reduce((current, { kind, from, to }) => {
    const place = current.findIndex((tag) => !tag.startsWith('color:') && formOf(tag) === formOf(from));
    if (place < 0) return current;
    const isThere = (name: string) => current.some((tag, index) => index !== place && formOf(tag) === formOf(name));
    if (kind === 'delete' || (to !== undefined && isThere(to))) return current.toSpliced(place, 1);
    return to === undefined || formOf(to) === formOf(from) ? current : current.with(place, to);
  }, tags);
}

const formOf = (tag: string): string => tag.trim().toLowerCase();

interface TagChangePage {
  /** False when the backend doesn't know all changes any more. */
  readonly complete: boolean;
  readonly changes: readonly TagChange[];
  /** Up to which time on the backend's clock it speaks. */
  readonly at: number;
}

export function readTagChanges(value: unknown): TagChangePage {
  const { complete, changes, at } = fieldsOf(value);
  return {
    complete: complete === true,
    changes: (Array.isArray(changes) ? changes : []).map((change: unknown) => {
      const { kind, from, to } = fieldsOf(change);
      const name = textOrNull(to);
      return { kind: trimmedText(kind), from: trimmedText(from), ...(name !== null && { to: name }) };
    }),
    at: numberFrom(at) ?? 0,
  };
}
