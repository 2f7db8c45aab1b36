/** What the views of a transcript are made of, beside the text that is edited. */
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';
import type { IconName } from '@quenvarlis/design-tokens';
import { showIconInText } from '@/ui/Icon';
import { isButtonEvent } from '../block-button';

export { drawnElement as element } from '../drawn-element';

/** Assistive technology passes it over, and it is no part of the note's text. */
export function iconElement(name?: IconName): HTMLElement {
  const icon = document.createElement('span');
  icon.ariaHidden = 'true';
  if (name) showIconInText(icon, name);
  return icon;
}

/** Says what an element without words of its own means: to the pointer over it, and to assistive technology. */
export function nameElement(named: HTMLElement, name: string): void {
  named.title = name;
  named.ariaLabel = name;
}

/** For a view's `stopEvent`: what a control takes for itself. Shortcuts still reach the note, undo above all. */
export function isControlEvent(event: Event): boolean {
  if (event.target instanceof HTMLInputElement) return true;
  const isShortcut = event instanceof KeyboardEvent && hasCommandModifier(event);
  return isButtonEvent(event) && !isShortcut;
}
