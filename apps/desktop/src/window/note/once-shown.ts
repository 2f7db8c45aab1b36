/** For what needs the whole text of an open note on screen. The end of a long one comes later. */
import type { SessionHandle } from '@/editor/session/session-handle';

/** Runs once the editor shows all of its note. Gives the function that stops waiting. */
export function onceShown(handle: SessionHandle, run: () => void): () => void {
  const timer = setInterval(() => {
    if (handle.isContentSyncPending()) return;
    clearInterval(timer);
    run();
  }, 50);
  return () => clearInterval(timer);
}
