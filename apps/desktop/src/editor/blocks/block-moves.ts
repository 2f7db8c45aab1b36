/**
 * Where a block stands and where it may go. Two promises hold for every move: a block that is being recorded or processed
 * neither moves nor is passed, and whatever folded headings hide stays the same. A move that would break one isn't made.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, NodeSelection, Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { clamp } from '@/domain/numbers';
import { foldedChildIndexes, holdsLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { sizeOfChildren } from '../document/changed-ranges';
import { depthAround } from '../document/depth-around';
import { isListItem } from '../schema/lists';

/** One of the note's own blocks, not one inside another. */
export interface TopLevelBlock {
  readonly index: number;
  readonly start: number;
  readonly node: Node;
}

/** The outermost block at a position: between two the lower one, at the note's end the last. */
export function topLevelBlockAt(document: Node, pos: number): TopLevelBlock | null {
  if (!Number.isFinite(pos)) return null;
  const place = placeIn(document, pos);
  const below = document.childAfter(place);
  const { node, index, offset } = below.node ? below : document.childBefore(place);
  return node && { index, start: offset, node };
}

function placeIn(document: Node, pos: number): number {
  return clamp(pos, 0, document.content.size);
}

/** What holds the block and the places that it can move to: the list of a list item, or the note itself. */
export interface BlockContainer {
  readonly parent: Node;
  readonly fromIndex: number;
  readonly containerStart: number;
}

export function blockContainerAt(document: Node, pos: number): BlockContainer {
  const place = document.resolve(placeIn(document, pos));
  const item = depthAround(place, isListItem);
  if (item === 0) return { ...noteBlocks(document), fromIndex: topLevelBlockAt(document, pos)?.index ?? 0 };
  const list = item - 1;
  return { parent: place.node(list), fromIndex: place.index(list), containerStart: place.start(list) };
}

export type ChildrenAt = Pick<BlockContainer, 'parent' | 'containerStart'>;

/** The note's own blocks. */
export function noteBlocks(document: Node): ChildrenAt {
  return { parent: document, containerStart: 0 };
}

/** Where the child at `index` begins; for the number of children, where the last one ends. */
export function childStart({ parent, containerStart }: ChildrenAt, index: number): number {
  return containerStart + sizeOfChildren(parent, 0, index);
}

/** True when folded headings of the note hide the very same blocks in both documents. */
export function hidesSameBlocks(before: Node, after: Node): boolean {
  const [hidden, stillHidden] = [hiddenBlocks(before), hiddenBlocks(after)];
  return hidden.length === stillHidden.length && hidden.every((node, index) => node === stillHidden[index]);
}

function hiddenBlocks(document: Node): Node[] {
  const hidden = foldedChildIndexes(document);
  return hidden.size === 0 ? [] : document.children.filter((_, index) => hidden.has(index));
}

// One place up or down

export type MoveDirection = -1 | 1;

export function canMoveBlock(state: EditorState, pos: number, direction: MoveDirection): boolean {
  return moveByOneTransaction(state, pos, direction) !== null;
}

/** Moves a block by one place. A selection in it moves along. */
export function moveByOneTransaction(state: EditorState, pos: number, direction: MoveDirection): Transaction | null {
  const block = topLevelBlockAt(state.doc, pos);
  if (!block) return null;
  const { index, start, node } = block;
  const container = { ...noteBlocks(state.doc), fromIndex: index };
  const move = moveInContainer(state, container, direction === 1 ? index + 2 : index - 1);
  if (!move) return null;
  return carrySelection(state, move.transaction, { from: start, to: start + node.nodeSize, by: move.at - start });
}

/** A selection inside the range goes with it; any other is where the change left it. */
export function carrySelection(
  { selection }: EditorState,
  transaction: Transaction,
  { from, to, by }: { readonly from: number; readonly to: number; readonly by: number },
): Transaction {
  if (selection.from < from || selection.to > to) return transaction;
  return transaction.setSelection(shifted(selection, transaction.doc, by));
}

/** Selected table cells become a cursor in the first one. */
function shifted(selection: Selection, document: Node, by: number): Selection {
  const { from, anchor, head } = selection;
  if (selection instanceof NodeSelection) return NodeSelection.create(document, from + by);
  if (selection instanceof TextSelection) return TextSelection.create(document, anchor + by, head + by);
  return Selection.near(document.resolve(from + by));
}

// To any place of its container

export interface BlockMove {
  readonly transaction: Transaction;
  /** Where the block begins now. */
  readonly at: number;
}

/** `insertIndex` is the child before which the block lands, counted before the move. */
export function moveBlockTransaction(state: EditorState, pos: number, insertIndex: number): BlockMove | null {
  return Number.isFinite(pos) ? moveInContainer(state, blockContainerAt(state.doc, pos), insertIndex) : null;
}

function moveInContainer(state: EditorState, container: BlockContainer, insertIndex: number): BlockMove | null {
  const { parent, fromIndex } = container;
  const target = clamp(insertIndex, 0, parent.childCount);
  const move = moveRun(state, container, runOf(fromIndex), target);
  return move && hidesSameBlocks(state.doc, move.transaction.doc) ? move : null;
}

export function canMoveBlockTo(state: EditorState, pos: number, insertIndex: number): boolean {
  return moveBlockTransaction(state, pos, insertIndex) !== null;
}

// Blocks that go together

/** Neighbours that a person sees as one block, by their indexes. */
export interface BlockRun {
  readonly first: number;
  readonly last: number;
}

export function runOf(index: number): BlockRun {
  return { first: index, last: index };
}

/**
 * Puts the run before the child at `target`. Only the run is taken out and put in again, so that a cursor in any other
 * block stays where it is. The caller still has to look at `hidesSameBlocks`.
 */
export function moveRun(
  { tr }: EditorState,
  container: ChildrenAt,
  { first, last }: BlockRun,
  target: number,
): BlockMove | null {
  if (first <= target && target <= last + 1) return null;
  const { children } = container.parent;
  const passed = children.slice(Math.min(first, target), Math.max(last + 1, target));
  if (passed.some(holdsLiveCaptureBlock)) return null;

  tr.delete(childStart(container, first), childStart(container, last + 1));
  const at = tr.mapping.map(childStart(container, target));
  return { transaction: tr.insert(at, children.slice(first, last + 1)), at };
}
