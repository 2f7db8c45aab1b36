/** What Enter does in a task, where that differs from any other list item. */
import { type Command, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { isNode, setAttributes } from '@/text/note-schema/note-types';
import { isTaskItem } from './task-states';

/** A done task is followed by an open one, or gets an open one before it. `split` is what Enter does in a list. */
export function splitIntoOpenTask(split: Command): Command {
  return (state, dispatch, view) => {
    const { selection } = state;
    const { $from, $to } = selection;
    const { content } = $from.parent;
    const isInText = selection instanceof TextSelection && $from.sameParent($to) && isNode($from.parent, 'paragraph');
    const isAtEdge = $from.parentOffset === 0 || $to.parentOffset === content.size;
    if (!isInText || !isAtEdge) return false;

    // Out of an empty line the next task goes to the list around, and takes after the task there.
    const itemDepth = content.size > 0 ? $from.depth - 1 : $from.depth - 3;
    const item = itemDepth > 0 ? $from.node(itemDepth) : null;
    if (!isNode(item, 'list_item') || item.attrs.checked !== true) return false;
    const position = $from.before(itemDepth);
    return split(state, dispatch && ((tr) => dispatch(reopenEmptyTasks(tr, position))), view);
  };
}

/** Reopens the empty ones of the two tasks that a split left, the first at `position`. */
function reopenEmptyTasks(tr: Transaction, position: number): Transaction {
  const second = position + (tr.doc.nodeAt(position)?.nodeSize ?? 0);
  for (const at of [position, second]) {
    const item = tr.doc.nodeAt(at);
    const isEmptyTask = item && isTaskItem(item) && item.firstChild?.content.size === 0;
    if (isEmptyTask) setAttributes(tr, at, 'list_item', { checked: false });
  }
  return tr;
}
