/**
 * Picks a block up by its handle and puts it down elsewhere: among the note's blocks, or a list item within its list. A
 * line shows where it will land; where there is no line, letting go changes nothing.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { moveBlockTo } from '../blocks/block-commands';
import { blockContainerAt, canMoveBlockTo, childStart, runOf } from '../blocks/block-moves';
import { drawnBlocks } from '../blocks/drawn-blocks';
import { findOverflowingPane } from '../scroll/editor-caret-scroll';
import { showDragSource } from './blockDragSource';
import { BLOCK_DRAG_EDGE_SCROLL, createBlockDropIndicator, placeBlockDropIndicator } from './drop-line';
import { type DropTarget, dropTargetOver } from './drop-target';
import { type PointerDrag, startPointerDrag } from './pointer-drag';

export const BLOCK_DRAG_THRESHOLD = 4;
const DEAD_ZONE = 4;
const DRAGGING_CLASS = 'qv-block-dragging';

let running: PointerDrag | null = null;

export function cancelBlockDrag(): void {
  running?.cancel();
}

/** Hides what only gets in the way meanwhile. */
export function isBlockDragged(): boolean {
  return document.body.classList.contains(DRAGGING_CLASS);
}

/** `position` gives where the block is now, or null when it is gone. */
export function startBlockHandleDrag(view: EditorView, position: () => number | null, press: MouseEvent): void {
  press.preventDefault();
  press.stopPropagation();
  cancelBlockDrag();
  if (press.button !== 0 || position() === null) return;

  const scroller = findOverflowingPane(view.dom) ?? document.scrollingElement;
  const scrolledBefore = scroller?.scrollTop ?? 0;
  const canLandAt = rememberLast((index: number) => {
    const pos = position();
    return pos !== null && canMoveBlockTo(view.state, pos, index);
  });
  let line: HTMLElement | null = null;
  let target: DropTarget | null = null;

  const begin = () => {
    line = createBlockDropIndicator();
    document.body.append(line);
    document.body.classList.add(DRAGGING_CLASS);
    const pos = position();
    if (pos === null) return;
    const container = blockContainerAt(view.state.doc, pos);
    showDragSource(view, childStart(container, container.fromIndex));
  };
  const follow = ({ y }: { readonly y: number }) => {
    const pos = position();
    const pressY = press.clientY - ((scroller?.scrollTop ?? 0) - scrolledBefore);
    const found = pos === null ? null : findBlockDropTarget(view, pos, y, pressY);
    target = found && canLandAt(found.insertIndex) ? found : null;
    if (line) placeBlockDropIndicator(line, target);
  };
  const cleanUp = () => {
    if (line) showDragSource(view, null);
    line?.remove();
    line = null;
    target = null;
    document.body.classList.remove(DRAGGING_CLASS);
  };

  running = startPointerDrag(press, {
    threshold: BLOCK_DRAG_THRESHOLD,
    cursor: 'grabbing',
    claimEscape: true,
    ...(scroller && { edgeScroll: { element: scroller, ...BLOCK_DRAG_EDGE_SCROLL } }),
    onStart: begin,
    onMove: follow,
    onDrop: () => {
      const [pos, landing] = [position(), target];
      cleanUp();
      if (pos !== null && landing) moveBlockTo(view, pos, landing.insertIndex);
    },
    onEnd: () => {
      cleanUp();
      running = null;
    },
  });
}

/** Over one place the pointer moves many times. */
function rememberLast<Question, Answer>(answer: (question: Question) => Answer): (question: Question) => Answer {
  let last: { readonly question: Question; readonly answer: Answer } | null = null;
  return (question) => {
    if (last?.question !== question) last = { question, answer: answer(question) };
    return last.answer;
  };
}

/** `pressY` is where the pointer would be now had it stayed on the block: close to it nothing moves. */
function findBlockDropTarget(view: EditorView, pos: number, y: number, pressY: number): DropTarget | null {
  const container = blockContainerAt(view.state.doc, pos);
  const { fromIndex, parent } = container;
  const blocks = drawnBlocks(view, container);
  const neighbour = () => (y < pressY ? blocks.next(fromIndex - 1, -1) : blocks.next(fromIndex + 1, 1));

  let hovered = blocks.firstBelow(y) ?? blocks.next(parent.childCount - 1, -1);
  if (hovered?.index === fromIndex) hovered = Math.abs(y - pressY) < DEAD_ZONE ? null : neighbour();
  return hovered && dropTargetOver(blocks, runOf(fromIndex), runOf(hovered.index), y);
}
