/** The field in which a speaker gets another name. It stands in the place of the name, for as long as it has the focus. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { translateNow } from '@/foundation/i18n/translate';
import { focusedElement } from '@/ui/focus';

/** Calls `rename` with what was typed, if that is another name. */
export function editSpeakerName(editor: EditorView, name: HTMLElement, rename: (typed: string) => void): void {
  const shown = name.textContent.trim();
  const field = document.createElement('input');
  field.className = 'qv-turn-name-field';
  field.value = shown;
  field.ariaLabel = translateNow('editor.meeting.renameSpeaker');
  field.enterKeyHint = 'done';
  field.autocomplete = 'off';
  const lender = focusedElement();

  let isOpen = true;
  const close = (how: { readonly isTaken: boolean; readonly isFocusReturned: boolean }) => {
    // An element that is taken away loses the focus, too.
    if (!isOpen) return;
    isOpen = false;
    field.replaceWith(name);
    if (how.isTaken && field.value.trim() !== shown) rename(field.value);
    if (!how.isFocusReturned) return;
    // Only from within the note does an undo reach it.
    if (lender !== editor.dom && editor.dom.contains(lender)) lender?.focus({ preventScroll: true });
    else editor.focus();
  };
  field.addEventListener('keydown', (event) => {
    const { key, isComposing } = event;
    if (isComposing || (key !== 'Enter' && key !== 'Escape')) return;
    // Or the key would act once more, on what has the focus next.
    event.preventDefault();
    close({ isTaken: key === 'Enter', isFocusReturned: true });
  });
  field.addEventListener('blur', () => close({ isTaken: true, isFocusReturned: false }));

  name.replaceWith(field);
  field.focus();
  field.select();
}
