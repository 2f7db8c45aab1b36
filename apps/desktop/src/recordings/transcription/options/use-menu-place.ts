/**
 * Finds the place of a panel beside a line of the window, or in its middle, and finds it anew whenever one of them changes its size. A
 * panel that grows stays on its side of the line, so nothing jumps away from the pointer.
 */
import { type RefObject, useLayoutEffect, useState } from 'react';
import { fullHeight, viewportSize } from '@/ui/floating/page-size';
import { clampMenuToViewport, type Edges, type MenuPlace, placeFloatingPanel, type Size } from '@/ui/floating/place';

/** A caret, or the upper and lower edge of what was pressed. */
export interface MenuAnchor {
  readonly left: number;
  readonly top: number;
  readonly bottom: number;
}

export const MENU_WIDTH = 372;

/** Null before anything is shown. */
export function useMenuPlace(
  open: boolean,
  surface: RefObject<HTMLElement | null>,
  anchor: MenuAnchor | null,
): MenuPlace | null {
  const [place, setPlace] = useState<MenuPlace | null>(null);
  useLayoutEffect(() => {
    const panel = surface.current;
    if (!open || !panel) return;
    let side: Edges | undefined;
    const measure = () => {
      const size = { width: MENU_WIDTH, height: fullHeight(panel) };
      const next = anchor ? placeBeside(anchor, size, side) : placeInMiddle(size);
      if (anchor) side ??= sideOf(next, anchor);
      setPlace((now) => (now && isSamePlace(now, next) ? now : next));
    };
    const measureAnew = () => {
      side = undefined;
      measure();
    };
    measure();
    const watch = new ResizeObserver(measure);
    watch.observe(panel);
    window.addEventListener('resize', measureAnew);
    return () => {
      watch.disconnect();
      window.removeEventListener('resize', measureAnew);
    };
  }, [open, surface, anchor]);
  return place;
}

function placeBeside(anchor: MenuAnchor, size: Size, boundary?: Edges): MenuPlace {
  return placeFloatingPanel({ ...anchor, right: anchor.left }, size, viewportSize(), { boundary });
}

/** The part of the window above or below the anchor, whichever the panel is in. */
function sideOf({ top }: MenuPlace, anchor: MenuAnchor): Edges {
  const { width, height } = viewportSize();
  const isBelow = top >= anchor.bottom;
  return { left: 0, right: width, top: isBelow ? anchor.top : 0, bottom: isBelow ? height : anchor.bottom };
}

function placeInMiddle(size: Size): MenuPlace {
  const { width, height } = viewportSize();
  return clampMenuToViewport({ x: (width - size.width) / 2, y: (height - size.height) / 2 }, size, { width, height });
}

function isSamePlace(one: MenuPlace, other: MenuPlace): boolean {
  return (['left', 'top', 'maxWidth', 'maxHeight'] as const).every((side) => one[side] === other[side]);
}
