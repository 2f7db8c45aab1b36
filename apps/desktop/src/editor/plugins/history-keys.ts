/**
 * The keys for undo and redo. They are taken also when nothing is left to do, for Chromium would undo what it knows of the
 * page. Each line is a step.
 */
import { closeHistory, redo, undo } from '@milkdown/kit/prose/history';
import { type Command, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { shortcutHandler } from './shortcut-handler';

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

export const handleHistoryKeys = shortcutHandler({ 'editor.undo': taken(undo), 'editor.redo': taken(redo) });

function taken(command: Command): Command {
  return (state, dispatch, view) => {
    command(state, dispatch, view);
    return true;
  };
}
