/** The changes between a text and its proposed correction, each of which a person can take or leave by itself. */
import { diffWords } from '@/domain/text-compare/text-diff';

interface EditorialHunk {
  readonly id: string;
  readonly originalFrom: number;
  readonly originalTo: number;
  readonly originalText: string;
  readonly proposedText: string;
}

interface InnerChange {
  /** Neither shown nor counted. */
  readonly silent?: boolean;
}

interface Change extends InnerChange {
  readonly innerChanges?: readonly InnerChange[];
}

export function editorialHunks(current: string, proposed: string): EditorialHunk[] {
  return diffWords(current, proposed)
    .filter(({ group }, index, changes) => group !== changes[index - 1]?.group)
    .map(({ hunkStart, hunkEnd, hunkReplace }, index) => ({
      id: `editorial-hunk-${index + 1}`,
      originalFrom: hunkStart,
      originalTo: hunkEnd,
      originalText: current.slice(hunkStart, hunkEnd),
      proposedText: hunkReplace,
    }));
}

export function isVisibleChange({ silent }: InnerChange): boolean {
  return silent !== true;
}

/** Whether anything of a change is shown: what stands inside it decides, if anything does. */
export function hasVisibleChange(change: Change): boolean {
  const { innerChanges = [] } = change;
  return innerChanges.length > 0 ? innerChanges.some(isVisibleChange) : isVisibleChange(change);
}
