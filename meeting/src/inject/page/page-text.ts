/** The page's own words, as it shows them: without what others write and say in the call. */
import { othersBoxes } from './find-control';

const TEXT_LENGTH = 20_000;

export function pageText(): string {
  const { body } = document;
  return body ? textOutside(othersBoxes(), body).slice(0, TEXT_LENGTH) : '';
}

function textOutside(boxes: readonly Element[], element: HTMLElement): string {
  if (!boxes.some((box) => element.contains(box))) return element.innerText ?? element.textContent ?? '';
  const parts = [...element.childNodes].map((child) => {
    if (child instanceof Text) return child.data;
    // Of an element that doesn't show, such as a script, the engine would give the whole text.
    const isLeftOut = !(child instanceof HTMLElement) || boxes.includes(child) || !isShown(child);
    return isLeftOut ? '' : textOutside(boxes, child);
  });
  return parts.join('\n');
}

const isShown = (element: Element) => getComputedStyle(element).display !== 'none';
