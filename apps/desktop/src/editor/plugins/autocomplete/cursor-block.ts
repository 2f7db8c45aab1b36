/** The block in which the caret stands, as the assistant is told about it. */
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import type { EditorState } from '@milkdown/kit/prose/state';
import { isNode, isTableCell } from '@/text/note-schema/note-types';

interface ListPlace {
  readonly kind: 'list';
  readonly list: 'task' | 'ordered' | 'bullet';
  /** Counted from 1. */
  readonly item: number;
  readonly total: number;
  /** 1 at the top level. */
  readonly depth: number;
  /** Of tasks. */
  readonly checked?: boolean;
  /** False in a later paragraph of the item. */
  readonly itemText: boolean;
  /** As it is shown, in an ordered list. */
  readonly number?: number;
}

interface TablePlace {
  readonly kind: 'table';
  /** Counted from 1. */
  readonly row: number;
  readonly column: number;
  readonly header: boolean;
}

type Place =
  | ListPlace
  | TablePlace
  | { readonly kind: 'heading'; readonly level: number }
  | { readonly kind: 'paragraph'; readonly quote: boolean };

export type CursorBlock = Place & { readonly empty: boolean };

export function cursorBlockOf({ selection: { $head } }: EditorState): CursorBlock {
  // Tells of the caret's own text block only: an item with an empty second paragraph counts as
  // empty there.
  return { ...placeOf($head), empty: $head.parent.content.size === 0 };
}

/** The innermost cell or item counts. */
function placeOf($head: ResolvedPos): Place {
  // Goes outwards from the parent of the text block and stops before the document, so the first
  // match is the innermost. A heading or quote inside an item or cell is therefore reported as a
  // list or table.
  for (let depth = $head.depth - 1; depth > 0; depth -= 1) {
    const node = $head.node(depth);
    if (isTableCell(node)) return cellPlace($head, depth);
    if (isNode(node, 'list_item')) return itemPlace($head, depth);
  }
  if (isNode($head.parent, 'heading')) return { kind: 'heading', level: numberOr($head.parent.attrs['level'], 1) };
  return { kind: 'paragraph', quote: ancestors($head).some((node) => isNode(node, 'blockquote')) };
}

/**
 * `depth` is that of the cell, so its row is one level up and the table two. A header row counts
 * as a row, too.
 */
function cellPlace($head: ResolvedPos, depth: number): TablePlace {
  const row = $head.node(depth - 1);
  const header = isNode($head.node(depth), 'table_header') || isNode(row, 'table_header_row');
  return { kind: 'table', row: $head.index(depth - 2) + 1, column: $head.index(depth - 1) + 1, header };
}

/**
 * `depth` is that of the item. In an ordered list that starts at 3, the second item has index 1,
 * so `item` is 2 and `number` is 4.
 */
function itemPlace($head: ResolvedPos, depth: number): ListPlace {
  const [list, item] = [$head.node(depth - 1), $head.node(depth)];
  const index = $head.index(depth - 1);
  const isOrdered = isNode(list, 'ordered_list');
  // A boolean here makes the item a task even in an ordered list, where it still gets its
  // `number`.
  const { checked } = item.attrs;
  return {
    kind: 'list',
    list: typeof checked === 'boolean' ? 'task' : isOrdered ? 'ordered' : 'bullet',
    item: index + 1,
    total: list.childCount,
    depth: ancestors($head).filter((node) => isNode(node, 'list_item')).length,
    ...(typeof checked === 'boolean' && { checked }),
    itemText: $head.index(depth) === 0,
    ...(isOrdered && { number: numberOr(list.attrs['order'], 1) + index }),
  };
}

function ancestors($head: ResolvedPos): Node[] {
  // From the document down to the parent of the text block, which is itself left out. A paragraph
  // in a nested item has two list items here, hence depth 2.
  return Array.from({ length: $head.depth }, (_, depth) => $head.node(depth));
}

function numberOr(value: unknown, fallback: number): number {
  return typeof value === 'number' ? value : fallback;
}
