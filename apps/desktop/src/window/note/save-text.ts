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

/** The last text that lies in another note because its own was gone. Once that is back, the person's words are still new to it. */
let lost: Pick<WrittenText, 'sessionId' | 'content' | 'basis'> | null = null;

export async function saveText(
  { id, content, basis, sessionId }: WrittenText,
  sending: OpenEditor['sending'],
): Promise<void> {
  const end = sending(content);
  syncContentOriginWithBody(id, content);
  const mark = pendingContentOrigin(id);
  const grownFrom = lost?.sessionId === sessionId && lost.content === basis ? lost.basis : basis;
  const origin = mark && ({ content_origin: 'ai', ai_turn_id: mark.aiTurnId } as const);
  try {
    const patch = { content, based_on: grownFrom, save_session_id: sessionId, ...origin };
    const saved = await useDocumentsStore.getState().updateDocument(id, patch);
    if (!saved) return;
    end(saved.content);
  } catch (failure) {
    // What is written into a note that is gone lies in another one now.
    if (isEntityGone(failure, 'note')) {
      lost = { sessionId, content, basis: grownFrom };
      return end(content);
    }
    if (!(failure instanceof DocumentSaveConflictError)) return end(null);
    // It is a version now, and whoever went on with it would write versions only.
    const otherText = Promise.resolve().then(() => showStoredText(id));
    end(otherText);
    return attempt(() => otherText);
  }
  if (mark) clearContentOrigin(id, mark);
  else noteManualContentSave(id);
}
