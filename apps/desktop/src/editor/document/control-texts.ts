/**
 * Texts on what the editor's views draw by hand: the label of a fold button, the hint in an empty callout. They follow the
 * chosen language, also while the note stays open.
 */
const writers = new WeakMap<Element, Map<string, () => void>>();
const MARK = 'data-qv-texts';

/**
 * `write` puts the texts on the element, now and whenever the language changes; it asks `translateNow` for them. Modules that
 * write on the same element each name their `part` of it.
 */
export function keepTexts(element: Element, write: () => void, part = ''): void {
  element.setAttribute(MARK, '');
  writers.set(element, (writers.get(element) ?? new Map<string, () => void>()).set(part, write));
  write();
}

/** For the editor's component: the language changed. */
export function rewriteTexts(editor: Element): void {
  editor.querySelectorAll(`[${MARK}]`).forEach(rewriteTextsOf);
}

/** For a part of an element that has something else to say now. */
export function rewriteTextsOf(element: Element): void {
  writers.get(element)?.forEach((write) => write());
}
