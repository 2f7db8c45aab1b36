/**
 * The one layer that takes the whole window: a dialog, a drawer or a sheet above a dimmed page. It holds the keyboard's
 * focus while it is open and gives it back when it closes. It never closes itself; its owner does when asked to.
 */
import { Z_INDEX } from '@quenvarlis/design-tokens';
import { AnimatePresence, motion, useIsPresent } from 'motion/react';
import {
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { scheduleTitleBarColorSync } from '@/foundation/appearance/title-bar';
import { overlayPlace } from './floating/overlay-place';
import { focusedElement, returnFocus, tabStops } from './focus';
import { useEscapeKey } from './modal-stack';
import { useLayerActive } from './motion/layer-activity';
import { useMovement } from './motion/movement';
import { MOTION_TRANSITIONS, dialogMotion } from './motion/presets';

interface SurfaceProps {
  readonly onClose: () => void;
  readonly surface?: 'dialog' | 'sheet-bottom' | 'drawer-right' | 'drawer-left';
  readonly size?: 'sm' | 'md' | 'lg' | 'xl' | '2xl' | 'full';
  /** What closes it besides its own controls: "explicit" is nothing. */
  readonly dismiss?: 'backdrop+esc' | 'esc' | 'explicit';
  readonly labelledBy?: string;
  readonly ariaLabel?: string;
  readonly initialFocus?: RefObject<HTMLElement | null>;
  readonly className?: string;
  readonly contentClassName?: string;
  readonly backdropClassName?: string;
  readonly testId?: string;
  readonly backdropTestId?: string;
  /** Comes and goes without any movement. */
  readonly instant?: boolean;
  readonly children?: ReactNode;
}

export interface ModalProps extends SurfaceProps {
  readonly open: boolean;
  readonly onExitComplete?: () => void;
}

export function Modal({ open, onExitComplete, ...surface }: ModalProps) {
  const shown = useLayerActive(open) && open;
  return createPortal(
    <AnimatePresence propagate onExitComplete={onExitComplete}>
      {shown && <ModalSurface {...surface} />}
    </AnimatePresence>,
    overlayPlace(),
  );
}

function ModalSurface({
  onClose,
  surface = 'dialog',
  size = 'md',
  dismiss = 'backdrop+esc',
  instant = false,
  className = '',
  contentClassName,
  backdropClassName = '',
  ...props
}: SurfaceProps) {
  const present = useIsPresent();
  const movement = useMovement(instant ? STILL : PANEL_MOTION[surface]);
  const panel = useRef<HTMLDivElement>(null);
  const pressBeside = usePressBeside(dismiss === 'backdrop+esc' ? onClose : undefined);
  useModalFocus(panel, present, props.initialFocus);
  useEscapeKey(present, panel, dismiss === 'explicit' ? undefined : onClose);
  useEffect(() => {
    if (!present) return;
    scheduleTitleBarColorSync();
    return scheduleTitleBarColorSync;
  }, [present]);

  return (
    <motion.div
      {...(instant ? STILL : FADE)}
      className={`qv-modal-backdrop no-drag ${backdropClassName}`.trim()}
      style={{ zIndex: Z_INDEX.modal }}
      data-modal-backdrop=""
      data-surface={surface}
      data-testid={present ? props.backdropTestId : undefined}
      inert={!present}
      {...pressBeside}
    >
      <motion.div
        {...movement}
        ref={panel}
        className={`qv-modal-surface ${className}`.trim()}
        data-modal-panel=""
        data-size={size}
        tabIndex={-1}
        {...(present && {
          role: 'dialog',
          'aria-modal': true,
          'aria-labelledby': props.labelledBy,
          'aria-label': props.ariaLabel,
          'data-testid': props.testId,
        })}
      >
        <div data-modal-body="" className={contentClassName}>
          {props.children}
        </div>
      </motion.div>
    </motion.div>
  );
}

const FADE = {
  initial: { opacity: 0 },
  animate: { opacity: 1, transition: MOTION_TRANSITIONS.enter },
  exit: { opacity: 0, transition: MOTION_TRANSITIONS.exit },
} as const;

const STILL = {
  initial: false,
  animate: { opacity: 1 },
  exit: { opacity: 0, transition: MOTION_TRANSITIONS.instant },
} as const;

const PANEL_MOTION = {
  dialog: dialogMotion,
  'sheet-bottom': slideFrom({ y: '100%' }),
  'drawer-right': slideFrom({ x: '100%' }),
  'drawer-left': slideFrom({ x: '-100%' }),
} as const;

function slideFrom(outside: { readonly x?: string; readonly y?: string }) {
  return {
    initial: { opacity: 0, ...outside },
    animate: { opacity: 1, x: 0, y: 0, transition: MOTION_TRANSITIONS.panel },
    exit: { opacity: 0, ...outside, transition: MOTION_TRANSITIONS.exit },
  };
}

/** For the backdrop. A text that is selected with the mouse may end out there, and that is no wish to close. */
function usePressBeside(onPress?: () => void) {
  const beganBeside = useRef(false);
  return {
    onMouseDown(event: MouseEvent) {
      beganBeside.current = event.target === event.currentTarget;
      // Otherwise the focus would go to the page below.
      if (beganBeside.current) event.preventDefault();
    },
    onClick(event: MouseEvent) {
      event.stopPropagation();
      if (beganBeside.current && event.target === event.currentTarget) onPress?.();
    },
  };
}

function useModalFocus(
  panelRef: RefObject<HTMLElement | null>,
  present: boolean,
  initialFocus?: RefObject<HTMLElement | null>,
): void {
  // Read while rendering: by the time of an effect, a field inside may have taken the focus.
  const opener = useRef<HTMLElement | null>(null);
  if (present) opener.current ??= focusedElement();

  const placeFocus = useEffectEvent((panel: HTMLElement) => {
    const focused = focusedElement();
    if (initialFocus?.current) initialFocus.current.focus({ preventScroll: true });
    else if (focused === panel || !panel.contains(focused)) focusBeginning(panel);
  });
  useLayoutEffect(() => {
    const panel = panelRef.current;
    if (!present || !panel) return;
    const target = returnTarget(panel, opener.current);
    placeFocus(panel);
    // Once more, for fields that appear with the first frame.
    const frame = requestAnimationFrame(() => {
      placeFocus(panel);
      // Whoever is to write sees where. A button waits until the text above it was read.
      const focused = focusedElement();
      if (panel.contains(focused) && focused?.matches('input, textarea, select')) {
        focused.scrollIntoView({ block: 'nearest', inline: 'nearest' });
      }
    });
    return () => {
      cancelAnimationFrame(frame);
      opener.current = null;
      returnFocus(panel, target);
    };
  }, [present, panelRef]);
}

/** Focuses the first element that Tab reaches, or the panel itself where that one lies below what can be seen. */
function focusBeginning(panel: HTMLElement): void {
  const [first] = tabStops(panel);
  const isInSight = first && first.getBoundingClientRect().bottom <= panel.getBoundingClientRect().bottom;
  (isInSight ? first : panel).focus({ preventScroll: true });
}

/** The opener may be gone by now, with the menu that it was in; then it is what has the focus in its place. */
function returnTarget(panel: HTMLElement, opener: HTMLElement | null): HTMLElement | null {
  if (opener?.isConnected && !opener.closest('[inert]')) return opener;
  const focused = focusedElement();
  return panel.contains(focused) ? null : focused;
}
