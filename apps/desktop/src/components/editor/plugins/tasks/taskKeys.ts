/** What Enter, Backspace and Tab do in a task, where that differs from any other list item. */
import { joinTextblockBackward } from '@milkdown/kit/prose/commands';
import { liftListItem, sinkListItem } from '@milkdown/kit/prose/schema-list';
import { type Command, type EditorState, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { canJoin } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isTaskItem } from './taskStates';

/** A done task is followed by an open one, or gets an open one before it. `split` is what Enter does in a list. */
export function splitIntoOpenTask(split: Command): Command {
  return (state, dispatch, view) => {
    const { selection } = state;
    const { $from, $to } = selection;
    const { type, content } = $from.parent;
    const isInText = selection instanceof TextSelection && $from.sameParent($to) && type.name === 'paragraph';
    const isAtEdge = $from.parentOffset === 0 || $to.parentOffset === content.size;
    if (!isInText || !isAtEdge) return false;

    // Out of an empty line the next task goes to the list around, and takes after the task there.
    const itemDepth = content.size > 0 ? $from.depth - 1 : $from.depth - 3;
    if (itemDepth < 1 || $from.node(itemDepth).attrs['checked'] !== true) return false;
    const position = $from.before(itemDepth);
    return split(state, dispatch && ((tr) => dispatch(reopenEmptyTasks(tr, position))), view);
  };
}

/** Of the two items that the split left, beginning at `position`. */
function reopenEmptyTasks(tr: Transaction, position: number): Transaction {
  const second = position + (tr.doc.nodeAt(position)?.nodeSize ?? 0);
  for (const at of [position, second]) {
    const item = tr.doc.nodeAt(at);
    if (item && isTaskItem(item) && item.firstChild?.content.size === 0) tr.setNodeAttribute(at, 'checked', false);
  }
  return tr;
}

/** Backspace before a task's first letter: one list further out each time, and a line of plain text at last. */
export const leaveList: Command = (state, dispatch) => {
  return isBehindBox(state) && liftListItem(state.selection.$from.node(-1).type)(state, dispatch);
};

/** A line that left its list, and goes back to the end of the task before, parts the list no longer. */
export const closeList: Command = (state, dispatch) => {
  const { $from, empty } = state.selection;
  if (!empty || $from.depth === 0 || $from.parentOffset > 0) return false;
  const [around, index] = [$from.node(-1), $from.index(-1)];
  const [before, after] = [around.maybeChild(index - 1), around.maybeChild(index + 1)];
  if (!before?.lastChild || !isTaskItem(before.lastChild) || after?.type !== before.type) return false;
  const end = $from.after();
  return joinTextblockBackward(state, (tr) => {
    const seam = tr.mapping.map(end);
    dispatch?.(canJoin(tr.doc, seam) ? tr.join(seam) : tr);
  });
};

/**
 * A phone keyboard presses no Backspace: it asks the browser to delete what stands before the caret. The browser would
 * take the line behind a box out of its place, and nothing would come of it.
 */
export function pressBackspace(view: EditorView, event: InputEvent): boolean {
  if (event.inputType !== 'deleteContentBackward' || view.composing) return false;
  if (!isBehindBox(view.state) && !closeList(view.state)) return false;
  const key = new KeyboardEvent('keydown', { key: 'Backspace' });
  if (view.someProp('handleKeyDown', (handle) => handle(view, key)) !== true) return false;
  event.preventDefault();
  return true;
}

/** Where a task can't be indented any further, Tab would lead out of the note, and the next letters with it. */
export function isTabLost(state: EditorState): boolean {
  return isCursorInTask(state) && !sinkListItem(state.selection.$from.node(-1).type)(state);
}

function isBehindBox(state: EditorState): boolean {
  const { $from } = state.selection;
  return isCursorInTask(state) && $from.parentOffset === 0 && $from.index(-1) === 0;
}

function isCursorInTask({ selection }: EditorState): boolean {
  const { $from, empty } = selection;
  return empty && $from.depth > 1 && isTaskItem($from.node(-1));
}
