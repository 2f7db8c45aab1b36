/**
 * Reviews a proposed text inside the note: each change is shown where it would come, and lands when the person accepts it.
 * A review begins with a transaction that carries a "set" (`withReviewMeta`).
 */
import { Plugin } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { noteMarkdown } from '../../../markdown/note-markdown';
import { blockAutocompleteWhile } from '../../autocomplete/autocomplete-blockers';
import type { ParseMarkdown } from '../landing/proposal-markdown';
import { type AssistantDiffState, pendingReviewCount, REVIEW_KEY } from '../review-model';
import { NO_REVIEW, reviewAfter } from '../review-state';
import { keepShown, reviewProps, showReview } from './review-display';
import { settleTypedConflicts } from '../typed-conflicts';

interface ReviewOptions {
  readonly parseMarkdown: ParseMarkdown;
}

blockAutocompleteWhile((state) => pendingReviewCount(state) > 0);

export const assistantDiffPlugin = $prose((ctx) => {
  const markdown = noteMarkdown(ctx);
  return createAssistantDiffPlugin({ parseMarkdown: (text) => markdown.read(text, 'insertion') });
});

export function createAssistantDiffPlugin({ parseMarkdown }: ReviewOptions): Plugin<AssistantDiffState> {
  return new Plugin<AssistantDiffState>({
    key: REVIEW_KEY,
    parseMarkdown,
    state: {
      init: () => NO_REVIEW,
      apply: (transaction, state) => {
        const next = reviewAfter(transaction, state, parseMarkdown);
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
