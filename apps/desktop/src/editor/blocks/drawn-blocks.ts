/**
 * Where the blocks of a container stand on the page. Measuring lays a block out, and a long note has thousands that nobody
 * sees, so only those that a question needs are measured: they stand in order, and a few steps find any height.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { foldedChildIndexes } from '@/text/heading-fold/ranges';
import { type ChildrenAt, childStart } from './block-moves';

export interface DrawnBlock {
  readonly index: number;
  readonly box: DOMRect;
}

export interface DrawnBlocks {
  /** The first drawn block from `index` on, going down or up. Folded blocks and comments aren't drawn. */
  next(index: number, step: 1 | -1): DrawnBlock | null;
  /** The first block that ends below this height of the window. */
  firstBelow(y: number): DrawnBlock | null;
  /** The index behind a block and behind whatever is folded away there. */
  indexBehind(index: number): number;
}

export function drawnBlocks(view: EditorView, container: ChildrenAt): DrawnBlocks {
  const { childCount } = container.parent;
  const folded = foldedChildIndexes(container.parent);

  const next = (from: number, step: 1 | -1): DrawnBlock | null => {
    for (let index = from; index >= 0 && index < childCount; index += step) {
      const box = folded.has(index) ? undefined : blockElement(view, container, index)?.getBoundingClientRect();
      if (box && box.height > 0) return { index, box };
    }
    return null;
  };

  const firstBelow = (y: number): DrawnBlock | null => {
    let found: DrawnBlock | null = null;
    let [low, high] = [0, childCount];
    while (low < high) {
      const middle = Math.floor((low + high) / 2);
      const block = next(middle, 1);
      if (block && block.index < high && block.box.bottom <= y) {
        low = block.index + 1;
      } else {
        if (block && block.index < high) found = block;
        high = middle;
      }
    }
    return found;
  };

  const indexBehind = (index: number): number => {
    let behind = index + 1;
    while (folded.has(behind)) behind += 1;
    return behind;
  };

  return { next, firstBelow, indexBehind };
}

export function blockElement(view: EditorView, container: ChildrenAt, index: number): HTMLElement | null {
  const element = view.nodeDOM(childStart(container, index));
  return element instanceof HTMLElement ? element : null;
}
