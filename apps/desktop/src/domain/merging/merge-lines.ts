/**
 * Joins two texts that grew out of one: lines that only one of them changed come as they are, and only where both wrote in the same lines
 * these are compared by words. So a change of every line costs little.
 */
import { commonAdditions, type Compared, withAdditions } from './common-additions';
import { compareLines, type LineChange } from './line-changes';
import { mergeWords } from './merge-words';
import { type Line, textOfLines } from './text-lines';
import { isWord } from './word-changes';

export type MergeStretch = (base: string, theirs: string, ours: string, above: string) => string | null;

/** Null where `merge`, which gets each stretch that both changed, can't join it. */
export function mergeLines(
  before: readonly Line[],
  theirs: readonly Line[],
  ours: readonly Line[],
  merge: MergeStretch = mergeWords,
): string | null {
  const [inTheirs, inOurs] = [theirs, ours].map((lines) => ({
    items: lines.map(({ text }) => text),
    pairs: compareLines(before, lines).pairs,
  })) as unknown as readonly [Compared, Compared];
  const additions = commonAdditions(inTheirs, inOurs, (common) => common.flat().some(isWord));
  const base = withAdditions(before, theirs, additions);
  const sides = [theirs, ours].map((lines) => ({ lines, changes: compareLines(base, lines).changes }));
  const parts: string[] = [];
  let place = 0;
  for (const stretch of stretchesOf(sides.map(({ changes }) => changes))) {
    const { from, to } = stretch;
    const old = textOfLines(base.slice(from, to));
    const texts = sides.map(({ lines }, side) => {
      const own = stretch.changes[side] ?? [];
      const [first, last] = [own[0], own.at(-1)];
      if (!first || !last) return old;
      return textOfLines(lines.slice(first.start - (first.from - from), last.end + (to - last.to)));
    });
    const [their = old, own = old] = texts;
    const above = base[from - 1];
    const text =
      their === own || their === old
        ? own
        : own === old
          ? their
          : merge(old, their, own, above ? above.text + above.breaks : '');
    if (text === null) return null;
    parts.push(textOfLines(base.slice(place, from)), text);
    place = to;
  }
  return parts.join('') + textOfLines(base.slice(place));
}

interface Stretch {
  readonly from: number;
  readonly to: number;
  /** Of each side. */
  readonly changes: readonly (readonly LineChange[])[];
}

/** Changes that touch the same lines, or the same place between two lines, belong together. */
function stretchesOf(sides: readonly (readonly LineChange[])[]): Stretch[] {
  const all = sides
    .flatMap((changes, side) => changes.map((change) => ({ change, side })))
    .toSorted((one, other) => one.change.from - other.change.from || one.change.to - other.change.to);
  const stretches: { from: number; to: number; changes: LineChange[][] }[] = [];
  for (const { change, side } of all) {
    const { from, to } = change;
    let last = stretches.at(-1);
    const isWithin = last && (from < last.to || (from === last.to && (from === to || last.from === last.to)));
    if (!last || !isWithin) {
      last = { from, to, changes: sides.map(() => []) };
      stretches.push(last);
    }
    last.to = Math.max(last.to, to);
    last.changes[side]?.push(change);
  }
  return stretches;
}
