/**
 * The keys for undo and redo. They are taken also when nothing is left to do: a redo that isn't taken is looked up again
 * without Shift, where it finds undo, and at last the browser would undo what it knows of the page. Each line is a step.
 */
import { closeHistory, redo, undo } from '@milkdown/kit/prose/history';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { editorKeymapKeys } from '@/foundation/shortcuts/bindings';

export const historyKeysPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-history-keys'),
      props: {
        handleKeyDown: (view, event) => {
          if (event.key === 'Enter') view.dispatch(closeHistory(view.state.tr));
          return handleHistoryKeys(view, event);
        },
      },
    }),
);

export const handleHistoryKeys = keydownHandler(
  Object.fromEntries([
    ...editorKeymapKeys('editor.undo').map((key) => [key, taken(undo)]),
    ...editorKeymapKeys('editor.redo').map((key) => [key, taken(redo)]),
  ]),
);

function taken(command: Command): Command {
  return (state, dispatch, view) => {
    command(state, dispatch, view);
    return true;
  };
}
