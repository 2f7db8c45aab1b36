/**
 * Takes what is selected away before a composed word takes its place, where that is more than text. By itself the browser
 * writes the word into a selected chip, where it is lost, or beside a selected line, where its letters double.
 */
import {
  type EditorState,
  NodeSelection,
  Plugin,
  PluginKey,
  TextSelection,
  type Transaction,
} from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';

export const composeOverNodesPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-compose-over-nodes'),
      props: {
        handleDOMEvents: {
          compositionstart: (view) => {
            if (view.editable && selectsNodes(view.state)) view.dispatch(clearSelection(view.state));
            return false;
          },
        },
      },
    }),
);

function selectsNodes({ doc, selection }: EditorState): boolean {
  if (!(selection instanceof TextSelection)) return selection instanceof NodeSelection;
  let found = false;
  doc.nodesBetween(selection.from, selection.to, (node) => {
    found ||= node.isInline && !node.isText;
  });
  return found;
}

/** What a typed letter would leave, without the letter: its place, and its formats for the word to come. */
function clearSelection({ tr }: EditorState): Transaction {
  const { from: end } = tr.insertText('x').selection;
  const marks = tr.doc.nodeAt(end - 1)?.marks ?? [];
  return tr.delete(end - 1, end).ensureMarks(marks);
}
