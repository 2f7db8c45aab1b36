/** Tells when nobody types, for work that people would feel in their keys. */

const PAUSE_MS = 1_000;

let lastKeyAt = -Infinity;

window.addEventListener('keydown', () => (lastKeyAt = performance.now()), { capture: true, passive: true });

/** Ends as soon as no key has been pressed for a second. */
export async function typingPause(): Promise<void> {
  for (;;) {
    const left = lastKeyAt + PAUSE_MS - performance.now();
    if (left <= 0) return;
    await new Promise((resolve) => setTimeout(resolve, left));
  }
}
