/** Which list items are tasks, and ticking them. The note keeps its scroll position: a person ticks what they look at. */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { AttrStep, ReplaceStep, type Step } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { PRESERVE_SCROLL_META } from '@/domain/transaction-meta';
import { attributesOf, isNode, type NoteNode, setAttributes } from '@/text/note-schema/note-types';
import { isListItem } from '../../schema/lists';
import { canToggleTasks } from './task-access';

/** An item that begins with something else than a line of text has no place for a box. */
export function isTaskItem(node: Node): node is NoteNode<'list_item'> {
  return hasTaskState(node) && isNode(node.firstChild, 'paragraph');
}

export function toggleTask(view: EditorView, position: number | undefined): void {
  const item = position === undefined ? null : view.state.doc.nodeAt(position);
  if (position === undefined || !item || !hasTaskState(item) || !canToggleTasks(view)) return;
  setTaskStates(view, [position], item.attrs.checked !== true);
}

/** All selected tasks get the same state, the opposite of the first one's. Answers false when there was nothing to toggle. */
export function toggleSelectedTasks(view: EditorView): boolean {
  const { doc, selection } = view.state;
  const tasks = new Map<number, NoteNode<'list_item'>>();
  doc.nodesBetween(selection.from, selection.to, (node, position, parent) => {
    if (!isNode(node, 'paragraph')) return true;
    if (parent && isTaskItem(parent)) tasks.set(doc.resolve(position).before(), parent);
    return false;
  });
  const [first] = tasks.values();
  if (!first || !canToggleTasks(view)) return false;
  setTaskStates(view, [...tasks.keys()], first.attrs.checked !== true);
  return true;
}

function setTaskStates(view: EditorView, positions: readonly number[], isDone: boolean): void {
  const { tr } = view.state;
  for (const position of positions) {
    const item = tr.doc.nodeAt(position);
    if (item && attributesOf(item, 'list_item').checked !== isDone) {
      setAttributes(tr, position, 'list_item', { checked: isDone });
    }
  }
  if (tr.docChanged) view.dispatch(tr.setMeta(PRESERVE_SCROLL_META, true));
}

/** True for a tick and for what takes it back. The empty line at the note's end may come and go with it. */
export function isTick({ steps, docs }: Transaction): boolean {
  const isAtEnd = (step: Step, index: number) =>
    step instanceof ReplaceStep && step.from >= (docs[index]?.content.size ?? 0) - 2;
  return steps.some(setsState) && steps.every((step, index) => setsState(step) || isAtEnd(step, index));
}

function setsState(step: Step): boolean {
  return step instanceof AttrStep && step.attr === 'checked';
}

export function hasTaskState(node: Node): node is NoteNode<'list_item'> {
  return isListItem(node) && typeof node.attrs.checked === 'boolean';
}
