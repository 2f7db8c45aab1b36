/**
 * Texts on what the editor's views draw by hand: the label of a fold button, the hint in an empty callout. They follow the
 * chosen language, also while the note stays open.
 */
const writers = new WeakMap<Element, (() => void)[]>();
const MARK = 'data-qv-texts';

/** `write` puts the texts on the element, now and whenever the language changes; it asks `translateNow` for them. */
export function keepTexts(element: Element, write: () => void): void {
  element.setAttribute(MARK, '');
  // The note itself has its name from one module, and from another one what its keys do.
  writers.set(element, [...(writers.get(element) ?? []), write]);
  write();
}

/** For the editor's component: the language changed. */
export function rewriteTexts(editor: Element): void {
  for (const element of editor.querySelectorAll(`[${MARK}]`)) writers.get(element)?.forEach((write) => write());
}
