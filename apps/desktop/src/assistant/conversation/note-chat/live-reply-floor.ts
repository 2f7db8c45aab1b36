/**
 * What has come of a reply so far, stored apart from its conversation, because it is written many times a second:
 *
 *   no floor ── text comes in ──▶ floor ── the conversation is saved with the same text, or the reply is given up ──▶ no floor
 *                                   └──── the window ends ──▶ who opens the note next puts the text into the conversation
 */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';
import { type AssistantState, createAssistantMessage, updateAssistantMessage } from './assistant-state';
import { copyForCrash, readCrashCopy } from './crash-copies';
import { appendMessagesToSession, shortId } from './session-memory';
import { reportingFailure, setDamagedAside } from './storage-failures';
import { liveReplyFloorKey } from './storage-keys';
import { loadAssistantSyncGuard } from './sync-guard';

interface AssistantLiveReplyFloor {
  readonly sessionId: string;
  readonly messageId: string;
  /** Everything so far. */
  readonly text: string;
  readonly speaker: string;
  readonly provider: string;
}

/** Throws when storage refuses it. */
export function saveAssistantLiveReplyFloor(noteId: string, floor: AssistantLiveReplyFloor): void {
  if (noteId === '') return;
  const text = JSON.stringify(floor);
  copyForCrash(liveReplyFloorKey(noteId), text);
  localStorage.setItem(liveReplyFloorKey(noteId), text);
}

export function clearAssistantLiveReplyFloor(noteId: string): void {
  if (noteId === '') return;
  reportingFailure('assistant.liveFloor.clear', () => removeFloor(noteId));
}

function removeFloor(noteId: string): void {
  copyForCrash(liveReplyFloorKey(noteId), null);
  localStorage.removeItem(liveReplyFloorKey(noteId));
}

/** Puts back what local storage has lost with the browser. False when it has lost nothing. */
export async function recoverLiveReplyFloor(noteId: string): Promise<boolean> {
  const key = liveReplyFloorKey(noteId);
  const copy = await readCrashCopy(key);
  const stored = localStorage.getItem(key);
  if (copy === null || (stored?.length ?? 0) >= copy.length) return false;
  localStorage.setItem(key, copy);
  return true;
}

export function readLiveReplyFloor(noteId: string): AssistantLiveReplyFloor | null {
  const key = liveReplyFloorKey(noteId);
  const stored = localStorage.getItem(key);
  if (stored === null) return null;
  try {
    const value: unknown = JSON.parse(stored);
    if (value === null) throw new Error('The stored reply is empty.');
    return floorFrom(value);
  } catch (failure) {
    tryStorage(() => setDamagedAside(key, stored));
    localStorage.removeItem(key);
    reportError('assistant.liveFloor.parse', failure);
    return null;
  }
}

function floorFrom(value: unknown): AssistantLiveReplyFloor | null {
  const { sessionId, messageId, text, speaker, provider } = fieldsOf(value);
  if (typeof sessionId !== 'string' || typeof messageId !== 'string' || typeof text !== 'string') return null;
  return {
    sessionId,
    messageId,
    text,
    speaker: textOrNull(speaker) ?? '',
    provider: textOrNull(provider) ?? 'internal',
  };
}

/** Puts back what a window that ended had shown of a reply, marked as unfinished. */
export function applyLiveReplyFloor(state: AssistantState): AssistantState {
  const floor = reportingFailure('assistant.liveFloor.load', () => readLiveReplyFloor(state.noteId));
  if (!floor || floor.text.trim() === '') return state;
  const { sessionId, messageId, text, speaker, provider } = floor;
  const session = state.sessions.find(({ id }) => id === sessionId);
  if (!session) return state;
  const { pending, tombstones } = loadAssistantSyncGuard(state.noteId);
  const incomplete = pending[messageId]?.reason ?? 'error';
  const message = session.messages.find(({ id }) => id === messageId);
  if (message) {
    const isSettled = message.turn || message.incomplete || message.failure || message.text === text;
    return (!isSettled && updateAssistantMessage(state, sessionId, messageId, { text, incomplete })) || state;
  }
  const isGone = tombstones.includes(messageId) || state.deleted?.includes(messageId);
  if (isGone || session.condensed?.includes(shortId({ id: messageId }))) return state;
  const reply = createAssistantMessage({ role: 'assistant', speaker, provider, text, incomplete });
  return appendMessagesToSession(state, sessionId, [{ ...reply, id: messageId }]);
}

/** To be called once a conversation is saved whole: the text stands there now. */
export function releaseLiveReplyFloor(state: AssistantState): void {
  reportingFailure('assistant.liveFloor.release', () => {
    const floor = readLiveReplyFloor(state.noteId);
    const session = floor && state.sessions.find(({ id }) => id === floor.sessionId);
    const message = session?.messages.find(({ id }) => id === floor?.messageId);
    if (floor && message?.text === floor.text) removeFloor(state.noteId);
  });
}
