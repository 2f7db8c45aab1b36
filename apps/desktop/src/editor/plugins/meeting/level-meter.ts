/**
 * The bars that show how loud a stream is. A sound runs along them; where a person wants less motion, they move together, and seldom.
 * Nothing is measured while nobody can see them.
 */
import { clamp } from '@/domain/numbers';
import { currentMotionLevel } from '@/foundation/appearance/motion-level';
import { subscribeWindowVisibility, windowIsShown } from '@/foundation/host/window-visibility';
import { createLevelWindow, watchMicLevel } from '@/recordings/audio/mic-level';

const REST = 4 / 13;
const TRAIL_MS = 70;
const QUIET_REDRAW_MS = 250;

/** Gives the function that ends it. */
export function animateVuMeter(
  bars: readonly HTMLElement[],
  stream: MediaStream,
  isCalm = currentMotionLevel() !== 'full',
): () => void {
  const trail = createLevelWindow(bars.length * TRAIL_MS + 200);
  const drawn = new Map<HTMLElement, string>();
  const draw = (bar: HTMLElement, level: number) => {
    const scale = `scaleY(${(REST + (1 - REST) * clamp(level, 0, 1)).toFixed(3)})`;
    if (drawn.get(bar) === scale) return;
    drawn.set(bar, scale);
    bar.style.transform = scale;
  };
  const rest = () => {
    trail.clear();
    for (const bar of bars) draw(bar, 0);
  };

  const runAlong = (level: number, time: number) => {
    trail.push(time, level);
    const levels = bars.map((_, index) => trail.at(time - index * TRAIL_MS));
    bars.forEach((bar, index) => draw(bar, levels[index] ?? 0));
    // A sound that is over still runs along.
    return levels.some((shown) => shown > 0);
  };
  let drawnAt = -Infinity;
  const moveTogether = (level: number, time: number) => {
    if (time - drawnAt < QUIET_REDRAW_MS) return true;
    drawnAt = time;
    for (const bar of bars) draw(bar, level);
    return true;
  };
  const move = isCalm ? moveTogether : runAlong;

  let stopSampling: (() => void) | undefined;
  let isInView = true;
  const follow = () => {
    const isSeen = isInView && windowIsShown();
    if (isSeen === (stopSampling !== undefined)) return;
    stopSampling?.();
    stopSampling = isSeen
      ? watchMicLevel(stream, (level, time) => (time === undefined ? rest() : move(level, time)))
      : undefined;
  };
  const observer = new IntersectionObserver((changes) => {
    isInView = changes.at(-1)?.isIntersecting ?? true;
    follow();
  });
  const [bar] = bars;
  if (bar?.parentElement) observer.observe(bar.parentElement);
  const unsubscribe = subscribeWindowVisibility(follow);
  rest();
  follow();
  return () => {
    observer.disconnect();
    unsubscribe();
    stopSampling?.();
    rest();
  };
}
