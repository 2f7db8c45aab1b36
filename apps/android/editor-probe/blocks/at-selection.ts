/** What the app's commands work on: the block at the selection, or the nearest node of the type that they are for. */
import { type EditorState, NodeSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { type TopLevelBlock, topLevelBlockAt } from '@/editor/blocks/block-moves';
import { updateAttributes } from '@/editor/document/changes';
import { regionMarkerOf } from '@/text/heading-fold/ranges';
import {
  isNode,
  type KnownNodeName,
  type NodeName,
  type NoteAttributes,
  type NoteNode,
} from '@/text/note-schema/note-types';

export function topLevelBlockAtSelection({ doc, selection }: EditorState): TopLevelBlock {
  let block = topLevelBlockAt(doc, selection.from);
  // Beside a desktop block the caret can stand before the marker that nobody sees.
  while (block && regionMarkerOf(block.node) && block.node !== doc.lastChild) {
    block = topLevelBlockAt(doc, block.start + block.node.nodeSize);
  }
  if (!block) throw new Error('block_unavailable');
  return block;
}

/** The type, heading level and start of the top-level block at the selection, for the app's menu. */
export function blockInfo(state: EditorState): {
  readonly node: string;
  readonly level: number;
  readonly start: number;
} {
  const { node, start } = topLevelBlockAtSelection(state);
  return { node: node.type.name, level: isNode(node, 'heading') ? Number(node.attrs.level) || 0 : 0, start };
}

export interface PlacedNode<Name extends KnownNodeName> {
  readonly node: NoteNode<Name>;
  readonly pos: number;
}

/** The selected node of this type, else the nearest one around the selection. */
export function nearestNodeOfType<Name extends KnownNodeName>(state: EditorState, type: Name): PlacedNode<Name> {
  const { selection } = state;
  const { $from } = selection;
  const selected = selection instanceof NodeSelection ? [{ node: selection.node, pos: selection.from }] : [];
  const around = Array.from({ length: $from.depth }, (_, index) => {
    const depth = $from.depth - index;
    return { node: $from.node(depth), pos: $from.before(depth) };
  });
  const block = topLevelBlockAt(state.doc, selection.from);
  const beside = block ? [{ node: block.node, pos: block.start }] : [];
  for (const { node, pos } of [...selected, ...around, ...beside]) {
    if (isNode(node, type)) return { node, pos };
  }
  throw new Error('select_block_first');
}

/** Sets attributes of the nearest node of this type. The selection stays for the next command. */
export function setNodeAttrsAtSelection<Name extends NodeName>(
  view: EditorView,
  type: Name,
  attrs: Partial<NoteAttributes<Name>>,
): void {
  const { node, pos } = nearestNodeOfType(view.state, type);
  const { tr } = view.state;
  updateAttributes(tr, pos, node, attrs);
  view.dispatch(tr);
}
