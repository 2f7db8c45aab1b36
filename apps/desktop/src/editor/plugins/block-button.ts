/**
 * A button that a node view draws on its block. It acts when it is pressed, not when it is let go, so the editor keeps the
 * focus and the phone its keyboard. The view must keep the button's events from the editor: see `isButtonEvent`.
 */
import { translateNow } from '@/foundation/i18n/translate';
import { keepTexts } from '../document/control-texts';

export function blockButton(className: string, press: () => void): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = className;
  button.contentEditable = 'false';
  button.addEventListener('mousedown', (event) => {
    event.preventDefault();
    event.stopPropagation();
    if (event.button === 0) press();
  });
  button.addEventListener('click', ({ detail }) => {
    // Only a click that comes from the keyboard or an assistive technology has none.
    if (detail === 0) press();
  });
  return button;
}

/** For a view's `stopEvent`: the keys that press a button would otherwise be typed into the note. */
export function isButtonEvent({ target }: Event): boolean {
  return target instanceof HTMLButtonElement;
}

/** Says on a button that folds something away whether it is open, and what a press would do. */
export function showExpanded(button: HTMLElement, isExpanded: boolean): void {
  button.ariaExpanded = String(isExpanded);
  keepTexts(button, () => {
    button.ariaLabel = translateNow(isExpanded ? 'editor.toggle.collapse' : 'editor.toggle.expand');
  });
}
