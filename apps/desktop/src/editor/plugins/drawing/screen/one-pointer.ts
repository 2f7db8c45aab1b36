/**
 * Lets one pointer draw at a time, and each finger as the mouse does. The whiteboard follows every pointer while it draws, so
 * a hand that comes to rest on the paper would pull the line to itself. Two fingers that come together still move the sheet.
 */
interface DrawingPointer {
  readonly id: number;
  readonly kind: string;
  readonly x: number;
  readonly y: number;
  /** Until it has moved a little, a second finger makes a gesture of it. */
  role: 'begins' | 'draws' | 'gesture';
}

/** How far a finger may slip, in pixels, before the second one of a gesture is there. */
const SLIP = 10;
const EVENTS = ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const;

/** `isDrawing` tells whether the tool in hand marks the paper. Gives what ends it. */
export function drawWithOnePointer(paper: HTMLElement, isDrawing: () => boolean): () => void {
  let first: DrawingPointer | null = null;
  /** Those that rest on the paper while another one draws. */
  const resting = new Set<number>();

  const begin = (event: PointerEvent) => {
    if (!(event.target instanceof Node && paper.contains(event.target))) return;
    const { pointerId: id, pointerType: kind, clientX: x, clientY: y, isPrimary } = event;
    // The browser may have kept to itself that the last one was lifted.
    if (first?.id === id || (first?.kind === kind && isPrimary)) first = null;
    if (first?.role === 'draws') {
      resting.add(id);
    } else if (first) {
      first.role = 'gesture';
    } else if (isDrawing()) {
      first = { id, kind, x, y, role: kind === 'pen' ? 'draws' : 'begins' };
      drawEvenly(event);
    }
  };
  const follow = (event: PointerEvent) => {
    const { pointerId, type, clientX, clientY } = event;
    const isLifted = type === 'pointerup' || type === 'pointercancel';
    if (type === 'pointerdown') begin(event);
    if (resting.has(pointerId)) event.stopPropagation();
    if (isLifted) resting.delete(pointerId);
    if (first?.id !== pointerId) return;
    if (isLifted) first = null;
    else if (first.role === 'begins' && Math.hypot(clientX - first.x, clientY - first.y) > SLIP) first.role = 'draws';
  };

  // The whiteboard listens there, too, but for what comes back up.
  const life = new AbortController();
  for (const type of EVENTS) window.addEventListener(type, follow, { capture: true, signal: life.signal });
  return () => life.abort();
}

/** A screen that can't tell how hard it is pressed may report full pressure; the whiteboard knows a mouse by half of it. */
function drawEvenly(event: PointerEvent): void {
  if (event.pointerType === 'touch' || event.pressure === 1) Object.defineProperty(event, 'pressure', { value: 0.5 });
}
