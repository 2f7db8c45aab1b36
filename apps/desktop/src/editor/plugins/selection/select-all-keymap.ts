/** The keys that select the whole note or lead to its start, before a plugin behind it can take them for its own block. */
import { selectAll } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, Plugin, PluginKey, Selection, TextSelection } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { editorKeymapKey } from '@/foundation/shortcuts/bindings';

/** The framework takes back a caret that the browser puts there right after the note got the focus. */
const toStart: Command = ({ doc, tr }, dispatch) => {
  const start = Selection.atStart(doc);
  if (!(start instanceof TextSelection)) return false;
  dispatch?.(tr.setSelection(start).scrollIntoView());
  return true;
};

export const selectAllKeymapPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-select-all-keymap'),
      props: {
        handleKeyDown: keydownHandler({ [editorKeymapKey('editor.selectAll')]: selectAll, 'Ctrl-Home': toStart }),
      },
    }),
);
