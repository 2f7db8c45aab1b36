/** Does work piece by piece, and only while the person does nothing. */
const REST_MS = 1_500;
const ACTIVITY = ['keydown', 'pointerdown', 'pointermove', 'wheel', 'touchmove'] as const;

/** `work` does one piece, and answers whether there is more. */
export function createRestWork(work: () => Promise<boolean>) {
  let lastActivity = 0;
  let timer = 0;
  const noteActivity = () => (lastActivity = performance.now());
  for (const type of ACTIVITY) addEventListener(type, noteActivity, { capture: true, passive: true });

  const queue = (wait = REST_MS) => {
    timer ||= window.setTimeout(() => void run(), wait);
  };
  const run = async () => {
    const rest = lastActivity + REST_MS - performance.now();
    const goesOn = rest > 0 || (await work());
    if (timer === 0) return;
    timer = 0;
    if (goesOn) queue(Math.max(0, rest));
  };

  return {
    /** A note that changes isn't at rest either. */
    queue: () => {
      noteActivity();
      queue();
    },
    stop: () => {
      clearTimeout(timer);
      timer = 0;
      for (const type of ACTIVITY) removeEventListener(type, noteActivity, { capture: true });
    },
  };
}
