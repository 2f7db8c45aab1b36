/** Callouts, toggles and dividers: around the selected blocks, out of a list item, or new ones where the caret stands. */
import { type Attrs, Fragment, type Node, type NodeType } from '@milkdown/kit/prose/model';
import { type EditorState, Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { canSplit, findWrapping } from '@milkdown/kit/prose/transform';
import { isList, isNode, type NoteAttributes, noteTypes, setAttributes } from '@/text/note-schema/note-types';
import { isListItem } from '../schema/lists';
import { splitList } from './lists';

export function insertCallout(state: EditorState, variant: 'tip' | 'info'): Transaction | null {
  const { callout_block: type } = noteTypes(state);
  const attrs: Partial<NoteAttributes<'callout_block'>> = { variant };
  const attrsWithParagraph: typeof attrs = { ...attrs, gap: true };
  return wrapSelection(state, type, attrs, attrsWithParagraph) ?? insertBlock(state.tr, type.createAndFill(attrs));
}

export function insertToggle(state: EditorState): Transaction | null {
  const { toggle_block: type } = noteTypes(state);
  return wrapSelection(state, type) ?? listItemToToggle(state, type) ?? insertBlock(state.tr, type.createAndFill());
}

/** Puts the selected blocks into a new one, which must begin with a paragraph: if they don't, it gets an empty one. */
function wrapSelection(
  state: EditorState,
  type: NodeType,
  attrs: Attrs = {},
  attrsWithParagraph = attrs,
): Transaction | null {
  const { $from, $to, empty } = state.selection;
  const range = empty ? null : $from.blockRange($to);
  const wrapping = range && findWrapping(range, type, attrs);
  if (range && wrapping) return state.tr.wrap(range, wrapping);
  return range && wrapWithParagraph(state.tr, range.start, range.end, type, attrsWithParagraph);
}

/** Where the parent of the blocks can't hold the new one, the parent itself goes into it, and so on. */
function wrapWithParagraph(
  tr: Transaction,
  start: number,
  end: number,
  type: NodeType,
  attrs: Attrs,
): Transaction | null {
  const $start = tr.doc.resolve(start);
  const { parent, depth } = $start;
  const [from, to] = [$start.index(), tr.doc.resolve(end).index()];
  const line = noteTypes(type).paragraph.create();
  const content = Fragment.from([line, ...parent.children.slice(from, to)]);
  if (parent.canReplaceWith(from, to, type) && type.validContent(content)) {
    tr.replaceWith(start, end, type.create(attrs, content));
    return tr.setSelection(TextSelection.create(tr.doc, start + 2));
  }
  if (depth === 0 || parent.type.spec.isolating) return null;

  let position = $start.before();
  if (isList(parent)) {
    // Only the selected items go along.
    if (to < parent.childCount) splitList(tr, position, to);
    if (from > 0) position = splitList(tr, position, from);
  }
  const around = tr.doc.nodeAt(position);
  return around && wrapWithParagraph(tr, position, position + around.nodeSize, type, attrs);
}

/** Makes a toggle of the list item in which the caret stands first: its text is the summary, the rest can be hidden. */
function listItemToToggle(state: EditorState, type: NodeType): Transaction | null {
  const { selection, tr } = state;
  const { $from, empty } = selection;
  const item = $from.depth > 1 ? $from.node(-1) : null;
  const isAtStart = empty && $from.parentOffset === 0 && $from.parent.content.size > 0 && $from.index(-1) === 0;
  if (!isAtStart || !item || !isListItem(item) || !isNode($from.parent, 'paragraph')) return null;

  const isAlone = item.childCount === 1;
  const { paragraph } = noteTypes(state);
  const toggle = type.create(null, isAlone ? item.content.addToEnd(paragraph.create()) : item.content);
  if (!item.type.validContent(Fragment.from(toggle))) return null;
  const [start, summary] = [$from.start(-1), $from.parent.nodeSize];
  setAttributes(tr.replaceWith(start, $from.end(-1), toggle), start - 1, 'list_item', { checked: null });
  return tr.setSelection(TextSelection.create(tr.doc, start + summary + (isAlone ? 2 : 0)));
}

/** Inserts a block in place of an empty line, between two halves of a text, or beside what can't hold such a block. */
export function insertBlock(tr: Transaction, block: Node | null): Transaction | null {
  if (!block) return null;
  const { $to } = tr.selection;
  const fits = (depth: number) => {
    const index = $to.index(depth - 1);
    return $to.node(depth - 1).canReplaceWith(index, index, block.type);
  };
  let depth = $to.depth;
  while (depth > 1 && !fits(depth)) depth -= 1;
  const isText = depth === $to.depth && $to.parent.isTextblock;
  const isInside = isText && $to.parentOffset > 0 && $to.parentOffset < $to.parent.content.size;

  let position = depth === 0 ? $to.pos : $to.after(depth);
  if (isInside && canSplit(tr.doc, $to.pos)) {
    tr.split($to.pos);
    position = $to.pos + 1;
  } else if (isText && $to.parentOffset === 0) {
    position = $to.before();
    if ($to.parent.content.size === 0) tr.delete(position, $to.after());
  }
  tr.insert(position, block);
  const end = position + block.nodeSize;
  const needsLine = block.isLeaf && !tr.doc.resolve(end).nodeAfter;
  if (needsLine) tr.insert(end, noteTypes(block.type).paragraph.create());
  return tr.setSelection(Selection.near(tr.doc.resolve(block.isLeaf ? end : position + 1)));
}
