/**
 * A format that is switched in the middle of a composed word holds from there on: the word is taken as it stands, and a new
 * one begins.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { endComposition } from '../../document/changes';

export const formatWhileComposingPlugin = $prose(() => {
  // The view's own flag is off again by the time that it tells of the format.
  let isComposing = false;
  return new Plugin({
    key: new PluginKey('qv-format-while-composing'),
    props: {
      handleDOMEvents: {
        compositionupdate: () => {
          isComposing = true;
          return false;
        },
        compositionend: () => {
          isComposing = false;
          return false;
        },
      },
    },
    view: () => ({
      update: (view, before) => {
        const { doc, storedMarks } = view.state;
        const isSwitched = storedMarks !== null && storedMarks !== before.storedMarks && doc === before.doc;
        if (isComposing && isSwitched) endComposition(view);
      },
    }),
  });
});
