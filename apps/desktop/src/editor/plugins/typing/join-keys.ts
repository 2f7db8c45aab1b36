/**
 * Backspace and Delete where two blocks meet: they join the texts there and leave the blocks around as they are. No block
 * with text is selected on the way, for the next letter would take its place. A comment between two blocks can't be seen, so
 * the keys reach over it.
 */
import { chainCommands } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Node, NodeRange, type ResolvedPos } from '@milkdown/kit/prose/model';
import { type Command, Plugin, PluginKey, Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { liftTarget } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isNode, type KnownNodeName, noteTypes } from '@/text/note-schema/note-types';
import { isTypingArea } from '../../markdown/empty-lines';
import { isListItem } from '../../schema/lists';

export const joinKeysPlugin = $prose(() => {
  const handleKeys = keydownHandler({
    Backspace: chainCommands(removeLineAbove, takeBoxAway, makeHeadingText, joinPrevious),
    Delete: joinNext,
    'Mod-Backspace': pressAtEdge('Backspace'),
    'Mod-Delete': pressAtEdge('Delete'),
  });
  return new Plugin({
    key: new PluginKey('qv-join-keys'),
    props: {
      handleKeyDown: (view, event) => !view.composing && handleKeys(view, event),
    },
  });
});

// Backspace before the first letter

/** The block below an empty line stays what it is. */
const removeLineAbove: Command = ({ selection, tr }, dispatch, view) => {
  const border = view && isAtStart(selection) ? borderBeside(view, selection.$from, -1) : null;
  const line = border && tr.doc.resolve(border.from).nodeBefore;
  if (!border || !line || !isTypingArea(line) || isTypingArea(selection.$from.parent)) return false;
  dispatch?.(tr.delete(border.from - line.nodeSize, border.from).scrollIntoView());
  return true;
};

const BOXES: ReadonlySet<string> = new Set<KnownNodeName>(['blockquote', 'callout_block', 'toggle_block']);

/** The text of a box stays in place without it. */
const takeBoxAway: Command = ({ doc, selection, tr }, dispatch) => {
  const { $from } = selection;
  const isFirst = isAtStart(selection) && $from.depth > 1 && $from.index(-1) === 0;
  if (!isFirst || !isNode($from.parent, 'paragraph') || !BOXES.has($from.node(-1).type.name)) return false;
  const range = new NodeRange(doc.resolve($from.start(-1)), doc.resolve($from.end(-1)), $from.depth - 1);
  const depth = liftTarget(range);
  if (depth === null) return false;
  dispatch?.(tr.lift(range, depth).scrollIntoView());
  return true;
};

/** Two halves of a heading become one again. */
const makeHeadingText: Command = ({ schema, selection, tr }, dispatch) => {
  const { $from } = selection;
  if (!isAtStart(selection) || !isNode($from.parent, 'heading')) return false;
  const above = tr.doc.resolve($from.before()).nodeBefore;
  if (isNode(above, 'heading') && above.attrs.level === $from.parent.attrs.level) return false;
  const { paragraph } = noteTypes({ schema });
  dispatch?.(tr.setBlockType($from.pos, $from.pos, paragraph, ({ attrs }) => attrs).scrollIntoView());
  return true;
};

/** What holds no text is left to the framework, which selects it before it goes. */
const joinPrevious: Command = ({ selection, tr }, dispatch, view) => {
  const border = view && isAtStart(selection) ? borderBeside(view, selection.$from, -1) : null;
  if (!view || !border) return false;
  const isEmptyLine = isTypingArea(selection.$from.parent);
  if ((!isEmptyLine && joinTexts(tr, border)) || passBorder(view, tr, border, -1)) dispatch?.(tr.scrollIntoView());
  else return blockAt(tr.doc, border.from, -1)?.isAtom === false;
  return true;
};

function isAtStart(selection: Selection): boolean {
  return selection instanceof TextSelection && selection.empty && selection.$from.parentOffset === 0;
}

// Delete behind the last letter

/** Takes the key in any case: the framework would pull the whole next block in, or delete what can't be seen. */
const joinNext: Command = (state, dispatch, view) => {
  const { selection, tr } = state;
  const isCursor = selection instanceof TextSelection && selection.empty;
  if (!isCursor || !view?.endOfTextblock('forward', state)) return false;
  const border = borderBeside(view, selection.$from, 1);
  if (!border || isHidden(view, border.to)) return true;
  const isEmptyLine = isTypingArea(selection.$from.parent);
  if ((!isEmptyLine && joinTexts(tr, border)) || passBorder(view, tr, border, 1)) dispatch?.(tr.scrollIntoView());
  return true;
};

