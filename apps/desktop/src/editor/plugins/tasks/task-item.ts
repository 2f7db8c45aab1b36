/** Tasks: list items with a box that ticks them. */
import { commandsCtx } from '@milkdown/kit/core';
import { splitListItemCommand } from '@milkdown/kit/preset/commonmark';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { effectiveBindings, isWritingKey, matchesAnyShortcut } from '@/foundation/shortcuts/bindings';
import { splitIntoOpenTask } from './split-into-open-task';
import { showTaskAccess } from './task-access';
import { isTick, toggleSelectedTasks } from './task-states';
import { listItemView } from './task-view';

/** The state tells whether the last change was a tick, or took one back. */
const KEY = new PluginKey<boolean>('qv-task-item');

export const taskItemPlugin = $prose((ctx) => {
  const split: Command = (...given) => ctx.get(commandsCtx).get(splitListItemCommand.key)()(...given);
  const handleEnter = keydownHandler({ Enter: splitIntoOpenTask(split) });
  return new Plugin<boolean>({
    key: KEY,
    state: { init: () => false, apply: isTick },
    view: () => ({ update: showTaskAccess }),
    props: {
      nodeViews: { list_item: listItemView },
      // Who takes back a tick wants to see that box, wherever the caret is.
      handleScrollToSelection: ({ state }) => KEY.getState(state) === true,
      handleKeyDown: (view, event) => {
        if (view.composing || isWritingKey(event)) return false;
        if (matchesAnyShortcut(event, effectiveBindings('editor.toggleTask'))) return toggleSelectedTasks(view);
        return handleEnter(view, event);
      },
    },
  });
});
