/**
 * Hides Zoom's words that ask to tap the browser's "Allow": the app answers the engine's question itself, so no such
 * button ever shows. Only the words and what little stands around them; a box with anything of the call in it stays.
 */
import { labelOf, textOf } from './find-control';
import { ALLOW_ASK, CLOSE_MARK } from './word-tables';

const MARK = 'data-qv-hidden';
const CALL_ELEMENTS = 'video,canvas,iframe,input,select,textarea,button,[role="button"]';

export function hideAllowHint(): void {
  for (const words of deepestBoxes()) {
    if (words.closest(`[${MARK}]`) || holdsCall(words)) continue;
    const box = boxAround(words);
    box.setAttribute(MARK, 'allow');
    if (box instanceof HTMLElement) box.style.setProperty('display', 'none', 'important');
  }
}

function deepestBoxes(): readonly Element[] {
  const asks = (element: Element) => ALLOW_ASK.test(element.textContent ?? '');
  return [...document.body.querySelectorAll('*')].filter(
    (element) => (element.textContent ?? '').length <= 400 && asks(element) && ![...element.children].some(asks),
  );
}

function boxAround(words: Element): Element {
  const limit = trimmedLength(words) + 12;
  let box = words;
  for (let climbed = 0; climbed < 6; climbed += 1) {
    const parent = box.parentElement;
    if (!parent || parent === document.body || trimmedLength(parent) > limit || holdsCall(parent, box)) break;
    box = parent;
  }
  return box;
}

function holdsCall(box: Element, except?: Element): boolean {
  return [...box.querySelectorAll(CALL_ELEMENTS)].some(
    (element) => !except?.contains(element) && !isCloseMark(element),
  );
}

const isCloseMark = (element: Element) =>
  element.matches('button,[role="button"]') && (CLOSE_MARK.test(labelOf(element)) || CLOSE_MARK.test(textOf(element)));

const trimmedLength = (element: Element) => (element.textContent ?? '').trim().length;
