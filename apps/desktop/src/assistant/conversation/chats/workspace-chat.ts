/**
 * The chat of the workspace that is open, for conversations that belong to no single note. It lies in the cloud. What has come of a
 * reply is kept on this device until the cloud has it.
 */
import { create } from 'zustand';
import { randomId } from '@quenvarlis/api-client';
import { followAccount } from '@/foundation/account/account-action';
import { beforeAccountChange, registerAccountSteps } from '@/foundation/account/account-session';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { type AssistantMessage, newAssistantId } from '../note-chat/assistant-state';
import {
  clearAssistantLiveReplyFloor,
  cutReply,
  followComingReply,
  hasMore,
  readLiveReplyFloors,
  recoverLiveReplyFloor,
} from '../note-chat/live-reply-floor';
import { type ComingReply, endedReply } from '../note-chat/coming-reply';
import { holdReplyLock, isReplyLocked } from '../note-chat/reply-locks';
import { reportingFailure } from '../note-chat/storage-failures';
import { liveReplyFloorKey } from '../note-chat/storage-keys';
import { useSpacesStore } from '../spaces-store';
import { assistantChatsBackend } from './assistant-chats-backend';
import type { AssistantChat } from './chat-records';

export const useWorkspaceChat = create<{ readonly chat: AssistantChat | null }>(() => ({ chat: null }));

let wanted: string | null = null;

export async function openWorkspaceChat(chatId: string | null): Promise<void> {
  wanted = chatId;
  const isOurs = followAccount();
  if (chatId === null) return useWorkspaceChat.setState({ chat: null });
  const { chat: shown } = useWorkspaceChat.getState();
  const chat = await assistantChatsBackend.getChat(chatId);
  if (!isOurs() || wanted !== chatId) return;
  // Something was said or decided in it meanwhile.
  if (shown?.id === chatId && useWorkspaceChat.getState().chat !== shown) return openWorkspaceChat(chatId);
  const unsent = shown?.id === chatId ? unsentMessages(chat, shown) : [];
  const messages = withMessages(chat.messages, unsent).toSorted((a, b) => a.createdAt - b.createdAt);
  useWorkspaceChat.setState({ chat: unsent.length > 0 ? { ...chat, messages } : chat });
  if (unsent.length > 0) await assistantChatsBackend.saveChat(chatId, { messages: unsent });
  if (!(await isReplying(chatId))) await addCutReplies(chatId);
}

/** The line may have been cut when they were said. */
function unsentMessages(chat: AssistantChat, shown: AssistantChat): readonly AssistantMessage[] {
  const sent = new Map(chat.messages.map((message) => [message.id, message]));
  return shown.messages.filter(({ id, incomplete }) => {
    const there = sent.get(id);
    // The cloud may have a part of a reply.
    return !there || (there.incomplete !== undefined && !incomplete);
  });
}

const floorOf = (chatId: string) => `chat:${chatId}`;

/** Windows ended while these replies came in. */
async function addCutReplies(chatId: string): Promise<void> {
  await recoverLiveReplyFloor(floorOf(chatId));
  const floors = reportingFailure('assistant.liveFloor.load', () => readLiveReplyFloors(floorOf(chatId))) ?? [];
  for (const floor of floors) {
    const reply = cutReply(floor);
    const known = useWorkspaceChat.getState().chat?.messages.find(({ id }) => id === floor.messageId);
    if (reply && (!known || hasMore(floor, known))) await addToChat(chatId, reply);
    clearAssistantLiveReplyFloor(floorOf(chatId), floor.messageId);
  }
}

/** Shows the message at once. What the cloud refuses stays on the screen, and the caller hears of it. It is sent after `before`. */
export async function addToChat(chatId: string, message: AssistantMessage, before?: Promise<unknown>): Promise<void> {
  const { chat } = useWorkspaceChat.getState();
  if (chat?.id === chatId) {
    useWorkspaceChat.setState({ chat: { ...chat, messages: withMessages(chat.messages, [message]) } });
  }
  if (before) {
    const isOurs = followAccount();
    await before;
    // Its copy on this device waits for the account.
    if (!isOurs()) return;
  }
  await assistantChatsBackend.appendMessage(chatId, message);
}

