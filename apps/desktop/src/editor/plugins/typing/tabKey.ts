/**
 * Tab never leads out of a note by accident: the next letters would press the buttons there. It indents lists and code, goes
 * through tables, and does nothing elsewhere. With Escape before it, it leaves the note.
 */
import { chainCommands } from '@milkdown/kit/prose/commands';
import { type Command, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose, $shortcut } from '@milkdown/kit/utils';
import { indentCode } from '../code/codeIndent';

/** Everybody else who uses the key comes first, the framework's lists and tables, too. */
const priority = 0;

const leaving = new WeakSet<EditorView>();

export const tabKeyPlugin = [
  $shortcut(() => ({
    Escape: { key: 'Escape', priority, onRun: () => prepareToLeave },
    Tab: { key: 'Tab', priority, onRun: () => chainCommands(indentCode('in'), stayOrLeave) },
    'Shift-Tab': { key: 'Shift-Tab', priority, onRun: () => chainCommands(indentCode('out'), stayOrLeave) },
  })),
  $prose(
    () =>
      new Plugin({
        key: new PluginKey('qv-tab-key'),
        props: {
          handleDOMEvents: {
            keydown: (view, { key }) => {
              if (key !== 'Tab' && key !== 'Shift') leaving.delete(view);
              return false;
            },
          },
        },
      }),
  ),
];

const prepareToLeave: Command = (_state, _dispatch, view) => {
  if (view) leaving.add(view);
  return false;
};

const stayOrLeave: Command = (_state, _dispatch, view) => {
  if (!view || !leaving.delete(view)) return true;
  // The note's own buttons are passed over.
  view.dom.inert = true;
  setTimeout(() => (view.dom.inert = false));
  return false;
};
