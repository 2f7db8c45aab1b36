/**
 * A format that is switched in the middle of a composed word holds from there on: the word is taken as it stands, and a new
 * one begins.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { endComposition } from '../../document/changes';
import { watchComposition } from '../../document/composition-watch';

export const formatWhileComposingPlugin = $prose(() => {
  const composition = watchComposition();
  return new Plugin({
    key: new PluginKey('qv-format-while-composing'),
    props: { handleDOMEvents: composition.handlers },
    view: () => ({
      update: (view, before) => {
        const { doc, storedMarks } = view.state;
        const isSwitched = storedMarks !== null && storedMarks !== before.storedMarks && doc === before.doc;
        if (composition.isOn() && isSwitched) endComposition(view);
      },
    }),
  });
});
