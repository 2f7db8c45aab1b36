/**
 * What must be on disk before the app quits. Features register their step here; the host runs all of them and tells when it
 * stays open after all.
 */

export interface FlushOptions {
  /** The host is about to end and takes copies. */
  readonly exporting?: boolean;
}

type FlushHook = (options: FlushOptions) => unknown;

const hooks = new Map<FlushHook, 'capture' | 'persist'>();
const settledListeners = new Set<() => void>();

/** "capture" ends a recording, "persist" writes what lies in memory. Gives the function that takes the hook out again. */
export function registerDocumentsFlushHook(hook: FlushHook, mode: 'capture' | 'persist' = 'persist'): () => void {
  hooks.set(hook, mode);
  return () => hooks.delete(hook);
}

/** Recordings end first, because they leave something to write. Every hook runs; then the first failure is thrown. */
export async function runDocumentsFlushHooks(options: FlushOptions = {}): Promise<void> {
  const failures: unknown[] = [];
  for (const mode of ['capture', 'persist'] as const) {
    const due = [...hooks].filter(([, own]) => own === mode);
    const ends = await Promise.allSettled(due.map(async ([hook]) => hook(options)));
    failures.push(...ends.flatMap((end) => (end.status === 'rejected' ? [end.reason] : [])));
  }
  if (failures.length > 0) throw failures[0];
}

/** Hears when the app was asked to quit and stays. Gives the function that ends it. */
export function onDocumentsSaveSettled(listener: () => void): () => void {
  settledListeners.add(listener);
  return () => settledListeners.delete(listener);
}

export function tellDocumentsSaveSettled(): void {
  for (const listener of settledListeners) listener();
}

/** Never: an edit is a draft on this device before it is sent, so nobody has to wait for a save. */
export function isDocumentsSaveInFlight(): boolean {
  return false;
}
