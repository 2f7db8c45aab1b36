/** Shows buttons below a suggestion, because a phone has no Tab key. They are loaded with the first one. */
import { Plugin } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { shownSuggestion } from '@/editor/plugins/autocomplete/ghostTextState';
import { reportEditorError } from '../bridge/events';

export function suggestionBarPlugin(): Plugin {
  return new Plugin({
    view(view) {
      let hide: (() => void) | undefined;
      let wanted = false;
      const update = () => {
        const isWanted = view.editable && shownSuggestion(view.state) !== null;
        if (isWanted === wanted && !isWanted) return;
        wanted = isWanted;
        hide?.();
        hide = undefined;
        if (isWanted) show(view).catch(reportEditorError);
      };
      const show = async (shownIn: EditorView) => {
        const { showAcceptBar } = await import('./accept-bar');
        if (wanted) hide ??= showAcceptBar(shownIn);
      };
      return {
        update,
        destroy() {
          wanted = false;
          hide?.();
        },
      };
    },
  });
}
