/**
 * Whether the tasks of an editor can be ticked now: only while the note can be edited, and only where its format holds
 * tasks. The boxes show it, and change to it at once, because nobody has touched them.
 */
import type { EditorView } from '@milkdown/kit/prose/view';

const switchedOff = new WeakSet<EditorView>();
const shown = new WeakMap<EditorView, boolean>();
const frames = new WeakMap<EditorView, number>();

export function canToggleTasks(view: EditorView): boolean {
  return view.editable && !switchedOff.has(view);
}

/** For the editor's component: the note's format holds tasks, or doesn't. */
export function setTaskToggleEnabled(view: EditorView, isEnabled: boolean): void {
  if (isEnabled) switchedOff.delete(view);
  else switchedOff.add(view);
  showTaskAccess(view);
}

export function showTaskAccess(view: EditorView): void {
  const isAllowed = canToggleTasks(view);
  if (shown.get(view) === isAllowed) return;
  shown.set(view, isAllowed);
  const boxes = view.dom.querySelectorAll('.qv-task-check');
  if (boxes.length === 0) return;

  // The styles move nothing while this attribute is there.
  view.dom.setAttribute('data-qv-task-sync', '');
  for (const box of boxes) box.ariaDisabled = String(!isAllowed);
  cancelAnimationFrame(frames.get(view) ?? 0);
  const nextFrame = (then: () => void) => frames.set(view, requestAnimationFrame(then));
  nextFrame(() => nextFrame(() => view.dom.removeAttribute('data-qv-task-sync')));
}
