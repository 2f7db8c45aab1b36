/**
 * Gives each picture of a note a paragraph of its own when the note is read: "Text ![a](x.png) more" becomes three. They
 * share the stretch of text that they came from, so nothing is written anew until one of them changes.
 */
import { type SyntaxNode, syntaxTransform, textOf } from './syntax/syntax-tree';

export const imageParagraphsTransform = syntaxTransform('qvImageBlock', splitParagraphsIn);

function splitParagraphsIn(parent: SyntaxNode): void {
  const { children } = parent;
  if (!children || parent.type === 'paragraph') return;
  children.forEach(splitParagraphsIn);
  if (children.some(isMixed))
    parent.children = children.flatMap((child) => (isMixed(child) ? piecesOf(child) : [child]));
}

/** Whether the paragraph holds a picture beside anything else. Markers of an office document keep theirs together. */
function isMixed({ type, children = [] }: SyntaxNode): boolean {
  if (type !== 'paragraph' || children.some((child) => child.type === 'qvOfficeAnchor')) return false;
  const images = children.reduce((sum, child) => sum + imagesIn(child), 0);
  return images > 1 || (images === 1 && children.some(holdsContent));
}

function piecesOf(paragraph: SyntaxNode): SyntaxNode[] {
  return groupsOf(paragraph.children ?? []).map((children) => ({ ...paragraph, children }));
}

/**
 * Groups a paragraph's content: each picture alone, and what stands between two. A link or format around several goes
 * around each.
 */
function groupsOf(nodes: readonly SyntaxNode[]): SyntaxNode[][] {
  const groups: SyntaxNode[][] = [];
  let running: SyntaxNode[] = [];
  const close = () => {
    if (running.some(holdsContent)) groups.push(withoutOuterBlanks(running));
    running = [];
  };
  for (const node of nodes.flatMap(unwrapped)) {
    if (imagesIn(node) === 0) {
      running.push(node);
    } else {
      close();
      groups.push([node]);
    }
  }
  close();
  return groups;
}

function unwrapped(node: SyntaxNode): SyntaxNode[] {
  if (!node.children || imagesIn(node) === 0) return [node];
  return groupsOf(node.children).map((children) => ({ ...node, children }));
}

function imagesIn({ type, children = [] }: SyntaxNode): number {
  return type === 'image' ? 1 : children.reduce((sum, child) => sum + imagesIn(child), 0);
}

function holdsContent(node: SyntaxNode): boolean {
  if (node.children) return node.children.some(holdsContent);
  return node.type !== 'image' && !isBlank(node);
}

function isBlank(node: SyntaxNode): boolean {
  return node.type === 'break' || (node.type === 'text' && textOf(node).trim() === '');
}

/** Removes the blanks and line breaks between words and a picture that stands in a paragraph of its own now. */
function withoutOuterBlanks(group: readonly SyntaxNode[]): SyntaxNode[] {
  const first = group.findIndex((node) => !isBlank(node));
  const last = group.findLastIndex((node) => !isBlank(node));
  return group.slice(first, last + 1).map((node, index) => {
    if (node.type !== 'text') return node;
    const text = index === 0 ? textOf(node).trimStart() : textOf(node);
    return { ...node, value: index === last - first ? text.trimEnd() : text };
  });
}
