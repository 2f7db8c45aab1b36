/**
 * Where a panel stands beside its anchor, or at a point, so that it stays inside. All numbers are pixels of the
 * viewport. A panel larger than its place has to shrink to `maxWidth` and `maxHeight`.
 */

/** A `DOMRect` is one. */
export interface Edges {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface MenuPlace {
  readonly left: number;
  readonly top: number;
  readonly maxWidth: number;
  readonly maxHeight: number;
}

/** In the order in which equally good ones are taken. */
const PLACEMENTS = ['bottom-start', 'top-start', 'right-start', 'left-start'] as const;

export type Placement = (typeof PLACEMENTS)[number];

export interface FloatingPlacement extends MenuPlace {
  readonly placement: Placement;
}

export interface PlacementOptions {
  /** Kept free between the panel and the boundary. */
  readonly margin?: number;
  /** Kept free between the panel and its anchor. */
  readonly gap?: number;
  /** A named one gives way to its opposite where that has more room. */
  readonly placement?: Placement | 'auto';
  /** The whole viewport when absent. */
  readonly boundary?: Edges;
}

const MARGIN = 8;

export function placeFloatingPanel(
  anchor: Edges,
  panel: Size,
  viewport: Size,
  { margin = MARGIN, gap = 6, placement = 'bottom-start', boundary }: PlacementOptions = {},
): FloatingPlacement {
  const area = inset(visiblePart(boundary, viewport), margin);
  const size = shrink(panel, sizeOf(area));
  const taken = choosePlacement(placement, (each) => judge(each, anchor, size, area, gap));
  const room = Math.max(1, taken.room);
  const limit = shrink(sizeOf(area), isBeside(taken.placement) ? { width: room } : { height: room });
  const shown = shrink(size, limit);
  return {
    ...moveInside(cornerAt(taken.placement, anchor, shown, gap), shown, area),
    maxWidth: limit.width,
    maxHeight: limit.height,
    placement: taken.placement,
  };
}

/** A panel whose corner stands at a point, such as the pointer, moved as little as keeps it inside. */
export function clampMenuToViewport(point: Point, panel: Size, viewport: Size, margin = MARGIN): MenuPlace {
  const area = inset({ left: 0, top: 0, right: viewport.width, bottom: viewport.height }, margin);
  const { width, height } = sizeOf(area);
  return { ...moveInside(point, shrink(panel, { width, height }), area), maxWidth: width, maxHeight: height };
}

interface Candidate {
  readonly placement: Placement;
  readonly room: number;
  /** How much of the panel has room, at most 1. */
  readonly share: number;
  /** How far the panel must slide along its anchor to stay inside. */
  readonly shift: number;
}

function choosePlacement(wish: Placement | 'auto', judged: (placement: Placement) => Candidate): Candidate {
  if (wish === 'auto') return PLACEMENTS.map(judged).reduce((best, next) => (isBetter(next, best) ? next : best));
  const wished = judged(wish);
  const opposite = judged(OPPOSITE[wish]);
  return wished.share === 1 || wished.room >= opposite.room ? wished : opposite;
}

const OPPOSITE: Readonly<Record<Placement, Placement>> = {
  'bottom-start': 'top-start',
  'top-start': 'bottom-start',
  'right-start': 'left-start',
  'left-start': 'right-start',
};

function isBetter(one: Candidate, other: Candidate): boolean {
  return one.share === other.share ? one.shift < other.shift : one.share > other.share;
}

function judge(placement: Placement, anchor: Edges, size: Size, area: Edges, gap: number): Candidate {
  const space = {
    'bottom-start': area.bottom - anchor.bottom,
    'top-start': anchor.top - area.top,
    'right-start': area.right - anchor.right,
    'left-start': anchor.left - area.left,
  }[placement];
  const room = space - gap;
  const need = isBeside(placement) ? size.width : size.height;
  const aligned = moveInside({ x: anchor.left, y: anchor.top }, size, area);
  const shift = isBeside(placement) ? aligned.top - anchor.top : aligned.left - anchor.left;
  return { placement, room, share: Math.min(1, room / need), shift: Math.abs(shift) };
}

function isBeside(placement: Placement): boolean {
  return placement === 'right-start' || placement === 'left-start';
}

function cornerAt(placement: Placement, anchor: Edges, { width, height }: Size, gap: number): Point {
  return {
    'bottom-start': { x: anchor.left, y: anchor.bottom + gap },
    'top-start': { x: anchor.left, y: anchor.top - gap - height },
    'right-start': { x: anchor.right + gap, y: anchor.top },
    'left-start': { x: anchor.left - gap - width, y: anchor.top },
  }[placement];
}

/** Where there is no room at all, the left and top edges are the ones that are kept. */
function moveInside({ x, y }: Point, { width, height }: Size, area: Edges): { left: number; top: number } {
  return {
    left: Math.max(area.left, Math.min(x, area.right - width)),
    top: Math.max(area.top, Math.min(y, area.bottom - height)),
  };
}

function visiblePart(boundary: Edges | undefined, viewport: Size): Edges {
  const width = Math.max(1, viewport.width);
  const height = Math.max(1, viewport.height);
  const left = Math.max(0, Math.min(boundary?.left ?? 0, width - 1));
  const top = Math.max(0, Math.min(boundary?.top ?? 0, height - 1));
  return {
    left,
    top,
    right: Math.max(left + 1, Math.min(boundary?.right ?? width, width)),
    bottom: Math.max(top + 1, Math.min(boundary?.bottom ?? height, height)),
  };
}

function inset({ left, top, right, bottom }: Edges, by: number): Edges {
  return { left: left + by, top: top + by, right: right - by, bottom: bottom - by };
}

function sizeOf({ left, top, right, bottom }: Edges): Size {
  return { width: Math.max(1, right - left), height: Math.max(1, bottom - top) };
}

function shrink({ width, height }: Size, limit: Partial<Size>): Size {
  return {
    width: Math.max(1, Math.min(width, limit.width ?? width)),
    height: Math.max(1, Math.min(height, limit.height ?? height)),
  };
}
