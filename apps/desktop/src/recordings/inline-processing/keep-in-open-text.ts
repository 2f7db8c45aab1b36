/**
 * Puts a transcript into a text that is open, and sees to it that it stays: somebody may write there on another device at that moment,
 * and then their text takes the place of the one that has the transcript.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { hasTranscriptBlock } from '@/text/transcript/insert-block';

const MOST_TRIES = 5;

/** Ends once the text is saved with it. */
export async function keepInOpenText(
  view: EditorView,
  blockId: string | null | undefined,
  put: () => Promise<void>,
  saveNow: () => Promise<void>,
): Promise<void> {
  for (let tries = 0; tries < MOST_TRIES; tries += 1) {
    await put();
    await saveNow();
    if (view.isDestroyed || !blockId || hasTranscriptBlock(view.state.doc, blockId)) return;
  }
  throw new Error('Another text takes the place of the one with the transcript again and again.');
}
