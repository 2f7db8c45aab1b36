/** Long notes lay out and paint only what is near the screen. */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { gatherRuns } from './blockRuns';

/** Fewer blocks are laid out as fast as they are. */
const LONG_NOTE_BLOCKS = 100;

export const lazyBlocksPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-lazy-blocks'),
      view: (view) => {
        const { dom } = view;
        let runs: ReturnType<typeof gatherRuns> | null = null;
        const update = () => {
          if (!runs && dom.childElementCount >= LONG_NOTE_BLOCKS) runs = gatherRuns(dom);
          runs?.update();
        };
        update();
        const stopPreparing = prepareSelection(view, () => runs?.gatherChanged());
        const destroy = () => {
          stopPreparing();
          runs?.stop();
        };
        return { update, destroy };
      },
    }),
);

/**
 * Calls `prepare` after the blocks changed and before the caret moves: there the view asks whether it has the focus. The
 * browser takes long to put a caret into blocks that no run shows yet. Answers how to stop it.
 */
function prepareSelection(view: EditorView, prepare: () => void): () => void {
  const { hasFocus } = view;
  view.hasFocus = () => {
    prepare();
    return hasFocus.call(view);
  };
  return () => void (view.hasFocus = hasFocus);
}
