/**
 * Puts a box around each table, so that one that is too wide scrolls by itself, and gives its columns their widths.
 * Browsers skip what is far from the screen in boxes only, never in a bare table.
 */
import { tableSchema } from '@milkdown/kit/preset/gfm';
import { TableView } from '@milkdown/kit/prose/tables';
import { $view } from '@milkdown/kit/utils';
import { markFixedWidth, TABLE_CELL_MIN_WIDTH } from './column-widths';

export const tableView = $view(tableSchema.node, () => (node) => {
  const view = new TableView(node, TABLE_CELL_MIN_WIDTH);
  markFixedWidth(view.table);
  return {
    dom: view.dom,
    contentDOM: view.contentDOM,
    update: (next) => {
      const isTaken = view.update(next);
      if (isTaken) markFixedWidth(view.table);
      return isTaken;
    },
    ignoreMutation: (mutation) =>
      view.ignoreMutation(mutation) || (mutation.type === 'attributes' && mutation.target === view.dom),
  };
});
