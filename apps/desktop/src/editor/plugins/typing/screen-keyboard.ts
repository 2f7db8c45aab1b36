/**
 * A keyboard on the screen often presses no keys: it asks Chromium for a new line, to delete what stands before the
 * caret, or to write what was copied, all its lines at once. Left to itself Chromium joins blocks in its own way,
 * and loses lines in headings and cells. What is selected beyond one text it deletes as it is drawn: the block below would
 * come into a selected table, and looks of a block would become formats.
 */
import { Plugin, PluginKey, type Selection, TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { endComposition } from '../../document/changes';
import { watchComposition } from '../../document/composition-watch';
import { isInRuns, rangeToDelete } from '../lazy/delete-in-runs';
import { isAtEdge, pressKey } from './join-keys';

export const screenKeyboardPlugin = $prose(() => {
  const composition = watchComposition();
  const answer = (view: EditorView, event: InputEvent): boolean => {
    if (!event.cancelable || !view.editable || view.composing || isLetterAtCaret(view, event)) return false;
    const isRunText = isInRuns(view, view.state.selection);
    const deleted = isRunText ? rangeToDelete(view, event.inputType) : null;
    if (deleted) {
      if (composition.isOn()) endComposition(view);
      view.dispatch(view.state.tr.delete(deleted.from, deleted.to).scrollIntoView());
      event.preventDefault();
      return true;
    }
    const key = keyFor(view, event);
    const text = key ? '' : textOf(view, event, isRunText);
    if (!key && !text) return false;
    if (composition.isOn()) endComposition(view);
    const isTaken = key ? pressKey(view, key) : write(view, text);
    if (isTaken) event.preventDefault();
    return isTaken;
  };
  return new Plugin({
    key: new PluginKey('qv-screen-keyboard'),
    props: { handleDOMEvents: { ...composition.handlers, beforeinput: answer } },
  });
});

/** Chromium writes it as it should, also where a text is drawn in runs. */
function isLetterAtCaret({ state: { selection } }: EditorView, { inputType, data }: InputEvent): boolean {
  return (
    inputType === 'insertText' &&
    data !== '\n' &&
    data?.length === 1 &&
    selection instanceof TextSelection &&
    selection.empty
  );
}

/** Null within a text, where Chromium deletes as the key would. */
function keyFor({ state: { selection } }: EditorView, { inputType, data }: InputEvent): string | null {
  if (inputType === 'insertParagraph' || (inputType === 'insertText' && data === '\n')) return 'Enter';
  // Where no text is, Chromium knows no paragraphs.
  if (inputType === 'insertLineBreak' && !isInOneText(selection)) return 'Enter';
  const [, direction] = /^delete\w+(Backward|Forward)$/.exec(inputType) ?? [];
  const key = direction === 'Backward' ? 'Backspace' : 'Delete';
  return direction && (isAtEdge(selection, key) || !isInOneText(selection)) ? key : null;
}

/** Empty for what Chromium writes as it should: letters within one text. */
function textOf({ state: { selection } }: EditorView, { inputType, data }: InputEvent, isRunText: boolean): string {
  if (inputType !== 'insertText' || !data) return '';
  const isOverRuns = isRunText && !selection.empty;
  return data.includes('\n') || !isInOneText(selection) || isOverRuns ? data : '';
}

function isInOneText(selection: Selection): boolean {
  return selection instanceof TextSelection && selection.$from.sameParent(selection.$to);
}

/** True where the note has taken the text. */
function write(view: EditorView, text: string): boolean {
  if (text.includes('\n')) return paste(view, text);
  const { from, to } = view.state.selection;
  const typed = () => view.state.tr.insertText(text).scrollIntoView();
  if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, text, typed))) view.dispatch(typed());
  return true;
}

function paste({ dom }: EditorView, text: string): boolean {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  return !dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}
