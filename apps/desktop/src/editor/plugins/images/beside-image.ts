/**
 * Writing and deleting beside a picture. Backspace and Delete select it before they take it away, for the text there has
 * nothing to join. A selected picture stays when somebody writes: by itself the first letter would take its place, and on a
 * phone each tap on a picture selects it. What is typed goes on below the picture. A word that a keyboard composes stands
 * above it, because Chromium counts the place of such a word from the note's start, and that must not change under it.
 * An attached file is no part of a text that could hold the word: there the caret goes below before the keyboard begins, or
 * into a new line above where no key announces the word. Such a word needs a text somewhere in the note, or Chromium
 * keeps it to itself.
 */
import {
  type EditorState,
  NodeSelection,
  Plugin,
  PluginKey,
  Selection,
  TextSelection,
  type Transaction,
} from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { isTypingArea } from '../../markdown/empty-lines';
import { appendParagraph } from '../../document/append-paragraph';
import { isAtEdge } from '../typing/join-keys';
import { COMPOSING_KEY } from '../upkeep-plugin';

export const besideImagePlugin = $prose(() => {
  let left: LeftFile | null = null;
  /** Selects the file again after a key that writes nothing. */
  const returnToFile = (view: EditorView, { cancelable, inputType }: InputEvent): false => {
    const isThere = left?.after.doc === view.state.doc && left.after.selection.eq(view.state.selection);
    if (left && isThere && cancelable && inputType !== 'insertText') view.dispatch(backTo(left.before, view.state));
    left = null;
    return false;
  };
  return new Plugin({
    key: new PluginKey('qv-beside-image'),
    view: () => ({ update: ensureText }),
    props: {
      handleTextInput: (view, _from, _to, text) => writeBelow(view, text),
      handleKeyDown: (view, { key, keyCode, shiftKey }) => {
        if (view.composing) return false;
        left = keyCode === COMPOSING_KEY ? leaveFile(view) : null;
        if (key === 'Enter') return !shiftKey && writeBelow(view, '');
        return (key === 'Backspace' && selectImageBeside(view, -1)) || (key === 'Delete' && selectImageBeside(view, 1));
      },
      handleDOMEvents: {
        compositionstart: (view) => {
          const picture = view.editable && selectedPicture(view.state);
          if (picture) view.dispatch(caretAbove(view.state, picture));
          return false;
        },
        beforeinput: returnToFile,
      },
    },
  });
});

/** Where nothing but files or dividers stands, a selected one gets an empty line below, which is no part of the note's text. */
function ensureText({ state, editable, dispatch }: EditorView, before: EditorState): void {
  const { doc, selection } = state;
  if (!editable || !(selection instanceof NodeSelection) || selection.eq(before.selection)) return;
  if (!Selection.findFrom(doc.resolve(0), 1, true)) dispatch(appendParagraph(state.tr).setMeta('addToHistory', false));
}

/** An attached file counts as one. */
function selectedPicture({ selection }: EditorState): NodeSelection | null {
  if (!(selection instanceof NodeSelection)) return null;
  const { node } = selection;
  return isNode(node, 'image') || isNode(node, 'attachment_block') ? selection : null;
}

/** The note before and after the caret left a selected file, because a key went down that tells nothing of its letter. */
interface LeftFile {
  readonly before: EditorState;
  readonly after: EditorState;
}

function leaveFile(view: EditorView): LeftFile | null {
  const before = view.state;
  const isLeft = selectedPicture(before)?.node.isBlock === true && writeBelow(view, '');
  return isLeft ? { before, after: view.state } : null;
}

/** Selects the file again, and removes the line that was made for the caret. */
function backTo(before: EditorState, { doc, selection: { $from }, tr }: EditorState): Transaction {
  if (doc !== before.doc) tr.delete($from.before(), $from.after());
  return tr.setSelection(NodeSelection.create(tr.doc, before.selection.from));
}

function caretAbove({ tr, schema }: EditorState, { from, node }: NodeSelection): Transaction {
  if (node.isBlock) tr.insert(from, noteTypes({ schema }).paragraph.create());
  return tr.setSelection(TextSelection.create(tr.doc, node.isBlock ? from + 1 : from));
}

function writeBelow(view: EditorView, text: string): boolean {
  const picture = view.editable ? selectedPicture(view.state) : null;
  if (!picture) return false;
  const transaction = caretBelow(view.state, picture);
  if (text) transaction.insertText(text);
  view.dispatch(transaction.scrollIntoView());
  return true;
}

/** Where no paragraph can stand, as in a cell, the caret goes right behind the picture. */
function caretBelow({ tr, schema }: EditorState, { $to, node }: NodeSelection): Transaction {
  const depth = node.isBlock ? $to.depth : $to.depth - 1;
  const [around, index] = [$to.node(depth), $to.indexAfter(depth)];
  const { paragraph } = noteTypes({ schema });
  const isAlone = node.isBlock || (isNode($to.parent, 'paragraph') && $to.parent.childCount === 1);
  if (!isAlone || !around.canReplaceWith(index, index, paragraph)) {
    return tr.setSelection(TextSelection.create(tr.doc, $to.pos));
  }
  const below = node.isBlock ? $to.pos : $to.after();
  if (!isTypingArea(around.maybeChild(index))) tr.insert(below, paragraph.create());
  return tr.setSelection(TextSelection.create(tr.doc, below + 1));
}

/** An empty line at the picture goes. */
function selectImageBeside(view: EditorView, direction: 1 | -1): boolean {
  const { selection, tr } = view.state;
  if (!isAtEdge(selection, direction < 0 ? 'Backspace' : 'Delete') || !(selection instanceof TextSelection))
    return false;
  const { $from } = selection;
  const border = tr.doc.resolve(direction < 0 ? $from.before() : $from.after());
  const beside = direction < 0 ? border.nodeBefore : border.nodeAfter;
  if (!isNode(beside, 'paragraph') || beside.childCount !== 1 || !isNode(beside.firstChild, 'image')) return false;
  const image = direction < 0 ? border.pos - beside.nodeSize + 1 : border.pos + 1;
  tr.setSelection(NodeSelection.create(tr.doc, image));
  if (isTypingArea($from.parent)) tr.delete($from.before(), $from.after());
  view.dispatch(tr.scrollIntoView());
  return true;
}
