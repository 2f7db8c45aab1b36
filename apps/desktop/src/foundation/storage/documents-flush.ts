/**
 * What must be stored before a window ends. One that hides may be gone a moment later, so only what needs no waiting runs then. A
 * host that quits asks first, waits for all of it, and tells when the app stays open after all.
 */
import { reportError } from '@/foundation/failures/report-error';

export interface FlushOptions {
  /** The host is about to end and takes copies. */
  readonly exporting?: boolean;
}

type FlushHook = (options: FlushOptions) => unknown;

/** In this order, because recordings and open editors leave something to write. */
const MODES = ['capture', 'at-once', 'persist'] as const;
type FlushMode = (typeof MODES)[number];

const hooks = new Map<FlushHook, FlushMode>();
const onlyHere = new Set<() => boolean>();
const settledListeners = new Set<() => void>();

/**
 * "capture" ends a recording, "persist" writes what lies in memory. "at-once" is for what a person may lose with any key: it runs
 * whenever the window hides, too, and only what it does before its first wait is sure to happen. Gives the function that takes the
 * hook out again.
 */
export function registerDocumentsFlushHook(hook: FlushHook, mode: FlushMode = 'persist'): () => void {
  hooks.set(hook, mode);
  return () => hooks.delete(hook);
}

/** For what no step can store: while `isHere` holds, the browser asks before it closes the window. */
export function askBeforeClosingWhile(isHere: () => boolean): void {
  onlyHere.add(isHere);
}

export function isAnythingOnlyHere(): boolean {
  return [...onlyHere].some((isHere) => isHere());
}

/** For a host that is about to quit. Every hook runs; then the first failure is thrown. */
export async function runDocumentsFlushHooks(options: FlushOptions = {}): Promise<void> {
  const failures: unknown[] = [];
  for (const mode of MODES) failures.push(...(await failuresOf(mode, options)));
  if (failures.length > 0) throw failures[0];
}

/** For a window that hides or closes: it runs the hooks of the mode "at-once". */
export function flushAtOnce(): void {
  void failuresOf('at-once', {}).then((failures) => {
    for (const failure of failures) reportError('window.flush', failure);
  });
}

async function failuresOf(mode: FlushMode, options: FlushOptions): Promise<readonly unknown[]> {
  const due = [...hooks].filter(([, own]) => own === mode);
  const ends = await Promise.allSettled(due.map(async ([hook]) => hook(options)));
  return ends.flatMap((end) => (end.status === 'rejected' ? [end.reason] : []));
}

/** Hears when the app was asked to quit and stays. Gives the function that ends it. */
export function onDocumentsSaveSettled(listener: () => void): () => void {
  settledListeners.add(listener);
  return () => settledListeners.delete(listener);
}

export function tellDocumentsSaveSettled(): void {
  for (const listener of settledListeners) listener();
}
