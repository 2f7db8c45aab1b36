/**
 * What a person and the assistant said to each other about a note: sessions of messages, of which the older ones are condensed into
 * a memory. All that changes it gives a new state, or the same one when nothing changes.
 */
import { randomId } from '@quenvarlis/api-client';
import { hashText36 } from '@/domain/text-hash';
import type { AssistantEngine } from '@/foundation/settings/values/assistant-model';
import { historyTranscript } from '../history/condense-reply';
import type { AssistantQuote } from '../quotes';
import type { TurnRecord } from '../turn-record/turn-record';
import { getAssistantStorageUserId } from './storage-keys';

export interface AssistantState {
  readonly noteId: string;
  /** Whose conversation it is. It isn't stored: the key says it. */
  readonly account: string | null;
  /** Whether the note shows it. */
  readonly open: boolean;
  readonly engine: AssistantEngine;
  /** In the order in which they were begun. */
  readonly sessions: readonly AssistantSession[];
  /** The one that new messages go to. */
  readonly activeSessionId: string;
  /** A session was ended because its memory was full. */
  readonly summaryExhausted: boolean;
  /** Messages that the person took away, the latest last, so that no other copy brings them back. */
  readonly deleted?: readonly string[];
  /** Hashes of the lines that they may have left in the memory of another copy. */
  readonly forgotten?: readonly string[];
}

export interface AssistantSession {
  readonly id: string;
  readonly title: string;
  readonly createdAt: number;
  /** The older messages, condensed, and a line of figures and names from them. */
  readonly memory: string;
  /** How often the memory had to be shortened. */
  readonly memoryDepth: number;
  /** From the oldest on, without those in the memory. */
  readonly messages: readonly AssistantMessage[];
  /** The memory can't be shortened any further. */
  readonly overflowed: boolean;
  /** Under which a runtime of the person's own continues it. */
  readonly runtimeSessionId?: string;
  /** Ends of the ids of the messages in the memory, the latest last: other copies may still have them as messages. */
  readonly condensed?: readonly string[];
  /** How often the person has cleared it. */
  readonly clears?: number;
}

export const INCOMPLETE_REASONS = ['length', 'cancelled', 'error'] as const;

/** Why a reply stopped early. */
export type IncompleteReason = (typeof INCOMPLETE_REASONS)[number];

export interface AssistantMessage {
  readonly id: string;
  readonly role: 'user' | 'assistant' | 'system';
  /** For people. */
  readonly speaker: string;
  /** The service that it came from. */
  readonly provider: string;
  readonly text: string;
  readonly model?: string;
  readonly createdAt: number;
  readonly visible: boolean;
  /** What of the note was sent along. */
  readonly context?: AssistantMessageContext;
  readonly files?: readonly AssistantMessageFile[];
  readonly quotes?: readonly AssistantQuote[];
  readonly incomplete?: { readonly reason: IncompleteReason };
  readonly failure?: AssistantTurnFailure;
  readonly turn?: TurnRecord;
  /** What was stored in place of a turn, and can't be read. It goes back as it came. */
  readonly toolCallsRaw?: unknown;
  /** A message of an earlier session. */
  readonly continuedFrom?: { readonly sessionId: string; readonly messageId: string };
}

export interface AssistantMessageContext {
  readonly source: 'selection' | 'full';
  readonly preview: string;
  /** How many characters were sent. */
  readonly chars: number;
  readonly from?: number;
  readonly to?: number;
}

export interface AssistantMessageFile {
  readonly id: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
}

/** What a turn that failed left behind. */
export interface AssistantTurnFailure {
  readonly detail: string;
  readonly writesVerified: number;
  readonly writesPending: number;
  /** The message only tells of the failure. */
  readonly notice: boolean;
  readonly turnId?: string;
  readonly draftId?: string;
  readonly writes?: readonly {
    readonly action: string;
    readonly target: string;
    readonly status: 'verified' | 'pending';
  }[];
}

export const ASSISTANT_FAILURE_NOTICE_PROVIDER = 'quenvarlis-turn-failure';

export function isAssistantFailureNotice({ failure, provider }: AssistantMessage): boolean {
  return failure?.notice === true || provider === ASSISTANT_FAILURE_NOTICE_PROVIDER;
}

