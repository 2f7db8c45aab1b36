/**
 * Leads to an element whose surroundings aren't laid out yet: what comes into sight on the way gets its true height, so
 * the place moves, and is followed until it rests. Whoever touches the page takes over.
 */
const CALM_FRAMES = 3;
const LONGEST_FRAMES = 60;
const LONGEST_SMOOTH_MS = 1_200;
const TAKES_OVER = ['wheel', 'keydown', 'pointerdown', 'touchstart'] as const;

let stopLast = () => {};

export function scrollIntoViewFolded(
  element: Element,
  { block = 'start', behavior = 'auto' }: ScrollIntoViewOptions = {},
  onSettled?: () => void,
): void {
  stopLast();
  const following = new AbortController();
  const { signal } = following;
  const stop = () => {
    if (signal.aborted) return;
    following.abort();
    onSettled?.();
  };
  stopLast = stop;
  for (const type of TAKES_OVER) addEventListener(type, stop, { capture: true, passive: true, signal });

  let calm = 0;
  let frames = 0;
  const follow = () => {
    if (signal.aborted) return;
    if (!element.isConnected || calm === CALM_FRAMES || frames === LONGEST_FRAMES) {
      stop();
      return;
    }
    const before = element.getBoundingClientRect().top;
    element.scrollIntoView({ block, behavior: 'instant' });
    calm = Math.abs(element.getBoundingClientRect().top - before) > 1 ? 0 : calm + 1;
    frames += 1;
    requestAnimationFrame(follow);
  };

  element.scrollIntoView({ block, behavior });
  if (behavior !== 'smooth') {
    requestAnimationFrame(follow);
    return;
  }
  const arrived = () => {
    clearTimeout(patience);
    removeEventListener('scrollend', arrived, { capture: true });
    follow();
  };
  const patience = setTimeout(arrived, LONGEST_SMOOTH_MS);
  addEventListener('scrollend', arrived, { capture: true, signal });
}
