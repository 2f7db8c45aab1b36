/** Takes the person to the places of the open note that somebody asks to show. */
import { useEffect } from 'react';
import type { SessionHandle } from '@/editor/session/session-handle';
import { revealPlace } from '@/editor/handle/reveal-place';
import { trimmedText } from '@/domain/unknown-value';
import { useNoteRevealStore } from '@/workspace/notes/note-reveal';

/** `handle` is null until the note is on screen. */
export function useRevealAnswers(noteId: string, handle: SessionHandle | null): void {
  const pending = useNoteRevealStore((state) => state.pending);
  useEffect(() => {
    if (!handle || pending?.noteId !== noteId) return undefined;
    const { nonce, heading = '', moment } = pending;
    const timer = setInterval(() => {
      // The end of a long note comes later.
      if (handle.isContentSyncPending()) return;
      clearInterval(timer);
      const place = revealPlace(handle.view, { heading, moment: trimmedText(moment) });
      useNoteRevealStore.getState().settle(nonce, { ...place });
    }, 50);
    return () => clearInterval(timer);
  }, [noteId, handle, pending]);
}
