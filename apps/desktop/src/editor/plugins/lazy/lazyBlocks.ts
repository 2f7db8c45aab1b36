/** Long notes lay out and paint only what is near the screen. */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { gatherRuns } from './blockRuns';

/** Fewer blocks are laid out as fast as they are. */
const LONG_NOTE_BLOCKS = 100;

export const lazyBlocksPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-lazy-blocks'),
      view: ({ dom }) => {
        let runs: ReturnType<typeof gatherRuns> | null = null;
        const update = () => {
          if (!runs && dom.childElementCount >= LONG_NOTE_BLOCKS) runs = gatherRuns(dom);
          runs?.update();
        };
        update();
        return { update, destroy: () => runs?.stop() };
      },
    }),
);
