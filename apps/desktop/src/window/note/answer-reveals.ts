/** Takes the person to the places of the open note that somebody asks to show. */
import { useEffect } from 'react';
import type { SessionHandle } from '@/editor/session/session-handle';
import { revealPlace } from '@/editor/handle/reveal-place';
import { trimmedText } from '@/domain/unknown-value';
import { useNoteRevealStore } from '@/workspace/notes/note-reveal';
import { onceShown } from './once-shown';

/** `handle` is null until the note is on screen. */
export function useRevealAnswers(noteId: string, handle: SessionHandle | null): void {
  const pending = useNoteRevealStore((state) => state.pending);
  useEffect(() => {
    if (!handle || pending?.noteId !== noteId) return undefined;
    const { nonce, heading = '', moment } = pending;
    return onceShown(handle, () => {
      const place = revealPlace(handle.view, { heading, moment: trimmedText(moment) });
      useNoteRevealStore.getState().settle(nonce, { ...place });
    });
  }, [noteId, handle, pending]);
}
