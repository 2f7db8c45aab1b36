/** Keys that lead out of a code block: into a new paragraph below it, or back to a paragraph at its start. */
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, Plugin, PluginKey, TextSelection } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { editorKeymapKeys } from '@/foundation/shortcuts/bindings';
import { noteTypes } from '@/text/note-schema/note-types';
import { isInCode } from '../../document/selected-blocks';

export const codeBlockExitPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-code-block-exit'),
      props: {
        handleKeyDown: keydownHandler({
          ...Object.fromEntries(editorKeymapKeys('editor.codeBlockExit').map((key) => [key, exitCodeBlockBelow])),
          Backspace: unwrapCodeBlockAtStart,
        }),
      },
    }),
);

/**
 * The caret may stand anywhere in the code, and what follows it stays in the block. Without
 * `dispatch` the answer only tells whether the key applies.
 */
const exitCodeBlockBelow: Command = ({ selection, schema, tr }, dispatch) => {
  const { paragraph } = noteTypes({ schema });
  if (!isInCode(selection)) return false;
  const below = selection.$from.after();
  // A block at the start of a note with the code "let a;" ends at 8. The paragraph goes in there,
  // and its inside begins at 9.
  tr.insert(below, paragraph.create());
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, below + 1)).scrollIntoView());
  return true;
};

const unwrapCodeBlockAtStart: Command = ({ selection, schema, tr }, dispatch) => {
  const { paragraph } = noteTypes({ schema });
  const { $from, empty } = selection;
  // With a selection, or with code before the caret, `false` leaves Backspace to the next handler,
  // which erases as usual.
  if (!isInCode(selection) || !empty || $from.parentOffset > 0) return false;
  dispatch?.(tr.setBlockType($from.pos, $from.pos, paragraph).scrollIntoView());
  return true;
};
