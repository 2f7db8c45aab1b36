/** Moves and zooms the picture behind the frame of the crop dialog: with a pointer, two fingers, the wheel or keys. */
import { type KeyboardEvent, type PointerEvent, type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import type { CropState } from '@/text/images/crop-geometry';

interface CropPorts {
  readonly state: CropState;
  /** Keeps the frame covered. */
  readonly moveTo: (state: CropState) => void;
  /** From the state of the moment, or another one. */
  readonly zoomTo: (zoom: number, from?: CropState) => void;
  readonly reset: () => void;
  /** A narrow window shows the frame smaller than it is. */
  readonly frameWidth: number;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

/** What a gesture began with; `spread` is how far apart two fingers were. */
interface Gesture {
  readonly state: CropState;
  readonly at: Point;
  readonly spread: number | null;
}

const WHEEL_STEP = 0.12;
const KEY_ZOOM_STEP = 0.1;
const KEY_PAN_STEP = 10;
const KEY_PAN_LEAP = 28;

export function useCropGestures(
  canvas: RefObject<HTMLCanvasElement | null>,
  { state, moveTo, zoomTo, reset, frameWidth }: CropPorts,
) {
  // By pointer id, in the order they went down. Setting an id again keeps its place in a Map, so
  // `first` stays the same finger through all its moves.
  const pointers = useRef(new Map<number, Point>());
  const gesture = useRef<Gesture | null>(null);

  // Sees the state of the latest render, though the listener is attached once and not anew for
  // each zoom.
  const turnWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    // A purely sideways turn would otherwise count as zooming out.
    if (event.deltaY === 0) return;
    zoomTo(state.zoom + (event.deltaY < 0 ? WHEEL_STEP : -WHEEL_STEP));
  });
  useEffect(() => {
    const element = canvas.current;
    // Listeners of React can't keep the page from scrolling.
    element?.addEventListener('wheel', turnWheel, { passive: false });
    return () => element?.removeEventListener('wheel', turnWheel);
  }, [canvas]);

  // Runs whenever a pointer lands or leaves, so a pan turns into a pinch, or back, from the state
  // of that moment. Only the first two pointers are measured.
  const begin = () => {
    const [first, second] = [...pointers.current.values()];
    gesture.current = first ? { state, at: first, spread: second ? distance(first, second) : null } : null;
  };

  return {
    onPointerDown: (event: PointerEvent<HTMLCanvasElement>) => {
      event.currentTarget.setPointerCapture(event.pointerId);
      pointers.current.set(event.pointerId, { x: event.clientX, y: event.clientY });
      begin();
    },
    onPointerMove: (event: PointerEvent<HTMLCanvasElement>) => {
      if (!pointers.current.has(event.pointerId)) return;
      pointers.current.set(event.pointerId, { x: event.clientX, y: event.clientY });
      const [first, second] = [...pointers.current.values()];
      const begun = gesture.current;
      if (!begun || !first) return;
      if (begun.spread !== null && second) {
        // Measured from the beginning of the gesture, so the moves don't multiply each other: at
        // zoom 1.5, fingers that go from 100 to 200 pixels apart ask for 3. The floor of 1 avoids
        // a division by zero when both began on one spot.
        zoomTo((begun.state.zoom * distance(first, second)) / Math.max(1, begun.spread), begun.state);
        return;
      }
      // Turns pixels of the screen into those of the frame: a frame of 400 that is shown 200 wide
      // gives 2, so a drag of 10 pans by 20.
      const scale = frameWidth / event.currentTarget.getBoundingClientRect().width;
      const { panX, panY } = begun.state;
      // The pan counts from the beginning, but the zoom is that of now: a turn of the wheel during
      // a drag isn't undone.
      moveTo({ ...state, panX: panX + (first.x - begun.at.x) * scale, panY: panY + (first.y - begun.at.y) * scale });
    },
    onPointerUp: (event: PointerEvent) => lift(event.pointerId),
    onPointerCancel: (event: PointerEvent) => lift(event.pointerId),
    onKeyDown: (event: KeyboardEvent) => {
      const act = actionOf(event.key);
      // Keys without an action keep what the browser does with them, such as Tab.
      if (!act) return;
      event.preventDefault();
      act(event.shiftKey ? KEY_PAN_LEAP : KEY_PAN_STEP);
    },
  };

  function actionOf(key: string): ((step: number) => void) | null {
    // Arrows move the view, so the picture goes the other way: ArrowLeft raises `panX`, as a drag
    // to the right does. The actions for zoom and reset ignore the step.
    const panBy = (x: number, y: number) => (step: number) =>
      moveTo({ ...state, panX: state.panX + x * step, panY: state.panY + y * step });
    switch (key) {
      case '+':
      case '=':
        return () => zoomTo(state.zoom + KEY_ZOOM_STEP);
      case '-':
        return () => zoomTo(state.zoom - KEY_ZOOM_STEP);
      case 'Home':
        return reset;
      case 'ArrowLeft':
        return panBy(1, 0);
      case 'ArrowRight':
        return panBy(-1, 0);
      case 'ArrowUp':
        return panBy(0, 1);
      case 'ArrowDown':
        return panBy(0, -1);
      default:
        return null;
    }
  }

  /** The finger that stays begins anew from where it is. */
  function lift(pointerId: number): void {
    pointers.current.delete(pointerId);
    begin();
  }
}

function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}
