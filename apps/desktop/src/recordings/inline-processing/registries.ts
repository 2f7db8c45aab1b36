/**
 * What a person can do with a process at its block in a note. Whoever runs the process registers it here; the block shows only
 * what is registered.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { create } from 'zustand';

export interface PauseActions {
  readonly pause: () => void | Promise<void>;
  readonly resume: () => void | Promise<void>;
}

/** Tries again after a failure; the editor is the one that shows the block. */
export type RetryHandler = (view: EditorView) => void;

interface ProcessControls {
  readonly pauseActions?: PauseActions;
  readonly cancel?: () => void;
  readonly retry?: RetryHandler;
  /** The latest words of what is being written. */
  readonly preview?: string;
}

const NONE: ProcessControls = {};

export const useProcessControlsStore = create<{ readonly controls: ReadonlyMap<string, ProcessControls> }>()(() => ({
  controls: new Map(),
}));

export function processControls(processId: string): ProcessControls {
  return useProcessControlsStore.getState().controls.get(processId) ?? NONE;
}

function change<Name extends keyof ProcessControls>(
  processId: string,
  name: Name,
  value?: ProcessControls[Name],
): void {
  const known = processControls(processId);
  if (known[name] === value) return;
  const { [name]: _before, ...others } = known;
  const own: ProcessControls = value === undefined ? others : { ...others, [name]: value };
  const controls = new Map(useProcessControlsStore.getState().controls);
  if (Object.keys(own).length > 0) controls.set(processId, own);
  else controls.delete(processId);
  useProcessControlsStore.setState({ controls });
}

export const setProcessingPauseActions = (processId: string, actions: PauseActions) =>
  change(processId, 'pauseActions', actions);

export const setProcessingCancel = (processId: string, cancel: () => void) => change(processId, 'cancel', cancel);

/** Cancels at most once, however often it is asked. */
export function requestProcessingCancel(processId: string): void {
  const { cancel } = processControls(processId);
  change(processId, 'cancel');
  cancel?.();
}

export const setProcessingRetryHandler = (processId: string, retry: RetryHandler) => change(processId, 'retry', retry);
export const clearProcessingRetryHandler = (processId: string) => change(processId, 'retry');

export const setProcessingPreview = (processId: string, text: string) => change(processId, 'preview', text);

/** For a process whose block has left its note for good. */
export function forgetProcessControls(processId: string): void {
  const controls = new Map(useProcessControlsStore.getState().controls);
  if (controls.delete(processId)) useProcessControlsStore.setState({ controls });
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

/** What transcribes a recording into this editor. */
export function registeredMediaStarter(view: EditorView): MediaStarter | undefined {
  return starters.findLast((entry) => entry.view === view)?.start;
}
