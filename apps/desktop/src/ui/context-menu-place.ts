/** Where a context menu was asked for, and where it then stands: inside the window, growing out of what opened it. */
import { viewportSize } from './floating/page-size';
import { type Edges, type Point, type Size, clampMenuToViewport, placeFloatingPanel } from './floating/place';

export interface ContextMenuPosition extends Point {
  /** The element beside which the menu opens, if there is one. */
  readonly anchor?: ContextMenuAnchor;
}

export interface ContextMenuAnchor extends Edges {
  /** Below the element, the right edges of both are in line. */
  readonly side: 'below' | 'right';
}

export interface ContextMenuPlace {
  readonly position: Point;
  readonly maxHeight: number;
  /** What the menu grows out of, from its own corner. */
  readonly origin: Point;
}

const MARGIN = 8;

export function placeContextMenu(asked: ContextMenuPosition, width: number, height: number): ContextMenuPlace {
  const { anchor } = asked;
  const viewport = viewportSize();
  const shown = {
    width: Math.min(width, viewport.width - 2 * MARGIN),
    height: Math.min(height, viewport.height - 2 * MARGIN),
  };
  const { position, maxHeight } = anchor
    ? placeBeside(anchor, shown, viewport)
    : { position: clampPointToViewport(asked, width, height), maxHeight: viewport.height - 2 * MARGIN };
  const source = anchor ? { x: (anchor.left + anchor.right) / 2, y: (anchor.top + anchor.bottom) / 2 } : asked;
  const origin = {
    x: keepOffEnds(source.x - position.x, shown.width),
    y: keepOffEnds(source.y - position.y, Math.min(shown.height, maxHeight)),
  };
  return { position, maxHeight, origin };
}

export function clampPointToViewport(point: Point, width: number, height: number, margin = MARGIN): Point {
  const { left, top } = clampMenuToViewport(point, { width, height }, viewportSize(), margin);
  return { x: left, y: top };
}

function placeBeside(anchor: ContextMenuAnchor, size: Size, viewport: Size) {
  const isBelow = anchor.side === 'below';
  const { left, top, maxHeight } = placeFloatingPanel(
    isBelow ? { ...anchor, left: anchor.right - size.width } : anchor,
    size,
    viewport,
    { margin: MARGIN, placement: isBelow ? 'bottom-start' : 'right-start' },
  );
  return { position: { x: left, y: top }, maxHeight };
}

function keepOffEnds(at: number, length: number): number {
  return Math.max(MARGIN, Math.min(at, length - MARGIN));
}
