/**
 * Long conversations cost no more than short ones: the oldest messages of a session are condensed into its memory. What no longer
 * fits there leaves its figures and names behind.
 */
import { extractKeptFacts, keptFactsLine, splitKeptFacts } from '../history/kept-facts';
import { buildHistoryText, HISTORY_DEFAULT_CHARS } from '../history/assistant-context-window';
import { historyTranscript } from '../history/condense-reply';
import { unfinishedWorkText, workingMemoryText } from '../working-memory';
import {
  type AssistantMessage,
  type AssistantSession,
  type AssistantState,
  changeSession,
  createNewSession,
  ensureActiveSession,
  getActiveSession,
  joinedIds,
  modelVisibleMessages,
} from './assistant-state';

const MOST_MESSAGES = 64;
const CONDENSED_AT_ONCE = 24;
const MEMORY_CHARS = 9_000;
const DEEPEST = 5;
const FACTS_CHARS = 2_000;
const FIRST_LINES = 6;
const LAST_LINES = 10;

// New messages

export function appendMessages(state: AssistantState, messages: readonly AssistantMessage[]): AssistantState {
  return appendMessagesToSession(state, state.activeSessionId, messages);
}

/** Adds messages to the session, or to the active one when it doesn't exist. */
export function appendMessagesToSession(
  state: AssistantState,
  sessionId: string,
  messages: readonly AssistantMessage[],
): AssistantState {
  if (messages.length === 0) return state;
  const isThere = state.sessions.some(({ id }) => id === sessionId);
  const target = isThere ? sessionId : getActiveSession(state).id;
  const appended = changeSession(state, target, (session) => {
    const all = [...session.messages, ...messages];
    const grown = { ...session, messages: all };
    return all.length > MOST_MESSAGES ? condenseOldest(grown, CONDENSED_AT_ONCE) : grown;
  });
  return ensureActiveSession(appended);
}

export function compactSessionNow(session: AssistantSession, keep = 8): AssistantSession {
  const { length } = session.messages;
  return length > keep ? condenseOldest(session, length - keep) : session;
}

export function compactActiveSessionNow(state: AssistantState, keep = 8): AssistantState {
  return changeSession(state, getActiveSession(state).id, (session) => compactSessionNow(session, keep));
}

// Condensing

export const MOST_CONDENSED = 500;

/** The end of its id, which tells it from the others of its conversation. */
export const shortId = ({ id }: Pick<AssistantMessage, 'id'>) => id.slice(-10);

function condenseOldest(session: AssistantSession, count: number): AssistantSession {
  const older = session.messages.slice(0, count);
  return {
    ...session,
    ...condenseIntoMemory(session, older),
    messages: session.messages.slice(count),
    condensed: joinedIds(session.condensed, older.map(shortId), MOST_CONDENSED),
  };
}

type Memory = Pick<AssistantSession, 'memory' | 'memoryDepth' | 'overflowed'>;

export function condenseIntoMemory(
  { memory, memoryDepth }: Pick<AssistantSession, 'memory' | 'memoryDepth'>,
  older: readonly AssistantMessage[],
): Memory {
  const { body, facts } = splitKeptFacts(memory);
  const seen = modelVisibleMessages(older);
  const dropped = seen.filter(({ visible }) => visible).map(({ text }) => text);
  let text = linesOf(body, historyTranscript(seen));
  let depth = memoryDepth;
  while (text.length > MEMORY_CHARS && depth < DEEPEST) {
    const squeezed = squeezeMemory(text);
    dropped.push(squeezed.dropped);
    text = squeezed.text;
    depth += 1;
  }
  const newer = extractKeptFacts(dropped, text, FACTS_CHARS);
  return {
    memory: linesOf(text, keptFactsLine(facts, newer, FACTS_CHARS)),
    memoryDepth: depth,
    overflowed: text.length > MEMORY_CHARS && depth >= DEEPEST,
  };
}

function linesOf(...parts: readonly string[]): string {
  return parts.filter((part) => part !== '').join('\n');
}

/** How it began and how it stands now count for more than what lies between. */
function squeezeMemory(text: string): { readonly text: string; readonly dropped: string } {
  if (text.length <= MEMORY_CHARS) return { text, dropped: '' };
  const lines = text.split('\n').filter((line) => line.trim() !== '');
  if (lines.length <= LAST_LINES) {
    const line = text.replace(/\s+/g, ' ').trim();
    return { text: `${line.slice(0, MEMORY_CHARS - 3)}...`, dropped: text };
  }
  // No line stands there twice.
  const first = Math.min(FIRST_LINES, lines.length - LAST_LINES);
  return {
    text: [...lines.slice(0, first), '- ... condensed ...', ...lines.slice(-LAST_LINES)].join('\n'),
    dropped: lines.slice(first, -LAST_LINES).join('\n'),
  };
}

/** Begins a new session once the memory of the active one is full. The old one stays. */
export function rotateSessionIfNeeded(state: AssistantState): {
  readonly state: AssistantState;
  readonly rotated: boolean;
} {
  const { overflowed, memory, messages } = getActiveSession(state);
  if (!overflowed) return { state, rotated: false };
  const said = historyTranscript(modelVisibleMessages(messages));
  const seed = linesOf('Previous chat reached compression limit.', memory.trim(), said);
  return { state: createNewSession({ ...state, summaryExhausted: true }, seed), rotated: true };
}

// What the model is shown

/** The history of a request, and behind it what earlier turns came across. */
export function sessionPromptMemory(
  session: AssistantSession,
  tailItems = 10,
  excludeQuotesOf?: string,
  maxChars = HISTORY_DEFAULT_CHARS,
  wholeRepliesChars?: number,
): string {
  const latest = session.messages.findLast(({ role }) => role === 'assistant');
  const known = [
    workingMemoryText(session.messages.slice(-2 * tailItems).flatMap(({ turn }) => turn ?? [])),
    latest?.incomplete && latest.turn ? unfinishedWorkText(latest.turn) : '',
  ];
  const found = known.filter((part) => part !== '').join('\n\n');
  const { text } = buildHistoryText({
    messages: modelVisibleMessages(session.messages),
    sessionMemory: session.memory,
    tailItems,
    excludeQuotesOf,
    maxChars: found === '' ? maxChars : Math.max(1, maxChars - found.length - 2),
    wholeRepliesChars,
  });
  return [text, found].filter((part) => part !== '').join('\n\n');
}
