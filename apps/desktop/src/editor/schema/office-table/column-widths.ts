/**
 * The columns of a table from an office document: which of them a cell covers where others are merged, and how wide they
 * are. The source says that in a link without words, or in the `col` elements of HTML.
 */
import { type SyntaxNode } from '../../markdown/syntax/syntax-tree';

const TABLE_WIDTH_PX = 720;
const MIN_COLUMN_WIDTH_PX = 48;

/** One value for each column. */
export interface WidthSpec {
  readonly unit: 'px' | 'percent' | 'relative';
  readonly values: readonly number[];
}

/** Gives every cell its column widths, from the first of the specs that fits, else all columns the same. */
export function fillColumnWidths(table: SyntaxNode, given: readonly (WidthSpec | null)[] = []): void {
  const specs = [...takeGridLinks(table), ...given];
  const starts = columnStarts(table.children ?? []);
  const listed = Array.isArray(table['align']) ? table['align'].length : 0;
  const ends = [...starts].map(([cell, start]) => start + spanOf(cell, 'colspan'));
  const count = ends.reduce((most, end) => Math.max(most, end), Math.max(listed, 1));
  const widths = widthsInPx(specs.find((spec) => fits(spec, count)) ?? null, count);
  for (const [cell, start] of starts) cell['colwidth'] = widths.slice(start, start + spanOf(cell, 'colspan'));
  table['align'] = Array.from(
    { length: count },
    (_, column) => (table['align'] as unknown[] | undefined)?.[column] ?? null,
  );
}

/** Cells stand in the next column that no cell from above reaches into. */
function columnStarts(rows: readonly SyntaxNode[]): Map<SyntaxNode, number> {
  const starts = new Map<SyntaxNode, number>();
  /** By column, the first row that is free again. */
  const freeFrom: number[] = [];
  rows.forEach((row, index) => {
    let column = 0;
    for (const cell of row.children ?? []) {
      while ((freeFrom[column] ?? 0) > index) column += 1;
      starts.set(cell, column);
      const end = column + spanOf(cell, 'colspan');
      for (; column < end; column += 1) freeFrom[column] = index + spanOf(cell, 'rowspan');
    }
  });
  return starts;
}

function spanOf(cell: SyntaxNode, side: 'colspan' | 'rowspan'): number {
  return typeof cell[side] === 'number' ? cell[side] : 1;
}

function fits(spec: WidthSpec | null, count: number): spec is WidthSpec {
  return spec?.values.length === count && spec.values.every((value) => Number.isFinite(value) && value > 0);
}

function widthsInPx(spec: WidthSpec | null, count: number): number[] {
  const { unit, values } = spec ?? { unit: 'relative', values: Array.from({ length: count }, () => 1) };
  if (unit === 'px') return values.map(Math.round);
  const whole = unit === 'percent' ? 100 : values.reduce((sum, value) => sum + value, 0);
  return values.map((value) => Math.max(MIN_COLUMN_WIDTH_PX, Math.round((value / whole) * TABLE_WIDTH_PX)));
}

// What the source says

const GRID = /^quenvarlis-office:grid:v1:(.*)$/;
const FRACTION = /^(?:0(?:\.\d+)?|1(?:\.0+)?)$/;

export function isGridAddress(url: unknown): url is string {
  return typeof url === 'string' && GRID.test(url);
}

/** Null for one that can't be read. */
export function gridWidths(url: string): WidthSpec | null {
  const fractions = GRID.exec(url)?.[1]?.split(',') ?? [];
  return fractions.every((fraction) => FRACTION.test(fraction))
    ? { unit: 'relative', values: fractions.map(Number) }
    : null;
}

function takeGridLinks(node: SyntaxNode): (WidthSpec | null)[] {
  const found: (WidthSpec | null)[] = [];
  node.children = node.children?.filter((child) => {
    if (child.type === 'link' && isGridAddress(child['url'])) {
      found.push(gridWidths(child['url']));
      return false;
    }
    if (child.children) found.push(...takeGridLinks(child));
    return true;
  });
  return found;
}

/** Each text is one column's width: "25%", "120px" or a number. Null where one can't be read or has another unit. */
export function statedWidths(texts: readonly string[]): WidthSpec | null {
  const widths = texts.map((text) => /^\s*(\d+(?:\.\d+)?|\.\d+)\s*(?:(%|px)\s*)?$/i.exec(text));
  const units = new Set(widths.map((found) => found?.[2]?.toLowerCase()));
  const [unit] = units;
  if (units.size !== 1 || widths.includes(null)) return null;
  const values = widths.map((found) => Number(found?.[1]));
  return { unit: unit === '%' ? 'percent' : unit === 'px' ? 'px' : 'relative', values };
}
