/** A new note for text that was typed before another note was open, and has lost its place there. */
import type { TypingHome } from './kept-typing';

export const keepTypingInNewNote: TypingHome = async (content, requestId, stillOwner) => {
  const [{ keepTextInNewNote }, { translateNow }] = await Promise.all([
    import('@/workspace/entities/drafts/draft-gone-copy'),
    import('@/workspace/translate'),
    // It tells how a note is made.
    import('@/workspace/notes/documents-store'),
  ]);
  return keepTextInNewNote({
    title: translateNow('editor.lockedTyping.copyTitle'),
    content,
    requestId,
    message: translateNow('editor.lockedTyping.kept'),
    context: 'editor.lockedTyping',
    stillOwner,
  });
};
