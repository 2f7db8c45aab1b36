/**
 * Recordings that a host keeps itself. A host registers how to find the one that belongs to a section; the first provider
 * that serves an editor is asked.
 */
import type { EditorView } from '@milkdown/kit/prose/view';

export interface TranscriptAudio {
  readonly audioUrl: string;
  readonly title?: string;
  /** Called when nobody plays it any more. */
  readonly release?: () => void;
}

/** Sections are named by their block ids. */
export interface TranscriptAudioProvider {
  readonly owns: (editor: EditorView) => boolean;
  /** Asked whenever a section is drawn: it must answer at once. */
  readonly get: (blockId: string | undefined) => TranscriptAudio | null;
  /** Rejects when the recording is still there; with "AUDIO_DELETE_RUNNING" while it is already being deleted. */
  readonly deleteAudio: (blockId: string | undefined, remoteUrl: string) => Promise<unknown>;
  /** Why the recording can't be deleted now, in words for the person. */
  readonly deleteBlocked: (blockId: string | undefined) => string | null;
}

const providers = new Set<TranscriptAudioProvider>();
const listeners = new Set<() => void>();

/** Answers how to take the provider away again. */
export function registerTranscriptAudioProvider(provider: TranscriptAudioProvider): () => void {
  providers.add(provider);
  tellListeners();
  return () => {
    if (providers.delete(provider)) tellListeners();
  };
}

export function transcriptAudioProviderFor(editor: EditorView): TranscriptAudioProvider | undefined {
  return [...providers].find((provider) => provider.owns(editor));
}

/** Answers how to stop listening. */
export function onTranscriptAudioProvidersChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

function tellListeners(): void {
  for (const listener of listeners) listener();
}
