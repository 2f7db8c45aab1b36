/**
 * What this window did to notes while a list of them was on its way. The list can't know of it yet: without this a new note
 * would vanish for a while, and one that was archived come back.
 */
import type { DocumentRow } from './rows/document-row';

type Rows = readonly DocumentRow[];

interface Change {
  readonly kind: 'made' | 'saved' | 'leaving' | 'gone';
  readonly time: number;
}

let time = 0;
const changes = new Map<string, Change>();

/** "leaving" while the backend is still asked to take the note out of the lists. */
export function noteChanged(id: string, kind: Change['kind']): void {
  const before = changes.get(id)?.kind;
  // The last save may come after the note was taken out of the lists, and doesn't bring it back.
  if (kind === 'saved' && (before === 'leaving' || before === 'gone')) return;
  time += 1;
  changes.set(id, { kind: kind === 'saved' && before === 'made' ? 'made' : kind, time });
}

/** For a note that stays in the lists after all, or is back there. */
export function forgetChange(id: string): void {
  changes.delete(id);
}

export function forgetChanges(): void {
  changes.clear();
}

/** True for a note that this window has taken out of the lists, or is about to. */
export function hasLeftHere(id: string): boolean {
  return ['leaving', 'gone'].includes(changes.get(id)?.kind ?? '');
}

export function withoutLeaving(rows: Rows): Rows {
  return changes.size === 0 ? rows : rows.filter(({ id }) => changes.get(id)?.kind !== 'leaving');
}

/** To be called when a list is asked for. Gives what brings its rows up to date with those that are shown. */
export function followLocalChanges(): (shown: Rows, fetched: Rows) => Rows {
  const begun = time;
  return (shown, fetched) => {
    if (changes.size === 0) return fetched;
    const changeOf = ({ id }: DocumentRow) => {
      const change = changes.get(id);
      return change && (change.kind === 'leaving' || change.time > begun) ? change.kind : undefined;
    };
    const newer = new Map(shown.filter((row) => changeOf(row)).map((row) => [row.id, row]));
    const listed = new Set(fetched.map(({ id }) => id));
    const made = shown.filter((row) => changeOf(row) === 'made' && !listed.has(row.id));
    const rest = fetched.filter((row) => !['leaving', 'gone'].includes(changeOf(row) ?? ''));
    return [...made, ...rest.map((row) => newer.get(row.id) ?? row)];
  };
}
