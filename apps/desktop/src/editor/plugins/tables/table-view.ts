/**
 * Puts a box around each table, so that one that is too wide scrolls by itself, and gives its columns their widths.
 * Browsers skip what is far from the screen in boxes only, never in a bare table: in a long one each row is a box.
 */
import { tableSchema } from '@milkdown/kit/preset/gfm';
import type { Node } from '@milkdown/kit/prose/model';
import { TableView } from '@milkdown/kit/prose/tables';
import { $view } from '@milkdown/kit/utils';
import { markFixedWidth, TABLE_CELL_MIN_WIDTH } from './column-widths';

const LONG_TABLE_ROWS = 200;

export const tableView = $view(tableSchema.node, () => (node) => {
  const view = new TableView(node, TABLE_CELL_MIN_WIDTH);
  markFixedWidth(view.table);
  return {
    dom: view.dom,
    contentDOM: view.contentDOM,
    update: (next) => {
      const isTaken = view.update(next);
      if (isTaken) {
        markFixedWidth(view.table);
        drawRowsApart(view, next);
      }
      return isTaken;
    },
    ignoreMutation: (mutation) =>
      view.ignoreMutation(mutation) || (mutation.type === 'attributes' && mutation.target === view.dom),
  };
});

/**
 * Draws the rows of a long table as boxes, so that the browser can skip those out of sight. The columns keep the widths
 * that they have now.
 */
function drawRowsApart({ dom, table }: TableView, node: Node): void {
  const isApart = node.childCount >= LONG_TABLE_ROWS && table.style.width === '' && node.children.every(isPlainRow);
  if (isApart === dom.classList.contains('qv-table-long')) return;
  const { width } = table.getBoundingClientRect();
  const cells = Array.from(table.rows[0]?.cells ?? [], (cell) => cell.getBoundingClientRect().width);
  // Where nothing is laid out yet, the next change comes soon enough.
  if (isApart && !(width > 0)) return;
  dom.classList.toggle('qv-table-long', isApart);
  dom.style.setProperty('--qv-columns', cells.map((share) => `${(100 * share) / width}%`).join(' '));
  dom.style.setProperty('--qv-least-width', width > dom.clientWidth ? `${width}px` : '0');
}

const plainRows = new WeakSet<Node>();

function isPlainRow(row: Node): boolean {
  const isPlain =
    plainRows.has(row) || row.children.every(({ attrs }) => attrs['colspan'] === 1 && attrs['rowspan'] === 1);
  if (isPlain) plainRows.add(row);
  return isPlain;
}
