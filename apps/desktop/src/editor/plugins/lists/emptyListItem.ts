/** Backspace in a list item that was just begun takes it away again, and the caret goes back to where it came from. */
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, Plugin, PluginKey, Selection } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isTypingArea } from '../../markdown/empty-lines';
import { isListItem } from '../../schema/lists';

export const emptyListItemPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-empty-list-item'),
      props: { handleKeyDown: keydownHandler({ Backspace: removeEmptyItem }) },
    }),
);

/** The first item is left to the framework, which lifts it out of its list. */
const removeEmptyItem: Command = ({ selection, tr }, dispatch) => {
  const { $from, empty } = selection;
  if (!empty || $from.depth < 3 || !isTypingArea($from.parent)) return false;
  const item = $from.node(-1);
  if (!isListItem(item) || item.childCount > 1 || $from.index(-2) === 0) return false;
  const start = $from.before(-1);
  tr.delete(start, $from.after(-1));
  dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(start), -1)).scrollIntoView());
  return true;
};
