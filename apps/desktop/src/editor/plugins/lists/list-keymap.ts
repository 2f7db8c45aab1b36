/** Backspace in lists leads out of them step by step. */
import { chainCommands, joinTextblockBackward } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { liftListItem } from '@milkdown/kit/prose/schema-list';
import { type Command, type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { canJoin } from '@milkdown/kit/prose/transform';
import { $prose } from '@milkdown/kit/utils';
import { isListItem } from '../../schema/lists';

export const listKeymapPlugin = $prose(() => {
  const handleKeys = keydownHandler({ Backspace: chainCommands(leaveList, closeList) });
  return new Plugin({
    key: new PluginKey('qv-list-keymap'),
    props: { handleKeyDown: (view, event) => !view.composing && handleKeys(view, event) },
  });
});

/** Backspace before an item's first letter: one list further out each time, and a line of plain text at last. */
const leaveList: Command = (state, dispatch) => {
  return isAtItemStart(state) && liftListItem(state.selection.$from.node(-1).type)(state, dispatch);
};

/** A line that left its list, and goes back to the end of the item before, parts the list no longer. */
const closeList: Command = (state, dispatch) => {
  const { $from, empty } = state.selection;
  if (!empty || $from.depth === 0 || $from.parentOffset > 0) return false;
  const [around, index] = [$from.node(-1), $from.index(-1)];
  const [before, after] = [around.maybeChild(index - 1), around.maybeChild(index + 1)];
  if (!before?.lastChild || !isListItem(before.lastChild) || after?.type !== before.type) return false;
  const end = $from.after();
  return joinTextblockBackward(state, (tr) => {
    const seam = tr.mapping.map(end);
    dispatch?.(canJoin(tr.doc, seam) ? tr.join(seam) : tr);
  });
};

function isAtItemStart({ selection }: EditorState): boolean {
  const { $from, empty } = selection;
  const isInItem = empty && $from.depth > 1 && isListItem($from.node(-1));
  return isInItem && $from.parentOffset === 0 && $from.index(-1) === 0;
}
