/** Takes what somebody wants to keep of a correction: it becomes a note, with a chat that goes on from the explanation. */
import { useEffect } from 'react';
import { createTeacherExplanationNote, readTeacherReview } from '@/assistant/conversation/teacher-review';
import { reportError } from '@/foundation/failures/report-error';
import { useNotesActionsStore } from '@/workspace/notes/notes-actions';

export function useTeacherNotes(openNote: (id: string) => Promise<void>): void {
  const request = useNotesActionsStore(({ teacherExplanationRequest }) => teacherExplanationRequest);
  useEffect(() => {
    if (request === null) return;
    useNotesActionsStore.getState().clearTeacherExplanationNote();
    createTeacherExplanationNote(readTeacherReview(request))
      .then(openNote)
      .catch((failure: unknown) => reportError('workbench.notes', failure));
  }, [request, openNote]);
}
