/**
 * How the editor follows a pointer from its press to its release. The page has one such drag at a time, and it ends once:
 * with a drop, cancelled, or as a click when it never began. What a finger shall drag needs `touch-action: none`, or the
 * browser takes the gesture for scrolling.
 */
import { reportError } from '@/foundation/failures/report-error';
import { edgeAutoScrollStep } from '@/ui/drag/edge-scroll';

/** Where the pointer is in the window, and how far that is from the press. */
export interface PointerState {
  readonly x: number;
  readonly y: number;
  readonly dx: number;
  readonly dy: number;
}

export interface EdgeScroll {
  readonly element: Element;
  readonly axis?: 'x' | 'y';
  /** How near an edge scrolls, in pixels, or worked out from the element's extent. */
  readonly edgeSize?: number | ((extent: number) => number);
  /** The most pixels in one frame. */
  readonly maxStep?: number;
}

export interface PointerDragOptions {
  /** How many pixels the pointer travels before the drag begins; without it the press begins it. */
  readonly threshold?: number;
  /** Gets the pointer for the length of the drag. */
  readonly capture?: HTMLElement;
  readonly edgeScroll?: EdgeScroll;
  /** Shown on the whole page while the drag runs; no text is selected meanwhile. */
  readonly cursor?: string;
  /** Escape ends the drag and does nothing else. */
  readonly claimEscape?: boolean;
  onStart?(state: PointerState): void;
  /** Also when the page scrolled under a pointer that rests. */
  onMove?(state: PointerState): void;
  onDrop?(state: PointerState): void;
  onCancel?(): void;
  /** Always, and last: also after a click, which calls nothing else. */
  onEnd?(): void;
}

export interface PointerDrag {
  cancel(): void;
  /** Whether the drag has begun and not ended. */
  isActive(): boolean;
}

let running: PointerDrag | undefined;

export function cancelPointerDrag(): void {
  running?.cancel();
}

export function startPointerDrag(press: MouseEvent, options: PointerDragOptions): PointerDrag {
  cancelPointerDrag();
  const pointerId = press instanceof PointerEvent ? press.pointerId : undefined;
  const threshold = Math.max(0, options.threshold ?? 0);
  const listening = new AbortController();
  let phase: 'pressed' | 'dragging' | 'ended' = 'pressed';
  let state: PointerState = { x: press.clientX, y: press.clientY, dx: 0, dy: 0 };
  let giveBackPage: (() => void) | undefined;
  let frame = 0;

  const begin = () => {
    phase = 'dragging';
    if (options.cursor) giveBackPage = takePage(options.cursor);
    options.onStart?.(state);
  };

  const move = (event: MouseEvent) => {
    const { clientX: x, clientY: y } = event;
    state = { x, y, dx: x - press.clientX, dy: y - press.clientY };
    if (phase === 'pressed' && Math.hypot(state.dx, state.dy) >= threshold) begin();
    // Whoever is told of the start may end the drag.
    if (!drag.isActive()) return;
    options.onMove?.(state);
    if (options.edgeScroll && !frame) frame = requestAnimationFrame(scroll);
  };

  const scroll = () => {
    frame = 0;
    if (!options.edgeScroll || !scrollAtEdge(options.edgeScroll, state)) return;
    frame = requestAnimationFrame(scroll);
    options.onMove?.(state);
  };

  const end = (how: 'released' | 'cancelled') => {
    if (phase === 'ended') return;
    const began = phase === 'dragging';
    phase = 'ended';
    if (running === drag) running = undefined;
    cancelAnimationFrame(frame);
    listening.abort();
    if (pointerId !== undefined && options.capture?.hasPointerCapture(pointerId)) {
      options.capture.releasePointerCapture(pointerId);
    }
    giveBackPage?.();
    try {
      if (began && how === 'released') options.onDrop?.(state);
      else if (began) options.onCancel?.();
    } catch (failure) {
      reportError('pointer-drag', failure);
    } finally {
      options.onEnd?.();
    }
  };

  const drag: PointerDrag = { cancel: () => end('cancelled'), isActive: () => phase === 'dragging' };
  running = drag;

  const { signal } = listening;
  const follower: Follower = { move, release: () => end('released'), cancel: drag.cancel };
  if (pointerId === undefined) followMouse(follower, signal);
  else followPointer(pointerId, follower, signal);
  if (pointerId !== undefined && options.capture) {
    capturePointer(options.capture, pointerId);
    const lost = () => drag.isActive() && end('released');
    options.capture.addEventListener('lostpointercapture', lost, { signal });
  }
  const escape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    if (options.claimEscape && drag.isActive()) event.preventDefault();
    drag.cancel();
  };
  window.addEventListener('keydown', escape, { capture: true, signal });
  // In the capture phase the window would also hear of every field that loses the focus.
  window.addEventListener('blur', drag.cancel, { signal });

  if (threshold === 0) begin();
  return drag;
}

interface Follower {
  readonly move: (event: MouseEvent) => void;
  readonly release: () => void;
  readonly cancel: () => void;
}

function followMouse({ move, release, cancel }: Follower, signal: AbortSignal): void {
  const options = { capture: true, signal };
  // The button may have been let go where the page hears nothing.
  window.addEventListener('mousemove', (event) => (event.buttons & 1 ? move(event) : cancel()), options);
  window.addEventListener('mouseup', release, options);
}

/** Follows one finger or pointer; others that move or lift don't count. */
function followPointer(pointerId: number, { move, release, cancel }: Follower, signal: AbortSignal): void {
  const on = (type: 'pointermove' | 'pointerup' | 'pointercancel', act: (event: PointerEvent) => void) => {
    const own = (event: PointerEvent) => event.pointerId === pointerId && act(event);
    window.addEventListener(type, own, { capture: true, signal });
  };
  on('pointermove', move);
  on('pointerup', release);
  on('pointercancel', cancel);
}

function takePage(cursor: string): () => void {
  const { style } = document.body;
  const { cursor: cursorBefore, userSelect } = style;
  Object.assign(style, { cursor, userSelect: 'none' });
  return () => Object.assign(style, { cursor: cursorBefore, userSelect });
}

function capturePointer(element: Element, pointerId: number): void {
  try {
    element.setPointerCapture(pointerId);
  } catch {
    // The pointer is gone already, or was never a real one. The window hears the rest of the drag as well.
  }
}

/** Tells whether the element moved. */
function scrollAtEdge(
  { element, axis = 'y', edgeSize = 56, maxStep = 18 }: EdgeScroll,
  pointer: PointerState,
): boolean {
  const [start, end] = extentOf(element, axis);
  const edge = typeof edgeSize === 'number' ? edgeSize : edgeSize(end - start);
  const step = edgeAutoScrollStep(pointer[axis], start, end, edge, maxStep);
  if (step === 0) return false;
  const place = axis === 'y' ? 'scrollTop' : 'scrollLeft';
  const before = element[place];
  element.scrollBy({ [axis === 'y' ? 'top' : 'left']: step, behavior: 'instant' });
  return element[place] !== before;
}

function extentOf(element: Element, axis: 'x' | 'y'): readonly [start: number, end: number] {
  if (element === document.scrollingElement) return [0, axis === 'y' ? window.innerHeight : window.innerWidth];
  const { top, bottom, left, right } = element.getBoundingClientRect();
  return axis === 'y' ? [top, bottom] : [left, right];
}
