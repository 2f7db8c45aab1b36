/** Saves what was written in an open note, and tells its editor when that counts as saved. */
import {
  clearContentOrigin,
  noteManualContentSave,
  pendingContentOrigin,
  syncContentOriginWithBody,
} from '@/assistant/actions/content-origin';
import { isEntityGone } from '@/workspace/entities/drafts/draft-gone-copy';
import { DocumentSaveConflictError } from '@/workspace/notes/cloud-documents';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import type { OpenEditor } from './open-editor';
import { attempt } from './opening';
import { showStoredText } from './stored-text';

interface WrittenText {
  readonly id: string;
  readonly content: string;
  /** The text that the editor had when the person began. */
  readonly basis: string;
  /** From opening the note to closing it. */
  readonly sessionId: string;
}

export async function saveText(
  { id, content, basis, sessionId }: WrittenText,
  sending: OpenEditor['sending'],
): Promise<void> {
  const end = sending(content);
  syncContentOriginWithBody(id, content);
  const mark = pendingContentOrigin(id);
  const origin = mark && ({ content_origin: 'ai', ai_turn_id: mark.aiTurnId } as const);
  try {
    const patch = { content, based_on: basis, save_session_id: sessionId, ...origin };
    const saved = await useDocumentsStore.getState().updateDocument(id, patch);
    if (!saved) return;
    end(saved.content);
  } catch (failure) {
    // What is written into a note that is gone lies in another one now.
    if (!(failure instanceof DocumentSaveConflictError)) return end(isEntityGone(failure, 'note') ? content : null);
    // It is a version now, and whoever went on with it would write versions only.
    const otherText = Promise.resolve().then(() => showStoredText(id));
    end(otherText);
    return attempt(() => otherText);
  }
  if (mark) clearContentOrigin(id, mark);
  else noteManualContentSave(id);
}
