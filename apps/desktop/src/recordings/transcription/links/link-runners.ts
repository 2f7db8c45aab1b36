/** Who transcribes links into the open notes: the screens that show notes register here, and the assistant asks. */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TranscriptionCaptureOptions } from '../jobs/job';

export interface LinkTranscriptionRunner {
  /** The editor that it works for now; null while there is none. */
  readonly view: () => EditorView | null;
  /**
   * Begins at the place of `transcriptionSourceAnchor`, and ends as soon as the transcription has begun. Throws for a link that is
   * refused.
   */
  readonly run: (url: string, options: TranscriptionCaptureOptions) => Promise<void>;
}

/** The newest last. */
const runners: LinkTranscriptionRunner[] = [];

/** Gives the function that ends it. */
export function registerLinkTranscriptionRunner(runner: LinkTranscriptionRunner): () => void {
  runners.push(runner);
  return () => {
    const index = runners.indexOf(runner);
    if (index >= 0) runners.splice(index, 1);
  };
}

export function linkTranscriptionRunnerFor(view: EditorView): LinkTranscriptionRunner | null {
  return runners.findLast((runner) => runner.view() === view) ?? null;
}
