/**
 * What has come of a reply so far, stored apart from its conversation, because it is written many times a second. Several windows may
 * answer in one conversation: the floor that was written last carries the others with it.
 *
 *   no floor ── text comes in ──▶ floor ── the conversation is saved with the same text, or the reply is given up ──▶ no floor
 *                                   └──── the window ends ──▶ who opens the note next puts the text into the conversation
 */
import { fieldsOf, listOf, parseRecord, textOrNull } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';
import { translateNow } from '../../translate';
import { readMessageTurn } from '../turn-record/expand-turn-record';
import { endTurnRecord } from '../turn-record/record-turn';
import type { TurnRecord } from '../turn-record/turn-record';
import {
  type AssistantMessage,
  type AssistantState,
  isAssistantFailureNotice,
  updateAssistantMessage,
} from './assistant-state';
import { endedReply, failureNotice } from './coming-reply';
import { copyForCrash, readCrashCopy } from './crash-copies';
import { appendMessagesToSession, shortId } from './session-memory';
import { reportingFailure, setDamagedAside } from './storage-failures';
import { liveReplyFloorKey } from './storage-keys';
import { withCompactTurns } from './stored-state';
import { loadAssistantSyncGuard } from './sync-guard';

interface AssistantLiveReplyFloor {
  readonly sessionId: string;
  readonly messageId: string;
  /** Everything so far. */
  readonly text: string;
  readonly speaker: string;
  readonly provider: string;
  /** What was done for it so far. */
  readonly turn?: TurnRecord | undefined;
}

/** Throws when storage refuses it. */
export function saveAssistantLiveReplyFloor(noteId: string, floor: AssistantLiveReplyFloor): void {
  if (noteId === '') return;
  const others = withoutReply(readLiveReplyFloors(noteId), floor.messageId);
  writeFloors(noteId, hasCome(floor) ? [floor, ...others] : others);
}

/** Keeps a reply while it comes in, each text and each step once. `place` gives the id of its note, which may change meanwhile. */
export function followComingReply(
  place: () => string,
  reply: Pick<AssistantLiveReplyFloor, 'sessionId' | 'messageId' | 'speaker'>,
) {
  let told: Pick<AssistantLiveReplyFloor, 'text' | 'turn'> = { text: '' };
  return {
    text: () => told.text,
    /** The message as it would be if nothing more came. */
    message: () => cutReply({ ...reply, ...told, provider: 'internal' }, 'error', 'assistant.turnUnderway'),
    tell(text: string, turn?: TurnRecord) {
      if (text === told.text && turn === told.turn) return;
      told = { text, turn };
      reportingFailure('assistant.liveFloor.save', () =>
        saveAssistantLiveReplyFloor(place(), { ...reply, ...told, provider: 'internal' }),
      );
    },
  };
}

/** Whether something was said or done. */
const hasCome = ({ text, turn }: AssistantLiveReplyFloor) => text.trim() !== '' || (turn?.actions.length ?? 0) > 0;

/** Forgets the kept text of one reply. */
export function clearAssistantLiveReplyFloor(noteId: string, messageId: string): void {
  if (noteId === '') return;
  reportingFailure('assistant.liveFloor.clear', () => {
    const floors = readLiveReplyFloors(noteId);
    const left = withoutReply(floors, messageId);
    if (left.length < floors.length) writeFloors(noteId, left);
  });
}

const withoutReply = (floors: readonly AssistantLiveReplyFloor[], id: string) =>
  floors.filter(({ messageId }) => messageId !== id);

/** More than come in at once. A reply whose conversation is gone would stay for ever. */
const MOST_FLOORS = 8;

function writeFloors(noteId: string, [latest, ...others]: readonly AssistantLiveReplyFloor[]): void {
  const key = liveReplyFloorKey(noteId);
  if (!latest) {
    copyForCrash(key, null);
    return localStorage.removeItem(key);
  }
  const kept = others.slice(0, MOST_FLOORS - 1);
  const text = JSON.stringify(kept.length > 0 ? { ...latest, others: kept } : latest, withCompactTurns);
  copyForCrash(key, text);
  localStorage.setItem(key, text);
}

/** Puts back what local storage has lost with the browser. */
export async function recoverLiveReplyFloor(noteId: string): Promise<void> {
  const key = liveReplyFloorKey(noteId);
  const copy = await readCrashCopy(key);
  // The next account may have signed in meanwhile.
  if (copy === null || key !== liveReplyFloorKey(noteId)) return;
  const stored = readLiveReplyFloors(noteId);
  const isStored = ({ messageId, text }: AssistantLiveReplyFloor) =>
    stored.some((floor) => floor.messageId === messageId && floor.text.length >= text.length);
  const lost = floorsFrom(parseRecord(copy)).filter((floor) => !isStored(floor));
  for (const floor of lost) saveAssistantLiveReplyFloor(noteId, floor);
}

