import { drawnElement } from '../../drawn-element';

/** One of two texts beside each other. The label is drawn by the style sheet, so that it is no part of the text. */
export function reviewColumn(side: 'before' | 'after', label: string, text: Node | string): HTMLElement {
  const column = drawnElement('div', `qv-diff-review-column qv-diff-review-column--${side}`, text);
  column.dataset['label'] = label;
  return column;
}
