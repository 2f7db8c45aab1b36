/** What the selected blocks are: paragraphs, headings, quotes, code or lists; and how they are aligned and indented. */
import { closeHistory } from '@milkdown/kit/prose/history';
import type { Node } from '@milkdown/kit/prose/model';
import { liftListItem, sinkListItem } from '@milkdown/kit/prose/schema-list';
import { type EditorState, NodeSelection, type Transaction } from '@milkdown/kit/prose/state';
import { findWrapping, liftTarget } from '@milkdown/kit/prose/transform';
import {
  attributesOf,
  isNode,
  type NodeName,
  type NoteAttributes,
  noteTypes,
  setAttributes,
} from '@/text/note-schema/note-types';
import { apply, applyAndFocus, type Change, transactionOf, updateAttributes } from '../document/changes';
import { toCode } from '../document/code-text';
import { depthAround } from '../document/depth-around';
import { reachesPlaceBelow, selectedTextblocks } from '../document/selected-blocks';
import { computeFormatState } from '../document/selected-formats';
import { type NoteMarkdown, noteMarkdown } from '../markdown/note-markdown';
import type { Attachment } from '../schema/attachment-block';
import { type BlockAlignment, clampIndent } from '../schema/block-layout';
import { isListItem, startOfList } from '../schema/lists';
import { insertBlock, insertCallout, insertToggle } from './insert-block';
import { type ListKind, setTextblockType, takeOutOfLists, toggleList } from './lists';
import type { EditorPorts } from './ports';

/** Each is one step for undo. */
export interface Blocks {
  /** What all selected blocks are already becomes a plain paragraph again. A heading has level 2 unless told otherwise. */
  toggleBlock(kind: BlockKind, options?: { readonly level?: number }): void;
  /** A list item goes under the one above it, or a level up; a paragraph moves in or out. */
  indent(direction: 'in' | 'out'): void;
  setAlign(align: BlockAlignment): void;
  /** Starts the list at the caret with 1, or where the list above it ends. */
  setOrderedListStart(start: 'restart' | 'continue'): void;
  setHorizontalRule(): void;
  /** Around the selection, or an empty one at the caret. So does a toggle. */
  insertCallout(variant?: 'tip' | 'info'): void;
  insertToggle(): void;
  /** In place of the selection. The focus stays where it is, for a file can take a while to come. */
  insertAttachment(file: Attachment): void;
}

export type BlockKind =
  | 'paragraph'
  | 'heading'
  | 'blockquote'
  | 'codeBlock'
  | 'bulletList'
  | 'orderedList'
  | 'taskList';

const LIST_KINDS: ReadonlyMap<BlockKind, ListKind> = new Map([
  ['bulletList', 'bullet'],
  ['orderedList', 'ordered'],
  ['taskList', 'task'],
]);

export function blocks({ ctx, view }: EditorPorts): Blocks {
  const change = (make: Change) => {
    applyAndFocus(view(), (state) => {
      const transaction = make(state);
      return transaction?.docChanged ? closeHistory(transaction.scrollIntoView()) : null;
    });
  };
  return {
    toggleBlock: (kind, { level = 2 } = {}) => change((state) => toggled(state, kind, level, noteMarkdown(ctx))),
    indent: (direction) => change((state) => indented(state, direction === 'in' ? 1 : -1)),
    setAlign: (align) =>
      change((state) => setLayout(state, isParagraphOrHeading, { align: align === 'left' ? null : align })),
    setOrderedListStart: (start) => change((state) => numbered(state, start === 'restart')),
    setHorizontalRule: () => change((state) => insertBlock(state.tr, noteTypes(state).hr.create())),
    insertCallout: (variant = 'tip') => change((state) => insertCallout(state, variant)),
    insertToggle: () => change(insertToggle),
    insertAttachment: (file) => apply(view(), (state) => withAttachment(state, file)),
  };
}

/** Inserts a file. A picture, file or link that is selected stays, because each tap on one selects it. */
function withAttachment({ schema, selection, tr }: EditorState, file: Attachment): Transaction | null {
  if (!(selection instanceof NodeSelection)) tr.deleteSelection();
  return insertBlock(tr, noteTypes({ schema }).attachment_block.create(file))?.scrollIntoView() ?? null;
}

