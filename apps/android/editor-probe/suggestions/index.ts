/** Shows buttons below a suggestion, because a phone has no Tab key. They are loaded with the first one. */
import { Plugin } from '@milkdown/kit/prose/state';
import { shownSuggestion } from '@/editor/plugins/autocomplete/ghost-text-state';
import { reportEditorError } from '../bridge/events';
import type { AcceptBar } from './accept-bar';

export function suggestionBarPlugin(): Plugin {
  return new Plugin({
    view(view) {
      let bar: AcceptBar | undefined;
      let isWanted = false;
      const remove = () => {
        isWanted = false;
        bar?.remove();
        bar = undefined;
      };
      const show = async () => {
        const { showAcceptBar } = await import('./accept-bar');
        if (isWanted) bar ??= showAcceptBar(view);
      };
      return {
        update() {
          if (!view.editable || !shownSuggestion(view.state)) return remove();
          isWanted = true;
          if (bar) bar.place();
          else show().catch(reportEditorError);
        },
        destroy: remove,
      };
    },
  });
}