// The border between two blocks

/** Hidden comments stand between the two places, which are one where there are none. */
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
  let next = blockAt(view.state.doc, end, direction);
  while (isNode(next, 'html_comment')) {
    // The phone shows some blocks in the place of a comment.
    if (!isHidden(view, direction < 0 ? end - next.nodeSize : end)) return null;
    end += direction * next.nodeSize;
    next = blockAt(view.state.doc, end, direction);
  }
  return next && { from: Math.min(start, end), to: Math.max(start, end), depth };
}

function blockAt(doc: Node, position: number, direction: 1 | -1): Node | null {
  const $position = doc.resolve(position);
  return direction < 0 ? $position.nodeBefore : $position.nodeAfter;
}

function isHidden(view: EditorView, position: number): boolean {
  const element = view.nodeDOM(position);
  return element instanceof Element && element.getClientRects().length === 0;
}

/** False where one side has no text that may be joined. */
function joinTexts(tr: Transaction, { from, to, depth }: Border): boolean {
  const end = from - depthOfText(blockAt(tr.doc, from, -1), 'lastChild');
  const start = to + depthOfText(blockAt(tr.doc, to, 1), 'firstChild');
  if (end === from || start === to) return false;
  const $next = tr.doc.resolve(start);
  const isBeside = end === from - 1 && start === to + 1;
  if (!mayTake(tr.doc.resolve(end).parent, $next.parent, isBeside)) return false;

  const around = $next.node(-1);
  const isOwn = BOXES.has(around.type.name) || (isListItem(around) && !isListItem(tr.doc.resolve(end).node(-1)));
  if (isOwn && $next.depth - 1 > depth && around.childCount > 1) {
    const { content } = $next.parent;
    const isSpare = around.canReplace(0, 1);
    tr.delete(isSpare ? $next.before() : start, isSpare ? $next.after() : $next.end()).insert(end, content);
  } else {
    const comments = tr.doc.slice(from, to).content;
    if (from < to) tr.delete(from, to);
    if (isBeside) tr.join(from);
    else tr.delete(end, start - (to - from));
    tr.insert(tr.doc.resolve(end).after(depth + 1), comments);
  }
  tr.setSelection(TextSelection.create(tr.doc, end));
  return true;
}

/** Code takes text alone: links and pictures would get lost. Line breaks become lines where the two blocks can be joined. */
function mayTake({ type }: Node, next: Node, isBeside: boolean): boolean {
  return type.spec.code !== true || next.children.every((child) => child.isText || (isBeside && isBreak(child)));
}

function isBreak(node: Node): boolean {
  return isNode(node, 'hardbreak');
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

/** Takes a divider away, or an empty line, whose caret goes to the nearest text in sight. False where there is neither. */
function passBorder(view: EditorView, tr: Transaction, { from, to, depth }: Border, direction: 1 | -1): boolean {
  const [edge, { $from }] = [direction < 0 ? from : to, tr.selection];
  const beyond = blockAt(tr.doc, edge, direction);
  if (isNode(beyond, 'hr')) {
    tr.delete(Math.min(edge, edge + direction), Math.max(edge, edge + direction));
    return true;
  }
  if (!isTypingArea($from.parent)) return false;
  let place = Selection.findFrom(tr.doc.resolve(edge), direction, true);
  while (place && isHidden(view, place.$from.before())) {
    const { $from: $hidden } = place;
    place = Selection.findFrom(tr.doc.resolve(direction < 0 ? $hidden.before() : $hidden.after()), direction, true);
  }
  if (!place) return false;
  tr.setSelection(place);
  let line = $from.depth;
  while (line > depth + 1 && $from.node(line - 1).childCount === 1) line -= 1;
  const index = $from.index(line - 1);
  if ($from.node(line - 1).canReplace(index, index + 1)) tr.delete($from.before(line), $from.after(line));
  return true;
}

// Other ways to delete

/** Deleting a whole word is no different there from deleting a letter. */
function pressAtEdge(key: 'Backspace' | 'Delete'): Command {
  return ({ selection }, _dispatch, view) => view !== undefined && isAtEdge(selection, key) && pressKey(view, key);
}

/** Whether the key has no letter of this text to delete. */
export function isAtEdge({ $from, empty }: Selection, key: 'Backspace' | 'Delete'): boolean {
  return empty && $from.parentOffset === (key === 'Backspace' ? 0 : $from.parent.content.size);
}

/** Does what the key would do. False where that is left to the browser. */
export function pressKey(view: EditorView, key: string): boolean {
  const press = new KeyboardEvent('keydown', { key });
  return view.someProp('handleKeyDown', (handle) => handle(view, press)) === true;
}
