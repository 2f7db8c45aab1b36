/** Which keys, and what else, the buttons and texts of a review leave to the note around them. */
import { isFindKey } from '../../find/find-toolbar';
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';

/** What is dropped. The browser would open a file in place of the page. */
const DROPS: ReadonlySet<string> = new Set(['dragenter', 'dragover', 'drop']);

/** Escape and shortcuts, such as Undo. Any other key would be written into the note. */
export function isForNote(event: Event): boolean {
  return DROPS.has(event.type) || (isKey(event) && (event.key === 'Escape' || hasCommandModifier(event)));
}

/** A key for a button, or for a text that can be pressed. */
export function isForControl(event: Event): boolean {
  return event instanceof KeyboardEvent && !isForNote(event);
}

/** The note can't be seen: no shortcut may change it. */
export function isForNoteFromPreview(event: Event): boolean {
  return isKey(event) && (event.key === 'Escape' || isFindKey(event));
}

function isKey(event: Event): event is KeyboardEvent {
  return event instanceof KeyboardEvent && event.type === 'keydown';
}
