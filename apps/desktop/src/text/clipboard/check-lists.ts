/** Makes tasks of what other programs show with a box to tick: an item of a list, or a line of its own. */
import { isTask } from './clipboard-html';

const BOXES = 'input[type="checkbox" i], [role="checkbox" i]';

/** `text` stands on the clipboard beside the HTML. It counts where that shows no boxes. */
export function makeTasks(content: HTMLElement, text: string): void {
  const boxes = content.querySelectorAll<HTMLElement>(BOXES);
  for (const box of boxes) {
    const item = box.closest('li') ?? itemOfLine(box, content);
    if (!item) continue;
    if (!isTask(item)) setTask(item, box.matches('[checked], [aria-checked="true" i]'));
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

/** The line of a box, as an item of a list with the tasks right before it. Cells hold no lists. */
function itemOfLine(box: HTMLElement, content: HTMLElement): HTMLElement | null {
  if (box.closest('td, th')) return null;
  let line = box;
  const isRest = ({ textContent }: Element) => textContent.trim() === line.textContent.trim();
  // The words stand beside the box, and what holds nothing else is still the same line.
  while (line.parentElement && line.parentElement !== content && (line === box || isRest(line.parentElement))) {
    line = line.parentElement;
  }
  if (line === box || line.querySelectorAll(BOXES).length > 1) return null;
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

/** Finds the items again by their words, in their order. */
function takeTicks(content: HTMLElement, text: string): void {
  const tasks = Array.from(text.matchAll(WRITTEN_TASK), ([, mark, words = '']) => ({
    isDone: mark !== ' ',
    words: lettersOf(words),
  }));
  let next = 0;
  for (const item of content.querySelectorAll('li')) {
    const letters = lettersOf(item.textContent);
    const found = tasks.findIndex(({ words }, index) => index >= next && words !== '' && letters.startsWith(words));
    const task = tasks[found];
    if (!task) continue;
    if (!isTask(item)) setTask(item, task.isDone);
    next = found + 1;
  }
}

/** Markdown and HTML have the same letters, but other signs around them. */
function lettersOf(text: string): string {
  return text.replace(/[^\p{L}\p{N}]+/gu, '');
}
