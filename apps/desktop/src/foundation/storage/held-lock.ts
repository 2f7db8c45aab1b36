/** Holds a lock among the windows of this browser. A window that ends, however it does, holds none any more. */

/** Pages that weren't loaded over a secure connection have none. */
const locks = () => globalThis.navigator?.locks as LockManager | undefined;

/** Gives the function that lets go of it, also before the browser has given it. */
export function holdLock(name: string, options: LockOptions = {}): () => void {
  let letGo = () => {};
  const untilEnd = new Promise<void>((resolve) => (letGo = resolve));
  void locks()?.request(name, options, () => untilEnd);
  return letGo;
}

/** Of all who ask for the same lock, one runs at a time. */
export async function withLock<Result>(name: string, run: () => Promise<Result>): Promise<Result> {
  const manager = locks();
  return manager ? manager.request(name, run) : run();
}
