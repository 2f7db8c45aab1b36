/**
 * Draws a task: its box, then its content. The elements stay while the task is ticked or written in, because a phone
 * keyboard loses its word when they are drawn anew.
 */
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';
import { DOMSerializer, type Node } from '@milkdown/kit/prose/model';
import type { EditorView, NodeView, NodeViewConstructor } from '@milkdown/kit/prose/view';
import { translateNow } from '@/foundation/i18n/translate';
import { effectiveBindings, matchesAnyShortcut, resolveModKey } from '@/foundation/shortcuts/bindings';
import { attributesOf } from '@/text/note-schema/note-types';
import { keepTexts } from '../../document/control-texts';
import { showBoxAccess } from './task-access';
import { isTaskItem, toggleTask } from './task-states';

/**
 * Gives each list item its elements, with a box and a body for tasks and the schema's plain form
 * for the rest. A task's view answers each new node itself: it takes over a changed tick or text,
 * and refuses any other change, upon which the editor builds a new view. The box has its own mouse
 * and key handling, which leads to the toggle. The tick then comes back as a changed node and is
 * drawn from that.
 */
const LONGEST_LABEL = 120;

export const listItemView: NodeViewConstructor = (item, view, getPos) => {
  const { dom, contentDOM } = DOMSerializer.renderSpec(document, item.type.spec.toDOM?.(item) ?? ['li', 0]);
  if (!isTaskItem(item)) {
    // An item that becomes a task needs other elements, so the update is refused. The markup alone
    // wouldn't tell, as the first child decides, too.
    return { dom, contentDOM, update: (next) => !isTaskItem(next) && next.sameMarkup(item) };
  }
  // The position is asked for at each toggle, because text written above moves the item.
  const box = createBox(view, () => toggleTask(view, getPos()));
  return taskView(item, dom as HTMLElement, box);
};

function taskView(item: Node, dom: HTMLElement, box: HTMLElement): NodeView {
  const body = document.createElement('div');
  body.className = 'qv-task-body';
  dom.classList.add('qv-task-item');
  dom.append(box, body);

  let label = taskLabel(item);
  const writeTexts = () => {
    box.ariaLabel = label
      ? translateNow('editor.task.checkbox', { text: label })
      : translateNow('editor.task.checkboxEmpty');
    box.title = translateNow('editor.task.toggleHint');
  };
  const show = (task: Node) => {
    const state = String(attributesOf(task, 'list_item').checked);
    if (dom.dataset['checked'] !== state) dom.dataset['checked'] = state;
    box.ariaChecked = state;
    const text = taskLabel(task);
    // Typing behind the cut of a long label changes nothing here, so the box's texts aren't
    // written again.
    if (text === label) return;
    label = text;
    writeTexts();
  };
  keepTexts(box, writeTexts);
  show(item);

  return {
    dom,
    contentDOM: body,
    update: (next) => {
      if (!isTaskItem(next)) return false;
      const { checked } = next.attrs;
      // The new tick is put into the first node's attributes before comparing, so a tick alone
      // passes and any other changed attribute doesn't.
      if (!next.hasMarkup(item.type, { ...item.attrs, checked }, item.marks)) return false;
      show(next);
      return true;
    },
    stopEvent: (event) => {
      // Keys and clicks on the box are kept from the editor, except for key presses with a command
      // modifier, so its shortcuts work from there, too.
      const isShortcut = event instanceof KeyboardEvent && hasCommandModifier(event);
      return box.contains(event.target as HTMLElement) && !isShortcut;
    },
    // Showing a tick changes the box and an attribute of the item. The editor must not read these
    // back as edits.
    ignoreMutation: ({ type, target }) => box.contains(target) || (type === 'attributes' && target === dom),
  };
}

function createBox(view: EditorView, toggle: () => void): HTMLElement {
  const box = document.createElement('span');
  // Later changes of access find the boxes by this class.
  box.className = 'qv-task-check';
  box.contentEditable = 'false';
  box.role = 'checkbox';
  showBoxAccess(view, box);
  box.dataset['testid'] = 'editor-task-checkbox';
  const bindings = effectiveBindings('editor.toggleTask');
  // The attribute for key shortcuts calls this key "Control".
  const names = bindings.map((binding) => resolveModKey(binding).replace('Ctrl', 'Control'));
  box.setAttribute('aria-keyshortcuts', names.join(' '));

  // The caret stays where the person writes, and no keyboard comes up on a phone.
  box.addEventListener('mousedown', (event) => event.preventDefault());
  box.addEventListener('click', (event) => {
    event.preventDefault();
    toggle();
  });
  box.addEventListener('keydown', (event) => {
    // Enter starts a new line where there is something to write.
    const keys = view.editable ? ['Space'] : ['Space', 'Enter'];
    // A key held down would otherwise tick back and forth.
    if (event.repeat || !matchesAnyShortcut(event, [...keys, ...bindings])) return;
    event.preventDefault();
    toggle();
  });
  return box;
}

function taskLabel(task: Node): string {
  // Only the first child counts, so nested tasks stay out of the label.
  const text = (task.firstChild?.textContent ?? '').replace(/\s+/g, ' ').trim();
  // A text of 130 characters keeps its first 119 and gets the ellipsis, which makes 120.
  return text.length > LONGEST_LABEL ? `${text.slice(0, LONGEST_LABEL - 1)}…` : text;
}
