/** Tells when a line may work again: the network is back, or the computer woke up. */

const TICK_MS = 15_000;
const SLEPT_MS = 90_000;

/** `onChange` gets true after a sleep, which an open line may not have outlived. Gives the function that ends it. */
export function watchConnectivity(onChange: (woke: boolean) => void): () => void {
  const comeBack = () => onChange(false);
  let lastTick = Date.now();
  const timer = setInterval(() => {
    const now = Date.now();
    const woke = now - lastTick >= SLEPT_MS;
    lastTick = now;
    if (woke) onChange(true);
  }, TICK_MS);
  window.addEventListener('online', comeBack);
  return () => {
    clearInterval(timer);
    window.removeEventListener('online', comeBack);
  };
}
