/**
 * Whether the tasks of an editor can be ticked now: while the note can be edited, or where the host lets people tick what
 * they only read, and only where the note's format holds tasks. The boxes show it, and change to it at once, because nobody
 * has touched them.
 */
import type { EditorView } from '@milkdown/kit/prose/view';

type Access = 'none' | 'writing' | 'reading';

const switchedOff = new WeakSet<EditorView>();
const tickedWhileReading = new WeakSet<EditorView>();
const shown = new WeakMap<EditorView, Access>();
const frames = new WeakMap<EditorView, number>();

export function canToggleTasks(view: EditorView): boolean {
  return accessOf(view) !== 'none';
}

function accessOf(view: EditorView): Access {
  if (switchedOff.has(view)) return 'none';
  if (view.editable) return 'writing';
  return tickedWhileReading.has(view) ? 'reading' : 'none';
}

/** For the editor's component: the note's format holds tasks, or doesn't. */
export function setTaskToggleEnabled(view: EditorView, isEnabled: boolean): void {
  if (isEnabled) switchedOff.delete(view);
  else switchedOff.add(view);
  showTaskAccess(view);
}

/** For a host where a note opens to be read. */
export function tickTasksWhileReading(view: EditorView): void {
  tickedWhileReading.add(view);
  showTaskAccess(view);
}

export function showTaskAccess(view: EditorView): void {
  const access = accessOf(view);
  if (shown.get(view) === access) return;
  shown.set(view, access);
  const boxes = view.dom.querySelectorAll<HTMLElement>('.qv-task-check');
  if (boxes.length === 0) return;

  // The styles move nothing while this attribute is there.
  view.dom.setAttribute('data-qv-task-sync', '');
  for (const box of boxes) showBoxAccess(view, box);
  cancelAnimationFrame(frames.get(view) ?? 0);
  const nextFrame = (then: () => void) => frames.set(view, requestAnimationFrame(then));
  nextFrame(() => nextFrame(() => view.dom.removeAttribute('data-qv-task-sync')));
}

/** Where no caret can reach a box, the Tab key does. */
export function showBoxAccess(view: EditorView, box: HTMLElement): void {
  const access = accessOf(view);
  box.ariaDisabled = String(access === 'none');
  box.tabIndex = access === 'reading' ? 0 : -1;
}
