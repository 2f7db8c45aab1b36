/** Resolves when the browser has drawn what changed: at once on a hidden page, and soon on one that hides meanwhile. */
export function frameDrawn(): Promise<void> {
  return new Promise((resolve) => {
    if (document.hidden) resolve();
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, LONGEST_FRAME_MS);
  });
}

const LONGEST_FRAME_MS = 1_000;
