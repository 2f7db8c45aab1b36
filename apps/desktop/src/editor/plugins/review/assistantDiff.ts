/**
 * Reviews a proposed text inside the note: each change is shown where it would come, and lands when the person accepts it.
 * A review begins with a transaction that carries a "set" (`withReviewMeta`).
 */
import { Plugin } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { noteMarkdown } from '../../markdown/note-markdown';
import type { ParseMarkdown } from './proposal-markdown';
import { type AssistantDiffState, REVIEW_KEY } from './review-model';
import { NO_REVIEW, reviewAfter } from './review-state';
import { settleTypedConflicts } from './typed-conflicts';

interface ReviewOptions {
  readonly parseMarkdown: ParseMarkdown;
}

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
      apply: (transaction, state) => reviewAfter(transaction, state, parseMarkdown),
    },
    view: () => ({
      update: (view, before) => {
        if (view.state.doc !== before.doc) settleTypedConflicts(view);
      },
    }),
  });
}