/** A part of a reply may be there already. */
function withMessages(
  messages: readonly AssistantMessage[],
  added: readonly AssistantMessage[],
): readonly AssistantMessage[] {
  const byId = new Map(added.map((message) => [message.id, message]));
  const put = messages.map((message) => byId.get(message.id) ?? message);
  const known = new Set(messages.map(({ id }) => id));
  return [...put, ...added.filter(({ id }) => !known.has(id))];
}

/** Changes a stored message, such as when the person has decided about a reply, and sends it once more. */
export async function changeChatMessage(
  messageId: string,
  change: (message: AssistantMessage) => AssistantMessage,
): Promise<void> {
  const { chat } = useWorkspaceChat.getState();
  const before = chat?.messages.find(({ id }) => id === messageId);
  if (!chat || !before) return;
  const after = change(before);
  const messages = chat.messages.map((message) => (message === before ? after : message));
  useWorkspaceChat.setState({ chat: { ...chat, messages } });
  await assistantChatsBackend.saveChat(chat.id, { messages: [after] });
}

// Replies

interface ChatReply extends ComingReply {
  readonly chatId: string;
}

const replies = new Set<ChatReply>();

/** Whether a reply is being written in the chat, in this window or another one of this browser. */
async function isReplying(chatId: string): Promise<boolean> {
  return [...replies].some((reply) => reply.chatId === chatId) || isReplyLocked(chatId);
}

/** Other devices see that a turn runs, as long as this one says so. */
const BEAT_MS = 30_000;

export function beginChatReply(chatId: string, speaker: string): ComingReply {
  const requestId = randomId();
  const messageId = newAssistantId('debate-msg');
  const tellOthers = (tell: Promise<unknown>) => {
    tell.catch((failure: unknown) => reportError('assistant.chatReply', failure));
  };
  tellOthers(assistantChatsBackend.setGenerating(chatId, true, requestId));
  const beat = setInterval(() => tellOthers(assistantChatsBackend.beatGenerating(chatId, requestId)), BEAT_MS);
  const letGo = holdReplyLock(chatId);
  const coming = followComingReply(() => floorOf(chatId), { sessionId: chatId, messageId, speaker });
  let sharing: Promise<void> | undefined;
  const reply: ChatReply = {
    chatId,
    messageId,
    tell(text, turn) {
      if (replies.has(reply)) coming.tell(text, turn);
    },
    share() {
      const message = replies.has(reply) && coming.message();
      if (!message) return;
      const isOurs = followAccount();
      const send = async () => {
        await sharing;
        if (isOurs()) await assistantChatsBackend.appendMessage(chatId, message);
      };
      // The next part has it, too.
      sharing = send().catch((failure: unknown) => logErrorOnly('assistant.chatReply.share', failure));
    },
    end({ text = coming.text(), ...ending }) {
      if (!replies.delete(reply)) return;
      clearInterval(beat);
      const message = endedReply(messageId, speaker, { text, ...ending });
      const status = ending.incomplete ? 'interrupted' : 'done';
      const sent = message && addToChat(chatId, message, sharing);
      const isOurs = followAccount();
      const settled = Promise.all([sent, assistantChatsBackend.setGenerating(chatId, false, requestId, status)]);
      const kept = settled.then(() => {
        if (!isOurs()) return;
        clearAssistantLiveReplyFloor(floorOf(chatId), messageId);
        useSpacesStore.getState().invalidateChats([chatId]);
      });
      tellOthers(kept.finally(letGo));
    },
  };
  replies.add(reply);
  return reply;
}

beforeAccountChange(() => {
  for (const reply of replies) reply.end({ incomplete: { reason: 'cancelled' } });
});
registerAccountSteps({
  reset() {
    wanted = null;
    useWorkspaceChat.setState({ chat: null });
  },
});

if (typeof window !== 'undefined') {
  const lookAgain = () => {
    // Another chat may be opening.
    if (wanted === null || wanted !== useWorkspaceChat.getState().chat?.id) return;
    openWorkspaceChat(wanted).catch((failure: unknown) => logErrorOnly('assistant.chat.lookAgain', failure));
  };
  // Another device may have gone on with it,
  window.addEventListener('focus', lookAgain);
  // and so may another window, whose reply the cloud has now.
  window.addEventListener('storage', ({ key, newValue }) => {
    const { chat } = useWorkspaceChat.getState();
    if (chat && newValue === null && key === liveReplyFloorKey(floorOf(chat.id))) lookAgain();
  });
}
