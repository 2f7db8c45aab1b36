/**
 * Sees to it that there is always a place to write: an empty paragraph behind a last block that takes no text at its
 * end, and one before a recording that begins the note. An opened note is left as it is until somebody edits it, or asks
 * for the place with an arrow key or a click. Above any other first block only the arrow key makes one.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, Selection, TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { foldedChildIndexes, isLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { hasModifier } from '@/foundation/shortcuts/bindings';
import { isList, isNode } from '@/text/note-schema/note-types';
import { stepsStayInTextblocks } from '../../document/changed-ranges';
import { appendParagraph, insertParagraph } from '../../document/append-paragraph';
import { depthAround } from '../../document/depth-around';
import { isTypingArea } from '../../markdown/empty-lines';
import {
  endsInKeptParagraph,
  foldHidesDocumentEnd,
  needsTrailingParagraph,
  takesNoTextBeside,
} from '../../markdown/note-end';
import { isPersonsEdit } from '../../document/edit-origin';
import { upkeepPlugin } from '../upkeep-plugin';

/** The state says whether a fold hides the note's end. Typing can't change that, so it costs nothing while typing. */
const KEY = new PluginKey<boolean>('qv-trailing-paragraph');

export const trailingParagraphPlugin = $prose(() => {
  // Who only opens a note changes nothing in it, so its end may wait for the first letter anywhere.
  const upkeep = upkeepPlugin(
    KEY,
    ({ transactions, state }) => {
      if (!transactions.every(isPersonsEdit)) return null;
      const { doc, tr } = state;
      if (needsParagraph(state)) appendParagraph(tr);
      else if (isPlaceDoubled(state, transactions[0]?.before)) tr.delete(doc.content.size - 2, doc.content.size);
      if (isLiveCaptureBlock(doc.firstChild)) insertParagraph(tr, 0);
      return tr;
    },
    { words: 'first' },
  );
  return new Plugin<boolean>({
    ...upkeep.spec,
    state: {
      init: (_config, { doc }) => foldHidesDocumentEnd(doc),
      apply: (tr, isEndHidden) => (stepsStayInTextblocks(tr) ? isEndHidden : foldHidesDocumentEnd(tr.doc)),
    },
    props: {
      handleKeyDown: (view, event) => {
        if (hasModifier(event)) return false;
        if (event.key === 'ArrowUp') return leavesNote(view, 'up') && prependParagraph(view);
        const isLeaving = event.key === 'ArrowDown' && leavesNote(view, 'down');
        return isLeaving && needsParagraph(view.state) && appendTrailingParagraph(view);
      },
      handleDOMEvents: {
        mousedown: (view, event) => {
          const isBelow = event.button === 0 && !hasModifier(event) && clickBelowLastBlock(view, event);
          if (!isBelow || !appendTrailingParagraph(view)) return false;
          event.preventDefault();
          return true;
        },
      },
    },
  });
});

function needsParagraph(state: EditorState): boolean {
  return needsTrailingParagraph(state.doc, KEY.getState(state));
}

/** An empty line that has just left a list or a quote at the end is the place to write; the one behind it is too much. */
function isPlaceDoubled({ doc, selection }: EditorState, before: Node | undefined): boolean {
  const { $from, empty } = selection;
  const isBeforeLast = empty && $from.depth === 1 && $from.index(0) === doc.childCount - 2;
  if (!isBeforeLast || !isTypingArea($from.parent) || !isTypingArea(doc.lastChild)) return false;
  return before !== undefined && endsInKeptParagraph(before);
}

/** Goes into the empty paragraph at the end, and makes one where it's missing. */
function appendTrailingParagraph(view: EditorView): boolean {
  if (!view.editable) return false;
  const { state } = view;
  const { doc, tr } = state;
  if (!isTypingArea(doc.lastChild) || KEY.getState(state)) {
    if (!needsParagraph(state)) return false;
    appendParagraph(tr).setMeta(KEY, true);
  }
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, tr.doc.content.size - 1)).scrollIntoView());
  view.focus();
  return true;
}

/**
 * Adds an empty line above a first block beside which nobody can write. A list needs none: its first item can become a
 * line.
 */
function prependParagraph(view: EditorView): boolean {
  const { doc, tr } = view.state;
  const first = doc.children.find((block) => !isNode(block, 'html_comment'));
  if (!first || isList(first) || !takesNoTextBeside(first)) return false;
  insertParagraph(tr, 0);
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, 1)).scrollIntoView());
  return true;
}

/** Whether the arrow key would leave the note. */
function leavesNote(view: EditorView, direction: 'up' | 'down'): boolean {
  const { doc, selection } = view.state;
  const { $head } = selection;
  const isCursor = selection instanceof TextSelection && selection.empty;
  if (!isCursor || $head.depth === 0) return false;
  const beyond = direction === 'up' ? doc.children.slice(0, $head.index(0)) : doc.children.slice($head.index(0) + 1);
  // Comments show nowhere, and a divider has no place for the caret.
  const isLast = beyond.every((block) => isNode(block, 'html_comment') || isNode(block, 'hr'));
  if (!isLast || !view.endOfTextblock(direction)) return false;

  // From each cell of the first and the last row.
  const row = depthAround($head, (node) => isNode(node, 'table_row') || isNode(node, 'table_header_row'));
  const depth = row || $head.depth;
  const [edge, side] = direction === 'up' ? [$head.before(depth), -1] : [$head.after(depth), 1];
  return Selection.findFrom(doc.resolve(edge), side, true) === null;
}

function clickBelowLastBlock(view: EditorView, { target, clientY }: MouseEvent): boolean {
  const element = lastVisibleBlock(view);
  if (!element || (target instanceof Element && element.contains(target))) return false;
  return clientY > element.getBoundingClientRect().bottom;
}

/** The last block that shows; one can't click below a folded block or a comment. */
function lastVisibleBlock(view: EditorView): Element | null {
  const { doc } = view.state;
  const hidden = foldedChildIndexes(doc);
  let position = doc.content.size;
  for (let index = doc.childCount - 1; index >= 0; index -= 1) {
    position -= doc.child(index).nodeSize;
    const element = hidden.has(index) ? null : view.nodeDOM(position);
    if (element instanceof Element && element.getClientRects().length > 0) return element;
  }
  return null;
}
