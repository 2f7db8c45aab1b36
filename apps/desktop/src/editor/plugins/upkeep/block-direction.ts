/**
 * Lays lists, quotes, tables and boxes out in the direction of their first words, once a note holds right-to-left text; one
 * without words goes as the note does. Paragraphs find theirs by themselves; this is about the side of bullets, icons and bars,
 * and about the caret in an empty line.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { hasRightToLeftText, type TextDirection, textDirectionOf } from '@/domain/text-direction';
import type { KnownNodeName } from '@/text/note-schema/note-types';
import { changedRangesOfTransaction, stepsStayInTextblocks } from '../../document/changed-ranges';

interface BlockDirections {
  readonly decorations: DecorationSet;
  /** The note holds right-to-left text. Without any, nothing is decorated. */
  readonly rtl: boolean;
  /** Of the note's first words. */
  readonly ofNote: TextDirection | null;
}

const DIRECTION_CONTAINER_TYPES: ReadonlySet<string> = new Set<KnownNodeName>([
  'bullet_list',
  'ordered_list',
  'list_item',
  'blockquote',
  'transcript_turn',
  'table',
  'callout_block',
  'toggle_block',
]);
const KEY = new PluginKey<BlockDirections>('qv-block-direction');

export const blockDirectionPlugin = $prose(
  () =>
    new Plugin<BlockDirections>({
      key: KEY,
      state: {
        init: (_config, { doc }) => readDirections(doc),
        apply: (transaction, directions) =>
          transaction.docChanged ? followChange(transaction, directions) : directions,
      },
      props: {
        decorations: (state) => KEY.getState(state)?.decorations,
        attributes: (state) => ({ class: KEY.getState(state)?.ofNote === 'rtl' ? 'qv-rtl-note' : '' }),
      },
    }),
);

function readDirections(doc: Node): BlockDirections {
  if (!holdsRightToLeftText(doc)) return { decorations: DecorationSet.empty, rtl: false, ofNote: null };
  const ofNote = firstDirection(doc);
  const decorations: Decoration[] = [];
  doc.descendants((node, position) => {
    decorations.push(...directionOf(node, position, ofNote));
    return !node.isTextblock;
  });
  return { decorations: DecorationSet.create(doc, decorations), rtl: true, ofNote };
}

function followChange(transaction: Transaction, directions: BlockDirections): BlockDirections {
  const { before, doc, mapping } = transaction;
  const ranges = changedRangesOfTransaction(transaction, doc);
  if (!directions.rtl) {
    const isNew = ranges.some(({ from, to }) => hasRightToLeftText(doc.textBetween(from, to)));
    return isNew ? readDirections(doc) : directions;
  }
  const ofNote = firstDirection(doc);
  if (!stepsStayInTextblocks(transaction) || ofNote !== directions.ofNote) return readDirections(doc);

  // While a person types, only what stands around the caret can turn.
  let decorations = directions.decorations.map(mapping, doc);
  for (const { from } of ranges) {
    const place = doc.resolve(from);
    const old = before.resolve(mapping.invert().map(from)).parent;
    if (holdsRightToLeftText(old) && !holdsRightToLeftText(place.parent)) return readDirections(doc);
    for (let depth = 1; depth < place.depth; depth += 1) {
      const start = place.before(depth);
      const known = decorations.find(start, start).filter((decoration) => decoration.from === start);
      decorations = decorations.remove(known).add(doc, directionOf(place.node(depth), start, ofNote));
    }
  }
  return { decorations, rtl: true, ofNote };
}

function directionOf(node: Node, position: number, ofNote: TextDirection | null): Decoration[] {
  const dir = DIRECTION_CONTAINER_TYPES.has(node.type.name) ? (firstDirection(node) ?? ofNote) : null;
  return dir ? [Decoration.node(position, position + node.nodeSize, { dir })] : [];
}

function firstDirection(node: Node): TextDirection | null {
  if (node.isText) return textDirectionOf(node.text ?? '');
  for (const child of node.children) {
    const direction = firstDirection(child);
    if (direction) return direction;
  }
  return null;
}

function holdsRightToLeftText(node: Node): boolean {
  return node.isText ? hasRightToLeftText(node.text ?? '') : node.children.some(holdsRightToLeftText);
}
