/**
 * A panel that drops down from an element, or up where there is more room. It closes as soon as it no longer stands
 * beside that element, and gives the focus back to it.
 */
import { Z_INDEX } from '@quenvarlis/design-tokens';
import {
  type CSSProperties,
  type KeyboardEventHandler,
  type ReactNode,
  type Ref,
  type RefObject,
  useLayoutEffect,
  useState,
} from 'react';
import { focusFirst, focusedElement, returnFocus } from '../focus';
import { useEscapeKey } from '../modal-stack';
import { useLayerActive } from '../motion/layer-activity';
import { useSharedRef } from './assign-ref';
import { MotionPopover } from './MotionPopover';
import { usePageMoves } from './page-moves';
import { fullHeight, viewportSize } from './page-size';
import { type Edges, placeFloatingPanel } from './place';

export interface PopoverProps {
  readonly open: boolean;
  readonly onClose: () => void;
  readonly anchorRef: RefObject<HTMLElement | null>;
  readonly children?: ReactNode;
  readonly role?: string;
  readonly ariaLabel?: string;
  readonly width?: number;
  readonly maxHeight?: number;
  readonly className?: string;
  readonly testId?: string;
  readonly onKeyDown?: KeyboardEventHandler<HTMLDivElement>;
  readonly surfaceRef?: Ref<HTMLDivElement>;
}

export function Popover({
  open,
  onClose,
  anchorRef,
  width,
  maxHeight = 264,
  className = '',
  onKeyDown,
  surfaceRef,
  ...props
}: PopoverProps) {
  const [surface, setSurface] = useSharedRef(surfaceRef);
  const shown = useLayerActive(open) && open;
  useEscapeKey(shown, surface, onClose);
  const keyboardMoves = usePageMoves(shown, onClose);
  const [place, setPlace] = useState<CSSProperties | null>(null);

  useLayoutEffect(() => {
    if (!shown || !anchorRef.current || !surface.current) return;
    setPlace(placeBeside(anchorRef.current, surface.current, maxHeight, width));
    return () => setPlace(null);
  }, [shown, surface, anchorRef, width, maxHeight, keyboardMoves]);

  useLayoutEffect(() => {
    if (!place || !surface.current) return;
    if (!surface.current.contains(focusedElement())) focusFirst(surface.current);
    focusedElement()?.scrollIntoView({ block: 'nearest' });
  }, [surface, place]);

  useLayoutEffect(() => {
    const layer = surface.current;
    const anchor = anchorRef.current;
    if (shown && layer) return () => returnFocus(layer, anchor);
  }, [shown, surface, anchorRef]);

  return (
    <MotionPopover
      role="dialog"
      {...props}
      open={open}
      onClose={onClose}
      closeOn="mouseDown"
      backdropStyle={{ zIndex: Z_INDEX.popover }}
      surfaceRef={setSurface}
      surfaceTestId={props.testId}
      surfaceClassName={`qv-floating qv-popover ${className}`.trim()}
      surfaceStyle={{ left: 0, top: 0, width, maxHeight, zIndex: Z_INDEX.popover, ...place }}
      transformOrigin={place?.bottom === undefined ? 'top center' : 'bottom center'}
      onSurfaceKeyDown={onKeyDown}
    />
  );
}

const GAP = 4;

function placeBeside(anchor: HTMLElement, surface: HTMLElement, maxHeight: number, width?: number): CSSProperties {
  const edges = anchor.getBoundingClientRect();
  const viewport = viewportSize();
  const size = {
    width: width ?? Math.max(edges.width, surface.offsetWidth),
    height: Math.min(maxHeight, fullHeight(surface)),
  };
  const note = popoverBoundary(anchor);
  // Of notes side by side each may be narrower than the panel.
  const boundary = note.right - note.left < size.width ? undefined : note;
  const placed = placeFloatingPanel(edges, size, viewport, { gap: GAP, boundary });
  const shared = {
    left: placed.left,
    // It may grow while it is open, but not get narrower with every letter of a search.
    minWidth: Math.min(size.width, placed.maxWidth),
    maxWidth: placed.maxWidth,
    maxHeight: Math.min(maxHeight, placed.maxHeight),
  };
  // Held at its lower edge, it stays beside the anchor whatever its height becomes.
  if (placed.placement === 'top-start') return { ...shared, top: 'auto', bottom: viewport.height - edges.top + GAP };
  return { ...shared, top: placed.top };
}

/** A popover of a note stays over that note. */
export function popoverBoundary(anchor: Element): Edges {
  const note = anchor.closest('[data-testid="note-content-surface"]');
  const { width, height } = viewportSize();
  return note?.getBoundingClientRect() ?? { left: 0, top: 0, right: width, bottom: height };
}
