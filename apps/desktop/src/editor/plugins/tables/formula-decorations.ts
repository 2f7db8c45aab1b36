/**
 * What a table with formulas shows beside its texts: a class for each cell that takes part, and its value. The value
 * stands behind the cell's paragraph, where it can't get into a word that is being composed.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { Decoration } from '@milkdown/kit/prose/view';
import { type CalculatedCell, type CellRole, calculateTable } from '@/domain/table-formulas/calculate-table';
import { tableTexts } from '@/text/tables/table-texts';

/** None for a table without formulas. */
export function formulaDecorations(table: Node, position: number): Decoration[] {
  const decorations: Decoration[] = [];
  const calculated = calculateTable(tableTexts(table));
  if (calculated.length === 0) return decorations;
  table.forEach((row, rowOffset, rowIndex) => {
    row.forEach((cell, cellOffset, column) => {
      const shown = calculated[rowIndex]?.[column];
      if (shown) decorations.push(...cellDecorations(shown, position + rowOffset + cellOffset + 2, cell.nodeSize));
    });
  });
  return decorations;
}

/** The key for comparing decorations: two at the same place that look the same are the same. */
export function lookOf({ from, spec }: Decoration): string {
  return `${from} ${spec.key}`;
}

const CLASSES: Record<CellRole, string> = {
  text: '',
  number: 'qv-td-num',
  date: 'qv-td-date',
  fxHeader: 'qv-th-fx',
  computed: 'qv-td-fx',
  formula: 'qv-td-formula',
  totalFormula: 'qv-td-formula',
  totalLabel: 'qv-td-sum-label',
  total: 'qv-td-sum',
};

function cellDecorations({ role, result }: CalculatedCell, from: number, size: number): Decoration[] {
  const to = from + size;
  const name = CLASSES[role];
  if (!name) return [];
  const cell = Decoration.node(from, to, { class: name }, { key: name });
  if (!result) return [cell];
  const kind = role === 'total' || role === 'totalFormula' ? 'qv-sum-value' : 'qv-fx-value';
  const value = Decoration.widget(to - 1, () => valueElement(kind, result), {
    key: `${kind} ${result}`,
    side: -1,
    ignoreSelection: true,
  });
  return [cell, value];
}

function valueElement(kind: string, result: string): HTMLElement {
  const element = document.createElement('span');
  element.className = kind;
  element.textContent = result;
  return element;
}
