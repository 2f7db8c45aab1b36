/** Where a context menu is open, and the ways to open it. */
import { type RefObject, useCallback, useMemo, useState } from 'react';
import type { ContextMenuAnchor, ContextMenuPosition } from './context-menu-place';

/** Of the browser or of React. */
type AnyMouseEvent = Pick<MouseEvent, 'target' | 'clientX' | 'clientY' | 'preventDefault' | 'stopPropagation'>;

export interface ContextMenuControl {
  readonly position: ContextMenuPosition | null;
  readonly isOpen: boolean;
  /** Says whether it did. Over fields, links and the like the browser's own menu opens, unless `force` is set. */
  readonly openAtEvent: (event: AnyMouseEvent, options?: { readonly force?: boolean }) => boolean;
  readonly openAtAnchor: (
    element: Element | null | RefObject<Element | null>,
    width?: number,
    side?: ContextMenuAnchor['side'],
  ) => boolean;
  readonly close: () => void;
}

const GAP = 6;

export function useContextMenu(): ContextMenuControl {
  const [position, setPosition] = useState<ContextMenuPosition | null>(null);

  const openAtEvent = useCallback<ContextMenuControl['openAtEvent']>((event, { force = false } = {}) => {
    if (!force && isNativeContextTarget(event.target)) return false;
    event.preventDefault();
    event.stopPropagation();
    setPosition({ x: event.clientX, y: event.clientY });
    return true;
  }, []);

  const openAtAnchor = useCallback<ContextMenuControl['openAtAnchor']>((place, width = 200, side = 'below') => {
    const element = place instanceof Element ? place : place?.current;
    if (!element) return false;
    const { left, top, right, bottom } = element.getBoundingClientRect();
    const corner = side === 'right' ? { x: right + GAP, y: top } : { x: right - width, y: bottom + GAP };
    setPosition({ ...corner, anchor: { left, top, right, bottom, side } });
    return true;
  }, []);

  const close = useCallback(() => setPosition(null), []);
  return useMemo(
    () => ({ position, isOpen: position !== null, openAtEvent, openAtAnchor, close }),
    [position, openAtEvent, openAtAnchor, close],
  );
}

const NATIVE_MENU = 'input, textarea, select, option, a, button, [contenteditable="true"], [data-native-context-menu]';

function isNativeContextTarget(target: EventTarget | null): boolean {
  return !(target instanceof Element) || target.closest(NATIVE_MENU) !== null;
}
