/** Backspace and Tab in lists: they lead out of a list step by step, and never out of the note. */
import { chainCommands, joinTextblockBackward } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { liftListItem, sinkListItem } from '@milkdown/kit/prose/schema-list';
import { type Command, type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { canJoin } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isListItem } from '../../schema/lists';

export const listKeymapPlugin = $prose(() => {
  const handleKeys = keydownHandler({ Backspace: chainCommands(leaveList, closeList), Tab: isTabLost });
  return new Plugin({
    key: new PluginKey('qv-list-keymap'),
    props: {
      handleKeyDown: (view, event) => !view.composing && handleKeys(view, event),
      handleDOMEvents: { beforeinput: pressBackspace },
    },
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

/**
 * A phone keyboard presses no Backspace: it asks the browser to delete what stands before the caret. The browser would
 * take the line behind a box or a bullet out of its place, and nothing would come of it.
 */
function pressBackspace(view: EditorView, event: InputEvent): boolean {
  if (event.inputType !== 'deleteContentBackward' || view.composing) return false;
  if (!isAtItemStart(view.state) && !closeList(view.state)) return false;
  const key = new KeyboardEvent('keydown', { key: 'Backspace' });
  if (view.someProp('handleKeyDown', (handle) => handle(view, key)) !== true) return false;
  event.preventDefault();
  return true;
}

/** Where an item can't be indented any further, Tab would lead out of the note, and the next letters with it. */
function isTabLost(state: EditorState): boolean {
  return isCursorInItem(state) && !sinkListItem(state.selection.$from.node(-1).type)(state);
}

function isAtItemStart(state: EditorState): boolean {
  const { $from } = state.selection;
  return isCursorInItem(state) && $from.parentOffset === 0 && $from.index(-1) === 0;
}

function isCursorInItem({ selection }: EditorState): boolean {
  const { $from, empty } = selection;
  return empty && $from.depth > 1 && isListItem($from.node(-1));
}
