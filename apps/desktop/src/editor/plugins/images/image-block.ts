/**
 * Keeps each picture in a paragraph of its own while the note is edited, as it is when the note is read. In a table cell
 * words may stand beside it.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { NodeSelection, PluginKey, type Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isNode, isTableCell } from '@/text/note-schema/note-types';
import { withNextNode } from '../../document/changed-ranges';
import { isTypingArea } from '../../markdown/empty-lines';
import { isPersonsEdit } from '../../document/edit-origin';
import { upkeepPlugin } from '../upkeep-plugin';

export const imageBlockPlugin = $prose(() =>
  upkeepPlugin(new PluginKey('qv-image-block-normalize'), ({ ranges, transactions, state: { doc, selection, tr } }) => {
    // The history doesn't follow what is added to an undo: the next one would miss its place.
    if (!transactions.some(isPersonsEdit)) return null;
    const isDropped = selection instanceof NodeSelection && isImage(selection.node) && transactions.some(isDrop);
    const changed = new Map<number, Node>();
    for (const { from, to } of withNextNode(doc, ranges)) {
      doc.nodesBetween(from, to, (node, position, parent, index) => {
        if (!node.isTextblock) return true;
        const isLeft = isDropped && isTypingArea(node) && parent?.canReplace(index, index + 1);
        if (isLeft || (isMixed(node) && parent && mayStandApart(node, parent, index))) changed.set(position, node);
        return false;
      });
    }
    for (const [position, paragraph] of [...changed].toSorted(([a], [b]) => b - a)) {
      // The line that a dragged picture leaves has no use any more.
      if (isTypingArea(paragraph)) tr.delete(position, position + paragraph.nodeSize);
      else split(tr, position + 1, paragraph);
    }
    keepCaretInText(tr, selection);
    return tr;
  }),
);

function isMixed(block: Node): boolean {
  if (!isNode(block, 'paragraph')) return false;
  const { children } = block;
  const images = children.filter(isImage).length;
  if (images === 0 || children.some((child) => isNode(child, 'office_anchor'))) return false;
  return images > 1 || children.some((child) => !isImage(child) && !isBlank(child));
}

function isDrop(transaction: Transaction): boolean {
  return transaction.getMeta('uiEvent') === 'drop';
}

function isImage(node: Node): boolean {
  return isNode(node, 'image');
}

function isBlank(node: Node): boolean {
  return node.isText && node.text?.trim() === '';
}

function mayStandApart(paragraph: Node, parent: Node, index: number): boolean {
  return !isTableCell(parent) && parent.canReplace(index, index + 1, Fragment.from([paragraph, paragraph.copy()]));
}

/** Parts the paragraph before and behind each picture; blanks that would stand alone go. */
function split(tr: Transaction, start: number, { children }: Node): void {
  let end = start + children.reduce((size, { nodeSize }) => size + nodeSize, 0);
  let behind: 'nothing' | 'words' | 'image' = 'nothing';
  for (const [index, child] of [...children.entries()].toReversed()) {
    const from = end - child.nodeSize;
    const isAlone = behind !== 'words' && (index === 0 || isImage(children[index - 1] as Node));
    if (isBlank(child) && isAlone) {
      tr.delete(from, end);
    } else {
      const kind = isImage(child) ? 'image' : 'words';
      if (behind !== 'nothing' && (kind === 'image' || behind === 'image')) tr.split(end);
      behind = kind;
    }
    end = from;
  }
}

/** Keeps the caret behind the last letter when somebody writes right before a picture. */
function keepCaretInText(tr: Transaction, { empty, $from }: Selection): void {
  if (!tr.docChanged || !empty || !$from.nodeBefore || isImage($from.nodeBefore)) return;
  tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map($from.pos, -1)));
}
