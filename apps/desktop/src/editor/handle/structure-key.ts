/**
 * Tells whether two texts make the same note. What differs between two ways of writing one thing isn't part of the key:
 * heading ids, the spacing and labels of lists, and the characters around bold and italic words.
 */
import type { Mark, Node } from '@milkdown/kit/prose/model';
import type { MarkName, NodeName } from '@/text/note-schema/note-types';

export function structureKeyOf(document: Node): string {
  return JSON.stringify(compactStructureJson(document));
}

interface CompactKind {
  readonly t: string;
  readonly a?: Readonly<Record<string, unknown>>;
}

interface CompactStructure extends CompactKind {
  readonly x?: string;
  readonly m?: readonly CompactKind[];
  readonly c?: readonly CompactStructure[];
}

export function compactStructureJson(node: Node): CompactStructure {
  return {
    ...kindOf(node),
    x: node.text,
    m: node.marks.length > 0 ? node.marks.map(kindOf) : undefined,
    c: node.childCount > 0 ? node.children.map(compactStructureJson) : undefined,
  };
}

function kindOf({ type, attrs }: Node | Mark): CompactKind {
  const left = ['spread', ...(WAYS_OF_WRITING.get(type.name) ?? [])];
  const kept = Object.entries(attrs).filter(([name]) => !left.includes(name));
  return { t: type.name, a: kept.length > 0 ? Object.fromEntries(kept) : undefined };
}

const WAYS_OF_WRITING: ReadonlyMap<string, readonly string[]> = new Map<NodeName | MarkName, readonly string[]>([
  ['heading', ['id']],
  ['list_item', ['label', 'listType']],
  ['strong', ['marker']],
  ['emphasis', ['marker']],
]);
