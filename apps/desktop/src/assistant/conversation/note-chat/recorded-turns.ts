/** What the person decides about the changes of an earlier turn, written down with its answer. */
import type { TurnRecord } from '../turn-record/turn-record';
import { applyTurnDecision, markTurnActionsUndone, type TurnDecision } from '../turn-record/turn-decisions';
import { type AssistantState, updateAssistantMessage } from './assistant-state';

/**
 * The two ids lead to the turn, and `seq` is passed on to pick the action in it.
 */
interface RecordedAction {
  readonly sessionId: string;
  readonly messageId: string;
  readonly seq: number;
}

export function recordAssistantTurnDecision(
  state: AssistantState,
  { sessionId, messageId, seq }: RecordedAction,
  decision: TurnDecision,
): AssistantState {
  return changeTurn(state, sessionId, messageId, (turn) => applyTurnDecision(turn, seq, decision));
}

/**
 * Takes no session id: the first session that holds the message is used. When none does, the same
 * state comes back.
 */
export function recordAssistantTurnUndone(
  state: AssistantState,
  messageId: string,
  seqs: readonly number[],
): AssistantState {
  const session = state.sessions.find(({ messages }) => messages.some(({ id }) => id === messageId));
  return session ? changeTurn(state, session.id, messageId, (turn) => markTurnActionsUndone(turn, seqs)) : state;
}

/**
 * Gives back the very same state when the session, the message or its turn doesn't exist, or when
 * `change` returns the turn it was given. `changeNoteChat` compares by identity, so a new object
 * here would be stored and synced for nothing.
 */
function changeTurn(
  state: AssistantState,
  sessionId: string,
  messageId: string,
  change: (turn: TurnRecord) => TurnRecord,
): AssistantState {
  const session = state.sessions.find(({ id }) => id === sessionId);
  const before = session?.messages.find(({ id }) => id === messageId)?.turn;
  const turn = before && change(before);
  return (turn !== before && updateAssistantMessage(state, sessionId, messageId, { turn })) || state;
}
