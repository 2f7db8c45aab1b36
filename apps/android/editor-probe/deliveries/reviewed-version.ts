/** Another version of the whole note, which somebody reviewed. It takes the note's place only while that is what they read. */
import { documentBodyText } from '@host-shared/document-text';
import { endComposition } from '@/editor/document/changes';
import type { SessionHandle } from '@/editor/session/session-handle';
import { currentNote, textForEditor } from '../page/note-text';

/** Both are whole note texts; `base` is the one that the new version came from. */
export function replaceNoteIfUnchanged(handle: SessionHandle, version: string, base: string): void {
  if (handle.view.composing) endComposition(handle.view);
  const { text } = currentNote();
  if (text === version) return;
  if (!saysTheSame(handle, text, base)) throw new Error('note_changed_review_again');
  handle.setDocumentMarkdown(textForEditor(version));
}

/** Whether two texts make the same note, however their Markdown is written. */
function saysTheSame({ normalizeBodyMarkdown }: SessionHandle, text: string, other: string): boolean {
  if (text === other) return true;
  const [body, otherBody] = [text, other].map(documentBodyText) as [string, string];
  const hasSameHead = text.slice(0, text.length - body.length) === other.slice(0, other.length - otherBody.length);
  return hasSameHead && normalizeBodyMarkdown(body) === normalizeBodyMarkdown(otherBody);
}
