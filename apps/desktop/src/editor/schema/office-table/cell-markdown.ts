/**
 * The text of a table cell in Markdown. A cell stands on one line there, so "<br>" parts its paragraphs. A line break inside
 * a paragraph is written the same way, and is the border of two paragraphs when the note is read again.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { NodeSchema } from '@milkdown/kit/transformer';
import { noteTypes } from '@/text/note-schema/note-types';
import { type SyntaxNode, syntaxTransform, textOf } from '../../markdown/syntax/syntax-tree';
import { withEmptyParagraph } from '../office-anchor';

export const cellBreaksTransform = syntaxTransform('qvCellBreaks', (tree, source) => {
  if (/<br\s*\/?>/i.test(source)) readBreaks(tree, false);
});

function readBreaks(node: SyntaxNode, isInCell: boolean): void {
  for (const child of node.children ?? []) {
    if (isInCell && isBreakTag(child)) child.type = 'break';
    else readBreaks(child, isInCell || child.type === 'tableCell');
  }
}

function isBreakTag(node: SyntaxNode): boolean {
  return node.type === 'html' && /^\s*<br\s*\/?>\s*$/i.test(textOf(node));
}

export const tableCellFromMarkdown: NodeSchema['parseMarkdown']['runner'] = (state, cell, type) => {
  const { paragraph } = noteTypes(type);
  const { officeAlign, align, colspan = 1, rowspan = 1, colwidth = null } = cell;
  state.openNode(type, { alignment: officeAlign ?? align, colspan, rowspan, colwidth });
  for (const children of paragraphsOf(cell.children ?? [])) state.openNode(paragraph).next(children).closeNode();
  state.closeNode();
};

function paragraphsOf(nodes: SyntaxNode[]): SyntaxNode[][] {
  if (!nodes.some(isBorder)) return [nodes];
  const paragraphs: SyntaxNode[][] = [[]];
  for (const node of nodes) {
    if (isBorder(node)) paragraphs.push([]);
    else paragraphs.at(-1)?.push(node);
  }
  return paragraphs.map((paragraph) => withEmptyParagraph(withoutEdgeBlanks(paragraph)));
}

/** Whether a new paragraph begins here. In an office document's table a line may also break inside a paragraph. */
function isBorder({ type, officeInlineBreak }: SyntaxNode): boolean {
  return type === 'break' && officeInlineBreak !== true;
}

/** Removes the blanks at a line's ends: people write "a <br> b". */
function withoutEdgeBlanks(nodes: SyntaxNode[]): SyntaxNode[] {
  const last = nodes.length - 1;
  return nodes
    .map((node, index) => {
      if (node.type !== 'text' || (index > 0 && index < last)) return node;
      const text = textOf(node);
      const start = index === 0 ? text.trimStart() : text;
      return { ...node, value: index === last ? start.trimEnd() : start };
    })
    .filter((node) => node.type !== 'text' || textOf(node) !== '');
}

export const tableCellToMarkdown: NodeSchema['toMarkdown']['runner'] = (state, cell: Node) => {
  state.openNode('tableCell');
  cell.forEach((paragraph, _offset, index) => {
    if (index > 0) state.addNode('break');
    state.next(paragraph.content);
  });
  state.closeNode();
};
