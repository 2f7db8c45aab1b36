/** Says in numbers what kind of change a proposal makes, and how its new text begins. */
import type { Node } from '@milkdown/kit/prose/model';
import { wholeCharacters } from '@/domain/whole-characters';
import { hasVisibleChange } from '@/text/spellcheck/editorial-hunks';
import { visibleChangesOf } from '../hunk-groups';
import { textOfPassage } from '../passage';
import type { ReviewHunk, ReviewInnerChange } from '../review-model';

export interface ReviewShape {
  readonly added: number;
  readonly removed: number;
  readonly replaced: number;
  /** How many paragraphs come with what is added. */
  readonly paragraphs: number;
  /** Only amounts, dates and the like are replaced. */
  readonly figures: boolean;
  readonly excerpt: string;
}

const FIGURES = /^[\s.,:%$€£+\-−/]*\d[\s\d.,:%$€£+\-−/]*$/;
const LONGEST_EXCERPT = 90;
/** More of a text isn't looked through for its excerpt. */
const LONGEST_READ = 2_000;

const shapes = new WeakMap<readonly ReviewHunk[], ReviewShape>();

/** Worked out once: a change whose passage is written in becomes another one. */
export function shapeOf(hunks: readonly ReviewHunk[], document: Node): ReviewShape {
  const shape = shapes.get(hunks) ?? summarizeReviewShape(hunks, document);
  shapes.set(hunks, shape);
  return shape;
}

/** For the same changes at other places. */
export function keepShape(before: readonly ReviewHunk[], now: readonly ReviewHunk[]): void {
  const known = shapes.get(before);
  if (known) shapes.set(now, known);
}

export function summarizeReviewShape(hunks: readonly ReviewHunk[], document: Node): ReviewShape {
  let [added, removed, replaced, paragraphs] = [0, 0, 0, 0];
  let onlyFigures = true;
  let excerpt = '';
  for (const change of visibleChanges(hunks)) {
    const { newText } = change;
    const oldText = textOfPassage(document, change);
    const isNew = newText.trim() !== '';
    if (excerpt === '' && isNew) excerpt = excerptOf(newText);
    if (oldText?.trim() === '') {
      if (isNew) added += 1;
      if (newText.includes('\n')) paragraphs += newText.split(/\n{2,}/).filter((part) => part.trim() !== '').length;
    } else if (isNew) {
      replaced += 1;
      onlyFigures &&= oldText !== null && FIGURES.test(oldText) && FIGURES.test(newText);
    } else {
      removed += 1;
    }
  }
  return { added, removed, replaced, paragraphs, figures: replaced > 0 && onlyFigures, excerpt };
}

export function visibleChanges(hunks: readonly ReviewHunk[]): ReviewInnerChange[] {
  return hunks.filter(hasVisibleChange).flatMap(visibleChangesOf);
}

/** The beginning of a text without its signs of Markdown. */
export function excerptOf(markdown: string): string {
  const text = markdown
    .slice(0, LONGEST_READ)
    .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^\s*(?:#{1,6}\s|[-*+]\s|\d{1,3}[.)]\s|>\s?)+/gm, '')
    .replace(/[*_`~]/g, '');
  return shortened(text);
}

/** The words in one line, cut if they are long. */
export function shortened(words: string): string {
  const text = words.slice(0, LONGEST_READ).replace(/\s+/g, ' ').trim();
  return text.length <= LONGEST_EXCERPT ? text : `${wholeCharacters(text.slice(0, LONGEST_EXCERPT - 1)).trimEnd()}…`;
}
