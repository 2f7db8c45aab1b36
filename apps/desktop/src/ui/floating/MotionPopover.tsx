/**
 * A surface that floats above the page and grows out of what opened it, with a backdrop that catches clicks beside it.
 * Where it stands is its owner's `surfaceStyle`, and so are Escape and everything else that closes it.
 */
import { AnimatePresence, motion, useIsPresent } from 'motion/react';
import {
  type CSSProperties,
  type KeyboardEventHandler,
  type MouseEvent,
  type ReactNode,
  type Ref,
  type RefObject,
  useLayoutEffect,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { clamp } from '@/domain/numbers';
import { focusedElement } from '../focus';
import { useLayerActive } from '../motion/layer-activity';
import { useMovement } from '../motion/movement';
import { menuMotion } from '../motion/presets';
import { useSharedRef } from './assign-ref';
import { overlayPlace } from './overlay-place';
import type { Edges } from './place';

interface SurfaceProps {
  readonly onClose: () => void;
  readonly children?: ReactNode;
  readonly surfaceClassName?: string;
  readonly surfaceStyle?: CSSProperties;
  readonly surfaceTestId?: string;
  readonly onSurfaceKeyDown?: KeyboardEventHandler<HTMLDivElement>;
  readonly surfaceRef?: Ref<HTMLDivElement>;
  /** What it grows out of; otherwise that is the element with the focus, and `transformOrigin` where there is none. */
  readonly anchor?: Edges;
  readonly transformOrigin?: string;
  readonly interactive?: boolean;
  readonly role?: string;
  readonly ariaLabel?: string;
  readonly backdrop?: boolean;
  readonly backdropClassName?: string;
  readonly backdropStyle?: CSSProperties;
  readonly backdropTestId?: string;
  readonly closeLabel?: string;
  /** Without it the backdrop only keeps the pointer from the page. */
  readonly closeOn?: 'click' | 'mouseDown';
}

export interface MotionPopoverProps extends SurfaceProps {
  readonly open: boolean;
}

export function MotionPopover({ open, ...surface }: MotionPopoverProps) {
  const shown = useLayerActive(open) && open;
  return createPortal(
    <AnimatePresence propagate>{shown && <MotionPopoverSurface {...surface} />}</AnimatePresence>,
    overlayPlace(),
  );
}

function MotionPopoverSurface({ backdrop = true, interactive = true, surfaceRef, ...props }: SurfaceProps) {
  const present = useIsPresent();
  const movement = useMovement(menuMotion);
  const [surface, setSurface] = useSharedRef(surfaceRef);
  const origin = useOrigin(surface, props.surfaceStyle, props.anchor);
  return (
    <>
      {backdrop && <Backdrop {...props} present={present} />}
      <motion.div
        {...movement}
        ref={setSurface}
        className={props.surfaceClassName}
        style={{
          ...props.surfaceStyle,
          transformOrigin: origin ?? props.transformOrigin ?? 'top center',
          pointerEvents: interactive ? undefined : 'none',
        }}
        tabIndex={-1}
        data-qv-floating=""
        inert={!present}
        onKeyDown={props.onSurfaceKeyDown}
        {...(present && { role: props.role, 'aria-label': props.ariaLabel, 'data-testid': props.surfaceTestId })}
      >
        {props.children}
      </motion.div>
    </>
  );
}

function Backdrop({ present, closeLabel, closeOn, onClose, ...props }: SurfaceProps & { readonly present: boolean }) {
  const close = (event: MouseEvent) => {
    event.preventDefault();
    onClose();
  };
  return (
    <button
      type="button"
      tabIndex={-1}
      className={props.backdropClassName ?? 'qv-floating-backdrop'}
      style={props.backdropStyle}
      data-testid={props.backdropTestId}
      aria-label={closeLabel}
      aria-hidden={!closeLabel}
      inert={!present}
      onMouseDown={closeOn === 'mouseDown' ? close : undefined}
      onClick={closeOn === 'click' ? close : undefined}
    />
  );
}

/** Follows the surface to its place; the anchor stays what it was at the beginning. */
function useOrigin(surfaceRef: RefObject<HTMLElement | null>, place?: CSSProperties, given?: Edges) {
  const [anchor] = useState(() => given ?? focusedAnchorRect());
  const [origin, setOrigin] = useState<string>();
  useLayoutEffect(() => {
    if (anchor && surfaceRef.current) setOrigin(anchorOrigin(anchor, surfaceRef.current));
  }, [anchor, surfaceRef, place]);
  return origin;
}

/** The element with the focus, if it is of a button's size and not, say, the whole note. */
function focusedAnchorRect(): DOMRect | undefined {
  const rect = focusedElement()?.getBoundingClientRect();
  return rect && rect.width > 0 && rect.width <= 480 && rect.height > 0 && rect.height <= 240 ? rect : undefined;
}

/** The anchor's centre, or the point of the surface closest to it. The surface's own scaling doesn't count here. */
function anchorOrigin(anchor: Edges, { offsetLeft, offsetTop, offsetWidth, offsetHeight }: HTMLElement): string {
  const x = clamp((anchor.left + anchor.right) / 2 - offsetLeft, 0, offsetWidth);
  const y = clamp((anchor.top + anchor.bottom) / 2 - offsetTop, 0, offsetHeight);
  return `${x.toFixed(1)}px ${y.toFixed(1)}px`;
}
