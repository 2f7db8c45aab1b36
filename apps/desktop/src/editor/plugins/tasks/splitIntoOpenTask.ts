/** What Enter does in a task, where that differs from any other list item. */
import { type Command, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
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
