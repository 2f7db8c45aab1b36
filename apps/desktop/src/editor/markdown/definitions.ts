/**
 * Link and footnote definitions may stand anywhere in a note, and `[text][ref]` or `[^1]` reads as plain words without
 * them. So a stretch of a note is parsed with those definitions in front that it names; the parser takes that front off
 * again.
 */
import type { SyntaxNode } from './syntax-tree';

/** By their label; a footnote's label begins with "^". */
export type Definitions = ReadonlyMap<string, string>;

/** Ends the front. No note holds it, because every page has its own. */
const END = `[qv-own-text-${Math.random().toString(36).slice(2)}]: #`;

const LABELS = /\[((?:\\.|[^\\[\]])+)\]/gs;

/** The definitions of a freshly parsed text. Of two with the same label the first one counts. */
export function collectDefinitions(tree: SyntaxNode, source: string): Map<string, string> {
  const found = new Map<string, string>();
  const visit = (node: SyntaxNode): void => {
    if (node.type === 'definition' || node.type === 'footnoteDefinition') {
      const text = definitionText(node, source);
      const label = labelsOf(text)[0];
      if (label && !found.has(label)) found.set(label, label.startsWith('^') ? `[${label}]: .` : text);
    }
    node.children?.forEach(visit);
  };
  visit(tree);
  found.delete(labelsOf(END)[0] ?? '');
  return found;
}

/** The definition without the signs of a quote or list around it. */
export function definitionText({ position }: SyntaxNode, source: string): string {
  return source.slice(position?.start.offset, position?.end.offset).replace(/(\n)[ \t>]*/g, '$1');
}

/** The stretch as it has to be parsed, so that it reads as in the whole note. */
export function withDefinitions(text: string, definitions: Definitions): string {
  const named = definitions.size > 0 ? [...new Set(labelsOf(text))].filter((label) => definitions.has(label)) : [];
  if (named.length === 0) return text;
  const footnotes = named.filter((label) => label.startsWith('^'));
  const links = named.filter((label) => !label.startsWith('^'));
  // An indented line would belong to a footnote right before it, but not to a link definition.
  return [...[...footnotes, ...links].map((label) => definitions.get(label)), END, text].join('\n\n');
}

/** Where the text itself begins that `withDefinitions` gave. */
export function ownTextStart(text: string): number {
  const end = text.startsWith('[') ? text.indexOf(END) : -1;
  return end < 0 ? 0 : end + END.length + 2;
}

function labelsOf(text: string): string[] {
  return [...text.matchAll(LABELS)].map(([, label = '']) => labelKey(label));
}

/** Some letters become alike only when they are made small first. */
function labelKey(label: string): string {
  return label.replace(/\s+/g, ' ').trim().toLowerCase().toUpperCase();
}
