/** Remembers for each note where the person stopped listening: "Where you were", among its bookmarks. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { anchorForDocRange } from '@/workspace/bookmarks/anchor';
import { saveNoteReadingPlace } from '@/workspace/bookmarks/backend';
import { useReadAlongStore } from './read-along-store';

/** Does nothing while nothing has been heard: the place from before still holds. */
export function keepReadingPlace({ state }: EditorView, noteId: string | undefined): void {
  const { sentences, current, elapsed } = useReadAlongStore.getState();
  const sentence = sentences[current] ?? sentences.at(-1);
  const anchor = sentence && elapsed > 0 ? anchorForDocRange(state.doc, sentence.from, sentence.to) : null;
  if (!anchor || noteId === undefined) return;
  saveNoteReadingPlace(noteId, anchor).catch((failure: unknown) => logErrorOnly('reading.place', failure));
}