/** The one that was written last comes first. */
export function readLiveReplyFloors(noteId: string): readonly AssistantLiveReplyFloor[] {
  const key = liveReplyFloorKey(noteId);
  const stored = localStorage.getItem(key);
  if (stored === null) return [];
  try {
    const value: unknown = JSON.parse(stored);
    if (value === null) throw new Error('The stored reply is empty.');
    return floorsFrom(value);
  } catch (failure) {
    tryStorage(() => setDamagedAside(key, stored));
    localStorage.removeItem(key);
    reportError('assistant.liveFloor.parse', failure);
    return [];
  }
}

const floorsFrom = (value: unknown) => [value, ...listOf(fieldsOf(value)['others'])].flatMap(floorFrom);

function floorFrom(value: unknown): readonly AssistantLiveReplyFloor[] {
  const { sessionId, messageId, text, speaker, provider, turn: stored } = fieldsOf(value);
  if (typeof sessionId !== 'string' || typeof messageId !== 'string' || typeof text !== 'string') return [];
  const turn = readMessageTurn(stored);
  const from = { speaker: textOrNull(speaker) ?? '', provider: textOrNull(provider) ?? 'internal' };
  return [{ sessionId, messageId, text, ...from, ...(turn && { turn }) }];
}

/** The message that is left of a reply whose window ended. */
export function cutReply(
  { messageId, speaker, text, provider, turn: begun }: AssistantLiveReplyFloor,
  reason: NonNullable<AssistantMessage['incomplete']>['reason'] = 'error',
  /** In place of an answer. */
  instead: 'assistant.turnCut' | 'assistant.turnUnderway' = 'assistant.turnCut',
): AssistantMessage | undefined {
  // What waited for the person may have been done just before: its card went with the window.
  const left = begun?.actions.map((action) => ({
    ...action,
    phase: action.phase === 'awaiting' ? 'running' : action.phase,
  }));
  const turn = begun && left && endTurnRecord({ ...begun, actions: left }, 'error');
  const notice = text.trim() === '' && turn && failureNotice(translateNow(instead), turn);
  return endedReply(messageId, speaker, { text, provider, turn, ...notice, incomplete: { reason } });
}

/** Whether more has come of a reply than its unfinished message in the conversation tells. */
export function hasMore({ text, turn }: AssistantLiveReplyFloor, message: AssistantMessage): boolean {
  const { incomplete, turn: known } = message;
  if (!incomplete || !turn || !known) return false;
  const said = isAssistantFailureNotice(message) ? '' : message.text;
  const isNewer = turn.actions.length > known.actions.length || turn.updatedAt > known.updatedAt;
  return isNewer || text.trim().length > said.length;
}

/** Puts back what a window that ended had shown of a reply, marked as unfinished. */
export function applyLiveReplyFloor(state: AssistantState, replyId: string): AssistantState {
  const floors = reportingFailure('assistant.liveFloor.load', () => readLiveReplyFloors(state.noteId));
  const floor = floors?.find((one) => one.messageId === replyId);
  if (!floor) return state;
  const { sessionId, messageId, text } = floor;
  const session = state.sessions.find(({ id }) => id === sessionId);
  if (!session) return state;
  const { pending, tombstones } = loadAssistantSyncGuard(state.noteId);
  const incomplete = pending[messageId]?.reason ?? 'error';
  const message = session.messages.find(({ id }) => id === messageId);
  const isBehind = message !== undefined && hasMore(floor, message);
  if (message && !isBehind) {
    const isSettled =
      text.trim() === '' || message.turn || message.incomplete || message.failure || message.text === text;
    return (!isSettled && updateAssistantMessage(state, sessionId, messageId, { text, incomplete })) || state;
  }
  const isGone = tombstones.includes(messageId) || state.deleted?.includes(messageId);
  if (isGone || session.condensed?.includes(shortId({ id: messageId }))) return state;
  const reply = cutReply(floor, incomplete);
  return reply ? withReply(state, sessionId, reply) : state;
}

/** A part of it may stand in the conversation already. */
export function withReply(state: AssistantState, sessionId: string, reply: AssistantMessage): AssistantState {
  const put = (message: AssistantMessage) =>
    message.id === reply.id ? { ...reply, createdAt: message.createdAt } : message;
  const isThere = state.sessions.some(({ messages }) => messages.some(({ id }) => id === reply.id));
  if (!isThere) return appendMessagesToSession(state, sessionId, [reply]);
  const sessions = state.sessions.map((session) => ({ ...session, messages: session.messages.map(put) }));
  return { ...state, sessions };
}

/** To be called once a conversation is saved whole: the text stands there now. */
export function releaseLiveReplyFloor(state: AssistantState): void {
  reportingFailure('assistant.liveFloor.release', () => {
    for (const floor of readLiveReplyFloors(state.noteId)) {
      const { sessionId, messageId, text } = floor;
      const session = state.sessions.find(({ id }) => id === sessionId);
      const message = session?.messages.find(({ id }) => id === messageId);
      if (message && !hasMore(floor, message) && (text.trim() === '' || message.text === text))
        clearAssistantLiveReplyFloor(state.noteId, messageId);
    }
  });
}
