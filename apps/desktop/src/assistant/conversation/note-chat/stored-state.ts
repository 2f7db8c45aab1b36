/** The JSON of a conversation, on this device and in the cloud. Other versions and devices write it, too, so reading repairs it. */
import {
  finiteNumber,
  fieldsOf,
  isRecord,
  listOf,
  nonEmptyTextOr,
  oneOf,
  textOrNull,
  textsOf,
} from '@/domain/unknown-value';
import { normalizeAssistantEngine } from '@/foundation/settings/values/assistant-model';
import { normalizeAssistantQuotes } from '../quotes';
import { compactTurnRecord } from '../turn-record/compact-turn-record';
import { readMessageTurn } from '../turn-record/expand-turn-record';
import type { TurnRecord } from '../turn-record/turn-record';
import {
  type AssistantMessage,
  type AssistantMessageContext,
  type AssistantMessageFile,
  type AssistantSession,
  type AssistantState,
  type AssistantTurnFailure,
  createAssistantState,
  ensureActiveSession,
  INCOMPLETE_REASONS,
  localMinute,
  newAssistantId,
} from './assistant-state';

export const sanitizeEngine = (value: unknown) => normalizeAssistantEngine(value, 'normal');

/**
 * Leaves the account out of the text. parseAssistantState takes it as an argument instead, so a
 * stored copy can't decide whose conversation it is.
 */
export function assistantStateText(whole: AssistantState): string {
  const { account: _, ...state } = whole;
  return JSON.stringify(state, withCompactTurns);
}

/** The same for the same message, also when it was stored and read meanwhile. */
export function assistantMessageText(message: AssistantMessage | undefined): string | undefined {
  // The order of fields counts in JSON, so two messages with equal content give the same text only
  // if their fields were also put together in the same order. Keep that in mind when moving fields
  // in parseAssistantMessage.
  return message && JSON.stringify(message, withCompactTurns);
}

/** For `JSON.stringify`. */
export function withCompactTurns(name: string, value: unknown): unknown {
  // JSON.stringify calls this for every field at every depth, so the name alone wouldn't do: only
  // a record under `turn` that has `actions` is compacted. Anything else passes unchanged, and
  // JSON.stringify then goes on into whatever is returned here.
  const isTurn = name === 'turn' && isRecord(value) && 'actions' in value;
  return isTurn ? compactTurnRecord(value as unknown as TurnRecord) : value;
}

/**
 * Builds a complete state field by field on top of a fresh one, so a damaged field costs only
 * itself. Fields that aren't named here are lost on reading: a new one has to be added here too.
 */
export function parseAssistantState(stored: unknown, noteId: string, account: string | null): AssistantState {
  const { open, engine, sessions, activeSessionId, summaryExhausted, deleted, forgotten } = fieldsOf(stored);
  const fresh = createAssistantState(noteId, account);
  // Entries that aren't records are dropped. If none is left, the session of the fresh state
  // stands in. The stored activeSessionId may name a dropped session; it isn't compared with the
  // kept ones here, which is why the result goes through ensureActiveSession.
  const kept = listOf(sessions).filter(isRecord).map(parseAssistantSession);
  const [gone, lines] = [textsOf(deleted), textsOf(forgotten)];
  return ensureActiveSession({
    ...fresh,
    open: open === true,
    engine: sanitizeEngine(engine),
    sessions: kept.length > 0 ? kept : fresh.sessions,
    activeSessionId: textOrNull(activeSessionId) ?? fresh.activeSessionId,
    summaryExhausted: Boolean(summaryExhausted),
    ...(gone.length > 0 && { deleted: gone }),
    ...(lines.length > 0 && { forgotten: lines }),
  });
}

/**
 * A whole number from zero up: 2.7 becomes 2, -3 becomes 0, and a missing value 0.
 */
const count = (value: unknown) => Math.max(0, Math.floor(finiteNumber(value) ?? 0));

/**
 * A session without a usable id gets a new one at each reading, so the id is stable only after the
 * state has been saved again. Empty optional fields are left out rather than stored as empty: a
 * runtimeSessionId of blanks is trimmed to nothing and disappears, as do an empty `condensed` and
 * zero `clears`.
 */
function parseAssistantSession(stored: Readonly<Record<string, unknown>>): AssistantSession {
  const runtimeSessionId = textOrNull(stored['runtimeSessionId'])?.trim();
  const condensed = textsOf(stored['condensed']);
  const clears = count(stored['clears']);
  return {
    id: nonEmptyTextOr(stored['id'], '') || newAssistantId('debate-session'),
    title: nonEmptyTextOr(stored['title'], '') || localMinute(),
    createdAt: finiteNumber(stored['createdAt']) ?? Date.now(),
    memory: textOrNull(stored['memory']) ?? '',
    memoryDepth: finiteNumber(stored['memoryDepth']) ?? 0,
    messages: listOf(stored['messages']).flatMap((message) => parseAssistantMessage(message) ?? []),
    overflowed: Boolean(stored['overflowed']),
    ...(runtimeSessionId && { runtimeSessionId }),
    ...(condensed.length > 0 && { condensed }),
    ...(clears > 0 && { clears }),
  };
}

