/**
 * Backspace and Delete where two blocks meet: they join the texts there, and both leave the blocks around as they are. A
 * comment between two blocks can't be seen, so the keys reach over it.
 */
import { chainCommands, selectNodeForward } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Node, NodeRange, type ResolvedPos } from '@milkdown/kit/prose/model';
import { type Command, Plugin, PluginKey, Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { liftTarget } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isNode, type KnownNodeName } from '@/text/note-schema/note-types';
import { isTypingArea } from '../../markdown/empty-lines';

export const joinKeysPlugin = $prose(() => {
  const handleKeys = keydownHandler({
    Backspace: chainCommands(takeBoxAway, joinOverComments),
    Delete: joinNext,
    'Mod-Backspace': pressAtEdge('Backspace'),
    'Mod-Delete': pressAtEdge('Delete'),
  });
  return new Plugin({
    key: new PluginKey('qv-join-keys'),
    props: {
      handleKeyDown: (view, event) => !view.composing && handleKeys(view, event),
      handleDOMEvents: { beforeinput: pressDeletingKey },
    },
  });
});

const BOXES: ReadonlySet<string> = new Set<KnownNodeName>(['blockquote', 'callout_block', 'toggle_block']);

/** Before the first letter in a box: its text stays in place without it. */
const takeBoxAway: Command = ({ doc, selection, tr }, dispatch) => {
  const { $from } = selection;
  if (!isAtStart(selection) || $from.depth < 2 || $from.index(-1) > 0 || !isNode($from.parent, 'paragraph'))
    return false;
  if (!BOXES.has($from.node(-1).type.name)) return false;
  const range = new NodeRange(doc.resolve($from.start(-1)), doc.resolve($from.end(-1)), $from.depth - 1);
  const depth = liftTarget(range);
  if (depth === null) return false;
  dispatch?.(tr.lift(range, depth).scrollIntoView());
  return true;
};

const joinOverComments: Command = ({ selection, tr }, dispatch, view) => {
  const border = view && isAtStart(selection) ? borderBeside(view, selection.$from, -1) : null;
  if (!border || border.from === border.to || !joinTexts(tr, border)) return false;
  dispatch?.(tr.scrollIntoView());
  return true;
};

/** Takes the key at the end of every text: the framework would pull the whole next block in, or delete what can't be seen. */
const joinNext: Command = (state, dispatch, view) => {
  const { selection, tr } = state;
  const { $from } = selection;
  if (!(selection instanceof TextSelection) || !selection.empty || !view?.endOfTextblock('forward', state))
    return false;
  const border = borderBeside(view, $from, 1);
  if (!border || isHidden(view, border.to)) return true;
  if (isTypingArea($from.parent) && border.depth === $from.depth - 1) {
    tr.delete($from.before(), $from.after());
    const place = Selection.findFrom(tr.doc.resolve($from.before()), 1, true);
    if (place) dispatch?.(tr.setSelection(place).scrollIntoView());
    return true;
  }
  if (joinTexts(tr, border)) dispatch?.(tr.scrollIntoView());
  else selectNodeForward(state, dispatch, view);
  return true;
};

function isAtStart(selection: Selection): boolean {
  return selection instanceof TextSelection && selection.empty && selection.$from.parentOffset === 0;
}

/** Where two blocks meet. Hidden comments stand between the two places, which are one where there are none. */
interface Border {
  readonly from: number;
  readonly to: number;
  /** Of the node that holds both blocks. */
  readonly depth: number;
}

/** Null at the ends of a note, and of a table cell. */
function borderBeside(view: EditorView, $text: ResolvedPos, direction: 1 | -1): Border | null {
  let depth = $text.depth - 1;
  const isEdge = () =>
    direction < 0 ? $text.index(depth) === 0 : $text.indexAfter(depth) === $text.node(depth).childCount;
  while (depth > 0 && isEdge() && $text.node(depth).type.spec.isolating !== true) depth -= 1;
  if (depth < 0 || isEdge()) return null;
  const start = direction < 0 ? $text.before(depth + 1) : $text.after(depth + 1);
  let end = start;
  const next = () => {
    const $end = view.state.doc.resolve(end);
    return direction < 0 ? $end.nodeBefore : $end.nodeAfter;
  };
  for (let node = next(); isNode(node, 'html_comment'); node = next()) {
    const position = direction < 0 ? end - node.nodeSize : end;
    if (!isHidden(view, position)) return null;
    end += direction * node.nodeSize;
  }
  return next() && { from: Math.min(start, end), to: Math.max(start, end), depth };
}

function isHidden(view: EditorView, position: number): boolean {
  const element = view.nodeDOM(position);
  return element instanceof Element && element.getClientRects().length === 0;
}

/** False where one side has no text that may be joined. Comments stay between what is left. */
function joinTexts(tr: Transaction, { from, to, depth }: Border): boolean {
  const comments = tr.doc.slice(from, to).content;
  if (from < to) tr.delete(from, to);
  const $border = tr.doc.resolve(from);
  const end = from - depthOfText($border.nodeBefore, 'lastChild');
  const start = from + depthOfText($border.nodeAfter, 'firstChild');
  if (end === from || start === from || !mayTake(tr.doc.resolve(end).parent, tr.doc.resolve(start).parent))
    return false;
  if (end === from - 1 && start === from + 1) tr.join(from);
  else tr.delete(end, start);
  tr.insert(tr.doc.resolve(end).after(depth + 1), comments);
  tr.setSelection(TextSelection.create(tr.doc, end));
  return true;
}

/** Code takes text alone: links and pictures would get lost. */
function mayTake(text: Node, next: Node): boolean {
  return text.type.spec.code !== true || next.children.every((child) => child.isText || isNode(child, 'hardbreak'));
}

/** How many blocks begin, or end, before the text at an edge of this one. 0 where there is none. */
function depthOfText(block: Node | null, side: 'firstChild' | 'lastChild'): number {
  let depth = 1;
  for (let node = block; node && node.type.spec.isolating !== true; node = node[side]) {
    if (node.isTextblock) return depth;
    depth += 1;
  }
  return 0;
}

/** Deleting a whole word is no different there from deleting a letter. */
function pressAtEdge(key: 'Backspace' | 'Delete'): Command {
  return ({ selection: { $from, empty } }, _dispatch, view) => {
    const isAtEdge = $from.parentOffset === (key === 'Backspace' ? 0 : $from.parent.content.size);
    if (!view || !empty || !isAtEdge) return false;
    const press = new KeyboardEvent('keydown', { key });
    return view.someProp('handleKeyDown', (handle) => handle(view, press)) === true;
  };
}

/**
 * A phone keyboard presses no Backspace: it asks the browser to delete what stands before the caret, and at the edge of a
 * text the browser joins the blocks in its own way.
 */
function pressDeletingKey(view: EditorView, event: InputEvent): boolean {
  const [, direction] = /^delete(?:Content|Word)(Backward|Forward)$/.exec(event.inputType) ?? [];
  const press = direction && pressAtEdge(direction === 'Backward' ? 'Backspace' : 'Delete');
  if (!press || view.composing || !press(view.state, view.dispatch, view)) return false;
  event.preventDefault();
  return true;
}
