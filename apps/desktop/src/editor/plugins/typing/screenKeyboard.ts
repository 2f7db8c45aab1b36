/**
 * A keyboard on the screen often presses no keys: it asks the browser for a new line, or writes what was copied, all its lines
 * at once. The browser does both in its own way, and loses lines in headings and cells.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { endComposition } from '../../document/changes';
import { watchComposition } from '../../document/composition-watch';

export const screenKeyboardPlugin = $prose(() => {
  const composition = watchComposition();
  const writeLines = (view: EditorView, event: InputEvent): boolean => {
    const lines = event.cancelable && view.editable && !view.composing ? linesOf(event) : null;
    if (lines === null) return false;
    if (composition.isOn()) endComposition(view);
    const isTaken = lines === '\n' ? pressKey(view, 'Enter') : paste(view, lines);
    if (isTaken) event.preventDefault();
    return isTaken;
  };
  return new Plugin({
    key: new PluginKey('qv-screen-keyboard'),
    props: { handleDOMEvents: { ...composition.handlers, beforeinput: writeLines } },
  });
});

/** Null for a text without a new line. */
function linesOf({ inputType, data }: InputEvent): string | null {
  if (inputType === 'insertParagraph') return '\n';
  return inputType === 'insertText' && data?.includes('\n') ? data : null;
}

/** True where the note has taken the text. */
function paste({ dom }: EditorView, text: string): boolean {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  return !dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

/** Does what the key would do. False where that is left to the browser. */
export function pressKey(view: EditorView, key: string): boolean {
  const press = new KeyboardEvent('keydown', { key });
  return view.someProp('handleKeyDown', (handle) => handle(view, press)) === true;
}
