/**
 * Spares a new note its first lock. Nobody may edit it before its journal is armed, but Chromium lays out all of a note that
 * becomes locked or free, and a quick host has it armed before anybody can have come in.
 */
import { nextTask } from '../document/next-task';

/** What comes before every key, drop and composed word in a note. */
const ARRIVALS = ['focusin', 'pointerdown', 'dragenter'];

/** `root` is where the note is made in this turn. Answers whether it can still do without its lock; `onEnd` hears when it can't. */
export function spareFirstLock(root: HTMLElement, onEnd: () => void): () => boolean {
  const arrivals = new AbortController();
  const { signal } = arrivals;
  const end = () => {
    if (signal.aborted) return;
    arrivals.abort();
    onEnd();
  };
  for (const type of ARRIVALS) root.addEventListener(type, end, { capture: true, signal });
  void nextTask().then(end);
  return () => !signal.aborted;
}
