/** Shows where blocks went: after a move they slide from their old places to the new ones. */
import { MOTION_DURATIONS_MS, MOTION_EASINGS } from '@quenvarlis/design-tokens';
import type { EditorView } from '@milkdown/kit/prose/view';
import { currentMotionLevel } from '@/foundation/appearance/motion-level';
import type { ChildrenAt } from './block-moves';
import { blockElement, drawnBlocks } from './drawn-blocks';

const ANIMATION_ID = 'qv-block-reorder';

/** By the index of the block. */
export type BlockTops = ReadonlyMap<number, number>;

export interface IndexMove {
  readonly from: number;
  readonly to: number;
}

/** The tops of the blocks in the window, by index; the others slide unseen. */
export function rememberBlockTops(view: EditorView, container: ChildrenAt): BlockTops {
  const tops = new Map<number, number>();
  const blocks = drawnBlocks(view, container);
  let block = blocks.firstBelow(0);
  while (block && block.box.top < window.innerHeight) {
    tops.set(block.index, block.box.top);
    block = blocks.next(block.index + 1, 1);
  }
  return tops;
}

/** `container` is the one after the move. With reduced motion only the block that was moved appears anew. */
export function animateBlockReorder(view: EditorView, container: ChildrenAt, tops: BlockTops, move: IndexMove): void {
  const level = currentMotionLevel();
  if (level === 'off') return;
  if (level === 'reduce') {
    const element = blockElement(view, container, move.to);
    if (element) animate(element, [{ opacity: 0.4 }, { opacity: 1 }]);
    return;
  }

  const blocks = [...tops].flatMap(([index, top]) => {
    const element = blockElement(view, container, indexAfter(move, index));
    return element ? [{ element, top }] : [];
  });
  for (const { element } of blocks) stopAnimation(element);
  const slides = blocks.map(({ element, top }) => ({ element, distance: top - element.getBoundingClientRect().top }));
  for (const { element, distance } of slides) {
    if (Math.abs(distance) < 1) continue;
    animate(element, [{ transform: `translateY(${distance}px)` }, { transform: 'none' }]);
  }
}

/**
 * Of blocks that have just come in, Chromium only guesses the height until it is about to paint them. That is when it
 * tells of sizes, too.
 */
export function beforePaint(view: EditorView, work: () => void): void {
  const observer = new ResizeObserver(() => {
    observer.disconnect();
    if (!view.isDestroyed) work();
  });
  observer.observe(view.dom);
}

function indexAfter({ from, to }: IndexMove, index: number): number {
  if (index === from) return to;
  if (from < index && index <= to) return index - 1;
  return to <= index && index < from ? index + 1 : index;
}

function animate(element: HTMLElement, frames: Keyframe[]): void {
  stopAnimation(element);
  element.animate(frames, {
    id: ANIMATION_ID,
    duration: MOTION_DURATIONS_MS.signature,
    easing: `cubic-bezier(${MOTION_EASINGS.signature.join(', ')})`,
  });
}

function stopAnimation(element: HTMLElement): void {
  for (const animation of element.getAnimations()) {
    if (animation.id === ANIMATION_ID) animation.cancel();
  }
}
