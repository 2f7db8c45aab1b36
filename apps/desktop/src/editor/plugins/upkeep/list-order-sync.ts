/**
 * Keeps the numbers and the kind of list items in step with their list after every plain edit. A paste or an undo isn't
 * followed; the next plain edit in the same list is. The numbers in the note's text don't come from here.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import type { TextRange } from '@/domain/text-ranges';
import { attributesOf, isList, isNode, noteTypes } from '@/text/note-schema/note-types';
import { withNextNode } from '../../document/changed-ranges';
import { updateAttributes } from '../../document/changes';
import { itemSign, startOfList } from '../../schema/lists';
import { upkeepPlugin } from '../upkeep-plugin';
import { isPlainEdit } from '../../document/edit-origin';

const KEY = new PluginKey('qv-list-order');

export const listOrderSyncPlugin = $prose(() =>
  upkeepPlugin(KEY, ({ ranges, transactions, state: { doc, tr } }) => {
    if (!transactions.every(isPlainEdit)) return null;
    for (const [position, list] of listsOutOfOrder(doc, ranges)) putInOrder(tr, position, list);
    return tr;
  }),
);

/**
 * An item is wrong only where something changed or somewhere behind, and then the last one is wrong, too. So typing in a
 * long list looks at two of its items.
 */
function listsOutOfOrder(doc: Node, ranges: readonly TextRange[]): Map<number, Node> {
  const lists = new Map<number, Node>();
  for (const { from, to } of withNextNode(doc, ranges)) {
    doc.nodesBetween(from, to, (node, position, parent, index) => {
      if (isList(node) && !isInOrder(node, node.childCount - 1)) lists.set(position, node);
      if (parent && isList(parent) && !isInOrder(parent, index)) lists.set(doc.resolve(position).before(), parent);
      return !node.isTextblock;
    });
  }
  return lists;
}

function putInOrder(tr: Transaction, position: number, list: Node): void {
  const { ordered_list: orderedList } = noteTypes(list.type);
  if (isNumbered(list) && list.type !== orderedList) {
    tr.setNodeMarkup(position, orderedList, { spread: attributesOf(list, 'bullet_list').spread });
  }
  list.forEach((item, offset, index) => {
    updateAttributes(tr, position + 1 + offset, item, signAt(list, index));
  });
}

function isInOrder(list: Node, index: number): boolean {
  const { attrs } = list.child(index);
  return Object.entries(signAt(list, index)).every(([name, value]) => attrs[name] === value);
}

function signAt(list: Node, index: number) {
  return itemSign(isNumbered(list) ? startOfList(list) + index : null);
}

/** A numbered item that comes to stand first makes its list a numbered one. */
function isNumbered(list: Node): boolean {
  const { firstChild } = list;
  return isNode(list, 'ordered_list') || (isNode(firstChild, 'list_item') && firstChild.attrs.listType === 'ordered');
}
