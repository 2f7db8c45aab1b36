/** What a review comes down to in texts, so that it can be proposed anew for a note that was closed meanwhile. */
import type { EditorState } from '@milkdown/kit/prose/state';
import { reviewMarkdownOf } from './landing/proposal-markdown';
import { writeHunks } from './landing/write-hunks';
import { pendingReviewCount, reviewStateOf } from './review-model';

interface TextsOfReview {
  /** The body of the note as it is. */
  readonly original: string;
  /** The same with all that is still proposed, save where the person wrote something else. */
  readonly working: string;
}

/** Null where nothing waits for the person. */
export function textsOfReview(state: EditorState): TextsOfReview | null {
  const markdown = reviewMarkdownOf(state);
  const review = reviewStateOf(state);
  if (!markdown || !review || pendingReviewCount(state) === 0) return null;
  const { tr } = state;
  const open = review.hunks.filter(({ conflict, applyBlocked }) => !conflict && !applyBlocked);
  writeHunks(tr, open, markdown.parseMarkdown);
  return { original: markdown.writeNote(state.doc), working: markdown.writeNote(tr.doc) };
}
