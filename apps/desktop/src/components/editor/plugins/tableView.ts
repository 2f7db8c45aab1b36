/**
 * Puts a box around each table, so that one that is too wide scrolls by itself. Browsers skip what is far from the screen
 * in boxes only, never in a bare table.
 */
import { tableSchema } from '@milkdown/kit/preset/gfm';
import { DOMSerializer } from '@milkdown/kit/prose/model';
import { $view } from '@milkdown/kit/utils';

export const tableView = $view(tableSchema.node, () => (node) => {
  const { dom: table, contentDOM } = DOMSerializer.renderSpec(document, node.type.spec.toDOM?.(node) ?? ['table', 0]);
  const dom = document.createElement('div');
  dom.className = 'tableWrapper';
  dom.append(table);
  return { dom, contentDOM };
});
