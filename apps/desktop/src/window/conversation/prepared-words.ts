/** Brings the words into the conversation that another screen prepared for it, such as the guide for a feature of the assistant. */
import { useEffect } from 'react';
import { OPEN_ASSISTANT_EVENT, takePendingAssistantPrompt } from '@/guide/assistant-prompt';
import { say } from './conversation';
import { openNoteId } from './keep';
import { returnToDraft } from './use-draft';

/** For the screen of the conversation: what is prepared comes when it opens, and as long as it is there. */
export function usePreparedWords(): void {
  useEffect(() => {
    takePreparedWords();
    window.addEventListener(OPEN_ASSISTANT_EVENT, takePreparedWords);
    return () => window.removeEventListener(OPEN_ASSISTANT_EVENT, takePreparedWords);
  }, []);
}

function takePreparedWords(): void {
  const prepared = takePendingAssistantPrompt();
  if (!prepared) return;
  const { text, send, noteId } = prepared;
  // Another note may have been opened since.
  if (send && (noteId === undefined || noteId === openNoteId())) say(text);
  else returnToDraft([text]);
}
