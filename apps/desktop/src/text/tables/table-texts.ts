/** What the cells of a table say, as formulas read it. */
import type { Node } from '@milkdown/kit/prose/model';
import type { TableTexts } from '@/domain/table-formulas/formula-table';

/** An edit leaves the other rows as they are, and with them their texts. */
const textsOfRows = new WeakMap<Node, readonly string[]>();

export function tableTexts(table: Node): TableTexts {
  return table.children.map((row) => {
    const known = textsOfRows.get(row);
    if (known) return known;
    const texts = row.children.map(cellText);
    textsOfRows.set(row, texts);
    return texts;
  });
}

/** The text of a cell, one line for each of its paragraphs. */
export function cellText({ content }: Node): string {
  return content.textBetween(0, content.size, '\n').trim();
}
