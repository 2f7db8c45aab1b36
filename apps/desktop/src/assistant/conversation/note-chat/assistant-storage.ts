/**
 * Keeps the conversation of each note on this device. Several windows write the same one: whoever finds another text there than it
 * knows of puts both together first.
 */
import { parseRecord } from '@/domain/unknown-value';
import { describeError } from '@/foundation/failures/technical-text';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';
import { newerTurnRecord } from '../turn-record/turn-decisions';
import {
  type AssistantMessage,
  type AssistantSession,
  type AssistantState,
  createAssistantState,
} from './assistant-state';
import { copyForCrash, readCrashCopy } from './crash-copies';
import { releaseLiveReplyFloor } from './live-reply-floor';
import { mergeAssistantStates } from './merge-states';
import { isQuotaError, reportFullStorage, setDamagedAside, storageHasRoom } from './storage-failures';
import { getAssistantStorageUserId, storageKey } from './storage-keys';
import { assistantMessageText, assistantStateText, parseAssistantState } from './stored-state';
import { normalizeSyncGuard } from './sync-guard';

/** By key: the text that this window knows of. */
const knownTexts = new Map<string, string>();

export function loadAssistantState(noteId: string): AssistantState {
  const account = getAssistantStorageUserId();
  if (noteId === '') return createAssistantState('', account);
  const key = storageKey(noteId, account);
  // What was said before the first sign-in becomes the account's.
  const stored = localStorage.getItem(key) || localStorage.getItem(storageKey(noteId, null));
  if (stored === null) return createAssistantState(noteId, account);
  try {
    const value: unknown = JSON.parse(stored);
    if (value === null) throw new Error('The stored chat is empty.');
    const state = parseAssistantState(value, noteId, account);
    knownTexts.set(key, stored);
    return state;
  } catch (failure) {
    tryStorage(() => setDamagedAside(key, stored));
    const message = `Note assistant chat was corrupt and could not be parsed; the raw value was backed up. ${describeError(failure)}`;
    reportError('assistant.loadState.parse', failure, { message });
    return createAssistantState(noteId, account);
  }
}

/** Gives what is stored now, with what other windows have added. Whoever goes on with the old state loses nothing of it, either. */
export function saveAssistantState(state: AssistantState): AssistantState {
  if (state.noteId === '') return state;
  const { noteId, account } = state;
  const key = storageKey(noteId, account);
  const stored = localStorage.getItem(key);
  const known = knownTexts.get(key) ?? '';
  const other = stored !== null && stored !== known ? parseRecord(stored) : undefined;
  const parsed = (record: unknown) => parseAssistantState(record, noteId, account);
  const merged = other ? mergeWindows(state, parsed(other), parsed(parseRecord(known))) : state;
  const isWhole = write(key, merged, stored === null && account !== null ? storageKey(noteId, null) : null);
  // The caller may go on with what it had: then both are put together again.
  knownTexts.set(key, assistantStateText(state));
  if (isWhole && account === getAssistantStorageUserId()) releaseLiveReplyFloor(merged);
  return merged;
}

/** The chat of a note from its second copy, when local storage has lost some of it; null when nothing is lost. */
export async function recoverAssistantState(noteId: string): Promise<AssistantState | null> {
  const account = getAssistantStorageUserId();
  const key = storageKey(noteId, account);
  const copy = await readCrashCopy(key);
  const stored = localStorage.getItem(key);
  const value = copy === null || copy === stored ? undefined : parseRecord(copy);
  if (!value || account !== getAssistantStorageUserId()) return null;
  const lost = parseAssistantState(value, noteId, account);
  if (stored === null) return lost;
  // The copy may lack the last words, too. A reply only grows.
  return mergeCopies(loadAssistantState(noteId), lost, (ours, other) =>
    other.text.length > ours.text.length ? other : ours,
  );
}

// Several copies on one device

/**
 * Joins the chat of this window with the stored one. If both have a message, the one that changed since `before`
 * counts.
 */
function mergeWindows(ours: AssistantState, stored: AssistantState, before: AssistantState): AssistantState {
  const known = messagesById(before);
  return mergeCopies(ours, stored, (message, other) =>
    assistantMessageText(message) === assistantMessageText(known.get(message.id)) ? other : message,
  );
}

function mergeCopies(
  ours: AssistantState,
  stored: AssistantState,
  choose: (ours: AssistantMessage, other: AssistantMessage) => AssistantMessage,
): AssistantState {
  const others = messagesById(stored);
  const chosen = new Map<string, AssistantMessage>();
  for (const [id, message] of messagesById(ours)) {
    const other = others.get(id);
    if (!other) continue;
    const turn = newerTurnRecord(message.turn, other.turn);
    chosen.set(id, { ...choose(message, other), ...(turn && { turn }) });
  }
  const settle = (session: AssistantSession) => ({
    ...session,
    messages: session.messages.map((message) => chosen.get(message.id) ?? message),
  });
  const withChosen = (state: AssistantState) => ({ ...state, sessions: state.sessions.map(settle) });
  return mergeAssistantStates(withChosen(stored), withChosen(ours), normalizeSyncGuard(null)).state;
}

function messagesById({ sessions }: AssistantState): Map<string, AssistantMessage> {
  return new Map(sessions.flatMap(({ messages }) => messages.map((message) => [message.id, message])));
}

// Storage that is full

const KEPT_TURNS = [12, 0];

/** False when there was no room for all of it. `taken` is a key from which it moves here. */
function write(key: string, state: AssistantState, taken: string | null): boolean {
  const leaving = taken === null ? null : localStorage.getItem(taken);
  if (taken !== null) localStorage.removeItem(taken);
  try {
    return writeWhatFits(key, state);
  } catch (failure) {
    if (taken !== null && leaving !== null) localStorage.setItem(taken, leaving);
    throw failure;
  }
}

function writeWhatFits(key: string, state: AssistantState): boolean {
  const full = quotaFailure(key, state);
  if (full === undefined) {
    storageHasRoom();
    return true;
  }
  for (const kept of KEPT_TURNS) {
    if (quotaFailure(key, stripTurnRecords(state, kept)) !== undefined) continue;
    const message = `Local storage is full: the chat was saved keeping turn records only on its ${kept} newest replies. ${describeError(full)}`;
    reportFullStorage(full, message);
    return false;
  }
  copyForCrash(key, assistantStateText(state));
  throw full;
}

/** Undefined once it is written. Any other failure is thrown. */
function quotaFailure(key: string, state: AssistantState): unknown {
  const text = assistantStateText(state);
  try {
    localStorage.setItem(key, text);
    copyForCrash(key, text);
    return undefined;
  } catch (failure) {
    if (isQuotaError(failure)) return failure;
    throw failure;
  }
}

function stripTurnRecords(state: AssistantState, keep: number): AssistantState {
  let left = keep;
  const strip = (message: AssistantMessage): AssistantMessage => {
    if (!message.turn && message.toolCallsRaw === undefined) return message;
    left -= 1;
    if (left >= 0) return message;
    const { turn: _, toolCallsRaw: __, ...text } = message;
    return text;
  };
  const newestFirst = <Item>(items: readonly Item[], change: (item: Item) => Item) =>
    items.toReversed().map(change).toReversed();
  const sessions = newestFirst(state.sessions, (session) => ({
    ...session,
    messages: newestFirst(session.messages, strip),
  }));
  return { ...state, sessions };
}
