/**
 * Says what an element is when the mouse rests on it or the keyboard reaches it. Once one tooltip has shown, the next one
 * comes without delay. The element's own name must not depend on it: on a touch screen it doesn't show.
 */
import { Z_INDEX } from '@quenvarlis/design-tokens';
import { AnimatePresence, motion, useIsPresent } from 'motion/react';
import {
  type HTMLAttributes,
  type ReactElement,
  type Ref,
  type RefObject,
  cloneElement,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { ShortcutKeys } from '../ShortcutKeys';
import { useMovement } from '../motion/movement';
import { popoverMotion } from '../motion/presets';
import { useSharedRef } from './assign-ref';
import { overlayPlace } from './overlay-place';
import { viewportSize } from './page-size';
import { clampMenuToViewport } from './place';

interface TriggerProps extends HTMLAttributes<HTMLElement> {
  readonly ref?: Ref<HTMLElement>;
}

export interface TooltipProps {
  readonly label: string;
  readonly shortcut?: string;
  readonly children: ReactElement<TriggerProps>;
  readonly delay?: number;
  readonly disabled?: boolean;
  /** Given, it alone decides whether the tooltip shows. */
  readonly open?: boolean;
}

/**
 * The child stays the page's own element: it is cloned with extra handlers, while the bubble is
 * drawn through a portal into the shared overlay element. Pointer and focus handlers move the
 * phase, `useTooltipPhase` turns waiting into shown, and `AnimatePresence` keeps the bubble
 * mounted until its exit movement ends.
 */
export function Tooltip({ label, shortcut, children, delay = 500, disabled = false, open }: TooltipProps) {
  const id = useId();
  const own = children.props;
  const [trigger, setTrigger] = useSharedRef(own.ref);
  const [phase, setPhase] = useTooltipPhase(delay);
  // Only a hidden tooltip starts to wait. Focus that arrives while the pointer already shows it
  // changes nothing, so the bubble doesn't vanish for a second delay.
  const show = () => setPhase((now) => (now === 'hidden' ? 'waiting' : now));
  const hide = () => setPhase('hidden');
  // `disabled` wins over both `open` and the phase.
  const shown = (open ?? phase === 'shown') && !disabled;
  // With `open` given, a change of phase can't hide the bubble, so Escape and scrolling aren't
  // listened for and that Escape stays with the page.
  useHideWithPage(shown && open === undefined, hide);
  return (
    <>
      <Trigger
        element={children}
        ref={setTrigger}
        aria-describedby={[own['aria-describedby'], shown && id].filter(Boolean).join(' ') || undefined}
        onPointerEnter={after(own.onPointerEnter, ({ pointerType }) => pointerType !== 'touch' && show())}
        onPointerLeave={after(own.onPointerLeave, hide)}
        onPointerDown={after(own.onPointerDown, hide)}
        onFocus={after(own.onFocus, ({ currentTarget }) => isFocusFromKeyboard(currentTarget) && show())}
        onBlur={after(own.onBlur, hide)}
      />
      {createPortal(
        <AnimatePresence>
          {shown && <TooltipSurface id={id} label={label} shortcut={shortcut} trigger={trigger} />}
        </AnimatePresence>,
        overlayPlace(),
      )}
    </>
  );
}

/**
 * `ref` arrives as an ordinary prop and goes on with the rest. What is passed here replaces the
 * child's prop of the same name, which is why the caller first merges the child's handlers,
 * description and ref into it.
 */
function Trigger({ element, ...attributes }: TriggerProps & { readonly element: ReactElement<TriggerProps> }) {
  return cloneElement(element, attributes);
}

/**
 * Replacing the child's handler would lose it, so both run, the child's first.
 */
function after<Event>(first: ((event: Event) => void) | undefined, then: (event: Event) => void) {
  return (event: Event) => {
    first?.(event);
    then(event);
  };
}

const TOOLTIP_WARM_MS = 300;

/** When the last tooltip of the page went away. */
let lastHidden = -Infinity;

/**
 * Hidden leads to waiting, and waiting to shown when the timer ends. The cleanup of the shown
 * phase notes the time, also when the tooltip unmounts while it shows.
 */
function useTooltipPhase(delay: number) {
  const [phase, setPhase] = useState<'hidden' | 'waiting' | 'shown'>('hidden');
  useEffect(() => {
    if (phase === 'hidden') return;
    if (phase === 'shown') {
      return () => {
        lastHidden = performance.now();
      };
    }
    // Hidden at 1000 ms and the next one reached at 1200 ms: 200 is less than 300, so its timer
    // gets 0. Before any tooltip has shown, the difference is infinite and the full delay holds.
    const isWarm = performance.now() - lastHidden < TOOLTIP_WARM_MS;
    const timer = setTimeout(() => setPhase('shown'), isWarm ? 0 : delay);
    return () => clearTimeout(timer);
  }, [phase, delay]);
  return [phase, setPhase] as const;
}

/** A tapped or clicked button has the focus, too, but nobody asks what it is. */
function isFocusFromKeyboard(element: Element): boolean {
  return document.documentElement.dataset['input'] !== 'pointer' && element.matches(':focus-visible');
}

/** The Escape that hides a tooltip does nothing else in the page. */
function useHideWithPage(active: boolean, hide: () => void): void {
  // `hide` is a new function in each render. As an effect event the latest one is called without
  // the listeners being taken off and added again.
  const hideNow = useEffectEvent(hide);
  useEffect(() => {
    if (!active) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      hideNow();
    };
    const onScroll = () => hideNow();
    window.addEventListener('keydown', onKeyDown, true);
    // Scroll events of inner elements don't bubble; only capturing lets the window hear them.
    window.addEventListener('scroll', onScroll, true);
    return () => {
      window.removeEventListener('keydown', onKeyDown, true);
      window.removeEventListener('scroll', onScroll, true);
    };
  }, [active]);
}