/** Without notices of failures, which are for the person alone. */
export function modelVisibleMessages(messages: readonly AssistantMessage[]): AssistantMessage[] {
  return messages.filter((message) => !isAssistantFailureNotice(message));
}

export function newAssistantId(prefix: string): string {
  return `${prefix}-${randomId()}`;
}

export function createAssistantState(noteId: string, account = getAssistantStorageUserId()): AssistantState {
  const session = newSession();
  return {
    noteId,
    account,
    open: false,
    engine: 'normal',
    sessions: [session],
    activeSessionId: session.id,
    summaryExhausted: false,
  };
}

function newSession(memory = ''): AssistantSession {
  return {
    id: newAssistantId('debate-session'),
    title: localMinute(),
    createdAt: Date.now(),
    memory: memory.trim(),
    memoryDepth: 0,
    messages: [],
    overflowed: false,
  };
}

/** "2026-01-05 09:07" */
export function localMinute(date = new Date()): string {
  const two = (part: number) => String(part).padStart(2, '0');
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');
  return `${day} ${two(date.getHours())}:${two(date.getMinutes())}`;
}

type NewMessage = Pick<AssistantMessage, 'role' | 'speaker' | 'provider' | 'text'> &
  Partial<Omit<AssistantMessage, 'id' | 'createdAt' | 'incomplete' | 'toolCallsRaw'>> & {
    readonly incomplete?: IncompleteReason | undefined;
  };

export function createAssistantMessage(input: NewMessage): AssistantMessage {
  const { role, speaker, provider, text, visible } = input;
  const { model, context, files, quotes, incomplete, continuedFrom, failure, turn } = input;
  return {
    id: newAssistantId('debate-msg'),
    role,
    speaker,
    provider,
    text: text.trim(),
    ...(model !== undefined && { model }),
    createdAt: Date.now(),
    visible: visible !== false,
    ...(context && { context }),
    ...(files?.length && { files }),
    ...(quotes?.length && { quotes }),
    ...(incomplete && { incomplete: { reason: incomplete } }),
    ...(continuedFrom && { continuedFrom }),
    ...(failure && { failure }),
    ...(turn && { turn }),
  };
}

// Sessions

/** Makes sure that the active session exists, if need be with a new one. */
export function ensureActiveSession(state: AssistantState): AssistantState {
  if (state.sessions.some(({ id }) => id === state.activeSessionId)) return state;
  const [first = newSession()] = state.sessions;
  return { ...state, sessions: state.sessions.length > 0 ? state.sessions : [first], activeSessionId: first.id };
}

export function getActiveSession({ sessions, activeSessionId }: AssistantState): AssistantSession {
  return sessions.find(({ id }) => id === activeSessionId) ?? sessions[0] ?? newSession();
}

export function changeSession(
  state: AssistantState,
  sessionId: string,
  change: (session: AssistantSession) => AssistantSession,
): AssistantState {
  const before = state.sessions.find(({ id }) => id === sessionId);
  const after = before && change(before);
  if (after === before) return state;
  return { ...state, sessions: state.sessions.map((session) => (session === before && after ? after : session)) };
}

/** An empty session isn't left for another one. */
export function createNewSession(state: AssistantState, memory = ''): AssistantState {
  const active = getActiveSession(state);
  const isEmpty = active.messages.length === 0 && active.memory.trim() === '' && !active.runtimeSessionId;
  if (isEmpty && memory.trim() === '') return state;
  const session = newSession(memory);
  return { ...state, sessions: [...state.sessions, session], activeSessionId: session.id };
}

export function switchSession(state: AssistantState, sessionId: string): AssistantState {
  const isThere = state.sessions.some(({ id }) => id === sessionId);
  return isThere && sessionId !== state.activeSessionId ? { ...state, activeSessionId: sessionId } : state;
}

export function clearSessionMessages(state: AssistantState): AssistantState {
  const active = getActiveSession(state);
  const { messages, runtimeSessionId: _, clears = 0, ...session } = active;
  const cleared = changeSession(state, active.id, () => ({
    ...session,
    messages: [],
    memory: '',
    memoryDepth: 0,
    overflowed: false,
    clears: clears + 1,
  }));
  return withDeleted(
    cleared,
    messages.map((message) => message.id),
  );
}

