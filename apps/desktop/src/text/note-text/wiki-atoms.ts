/**
 * A passage whose links to notes stand as tokens. Somebody else rewrites the passage, and the tokens that are still in it
 * tell which link goes where.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { TextRange } from '@/domain/text-ranges';
import { hashText36 } from '@/domain/text-hash';
import { attributesOf, isNode } from '@/text/note-schema/note-types';

export interface WikiAtom extends TextRange {
  readonly token: string;
  readonly label: string;
  readonly node: Node;
}

interface AtomText {
  readonly text: string;
  readonly atoms: readonly WikiAtom[];
}

/** Blocks and line breaks are parted by line feeds; what else is no text is left out. */
export function textWithWikiAtoms(document: Node, from: number, to: number): AtomText {
  const plainText = document.textBetween(from, to, '\n');
  const atoms: WikiAtom[] = [];
  document.nodesBetween(from, to, (node, position) => {
    if (!isNode(node, 'wiki_link')) return;
    const label = String(attributesOf(node, 'wiki_link').label);
    const ending = `-${hashText36(JSON.stringify(node.attrs))}|${label.replace(/[\r\n[\]]/g, ' ')}]]`;
    const isTaken = (token: string) => plainText.includes(token) || atoms.some((atom) => atom.token === token);
    let count = atoms.length;
    while (isTaken(tokenOf(count, ending))) count += 1;
    const token = tokenOf(count, ending);
    atoms.push({ token, label, from: position, to: position + node.nodeSize, node });
  });

  let next = 0;
  const text = document.textBetween(from, to, '\n', (leaf) => {
    if (isNode(leaf, 'hardbreak')) return '\n';
    return isNode(leaf, 'wiki_link') ? (atoms[next++]?.token ?? '') : '';
  });
  return { text, atoms };
}

function tokenOf(count: number, ending: string): string {
  return `[[qv-atom-${count}${ending}`;
}
