/**
 * Makes lists of the selected blocks, changes their kind, and takes them out again. Items keep their numbers when a list
 * is parted around them, and the caret stays in its word.
 */
import type { Attrs, Node, NodeType } from '@milkdown/kit/prose/model';
import { type EditorState, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { attributesOf, isList, isNode, type NoteAttributes, noteTypes } from '@/text/note-schema/note-types';
import { updateAttributes } from '../document/changes';
import { depthAround } from '../document/depth-around';
import { type BlockAt, selectedTextblocks } from '../document/selected-blocks';
import { computeFormatState } from '../document/selected-formats';
import { isListItem, itemSign, startOfList } from '../schema/lists';

export type ListKind = 'bullet' | 'ordered' | 'task';

/** Blocks that all are such items already become paragraphs again. */
export function toggleList(state: EditorState, kind: ListKind): Transaction {
  const { bulletList, orderedList, taskList } = computeFormatState(state);
  const isOn = { bullet: bulletList, ordered: orderedList, task: taskList }[kind];
  return isOn ? takeOutOfLists(state, state.tr) : makeLists(state, kind);
}

// Into lists

/** Neighbours in one list, or outside of lists in one parent. */
interface Run {
  readonly isInList: boolean;
  /** Where the content of their parent begins. */
  readonly start: number;
  readonly from: number;
  /** Behind the last one. */
  to: number;
  /** Where the first one begins. */
  readonly position: number;
}

/** The last run comes first: what changes there leaves the places of the others as they are. */
function makeLists(state: EditorState, kind: ListKind): Transaction {
  const { doc, tr } = state;
  const runs = runsOf(doc, selectedTextblocks(state)).toSorted((a, b) => b.position - a.position);
  for (const run of runs) (run.isInList ? changeKind : wrapInList)(tr, run, kind);
  return joinSelectedLists(tr);
}

/** Joins the selected lists of one kind that stand right below each other. */
function joinSelectedLists(tr: Transaction): Transaction {
  const { from, to } = tr.selection;
  const seconds: number[] = [];
  tr.doc.nodesBetween(from, to, (node, position, parent, index) => {
    const isSecond = position > from && isList(node) && parent?.maybeChild(index - 1)?.type === node.type;
    if (isSecond) seconds.push(position);
  });
  for (const position of seconds.toReversed()) {
    const first = position - (tr.doc.resolve(position).nodeBefore?.nodeSize ?? 0);
    tr.join(position);
    setItems(tr, first, () => ({}));
  }
  return tr;
}

function runsOf(doc: Node, blocks: readonly BlockAt[]): Run[] {
  const runs: Run[] = [];
  const last = new Map<number, Run>();
  for (const { position } of blocks) {
    const $block = doc.resolve(position);
    const item = depthAround($block, isListItem);
    const depth = item === 0 ? $block.depth : item - 1;
    const [start, index] = [$block.start(depth), $block.index(depth)];
    const run = last.get(start);
    if (run && index <= run.to) {
      run.to = Math.max(run.to, index + 1);
      continue;
    }
    const first = { from: index, to: index + 1, position: $block.posAtIndex(index, depth) };
    const next = { isInList: item > 0, start, ...first };
    last.set(start, next);
    runs.push(next);
  }
  return runs;
}

function changeKind(tr: Transaction, { start, from, to }: Run, kind: ListKind): void {
  const type = listType(tr, kind);
  let position = start - 1;
  const list = tr.doc.nodeAt(position);
  // Numbered items keep their boxes.
  if (!list || (kind === 'ordered' && list.type === type)) return;
  let [first, end] = [from, to];
  if (list.type !== type) {
    if (to < list.childCount) splitList(tr, position, to);
    if (from > 0) position = splitList(tr, position, from);
    [first, end] = [0, to - from];
    const { spread } = attributesOf(list, 'bullet_list');
    tr.setNodeMarkup(position, type, kind === 'ordered' ? { spread, order: 1 } : { spread });
  }
  setItems(tr, position, (item, index) => {
    if (index < first || index >= end) return {};
    return { checked: kind === 'task' ? attributesOf(item, 'list_item').checked === true : null };
  });
}

/** Gives the position of the second part. Its items keep their numbers. */
export function splitList(tr: Transaction, position: number, index: number): number {
  const list = tr.doc.nodeAt(position);
  const border = tr.doc.resolve(position + 1).posAtIndex(index);
  const order = isNode(list, 'ordered_list') ? { order: startOfList(list) + index } : {};
  tr.split(border, 1, list ? [{ type: list.type, attrs: { ...list.attrs, ...order } }] : undefined);
  return border + 1;
}

type ItemAttributes = Partial<NoteAttributes<'list_item'>>;

/** An item carries the sign that stands before it. */
function setItems(tr: Transaction, position: number, attrsOf: (item: Node, index: number) => ItemAttributes): void {
  const list = tr.doc.nodeAt(position);
  const isOrdered = isNode(list, 'ordered_list');
  list?.forEach((item, offset, index) => {
    const sign = itemSign(isOrdered ? startOfList(list) + index : null);
    updateAttributes(tr, position + 1 + offset, item, { ...sign, ...attrsOf(item, index) });
  });
}

function wrapInList(tr: Transaction, { start, from, to, position }: Run, kind: ListKind): void {
  const { paragraph, list_item: itemType } = noteTypes(tr.doc.type);
  const type = listType(tr, kind);
  const $start = tr.doc.resolve(start);
  const { parent } = $start;
  if (!parent.canReplaceWith(from, to, type)) return;

  setTextblockType(tr, position, $start.posAtIndex(to), paragraph);
  const blocks = tr.doc.resolve(start).parent.children.slice(from, to);
  const end = blocks.reduce((at, { nodeSize }) => at + nodeSize, position);
  const range = tr.doc.resolve(position + 1).blockRange(tr.doc.resolve(end - 1));
  if (!range) return;
  tr.wrap(range, [{ type, attrs: kind === 'ordered' ? { order: 1 } : null }, { type: itemType }]);
  let border = end + 2;
  for (const { nodeSize } of blocks.slice(1).toReversed()) {
    border -= nodeSize;
    tr.split(border);
  }
  setItems(tr, position, () => ({ checked: kind === 'task' ? false : null }));
}

function listType(tr: Transaction, kind: ListKind): NodeType {
  return noteTypes(tr.doc.type)[kind === 'ordered' ? 'ordered_list' : 'bullet_list'];
}

/** They keep their alignment, indent and spacing, as far as the new type has them. */
export function setTextblockType(tr: Transaction, from: number, to: number, type: NodeType, attrs?: Attrs): void {
  tr.setBlockType(from, to, type, (block) => ({ ...block.attrs, ...attrs }));
}

// Out of lists

/**
 * Takes the selected items out of their lists. Their blocks come to stand behind the outermost list, or between its two
 * parts.
 */
export function takeOutOfLists(state: EditorState, tr: Transaction): Transaction {
  const { doc, selection } = state;
  const items = selectedTextblocks(state).flatMap(({ position }) => {
    const $block = doc.resolve(position);
    const depth = depthAround($block, isListItem);
    return depth === 0 ? [] : [$block.before(depth)];
  });
  const ends = [selection.anchor, selection.head];
  for (const item of [...new Set(items)].sort((a, b) => b - a)) takeOut(tr, item, ends);
  if (items.length > 0 && selection instanceof TextSelection) {
    const [anchor = 0, head = 0] = ends;
    tr.setSelection(TextSelection.between(tr.doc.resolve(anchor), tr.doc.resolve(head)));
  }
  return tr;
}

/** `ends` are places that go along with the text that they stand in. */
function takeOut(tr: Transaction, position: number, ends: number[]): void {
  const $item = tr.doc.resolve(position);
  const item = $item.nodeAfter;
  if (!item) return;
  let depth = $item.depth;
  while (depth > 2 && isList($item.node(depth - 2))) depth -= 2;

  const index = $item.index(depth) + 1;
  const before = tr.steps.length;
  if (index < $item.node(depth).childCount) splitList(tr, $item.before(depth), index);
  const target = $item.posAtIndex(index, depth) + 1;
  tr.insert(target, item.content);
  const inserted = tr.steps.length;

  const isNested = depth < $item.depth;
  const isAlone = isNested ? $item.parent.childCount === 1 : $item.index() === 0;
  const list = $item.before();
  if (isAlone) tr.delete(list, position + item.nodeSize + 1);
  else tr.delete(position, position + item.nodeSize);
  if (isNested && !isAlone) setItems(tr, list, () => ({}));

  const moved = tr.mapping.slice(inserted).map(target) - (position + 1);
  const mapping = tr.mapping.slice(before);
  ends.forEach((end, at) => {
    const isInside = end > position && end < position + item.nodeSize;
    ends[at] = isInside ? end + moved : mapping.map(end);
  });
}
