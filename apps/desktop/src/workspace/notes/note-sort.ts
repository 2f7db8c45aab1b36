/** The orders in which a list of notes can stand, each in the direction that people expect of it. */
import type { DocumentRow } from './rows/document-row';

export const NOTE_SORTS = ['updated', 'created', 'alpha', 'viewed', 'opened'] as const;
export type NoteSort = (typeof NOTE_SORTS)[number];

type Compare = (a: DocumentRow, b: DocumentRow) => number;

/** The order of the list of notes. `openedRank` has the notes opened on this device by id, the last one highest. */
export function noteSortComparator(sort: string, openedRank: ReadonlyMap<string, number> = new Map()): Compare {
  const rankOf = ({ id }: DocumentRow) => openedRank.get(id) ?? -1;
  switch (sort) {
    case 'opened':
      return (a, b) => rankOf(b) - rankOf(a) || byUpdate(a, b);
    case 'alpha':
      return (a, b) => titles.compare(a.title, b.title);
    case 'created':
      return (a, b) => newestFirst(a.created_at, b.created_at);
    case 'viewed':
      return (a, b) => newestFirst(a.last_viewed_at ?? '', b.last_viewed_at ?? '') || byUpdate(a, b);
    default:
      return byUpdate;
  }
}

/** Ignores case and accents. */
const titles = new Intl.Collator(undefined, { sensitivity: 'base' });

const byUpdate: Compare = (a, b) => newestFirst(a.updated_at, b.updated_at);

/** For ISO dates, whose texts stand in the order of their times. */
export function newestFirst(a: string, b: string): number {
  if (a === b) return 0;
  return a > b ? -1 : 1;
}
