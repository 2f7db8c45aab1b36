/** Other programs show a task with a box to tick, in an item of a list or in a line of its own. */
import { isBlockElement, isDoneTask, isTask } from './clipboard-html';

const BOXES = 'input[type="checkbox" i], [role="checkbox" i]';

/** Draws the box of each task, for programs that know tasks by it. */
export function drawBoxes(content: Element): void {
  for (const item of content.querySelectorAll('li')) {
    if (!isTask(item)) continue;
    const box = item.ownerDocument.createElement('input');
    box.setAttribute('type', 'checkbox');
    box.toggleAttribute('checked', isDoneTask(item));
    (item.querySelector(':scope > p') ?? item).prepend(box);
  }
}

/** `text` stands on the clipboard beside the HTML. It counts where that shows no boxes. */
export function makeTasks(content: HTMLElement, text: string): void {
  const boxes = content.querySelectorAll<HTMLElement>(BOXES);
  for (const box of boxes) {
    const item = box.closest('li') ?? itemOfLine(box, content);
    if (!item || isTask(item)) continue;
    setTask(item, box.matches('[checked], [aria-checked="true" i]'));
    if (box !== item && box.textContent.trim() === '') box.remove();
    // Some paint the box besides.
    for (const picture of item.querySelectorAll('img[aria-roledescription="checkbox"]')) picture.remove();
  }
  if (boxes.length === 0) takeTicks(content, text);
}

function setTask(item: HTMLElement, isDone: boolean): void {
  item.dataset['itemType'] = 'task';
  item.dataset['checked'] = String(isDone);
}

/** Elements in which several boxes stand: they are no line. */
const crowded = new WeakSet<Element>();

/** The line of a box, as an item of a list with the tasks right before it. Cells hold no lists. */
function itemOfLine(box: HTMLElement, content: HTMLElement): HTMLElement | null {
  if (!box.parentElement || crowded.has(box.parentElement) || box.closest('td, th')) return null;
  if (box.parentElement.querySelectorAll(BOXES).length > 1) {
    crowded.add(box.parentElement);
    return null;
  }
  let line = box;
  // The words stand beside the box or what is around it, and what holds nothing else is still the same line.
  const isLarger = ({ textContent }: Element) => {
    const words = line.textContent.trim();
    return line === box || (words === '' && !isBlockElement(line)) || textContent.trim() === words;
  };
  while (line.parentElement && line.parentElement !== content && isLarger(line.parentElement)) {
    line = line.parentElement;
  }
  if (line === box) return null;
  const item = box.ownerDocument.createElement('li');
  const before = line.previousElementSibling;
  const list =
    before?.lastElementChild && isTask(before.lastElementChild) ? before : box.ownerDocument.createElement('ul');
  if (list !== before) line.before(list);
  list.append(item);
  item.append(...line.childNodes);
  line.remove();
  return item;
}

const WRITTEN_TASK = /^[ \t]*(?:[-*+•]|\d+[.)])[ \t]+\[([ xX])\][ \t]+(.+)$/gm;

/** How many tasks of the text may stand nowhere in the HTML, one after the other. */
const MOST_MISSING = 20;

/** Finds the items again by their words, in their order. */
function takeTicks(content: HTMLElement, text: string): void {
  const tasks = Array.from(text.matchAll(WRITTEN_TASK), ([, mark, words = '']) => ({
    isDone: mark !== ' ',
    words: lettersOf(words),
  }));
  let next = 0;
  for (const item of content.querySelectorAll('li')) {
    const letters = lettersOf(item.textContent);
    const near = tasks.slice(next, next + MOST_MISSING);
    const found = near.findIndex(({ words }) => words !== '' && letters.startsWith(words));
    const task = near[found];
    if (!task) continue;
    if (!isTask(item)) setTask(item, task.isDone);
    next += found + 1;
  }
}

/** Markdown and HTML have the same letters, but other signs around them. */
function lettersOf(text: string): string {
  return text.replace(/[^\p{L}\p{N}]+/gu, '');
}
