/**
 * Gives a table of another page the columns in which something begins, and no others. Pages let a cell span a thousand of
 * them, and a table that nobody sees comes along with what is copied beside it: in a note, each column is a cell in each row.
 */

/** How many empty cells may be added so that all rows are as long as the longest. */
const MOST_ADDED_CELLS = 5_000;

/** Changes the table that it is given. Where too many cells would be missing, the last columns become one. */
export function fitColumns(table: HTMLTableElement): HTMLTableElement {
  const rows = Array.from(table.rows, ({ cells }) => [...cells]);
  const starts = columnsOf(rows);
  const columns = [...new Set(starts.values())].sort((one, other) => one - other);
  const indexOf = new Map(columns.map((column, index) => [column, index]));
  const most = Math.max(1, Math.floor((starts.size + MOST_ADDED_CELLS) / rows.length));

  rows.forEach((cells, row) => {
    let kept: HTMLTableCellElement | null = null;
    for (const cell of cells) {
      const start = starts.get(cell) ?? 0;
      const index = indexOf.get(start) ?? 0;
      if (kept && index >= most) {
        kept.append(' ', ...cell.childNodes);
        cell.remove();
        continue;
      }
      const next = firstFrom(columns, start + cell.colSpan);
      setSpan(cell, 'colSpan', Math.min(next, most) - index);
      setSpan(cell, 'rowSpan', Math.min(cell.rowSpan || Infinity, rows.length - row));
      kept = cell;
    }
  });
  return table;
}

type Rows = readonly (readonly HTMLTableCellElement[])[];

/** Cells that reach down take places in the rows below. Who made millions of such places gets them in no order. */
const MOST_STEPS = 1_000_000;

/** The column in which each cell begins. */
function columnsOf(rows: Rows): ReadonlyMap<HTMLTableCellElement, number> {
  const starts = new Map<HTMLTableCellElement, number>();
  /** Where a cell from above stands, and up to which row. */
  const taken = new Map<number, number>();
  let steps = 0;
  rows.forEach((cells, row) => {
    let column = 0;
    for (const cell of cells) {
      while ((taken.get(column) ?? 0) > row && steps++ < MOST_STEPS) column += 1;
      starts.set(cell, column);
      const end = column + cell.colSpan;
      const reachesDown = cell.rowSpan !== 1;
      for (; column < end && reachesDown && steps++ < MOST_STEPS; column += 1) {
        taken.set(column, row + (cell.rowSpan || Infinity));
      }
      column = end;
    }
  });
  return starts;
}

/** The index of the first number that isn't smaller. */
function firstFrom(sorted: readonly number[], least: number): number {
  let [from, to] = [0, sorted.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if ((sorted[middle] ?? 0) < least) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** Sets how many columns or rows a cell spans, also where the page wrote no such number, as in "-3" or "1.5". */
function setSpan(cell: HTMLTableCellElement, side: 'colSpan' | 'rowSpan', span: number): void {
  if (cell.hasAttribute(side)) cell[side] = Math.max(1, span);
}
