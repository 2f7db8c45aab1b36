/**
 * Tab never leads out of a note by accident: the next letters would press the buttons there. It indents lists and code, goes
 * through tables, is a sign like others in a file of plain text, and does nothing elsewhere. Right behind Escape it leaves the
 * note, wherever the caret is.
 */
import { chainCommands } from '@milkdown/kit/prose/commands';
import { type Command, type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose, $shortcut } from '@milkdown/kit/utils';
import { noteFormatOf } from '../../document/note-format';
import { indentCode } from '../code/code-indent';

/** Everybody else who uses the key comes first, the framework's lists and tables, too. */
const priority = 0;

export const tabKeyPlugin = [
  $prose(
    () =>
      new Plugin({
        key: new PluginKey('qv-tab-key'),
        // Before the keys of lists and tables.
        props: { handleDOMEvents: { keydown: leaveBehindEscape } },
      }),
  ),
  $shortcut(() => ({
    Escape: { key: 'Escape', priority, onRun: () => prepareToLeave },
    Tab: { key: 'Tab', priority, onRun: () => chainCommands(indentCode('in'), typeTab) },
    'Shift-Tab': { key: 'Shift-Tab', priority, onRun: () => chainCommands(indentCode('out'), stay) },
  })),
];

/** What the note was when Escape was pressed for nothing else. Whoever goes on writing, or moves the caret, stays. */
const escaped = new WeakMap<EditorView, EditorState>();

const prepareToLeave: Command = (state, _dispatch, view) => {
  if (view) escaped.set(view, state);
  return false;
};

/** Answers whether the key is the browser's alone. */
function leaveBehindEscape(view: EditorView, { key }: KeyboardEvent): boolean {
  const before = escaped.get(view);
  if (!before || key === 'Shift') return false;
  escaped.delete(view);
  const { doc, selection } = view.state;
  // What comes by itself meanwhile, as marks of the spelling do, keeps nobody in.
  if (key !== 'Tab' || before.doc !== doc || !before.selection.eq(selection)) return false;
  // The note's own buttons are passed over.
  view.dom.inert = true;
  setTimeout(() => (view.dom.inert = false));
  return true;
}

const stay: Command = () => true;

const typeTab: Command = ({ selection, tr }, dispatch, view) => {
  if (view && noteFormatOf(view).isPlainFile && selection.empty) dispatch?.(tr.insertText('\t').scrollIntoView());
  return true;
};