function toggled(state: EditorState, kind: BlockKind, level: number, markdown: NoteMarkdown): Transaction | null {
  const list = LIST_KINDS.get(kind);
  if (list) return toggleList(state, list);
  const { heading, blockquote, codeBlock } = computeFormatState(state);
  switch (kind) {
    case 'paragraph':
      return takeOutOfLists(state, setType(state, 'paragraph'));
    case 'heading':
      return heading === level ? setType(state, 'paragraph') : setType(state, 'heading', { level });
    case 'codeBlock':
      return codeBlock ? setType(state, 'paragraph') : toCode(state, markdown);
    case 'blockquote':
      return blockquote ? liftOutOfQuotes(state, state.tr) : putInQuote(state);
    default:
      return null;
  }
}

function setType<Name extends NodeName>(
  state: EditorState,
  name: Name,
  attrs?: Partial<NoteAttributes<Name>>,
): Transaction {
  const { tr } = state;
  const type = noteTypes(state)[name];
  for (const { node, position } of selectedTextblocks(state)) {
    setTextblockType(tr, position, position + node.nodeSize, type, attrs);
  }
  return tr;
}

function putInQuote(state: EditorState): Transaction | null {
  const { doc, selection, tr } = state;
  const placeBelow = doc.content.size - 2;
  const isLess = reachesPlaceBelow(state) && selection.from < placeBelow;
  const range = selection.$from.blockRange(isLess ? doc.resolve(placeBelow) : selection.$to);
  const wrapping = range && findWrapping(range, noteTypes(state).blockquote);
  return range && wrapping && tr.wrap(range, wrapping).scrollIntoView();
}

/** From the last block on, so that the places of the others hold. */
export function liftOutOfQuotes(state: EditorState, tr: Transaction): Transaction {
  for (const { position } of selectedTextblocks(state).toReversed()) {
    const $inside = tr.doc.resolve(position + 1);
    const range = $inside.blockRange($inside, (node) => isNode(node, 'blockquote'));
    const depth = range && liftTarget(range);
    if (range && depth != null) tr.lift(range, depth);
  }
  return tr;
}

function indented(state: EditorState, by: 1 | -1): Transaction | null {
  const isInItem = depthAround(state.selection.$from, isListItem) > 0;
  if (isInItem) return transactionOf(state, (by === 1 ? sinkListItem : liftListItem)(noteTypes(state).list_item));
  return setLayout(state, isParagraph, (block) => ({
    indent: clampIndent(Number(attributesOf(block, 'paragraph').indent) + by),
  }));
}

const isParagraph = (node: Node) => isNode(node, 'paragraph');
const isParagraphOrHeading = (block: Node) => isParagraph(block) || isNode(block, 'heading');

/** Headings have them, too. */
type LayoutAttributes = Partial<NoteAttributes<'paragraph'>>;

function setLayout(
  state: EditorState,
  isMeant: (block: Node) => boolean,
  layout: LayoutAttributes | ((block: Node) => LayoutAttributes),
): Transaction {
  const { tr } = state;
  for (const { node, position } of selectedTextblocks(state)) {
    if (isMeant(node)) updateAttributes(tr, position, node, typeof layout === 'function' ? layout(node) : layout);
  }
  return tr;
}

function numbered({ selection: { $from }, tr }: EditorState, isRestart: boolean): Transaction | null {
  const depth = depthAround($from, (node) => isNode(node, 'ordered_list'));
  if (depth === 0) return null;
  const list = $from.node(depth);
  const order = isRestart ? 1 : continuedStart($from.node(depth - 1), $from.index(depth - 1));
  return startOfList(list) === order ? null : setAttributes(tr, $from.before(depth), 'ordered_list', { order });
}

/**
 * The number with which a new list goes on from the one above. In a list item, paragraphs between them don't matter.
 */
function continuedStart(parent: Node, index: number): number {
  const above = parent.children.slice(0, index).toReversed();
  const nearest = above.find((block) => !(isListItem(parent) && isParagraph(block)));
  return isNode(nearest, 'ordered_list') ? startOfList(nearest) + nearest.childCount : 1;
}
