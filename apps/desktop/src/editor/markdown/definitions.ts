/**
 * Link and footnote definitions may stand anywhere in a note, and `[text][ref]` or `[^1]` reads as plain words without
 * them. So a stretch of a note is parsed with those definitions in front that it names.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { SyntaxNode } from './syntax-tree';

const LABELS = /\[((?:\\.|[^\\[\]])+)\]/gs;

/** The definitions of a freshly parsed note by their label; a footnote's label begins with "^". */
export function collectDefinitions(tree: SyntaxNode, source: string): Map<string, string> {
  const found = new Map<string, string>();
  const visit = (node: SyntaxNode): void => {
    if (node.type === 'definition' || node.type === 'footnoteDefinition') {
      const text = source.slice(node.position?.start.offset, node.position?.end.offset);
      const label = labelsOf(text)[0];
      if (label && !found.has(label)) found.set(label, label.startsWith('^') ? `[${label}]: .` : text);
    }
    node.children?.forEach(visit);
  };
  visit(tree);
  return found;
}

/** Parses a stretch of a note as the whole note would have it read. */
export function parseStretch(
  text: string,
  definitions: ReadonlyMap<string, string>,
  parse: (text: string) => Node,
): readonly Node[] {
  if (definitions.size === 0) return parse(text).children;
  const named = [...new Set(labelsOf(text))].filter((label) => definitions.has(label));
  if (named.length === 0) return parse(text).children;

  const footnotes = named.filter((label) => label.startsWith('^'));
  const links = named.filter((label) => !label.startsWith('^'));
  const lines = [...footnotes, ...links].map((label) => definitions.get(label));
  // An indented line would belong to a footnote right before it, but not to a link definition.
  const head = [...lines, '[qv-end-of-definitions]: #'].join('\n\n');
  return parse(`${head}\n\n${text}`).children.slice(footnotes.length);
}

function labelsOf(text: string): string[] {
  return [...text.matchAll(LABELS)].map(([, label = '']) => label.replace(/\s+/g, ' ').trim().toLowerCase());
}