/**
 * Null for a message whose text is missing or blank, even if it has files or a turn;
 * parseAssistantSession then skips it.
 */
function parseAssistantMessage(value: unknown): AssistantMessage | null {
  const stored = fieldsOf(value);
  const text = textOrNull(stored['text'])?.trim();
  if (!text) return null;
  const { model, continuedFrom, toolCallsRaw } = stored;
  const { sessionId, messageId } = fieldsOf(continuedFrom);
  const context = contextFrom(stored);
  const files = filesFrom(stored['files']);
  const quotes = normalizeAssistantQuotes(stored['quotes']);
  const failure = failureFrom(stored['failure']);
  const turn = readMessageTurn(stored['turn']);
  // A readable turn wins, and toolCallsRaw is kept only when there is none. `visible` is true
  // unless false was stored, so messages without the field are shown. continuedFrom needs both of
  // its ids, as half a reference leads nowhere.
  return {
    id: nonEmptyTextOr(stored['id'], '') || newAssistantId('debate-msg'),
    role: oneOf(['user', 'assistant', 'system'], stored['role'], 'user'),
    speaker: nonEmptyTextOr(stored['speaker'], 'Assistant'),
    provider: nonEmptyTextOr(stored['provider'], 'internal'),
    text,
    ...(typeof model === 'string' && { model }),
    createdAt: finiteNumber(stored['createdAt']) ?? Date.now(),
    visible: stored['visible'] !== false,
    ...(context && { context }),
    ...(files.length > 0 && { files }),
    ...(quotes.length > 0 && { quotes }),
    ...incompleteFrom(stored['incomplete']),
    ...(failure && { failure }),
    ...(turn ? { turn } : toolCallsRaw != null && { toolCallsRaw }),
    ...(isText(sessionId) && isText(messageId) && { continuedFrom: { sessionId, messageId } }),
  };
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

// What a message brings along, also in the chats of the cloud

export function incompleteFrom(value: unknown): Pick<AssistantMessage, 'incomplete'> {
  // Undefined is among the choices so that it can also be the fallback. An unknown reason thus
  // gives an empty object, which adds nothing when spread into the message.
  const reason = oneOf([undefined, ...INCOMPLETE_REASONS], fieldsOf(value)['reason'], undefined);
  return reason === undefined ? {} : { incomplete: { reason } };
}

/** The context of a message; older ones have it in fields of their own. */
export function contextFrom(stored: Readonly<Record<string, unknown>>): AssistantMessageContext | undefined {
  const { context, contextSource, contextPreview, contextChars, contextFrom: from, contextTo: to } = stored;
  // A nested context is taken whole; the separate fields don't fill its gaps.
  if (isRecord(context)) return contextOf(context);
  // Either a source or a preview is enough to make a context. A length or a range alone isn't.
  if (typeof contextSource !== 'string' && typeof contextPreview !== 'string') return undefined;
  return contextOf({ source: contextSource, preview: contextPreview, chars: contextChars, from, to });
}

function contextOf({ source, preview, chars, from, to }: Readonly<Record<string, unknown>>): AssistantMessageContext {
  return {
    source: source === 'selection' ? 'selection' : 'full',
    preview: textOrNull(preview) ?? '',
    chars: finiteNumber(chars) ?? 0,
    ...(typeof from === 'number' && { from }),
    ...(typeof to === 'number' && { to }),
  };
}

function filesFrom(value: unknown): AssistantMessageFile[] {
  return listOf(value).flatMap((entry) => {
    const { id, name, mime, size } = fieldsOf(entry);
    // A file needs an id that isn't empty, while its name may be empty. Type and size have
    // fallbacks.
    if (!isText(id) || typeof name !== 'string') return [];
    return [{ id, name, mime: textOrNull(mime) ?? 'application/octet-stream', size: finiteNumber(size) ?? 0 }];
  });
}

/**
 * Longer ids are cut, not refused: of 90 characters the first 80 stay.
 */
const LONGEST_TURN_ID = 80;

function failureFrom(value: unknown): AssistantTurnFailure | undefined {
  if (!isRecord(value)) return undefined;
  const { detail, writesVerified, writesPending, notice, turnId, draftId } = value;
  // Writes with an unknown status, or without action or target, are dropped one by one. The counts
  // are read separately and don't follow: writesVerified of 2 stays 2 even if only one write in
  // the list is readable.
  const writes = listOf(value['writes']).flatMap((write) => {
    const { action, target, status } = fieldsOf(write);
    const known = oneOf(['verified', 'pending', undefined], status, undefined);
    return typeof action === 'string' && typeof target === 'string' && known ? [{ action, target, status: known }] : [];
  });
  return {
    detail: textOrNull(detail) ?? '',
    writesVerified: count(writesVerified),
    writesPending: count(writesPending),
    notice: notice === true,
    ...(isText(turnId) && { turnId: turnId.slice(0, LONGEST_TURN_ID) }),
    ...(isText(draftId) && { draftId }),
    ...(writes.length > 0 && { writes }),
  };
}
