/**
 * Takes what is selected away before a composed word takes its place, where that is more than plain text. By itself
 * Chromium writes the word into a selected chip, where it is lost, or beside a selected line or link, where its letters
 * double. Chromium can still lose such a word after its first letters, for it counted their place before. The keyboard then
 * sends the whole word again, and what is there already gives way to it.
 */
import type { ResolvedPos } from '@milkdown/kit/prose/model';
import {
  type EditorState,
  NodeSelection,
  Plugin,
  PluginKey,
  TextSelection,
  type Transaction,
} from '@milkdown/kit/prose/state';
import { CellSelection } from '@milkdown/kit/prose/tables';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { noteMarks } from '@/text/note-schema/note-types';
import { isInRuns } from '../lazy/delete-in-runs';

export const composeOverNodesPlugin = $prose(() => {
  let shown = '';
  let lost = '';
  return new Plugin({
    key: new PluginKey('qv-compose-over-nodes'),
    props: {
      handleDOMEvents: {
        compositionstart: (view) => {
          // The word before has not ended.
          lost = shown;
          if (view.editable && (selectsNodes(view.state) || selectsRuns(view) || selectsLink(view)))
            view.dispatch(clearSelection(view.state));
          return false;
        },
        compositionupdate: (view, { data }) => {
          const again = lost && data !== lost && data.startsWith(lost) ? selectBefore(view.state, lost) : null;
          if (again) view.dispatch(again);
          lost = '';
          shown = data;
          return false;
        },
        compositionend: () => {
          shown = '';
          return false;
        },
      },
    },
  });
});

/** Null where the caret isn't behind these letters. */
function selectBefore({ selection: { $from, empty }, tr }: EditorState, letters: string): Transaction | null {
  const start = $from.pos - letters.length;
  const isThere = empty && $from.parentOffset >= letters.length && tr.doc.textBetween(start, $from.pos) === letters;
  return isThere ? tr.setSelection(TextSelection.create(tr.doc, start, $from.pos)) : null;
}

function selectsNodes({ doc, selection }: EditorState): boolean {
  if (!(selection instanceof TextSelection))
    return selection instanceof NodeSelection || selection instanceof CellSelection;
  // Lines of code that come into a text get breaks between them.
  let found = isCode(selection.$to) && !isCode(selection.$from);
  doc.nodesBetween(selection.from, selection.to, (node) => {
    found ||= node.isInline && !node.isText;
  });
  return found;
}

/** The browser would take whole runs of a long text away. */
function selectsRuns(view: EditorView): boolean {
  return !view.state.selection.empty && isInRuns(view, view.state.selection);
}

function selectsLink(view: EditorView): boolean {
  const { doc, selection } = view.state;
  return doc.rangeHasMark(selection.from, selection.to, noteMarks(view.state).link) && isSelectionKnown(view);
}

/** False where a keyboard has just selected other words, to replace them: the note hears of it only later. */
function isSelectionKnown(view: EditorView): boolean {
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = document.getSelection() ?? {};
  if (!anchorNode || !focusNode) return false;
  const { anchor, head } = view.state.selection;
  return view.posAtDOM(anchorNode, anchorOffset) === anchor && view.posAtDOM(focusNode, focusOffset) === head;
}

function isCode({ parent }: ResolvedPos): boolean {
  return parent.type.spec.code === true;
}

/** Deletes the selection as typing a letter would: the caret and the formats are ready for the word to come. */
function clearSelection({ tr }: EditorState): Transaction {
  const { from: end } = tr.insertText('x').selection;
  const marks = tr.doc.nodeAt(end - 1)?.marks ?? [];
  return tr.delete(end - 1, end).ensureMarks(marks);
}
