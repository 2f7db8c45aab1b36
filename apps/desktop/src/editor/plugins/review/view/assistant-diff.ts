/**
 * Reviews a proposed text inside the note: each change is shown where it would come, and lands when the person accepts it.
 * A review begins with a transaction that carries a "set" (`withReviewMeta`).
 */
import { Plugin } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { noteMarkdown } from '../../../markdown/note-markdown';
import { blockAutocompleteWhile } from '../../autocomplete/autocomplete-blockers';
import type { ReviewMarkdown } from '../landing/proposal-markdown';
import { type AssistantDiffState, pendingReviewCount, REVIEW_KEY } from '../review-model';
import { NO_REVIEW, reviewAfter } from '../review-state';
import { keepShown, reviewProps, showReview } from './review-display';
import { settleTypedConflicts } from '../typed-conflicts';

blockAutocompleteWhile((state) => pendingReviewCount(state) > 0);

export const assistantDiffPlugin = $prose((ctx) => {
  const markdown = noteMarkdown(ctx);
  return createAssistantDiffPlugin({
    parseMarkdown: (text) => markdown.read(text, 'insertion'),
    writeMarkdown: markdown.writeAfresh,
    writeNote: markdown.write,
  });
});

export function createAssistantDiffPlugin(markdown: ReviewMarkdown): Plugin<AssistantDiffState> {
  return new Plugin<AssistantDiffState>({
    key: REVIEW_KEY,
    markdown,
    state: {
      init: () => NO_REVIEW,
      apply: (transaction, state) => {
        const next = reviewAfter(transaction, state, markdown.parseMarkdown);
        keepShown(transaction, state, next);
        return next;
      },
    },
    props: reviewProps,
    view: (editor) => {
      const shown = showReview(editor);
      return {
        update: (view, before) => {
          if (view.state.doc !== before.doc) settleTypedConflicts(view);
          shown.update(before);
        },
        destroy: shown.destroy,
      };
    },
  });
}
