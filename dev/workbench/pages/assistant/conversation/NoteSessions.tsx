/** The sessions of the open note: each is a chat of its own. */
import { openAssistantInstructions } from '@/assistant/conversation/assistant-instructions';
import { createNewSession, switchSession } from '@/assistant/conversation/note-chat/assistant-state';
import { changeNoteChat, useNoteChat } from '@/assistant/conversation/note-chat/note-chat';
import { compactActiveSessionNow } from '@/assistant/conversation/note-chat/session-memory';
import { Button } from '@/ui/Button';
import { clearNoteSession } from '@/window/conversation/conversation';

export function NoteSessions() {
  const { state } = useNoteChat();
  if (!state) return null;
  const { noteId, sessions, activeSessionId } = state;
  return (
    <div className="buttons">
      {sessions.map(({ id, title, messages }) => (
        <Button
          key={id}
          variant={id === activeSessionId ? 'subtle' : 'ghost'}
          size="xs"
          onClick={() => changeNoteChat(noteId, (before) => switchSession(before, id))}
        >
          {title} ({messages.length})
        </Button>
      ))}
      <Button variant="outline" size="xs" onClick={() => changeNoteChat(noteId, createNewSession)}>
        New chat about this note
      </Button>
      <Button
        variant="outline"
        size="xs"
        onClick={() => changeNoteChat(noteId, (before) => compactActiveSessionNow(before))}
      >
        Condense it
      </Button>
      <Button variant="outline" size="xs" onClick={() => clearNoteSession(state)}>
        Clear it
      </Button>
      <Button variant="ghost" size="xs" onClick={() => openAssistantInstructions({ level: 'chat' })}>
        What it heeds here
      </Button>
    </div>
  );
}
