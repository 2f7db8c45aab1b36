/** The key that selects the whole note, before a plugin behind it can take it for its own block. */
import { selectAll } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { editorKeymapKey } from '@/foundation/shortcuts/bindings';

export const selectAllKeymapPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-select-all-keymap'),
      props: { handleKeyDown: keydownHandler({ [editorKeymapKey('editor.selectAll')]: selectAll }) },
    }),
);
