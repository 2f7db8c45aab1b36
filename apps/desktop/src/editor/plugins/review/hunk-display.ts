/** How a proposed change is shown: word by word in its place, as a new block, or as two versions beside each other. */
import type { Node } from '@milkdown/kit/prose/model';
import { textOfPassage } from './passage';
import type { ReviewHunk } from './review-model';

export type HunkDisplay = 'text' | 'block' | 'structural';

const STRUCTURAL_CHANGES: ReadonlySet<string> = new Set(['rewrite', 'move', 'consolidate', 'split', 'delete']);
/** A heading, a list, a quote or a row of a table, at the start of a line. */
const BLOCK_SYNTAX = /^(?:[^\S\n]*(?:#{1,6}\s|[-*+]\s|\d{1,3}[.)]\s|>\s)|[^|\n]*\|[^|\n]*\|)/m;
const LONGEST_INLINE_TEXT = 600;

export function hunkDisplay(document: Node, hunk: ReviewHunk): HunkDisplay {
  const { newText, reviewGroup } = hunk;
  const isStructured = BLOCK_SYNTAX.test(newText) || newText.includes('\n\n');
  if (!isStructured && !STRUCTURAL_CHANGES.has(reviewGroup?.changeType ?? '')) return 'text';
  if (hunk.conflict || hunk.replacement) return 'structural';

  const oldText = textOfPassage(document, hunk);
  if (oldText === null) return 'structural';
  if (oldText.trim() !== '') {
    const isLong = oldText.includes('\n') || oldText.length > LONGEST_INLINE_TEXT;
    return isStructured || isLong ? 'structural' : 'text';
  }
  if (newText.trim() === '') return 'structural';
  return BLOCK_SYNTAX.test(newText) || newText.includes('\n') ? 'block' : 'text';
}
