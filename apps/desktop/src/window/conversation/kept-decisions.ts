/** Writes down with an answer what the person decides about its changes after it came: on a card that still waits, or by taking one back. */
import { changeChatMessage } from '@/assistant/conversation/chats/workspace-chat';
import type { AssistantState } from '@/assistant/conversation/note-chat/assistant-state';
import { changeNoteChat } from '@/assistant/conversation/note-chat/note-chat';
import type { FollowedNote } from '@/assistant/conversation/note-chat/note-renames';
import {
  recordAssistantTurnDecision,
  recordAssistantTurnUndone,
} from '@/assistant/conversation/note-chat/recorded-turns';
import { applyTurnDecision, markTurnActionsUndone } from '@/assistant/conversation/turn-record/turn-decisions';
import type { TurnRecord } from '@/assistant/conversation/turn-record/turn-record';
import { reportError } from '@/foundation/failures/report-error';
import { useCards } from './card-store';

export interface KeptAction {
  /** Of a conversation about a note. It may get another id. */
  readonly note: Readonly<FollowedNote> | undefined;
  readonly messageId: string;
  readonly seq: number;
}

/** By card. */
const actions = new Map<string, KeptAction>();

export function followChange(cardId: string, action: KeptAction): void {
  actions.set(cardId, action);
}

const PHASES = { done: 'ok', failed: 'failed', declined: 'denied' } as const;

useCards.subscribe(({ cards }, before) => {
  for (const { id, state, inverse } of cards) {
    const action = actions.get(id);
    const isDecided = state === 'done' || state === 'failed' || state === 'declined';
    if (!action || !isDecided || before.cards.find((card) => card.id === id)?.state === state) continue;
    const decision = { phase: PHASES[state], ...(inverse && { facts: { undo: inverse } }) };
    changeAction(action, {
      note: (kept, sessionId) => recordAssistantTurnDecision(kept, { ...action, sessionId }, decision),
      chat: (turn) => applyTurnDecision(turn, action.seq, decision),
    });
  }
});

export function keepUndone(action: KeptAction): void {
  const seqs = [action.seq];
  changeAction(action, {
    note: (state) => recordAssistantTurnUndone(state, action.messageId, seqs),
    chat: (turn) => markTurnActionsUndone(turn, seqs),
  });
}

interface Change {
  readonly note: (state: AssistantState, sessionId: string) => AssistantState;
  readonly chat: (turn: TurnRecord) => TurnRecord;
}

function changeAction({ note, messageId }: KeptAction, change: Change): void {
  if (note) {
    return changeNoteChat(note.noteId, (state) => {
      const session = state.sessions.find(({ messages }) => messages.some(({ id }) => id === messageId));
      return session ? change.note(state, session.id) : state;
    });
  }
  changeChatMessage(messageId, (message) =>
    message.turn ? { ...message, turn: change.chat(message.turn) } : message,
  ).catch((failure: unknown) => reportError('assistant.conversation', failure));
}
