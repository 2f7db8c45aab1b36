/**
 * The conversation of the note that is open, as every window and device of the person has it in the end:
 *
 *   opened ── from this device, and then with what the cloud has
 *     ├── something is said, taken away or decided ──▶ stored here at once ──▶ sent to the cloud, after what came in from there
 *     └── a reply comes in ──▶ its text is stored with each piece ──▶ it ends, and becomes a message
 *
 * A reply goes on when another note is opened or the note gets another id. With a change of account it ends as far as it has come.
 */
import { create } from 'zustand';
import { followAccount } from '@/foundation/account/account-action';
import { beforeAccountChange, registerAccountSteps } from '@/foundation/account/account-session';
import { reportError } from '@/foundation/failures/report-error';
import { onDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { registerFilesMessages } from '../../attachments/generated-files';
import {
  type AssistantMessage,
  type AssistantSession,
  type AssistantState,
  createAssistantMessage,
  deleteMessage,
  getActiveSession,
  newAssistantId,
} from './assistant-state';
import { loadAssistantState, recoverAssistantState, saveAssistantState } from './assistant-storage';
import { type ComingReply, endedReply } from './coming-reply';
import {
  applyLiveReplyFloor,
  clearAssistantLiveReplyFloor,
  followComingReply,
  readLiveReplyFloors,
  recoverLiveReplyFloor,
  withReply,
} from './live-reply-floor';
import { mergeAssistantStates } from './merge-states';
import { followNote } from './note-renames';
import { holdReplyLock, replyUnlocked } from './reply-locks';
import { reserveAssistantSaveBack } from './save-back';
import { appendMessagesToSession } from './session-memory';
import { reportingFailure, reportStorageFailure } from './storage-failures';
import { storageKey } from './storage-keys';
import { assistantStateText, parseAssistantState } from './stored-state';
import {
  loadAssistantSyncGuard,
  recordAssistantMessageTombstone,
  recordAssistantPendingPartial,
  saveAssistantSyncGuard,
} from './sync-guard';

/** Null while no note is open. */
export const useNoteChat = create<{ readonly state: AssistantState | null }>(() => ({ state: null }));

const openState = () => useNoteChat.getState().state;

export function openNoteChat(noteId: string | null): void {
  if ((noteId ?? '') === (openState()?.noteId ?? '')) return;
  useNoteChat.setState({ state: noteId ? loadAssistantState(noteId) : null });
  if (noteId) void recover(noteId).then(() => syncNoteChat(noteId));
}

/** Shows what the end of the browser has cost local storage. */
async function recover(noteId: string): Promise<void> {
  const isOurs = followAccount();
  const lost = await recoverAssistantState(noteId);
  if (lost && isOurs()) keep(lost);
  await recoverLiveReplyFloor(noteId);
  if (isOurs()) addCutReplies(noteId);
}

/** Replies of which this window waits for the end. */
const awaited = new Set<string>();

/** Puts replies into the conversation that windows have left unfinished. While one still comes in, its window does it. */
function addCutReplies(noteId: string): void {
  const floors = reportingFailure('assistant.liveFloor.load', () => readLiveReplyFloors(noteId)) ?? [];
  for (const { messageId } of floors) void addCutReply(noteId, messageId);
}

async function addCutReply(noteId: string, id: string): Promise<void> {
  if (awaited.has(id) || [...replies].some(({ messageId }) => messageId === id)) return;
  const isOurs = followAccount();
  const { note, stop } = followNote(noteId);
  awaited.add(id);
  await replyUnlocked(id);
  awaited.delete(id);
  stop();
  if (!isOurs()) return;
  // Its window may have ended it, and the browser tells of that in its own time.
  if (openState()?.noteId === note.noteId) useNoteChat.setState({ state: loadAssistantState(note.noteId) });
  const before = stateOf(note.noteId);
  const known = messageOf(before, id);
  const found = applyLiveReplyFloor(before, id);
  if (found === before) {
    // All of it stands there.
    if (known?.turn) clearAssistantLiveReplyFloor(note.noteId, id);
    return;
  }
  const reply = messageOf(found, id);
  // The cloud has the shorter part that was there before.
  if (known && reply) recordAssistantPendingPartial(note.noteId, id, reply.text, reply.incomplete?.reason);
  changeNoteChat(note.noteId, () => found);
}

const messageOf = ({ sessions }: AssistantState, messageId: string) =>
  sessions.flatMap(({ messages }) => messages).find(({ id }) => id === messageId);

const stateOf = (noteId: string) => {
  const state = openState();
  return state?.noteId === noteId ? state : loadAssistantState(noteId);
};

/** Stores the changed conversation and shows it. What this device has no room for stays on the screen, and goes to the cloud. */
function keep(state: AssistantState): void {
  let kept = state;
  try {
    kept = saveAssistantState(state);
  } catch (failure) {
    reportStorageFailure('assistant.saveState', failure);
  }
  if (openState()?.noteId === state.noteId) useNoteChat.setState({ state: kept });
}

export function changeNoteChat(noteId: string, change: (state: AssistantState) => AssistantState): void {
  const before = stateOf(noteId);
  const after = change(before);
  if (after === before) return;
  keep(after);
  void syncNoteChat(noteId);
}

export function deleteNoteMessage(noteId: string, messageId: string): void {
  recordAssistantMessageTombstone(noteId, messageId);
  changeNoteChat(noteId, (state) => deleteMessage(state, messageId));
}

// Replies

const replies = new Set<ComingReply>();

/**
 * Begins a reply in the session that is active now. If its request is taken away meanwhile, in any window, the reply
 * goes, too.
 */
export function beginNoteReply(noteId: string, speaker: string, requestId?: string): ComingReply {
  const { note, stop } = followNote(noteId);
  const sessionId = getActiveSession(stateOf(noteId)).id;
  const messageId = newAssistantId('debate-msg');
  const letGo = holdReplyLock(messageId);
  const coming = followComingReply(() => note.noteId, { sessionId, messageId, speaker });
  /** The cloud may have a shorter part of it. */
  const put = (message: AssistantMessage | undefined) => {
    const isUnasked = requestId !== undefined && stateOf(note.noteId).deleted?.includes(requestId);
    if (!message || isUnasked) return;
    recordAssistantPendingPartial(note.noteId, messageId, message.text, message.incomplete?.reason);
    changeNoteChat(note.noteId, (state) => withReply(state, sessionId, message));
  };
  const reply: ComingReply = {
    messageId,
    tell(text, turn) {
      if (replies.has(reply)) coming.tell(text, turn);
    },
    share() {
      if (replies.has(reply)) put(coming.message());
    },
    end({ text = coming.text(), ...ending }) {
      if (!replies.delete(reply)) return;
      stop();
      clearAssistantLiveReplyFloor(note.noteId, messageId);
      put(endedReply(messageId, speaker, { text, ...ending }));
      letGo();
    },
  };
  replies.add(reply);
  return reply;
}

/** Of a turn that ended before its answer. */
registerFilesMessages(({ noteId, sessionId, speaker, text, files }) => {
  const message = createAssistantMessage({ role: 'assistant', speaker, provider: 'internal', text, files });
  changeNoteChat(noteId, (state) => appendMessagesToSession(state, sessionId ?? state.activeSessionId, [message]));
  return message.id;
});

// The copy that the cloud, or the vault's device, has

/** By note. `again` is set by a change that came while it ran. */
const syncing = new Map<string, { again: boolean; done: Promise<void> }>();
/** Others may write at the same time. */
const MOST_ROUNDS = 5;

/** Puts both copies together until the other one holds all that this device has. What fails is left for the next time. */
export function syncNoteChat(noteId: string): Promise<void> {
  const running = syncing.get(noteId);
  if (running) {
    running.again = true;
    return running.done;
  }
  const run = { again: false, done: Promise.resolve() };
  syncing.set(noteId, run);
  run.done = exchangeAll(noteId, run);
  return run.done;
}

async function exchangeAll(noteId: string, run: { again: boolean }): Promise<void> {
  const isOurs = followAccount();
  const { note, stop } = followNote(noteId);
  try {
    for (let round = 1; round <= MOST_ROUNDS && isOurs(); round += 1) {
      run.again = false;
      const isSame = await exchange(note, isOurs);
      if (isSame && !run.again) break;
    }
  } catch (failure) {
    if (isOurs()) reportError('assistant.syncState', failure);
  }
  stop();
  syncing.delete(noteId);
  // The next account has opened a note of the same name meanwhile.
  if (run.again && !isOurs()) await syncNoteChat(noteId);
}

/** True when there was nothing to send. */
async function exchange(note: { readonly noteId: string }, isOurs: () => boolean): Promise<boolean> {
  const { state_json: stored, persisted } = await documentsBackend.getDebateState(note.noteId);
  if (!isOurs()) return true;
  const { noteId } = note;
  const local = stateOf(noteId);
  const isEmpty = local.sessions.every(({ messages, memory }) => messages.length === 0 && memory === '');
  if (!persisted && isEmpty) return true;
  const incoming = parseAssistantState(stored, noteId, local.account);
  const { state, guard, saveBackCandidates } = persisted
    ? mergeAssistantStates(local, incoming, loadAssistantSyncGuard(noteId))
    : { state: local, guard: loadAssistantSyncGuard(noteId), saveBackCandidates: [] };
  saveAssistantSyncGuard(noteId, guard);
  const merged = withOwnPlace(state, local);
  const text = assistantStateText(merged);
  if (text !== assistantStateText(local)) keep(merged);
  // As the other copy was read: the same fields may stand in another order.
  const read = parseAssistantState(JSON.parse(text), noteId, local.account);
  if (persisted && assistantStateText(read) === assistantStateText(withOwnPlace(incoming, merged))) return true;
  const settle = reserveAssistantSaveBack(noteId, saveBackCandidates);
  if (!settle) return true;
  try {
    await documentsBackend.upsertDebateState(noteId, { state_json: JSON.parse(text) });
    settle(true);
  } catch (failure) {
    settle(false);
    throw failure;
  }
  return false;
}

/** Keeps this device's own session and engine in use after chats were merged. */
function withOwnPlace(merged: AssistantState, own: AssistantState): AssistantState {
  const state = { ...merged, sessions: merged.sessions.map((session) => withOwnRuntime(session, own)) };
  const active = getActiveSession(own);
  const isThere = state.sessions.some(({ id }) => id === active.id);
  if (!isThere && own.sessions.length === 1) return state;
  return {
    ...state,
    open: own.open,
    engine: own.engine,
    activeSessionId: active.id,
    sessions: isThere ? state.sessions : [...state.sessions, active],
  };
}

/** An engine of the person's own goes on with a conversation on the device on which it has it. */
function withOwnRuntime(session: AssistantSession, { sessions }: AssistantState): AssistantSession {
  const { runtimeSessionId, clears } = sessions.find(({ id }) => id === session.id) ?? {};
  return runtimeSessionId && clears === session.clears ? { ...session, runtimeSessionId } : session;
}

// What happens around it

beforeAccountChange(() => {
  for (const reply of replies) reply.end({ incomplete: { reason: 'cancelled' } });
});
registerAccountSteps({ reset: () => useNoteChat.setState({ state: null }) });

onDocumentIdAlias((oldId, newId) => {
  const state = openState();
  if (state?.noteId === oldId) useNoteChat.setState({ state: { ...state, noteId: newId } });
});

if (typeof window !== 'undefined') {
  window.addEventListener('storage', ({ key }) => {
    const state = openState();
    if (state && key === storageKey(state.noteId)) useNoteChat.setState({ state: loadAssistantState(state.noteId) });
  });
  // Another device may have gone on with it.
  window.addEventListener('focus', () => {
    const state = openState();
    if (!state) return;
    addCutReplies(state.noteId);
    void syncNoteChat(state.noteId);
  });
}
