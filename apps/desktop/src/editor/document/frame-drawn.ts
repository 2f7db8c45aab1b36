/** A page that isn't on screen draws nothing, and doesn't always say that it is hidden. */
const LONGEST_WAIT_MS = 500;

/** Resolves when the person sees what is there now. Where nobody looks, it holds nobody up. */
export async function frameDrawn(): Promise<void> {
  if (document.hidden) return;
  await new Promise<void>((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, LONGEST_WAIT_MS);
  });
}
