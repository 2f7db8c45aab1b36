/**
 * Other programs get of a table what the page shows: the results of its formulas. What was typed goes along with them, so
 * that a note of another page calculates on.
 */
import type { Fragment, Node } from '@milkdown/kit/prose/model';
import { type CalculatedCell, calculateTable } from '@/domain/table-formulas/calculate-table';
import { parseFxHeader } from '@/domain/table-formulas/cell-syntax';
import { isNode } from '../note-schema/note-types';
import { cellText, tableTexts } from '../tables/table-texts';

/** On a result: the text that stands there in the note. */
const TYPED = 'data-typed';

/** `container` shows the content, which was copied from the note: a few cells alone couldn't be calculated. */
export function showResults(container: Element, content: Fragment, note: Node): void {
  const cells = cellsIn(content);
  const calculated = cells.length > 0 ? calculatedCells(note, new Set(cells)) : new Map<Node, CalculatedCell>();
  const elements = container.querySelectorAll('td, th');
  cells.forEach((cell, index) => {
    const [shown, element] = [calculated.get(cell), elements[index]];
    if (shown && element) showResult(element, cellText(cell), shown);
  });
}

function cellsIn(content: Fragment): Node[] {
  const cells: Node[] = [];
  content.descendants((node) => {
    if (isNode(node, 'table_cell') || isNode(node, 'table_header')) cells.push(node);
    return !node.isTextblock;
  });
  return cells;
}

/** Of the tables in which these cells stand. */
function calculatedCells(note: Node, cells: ReadonlySet<Node>): Map<Node, CalculatedCell> {
  const found = new Map<Node, CalculatedCell>();
  note.descendants((table) => {
    if (!isNode(table, 'table')) return !table.isTextblock;
    if (!table.children.some((row) => row.children.some((cell) => cells.has(cell)))) return false;
    calculateTable(tableTexts(table)).forEach((row, rowIndex) => {
      row.forEach((shown, column) => {
        const cell = table.child(rowIndex).maybeChild(column);
        if (cell) found.set(cell, shown);
      });
    });
    return false;
  });
  return found;
}

function showResult(cell: Element, typed: string, { role, result }: CalculatedCell): void {
  const shown = role === 'fxHeader' ? parseFxHeader(typed)?.name : result;
  if (!shown) return;
  const isFormula = role === 'fxHeader' || role === 'formula' || role === 'totalFormula';
  const value = cell.ownerDocument.createElement('span');
  value.setAttribute(TYPED, isFormula ? typed : '');
  value.textContent = isFormula || typed === '' ? shown : ` ${shown}`;
  const line = cell.lastElementChild ?? cell;
  if (isFormula) {
    cell.replaceChildren(line);
    line.replaceChildren(value);
  } else {
    line.append(value);
  }
}

/** Puts what was typed back in the place of the results. */
export function hideResults(content: Element): void {
  for (const value of content.querySelectorAll(`[${TYPED}]`)) value.replaceWith(value.getAttribute(TYPED) ?? '');
}
