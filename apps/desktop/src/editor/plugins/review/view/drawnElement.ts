/** The elements that a review shows. A text becomes a text node, never markup. */
export function drawnElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className: string,
  ...content: readonly (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  element.className = className;
  element.append(...content);
  return element;
}

/** One of two texts beside each other. The label is drawn by the style sheet, so that it is no part of the text. */
export function reviewColumn(side: 'before' | 'after', label: string, text: Node | string): HTMLElement {
  const column = drawnElement('div', `qv-diff-review-column qv-diff-review-column--${side}`, text);
  column.dataset['label'] = label;
  return column;
}
