/**
 * What the block of a process in a note needs to know of it. The functions for its buttons are short ways to the controls of the
 * process: those that were registered with it needn't be set here again.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { create } from 'zustand';
import { useProcessesStore } from '@/workspace/processes/processes-store';

const processes = useProcessesStore.getState;

/** Also for what has failed, where it forgets what was kept for another try. */
export function setProcessingCancel(processId: string, cancel: () => void): void {
  processes().setProcessActions(processId, { cancel, dismiss: cancel });
}

/** Cancels at most once, however often it is asked. What has failed is given up: nobody can try it again. */
export function requestProcessingCancel(processId: string): void {
  const { cancel, dismiss } = processes().processActions.get(processId) ?? {};
  const spent = { cancel: undefined, dismiss: undefined, retry: undefined, retryInNote: undefined };
  processes().setProcessActions(processId, spent);
  (cancel ?? dismiss)?.();
}

/** Tries again after a failure; the editor is the one that shows the block. */
export type RetryHandler = (view: EditorView) => void;

export function setProcessingRetryHandler(processId: string, retry: RetryHandler): void {
  processes().setProcessActions(processId, { retryInNote: retry });
}

export function clearProcessingRetryHandler(processId: string): void {
  processes().setProcessActions(processId, { retryInNote: undefined });
}

/** The function with which the block offers another try after a failure. */
export function retryAtBlock(processId: string): RetryHandler | undefined {
  const { retryInNote, retry } = processes().processActions.get(processId) ?? {};
  return retryInNote ?? retry;
}

/** By the id of the process: the latest words of what is being written. */
export const useProcessingPreviewStore = create<{ readonly previews: ReadonlyMap<string, string> }>()(() => ({
  previews: new Map(),
}));

/** Shows the latest words in the block of a process. For the screen where the process was started. */
export function setProcessingPreview(processId: string, text: string): void {
  const { previews } = useProcessingPreviewStore.getState();
  if (previews.get(processId) === text) return;
  useProcessingPreviewStore.setState({ previews: new Map(previews).set(processId, text) });
}

export function clearProcessingPreview(processId: string): void {
  const previews = new Map(useProcessingPreviewStore.getState().previews);
  if (previews.delete(processId)) useProcessingPreviewStore.setState({ previews });
}

// Who transcribes into an editor

export interface CaptureOptions {
  /** "auto" finds out by itself. */
  readonly language: string;
  /** Tells the speakers apart. */
  readonly diarization: boolean;
}

type MediaStarter = (file: File, position: number, options: CaptureOptions) => void;

/** The newest last. */
const starters: { readonly view: EditorView; readonly start: MediaStarter }[] = [];

/** Gives the function that ends this. */
export function registerMediaStarter(view: EditorView, start: MediaStarter): () => void {
  const entry = { view, start };
  starters.push(entry);
  return () => {
    const index = starters.indexOf(entry);
    if (index >= 0) starters.splice(index, 1);
  };
}

/** The function that transcribes a recording into this editor. */
export function registeredMediaStarter(view: EditorView): MediaStarter | undefined {
  return starters.findLast((entry) => entry.view === view)?.start;
}
