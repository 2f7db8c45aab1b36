/** Turns as they were kept, in the form in which the panel shows them. What this window knows of them besides goes along. */
import { type AssistantMessage, isAssistantFailureNotice } from '@/assistant/conversation/note-chat/assistant-state';
import type { TurnAction } from '@/assistant/conversation/turn-record/turn-record';
import { translateNow } from '../translate';
import { newTurn, type ShownCall, type ShownTurn } from './shown-turn';

export function keptTurns(messages: readonly AssistantMessage[], own: readonly ShownTurn[]): readonly ShownTurn[] {
  const turns: ShownTurn[] = [];
  const times = new Map(messages.map(({ id, createdAt }) => [id, createdAt]));
  for (const message of messages) {
    // Two windows may ask at the same time.
    const begun = message.turn?.startedAt ?? message.createdAt;
    const asked = turns.findLastIndex(({ id, replyId }) => replyId === undefined && (times.get(id) ?? 0) <= begun);
    const request = turns[asked];
    const { id, text, quotes = [] } = message;
    if (message.role === 'user') turns.push({ ...newTurn(text, id), quotes, isRunning: false });
    else if (request) turns[asked] = withReply(request, message);
    else turns.push(withReply({ ...newTurn('', message.id), isRunning: false }, message));
  }
  const known = new Set(messages.map(({ id }) => id));
  const shown = withAdded(turns, messages, new Set(own.map(({ id }) => id))).map((turn) => {
    const here = own.find(({ id }) => id === turn.id);
    if (!here) return turn;
    if (here.isRunning || turn.replyId === undefined) return { ...here, quotes: turn.quotes };
    const cardIds = new Map(here.calls.map(({ callId, cardId }) => [callId, cardId]));
    const calls = turn.calls.map((call) => ({ ...call, cardId: cardIds.get(call.callId) }));
    return { ...turn, calls, usage: here.usage, failure: here.failure };
  });
  // Nothing is kept without an account.
  return [...shown, ...own.filter(({ id, isRunning, isKept }) => !known.has(id) && (isRunning || !isKept))];
}

/** Joins a request made while a turn ran to that turn, whose answer is for both. */
function withAdded(
  turns: readonly ShownTurn[],
  messages: readonly AssistantMessage[],
  /** Asked in this window. */
  own: ReadonlySet<string>,
): readonly ShownTurn[] {
  const byId = new Map(messages.map((message) => [message.id, message]));
  const together: ShownTurn[] = [];
  for (const turn of turns) {
    const { id, request, replyId } = turn;
    const before = together.at(-1);
    const reply = byId.get(before?.replyId ?? '');
    const at = byId.get(id)?.createdAt ?? 0;
    const isMeanwhile = reply?.turn && reply.turn.startedAt < at && at < (reply.turn.endedAt ?? reply.createdAt);
    if (!before || !isMeanwhile || replyId !== undefined || own.has(id)) together.push(turn);
    else together.splice(-1, 1, { ...before, added: [...before.added, { id, text: request }] });
  }
  return together;
}

const UNFINISHED = {
  length: 'conversation.noRoom',
  cancelled: 'conversation.cancelled',
  error: 'conversation.unfinished',
} as const;

function withReply(turn: ShownTurn, message: AssistantMessage): ShownTurn {
  const { id, text, files, incomplete, turn: record } = message;
  const isNotice = isAssistantFailureNotice(message);
  return {
    ...turn,
    files: files ?? [],
    replyId: id,
    isCut: incomplete !== undefined,
    answer: isNotice ? '' : text,
    failure: isNotice ? text : incomplete ? translateNow(UNFINISHED[incomplete.reason]) : '',
    ...(record && {
      calls: record.actions.map(callFrom),
      plan: record.plan,
      planStep: record.planCurrent ?? 0,
      followups: record.followups,
      appActions: record.appActions ?? [],
    }),
  };
}

const STATES = {
  running: 'run',
  ok: 'done',
  failed: 'fail',
  awaiting: 'awaiting',
  denied: 'denied',
  undone: 'undone',
} as const;

function callFrom({
  callId,
  seq,
  tool,
  actionId,
  phase,
  labels,
  why,
  targets,
  count,
  receipt,
  undo,
  code,
}: TurnAction): ShownCall {
  const facts = { targets, receipt, ...(count !== undefined && { count }) };
  return {
    callId,
    tool,
    actionId,
    input: {},
    why: why ?? '',
    state: STATES[phase],
    facts,
    code,
    kept: { seq, labels, undo },
  };
}
