/** A toggle: its first paragraph always shows, the blocks below it can be folded away. */
import type { Node } from '@milkdown/kit/prose/model';
import { isNode, type NoteNode } from '@/text/note-schema/note-types';
import { readTag } from '../markdown/syntax/tag-pairs';
import { flag, writtenAlways } from './stored-attributes';
import { elementBlock, isOfKind } from './stored-block';

const DETAILS = { tag: 'details', className: 'qv-toggle', kind: 'toggle' };

export const toggleBlock = elementBlock('toggle_block', {
  ...DETAILS,
  record: 'qvToggleBlock',
  attributes: { collapsed: writtenAlways(flag('data-collapsed', false)) },
  content: 'paragraph block*',
});

export function isToggle(node: Node): node is NoteNode<'toggle_block'> {
  return isNode(node, 'toggle_block');
}

/** Whether a piece of HTML begins with the opening tag of a toggle. */
export function opensToggle(html: string): boolean {
  const tag = readTag(html);
  return tag !== null && isOfKind(tag, DETAILS);
}

export function isFoldedToggle(node: Node): boolean {
  return isToggle(node) && node.attrs.collapsed === true;
}
