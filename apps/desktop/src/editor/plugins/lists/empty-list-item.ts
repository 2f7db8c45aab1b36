/** Backspace takes an empty list item away: the one with the caret, which goes back to where it came from, or the one above. */
import { chainCommands } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, Plugin, PluginKey, Selection } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isTypingArea } from '../../markdown/empty-lines';
import { isListItem } from '../../schema/lists';

export const emptyListItemPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-empty-list-item'),
      props: { handleKeyDown: keydownHandler({ Backspace: chainCommands(removeEmptyItem, removeItemAbove) }) },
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

/** The item stays in its list, as a line of text stays what it is below an empty one. */
const removeItemAbove: Command = ({ selection, tr }, dispatch) => {
  const { $from, empty } = selection;
  if (!empty || $from.depth < 3 || $from.parentOffset > 0 || $from.index(-1) > 0) return false;
  const above = isListItem($from.node(-1)) ? tr.doc.resolve($from.before(-1)).nodeBefore : null;
  if (!above || above.childCount > 1 || !isTypingArea(above.firstChild) || isTypingArea($from.parent)) return false;
  dispatch?.(tr.delete($from.before(-1) - above.nodeSize, $from.before(-1)).scrollIntoView());
  return true;
};