export function setActiveRuntimeSessionId(state: AssistantState, runtimeSessionId: string): AssistantState {
  const known = runtimeSessionId.trim();
  const { id } = getActiveSession(state);
  return changeSession(state, id, (session) =>
    known === '' || session.runtimeSessionId === known ? session : { ...session, runtimeSessionId: known },
  );
}

// Messages

interface MessageChanges extends Partial<Pick<AssistantMessage, 'text' | 'provider' | 'model' | 'failure' | 'turn'>> {
  /** An empty list takes them away. */
  readonly files?: readonly AssistantMessageFile[];
  readonly incomplete?: IncompleteReason | undefined;
}

/** Null when the session doesn't have the message any more. */
export function updateAssistantMessage(
  state: AssistantState,
  sessionId: string,
  messageId: string,
  { text, provider, model, files, incomplete, failure, turn }: MessageChanges,
): AssistantState | null {
  return changeMessage(state, sessionId, messageId, ({ files: before, ...message }) => ({
    ...message,
    ...((files ?? before)?.length && { files: files ?? before }),
    ...(text !== undefined && { text }),
    ...(provider && { provider }),
    ...(model !== undefined && { model }),
    ...(incomplete && { incomplete: { reason: incomplete } }),
    ...(failure && { failure }),
    ...(turn && { turn }),
  }));
}

/** Takes the mark of an unfinished reply away after it was continued. */
export function clearMessageIncomplete(state: AssistantState, sessionId: string, messageId: string): AssistantState {
  const whole = (message: AssistantMessage): AssistantMessage => {
    const { incomplete: _, ...rest } = message;
    return rest;
  };
  const isMarked = state.sessions.some(
    ({ id, messages }) => id === sessionId && messages.some((one) => one.id === messageId && one.incomplete),
  );
  return (isMarked && changeMessage(state, sessionId, messageId, whole)) || state;
}

function changeMessage(
  state: AssistantState,
  sessionId: string,
  messageId: string,
  change: (message: AssistantMessage) => AssistantMessage,
): AssistantState | null {
  const changed = changeSession(state, sessionId, (session) =>
    session.messages.some(({ id }) => id === messageId)
      ? { ...session, messages: session.messages.map((one) => (one.id === messageId ? change(one) : one)) }
      : session,
  );
  return changed === state ? null : changed;
}

export function deleteMessage(
  state: AssistantState,
  messageId: string,
  sessionId = state.activeSessionId,
): AssistantState {
  const message = state.sessions.find(({ id }) => id === sessionId)?.messages.find(({ id }) => id === messageId);
  if (!message) return state;
  const left = changeSession(state, sessionId, (session) => ({
    ...session,
    messages: session.messages.filter((other) => other !== message),
  }));
  const lines = historyTranscript(modelVisibleMessages([message])).split('\n');
  return { ...withDeleted(left, [messageId]), forgotten: joinedIds(state.forgotten, lines.map(hashText36)) };
}

const MOST_DELETED = 1_000;

function withDeleted(state: AssistantState, ids: readonly string[]): AssistantState {
  if (ids.length === 0) return state;
  return { ...state, deleted: joinedIds(state.deleted, ids, MOST_DELETED) };
}

/** The latest ones, each once. */
export function joinedIds(
  older: readonly string[] | undefined,
  newer: readonly string[] | undefined,
  most = MOST_DELETED,
): readonly string[] {
  return [...new Set([...(older ?? []), ...(newer ?? [])])].slice(-most);
}

/** The files of the latest request without an answer, for the panel: a turn that failed keeps them for the next one. */
export function unansweredRequestFileIds(
  messages: readonly AssistantMessage[],
  beforeMessageId?: string,
): readonly string[] {
  const end = messages.findIndex(({ id }) => id === beforeMessageId);
  const earlier = end < 0 ? messages : messages.slice(0, end);
  const last = earlier.findLast((message) =>
    message.role === 'assistant' ? isAnswer(message) : message.role === 'user' && !message.continuedFrom,
  );
  return last?.role === 'user' ? (last.files ?? []).map(({ id }) => id) : [];
}

function isAnswer(message: AssistantMessage): boolean {
  const { files, turn, text, incomplete } = message;
  const isSaid = text.trim() !== '' && !incomplete && !isAssistantFailureNotice(message);
  return Boolean(files?.length) || Boolean(turn?.approvals.length) || isSaid;
}