interface SurfaceProps extends Pick<TooltipProps, 'label' | 'shortcut'> {
  readonly id: string;
  readonly trigger: RefObject<HTMLElement | null>;
}

const GAP = 6;
const MARGIN = 8;

function TooltipSurface({ id, label, shortcut, trigger }: SurfaceProps) {
  // While the bubble fades out it is still in the document. It then gives up its id and role and
  // becomes inert, so that it no longer counts as a tooltip.
  const present = useIsPresent();
  const movement = useMovement(popoverMotion);
  const bubble = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState({ left: 0, top: 0, transformOrigin: 'top center' });
  // The bubble must be in the document before its size is known. A layout effect moves it from the
  // corner before the browser paints, and again when the text, and with it the size, changes.
  useLayoutEffect(() => {
    if (trigger.current && bubble.current) setPlace(placeAt(trigger.current, bubble.current));
  }, [trigger, label, shortcut]);
  return (
    <motion.div
      {...movement}
      ref={bubble}
      className="qv-tooltip"
      style={{ ...place, zIndex: Z_INDEX.tooltip }}
      inert={!present}
      {...(present && { id, role: 'tooltip' })}
    >
      <span>{label}</span>
      {shortcut && <ShortcutKeys tone="inverse">{shortcut}</ShortcutKeys>}
    </motion.div>
  );
}

/**
 * The offset sizes leave out transforms, so a running scale doesn't distort the result. With a
 * trigger from 550 to 570, a bubble 24 high and a window of 600, below would need 570 + 6 + 24 + 8
 * = 608, so it goes above, to 550 - 6 - 24 = 520.
 */
function placeAt(trigger: HTMLElement, { offsetWidth: width, offsetHeight: height }: HTMLElement) {
  const anchor = trigger.getBoundingClientRect();
  const viewport = viewportSize();
  const isBelow = anchor.bottom + GAP + height + MARGIN <= viewport.height;
  const x = anchor.left + (anchor.width - width) / 2;
  const y = isBelow ? anchor.bottom + GAP : anchor.top - GAP - height;
  const { left, top } = clampMenuToViewport({ x, y }, { width, height }, viewport, MARGIN);
  return { left, top, transformOrigin: isBelow ? 'top center' : 'bottom center' };
}
