/** Under which the files of a chat are kept, and what is known of it. That of a note's chat changes when the note goes by another id. */
import { onDocumentIdAlias } from '@/workspace/notes/document-id-alias';

export const noteChatKey = (noteId: string) => `note:${noteId}`;

/** Since this window opened. */
const renamed = new Map<string, string>();

/** For turns that began under another one. */
export function chatKeyNow(chatKey: string): string {
  const next = renamed.get(chatKey);
  return next === undefined ? chatKey : chatKeyNow(next);
}

onDocumentIdAlias((oldId, newId) => {
  const [from, to] = [noteChatKey(oldId), noteChatKey(newId)];
  // It may get its first id back.
  renamed.delete(to);
  renamed.set(from, to);
});
