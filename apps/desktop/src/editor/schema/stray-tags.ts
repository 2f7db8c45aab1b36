/**
 * Tags of HTML without a partner. Inside of a block that is stored between tags, a closing one would end the block when the
 * note is read again, and an opening one would take the block's own end. So they are written as the letters that they are.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { attributesOf, isNode } from '@/text/note-schema/note-types';
import { sameObjects } from '../markdown/source-record';

/** The same node, with text in the place of such tags. Those that have a partner beside them stay. */
export function withoutStrayTags(node: Node): Node {
  const pieces = node.children.map(htmlOf);
  const strays = straysOf(pieces);
  const children = node.children.map((child, index) => {
    if (strays.has(index)) return asLetters(child);
    return pieces[index] === '' ? withoutStrayTags(child) : child;
  });
  return sameObjects(children, node.children) ? node : node.copy(Fragment.from(children));
}

/** The HTML of a block, or of a piece of its text, that is nothing else; empty for others. */
function htmlOf(node: Node): string {
  if (isNode(node, 'html')) return String(attributesOf(node, 'html').value);
  return isNode(node, 'paragraph') && node.childCount === 1 ? htmlOf(node.child(0)) : '';
}

function asLetters(node: Node): Node {
  if (isNode(node, 'html')) return node.type.schema.text(htmlOf(node), node.marks);
  return node.copy(Fragment.from(node.children.map(asLetters)));
}

/** The elements that blocks are stored as. */
const TAG = /<(\/?)(section|div|details|aside)(?=[\s/>])[^<>]*>/gi;

/** The pieces of HTML with a tag whose partner is missing, or stands in such a piece. */
function straysOf(pieces: readonly string[]): ReadonlySet<number> {
  const open = new Map<string, number[]>();
  const partners = pieces.map((): number[] => []);
  const found: number[] = [];
  for (const [index, html] of pieces.entries()) {
    for (const [, slash, name = ''] of html.matchAll(TAG)) {
      const opened = open.get(name.toLowerCase()) ?? [];
      open.set(name.toLowerCase(), opened);
      const partner = slash ? opened.pop() : undefined;
      if (!slash) opened.push(index);
      else if (partner === undefined) found.push(index);
      else {
        partners[index]?.push(partner);
        partners[partner]?.push(index);
      }
    }
  }
  found.push(...[...open.values()].flat());

  const strays = new Set<number>();
  for (let index = found.pop(); index !== undefined; index = found.pop()) {
    if (strays.has(index)) continue;
    strays.add(index);
    found.push(...(partners[index] ?? []));
  }
  return strays;
}
