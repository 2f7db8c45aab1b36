/**
 * A keyboard on the screen often presses no keys: it asks the browser for a new line, to delete what stands before the
 * caret, or to write what was copied, all its lines at once. Left to itself the browser joins blocks in its own way,
 * and loses lines in headings and cells.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { endComposition } from '../../document/changes';
import { watchComposition } from '../../document/composition-watch';
import { isAtEdge, pressKey } from './joinKeys';

export const screenKeyboardPlugin = $prose(() => {
  const composition = watchComposition();
  const answer = (view: EditorView, event: InputEvent): boolean => {
    if (!event.cancelable || !view.editable || view.composing) return false;
    const key = keyFor(view, event);
    const lines = linesOf(event);
    if (!key && !lines) return false;
    if (composition.isOn()) endComposition(view);
    const isTaken = key ? pressKey(view, key) : paste(view, lines);
    if (isTaken) event.preventDefault();
    return isTaken;
  };
  return new Plugin({
    key: new PluginKey('qv-screen-keyboard'),
    props: { handleDOMEvents: { ...composition.handlers, beforeinput: answer } },
  });
});

/** Null within a text, where the browser deletes as the key would. */
function keyFor({ state: { selection } }: EditorView, { inputType, data }: InputEvent): string | null {
  if (inputType === 'insertParagraph' || (inputType === 'insertText' && data === '\n')) return 'Enter';
  const [, direction] = /^delete\w+(Backward|Forward)$/.exec(inputType) ?? [];
  const key = direction === 'Backward' ? 'Backspace' : 'Delete';
  return direction && isAtEdge(selection, key) ? key : null;
}

/** Empty for a text without a new line. */
function linesOf({ inputType, data }: InputEvent): string {
  return inputType === 'insertText' && data?.includes('\n') ? data : '';
}

/** True where the note has taken the text. */
function paste({ dom }: EditorView, text: string): boolean {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  return !dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}
