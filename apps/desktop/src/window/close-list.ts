/**
 * What every window stores before it hides or closes. An open editor or a recording joins with `registerDocumentsFlushHook` for as
 * long as it is open. Stores with `writeBehindStorage` need no line: they are on the phone's page, too, and write by themselves.
 */
import { flushAtOnce, isAnythingOnlyHere, registerDocumentsFlushHook } from '@/foundation/storage/documents-flush';
import { leavePendingEdits, pendingEditsStored } from '@/workspace/entities/drafts/left-edits';
import { flushHomeRows } from '@/workspace/notes/home-rows-cache';
import { flushLocalProcesses } from '@/workspace/processes/storage';
import { whenAllSavesEnded } from '@/workspace/vault/saves-in-turn';
import { leaveUnwrittenTexts } from '@/workspace/vault/unwritten-texts';

const CLOSE_LIST: readonly (() => unknown)[] = [flushLocalProcesses, flushHomeRows];

/** From now on. A host that quits or updates the app runs the same and more, with `runDocumentsFlushHooks`. */
export function storeBeforeClosing(): void {
  for (const store of CLOSE_LIST) registerDocumentsFlushHook(store, 'at-once');
  for (const stored of [pendingEditsStored, whenAllSavesEnded]) registerDocumentsFlushHook(stored);
  window.addEventListener('beforeunload', (event) => {
    // Where storage is full, the browser asks before it closes the window, and the drafts get their moment.
    const isStored = storeAtOnce();
    if (!isStored || isAnythingOnlyHere()) event.preventDefault();
  });
  window.addEventListener('pagehide', storeAtOnce);
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') storeAtOnce();
  });
}

/** False when something that a person wrote is nowhere but in this window. */
function storeAtOnce(): boolean {
  flushAtOnce();
  // What open editors had to tell is among them by now.
  return [leavePendingEdits(), leaveUnwrittenTexts()].every(Boolean);
}
