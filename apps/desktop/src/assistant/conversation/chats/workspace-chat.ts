/**
 * The chat of the workspace that is open, for conversations that belong to no single note. It lies in the cloud. What has come of a
 * reply is kept on this device until the cloud has it.
 */
import { create } from 'zustand';
import { randomId } from '@quenvarlis/api-client';
import { followAccount } from '@/foundation/account/account-action';
import { beforeAccountChange, registerAccountSteps } from '@/foundation/account/account-session';
import { reportError } from '@/foundation/failures/report-error';
import { type AssistantMessage, createAssistantMessage, newAssistantId } from '../note-chat/assistant-state';
import {
  clearAssistantLiveReplyFloor,
  readLiveReplyFloor,
  recoverLiveReplyFloor,
  saveAssistantLiveReplyFloor,
} from '../note-chat/live-reply-floor';
import { type ComingReply, endedReply } from '../note-chat/coming-reply';
import { reportingFailure } from '../note-chat/storage-failures';
import { useSpacesStore } from '../spaces-store';
import { assistantChatsBackend } from './assistant-chats-backend';
import type { AssistantChat } from './chat-records';

export const useWorkspaceChat = create<{ readonly chat: AssistantChat | null }>(() => ({ chat: null }));

let wanted: string | null = null;

export async function openWorkspaceChat(chatId: string | null): Promise<void> {
  wanted = chatId;
  const isOurs = followAccount();
  if (chatId === null) return useWorkspaceChat.setState({ chat: null });
  const chat = await assistantChatsBackend.getChat(chatId);
  if (!isOurs() || wanted !== chatId) return;
  useWorkspaceChat.setState({ chat });
  if (![...replies].some((reply) => reply.chatId === chatId)) await addCutReply(chatId);
}

const floorOf = (chatId: string) => `chat:${chatId}`;

/** A window ended while this reply came in. */
async function addCutReply(chatId: string): Promise<void> {
  await recoverLiveReplyFloor(floorOf(chatId));
  const floor = reportingFailure('assistant.liveFloor.load', () => readLiveReplyFloor(floorOf(chatId)));
  if (!floor || floor.text.trim() === '') return;
  const { messageId, text, speaker, provider } = floor;
  const reply = createAssistantMessage({ role: 'assistant', speaker, provider, text, incomplete: 'error' });
  const { chat } = useWorkspaceChat.getState();
  if (!chat?.messages.some(({ id }) => id === messageId)) await addToChat(chatId, { ...reply, id: messageId });
  clearAssistantLiveReplyFloor(floorOf(chatId));
}

/** Shows the message at once. What the cloud refuses stays on the screen, and the caller hears of it. */
export async function addToChat(chatId: string, message: AssistantMessage): Promise<void> {
  const { chat } = useWorkspaceChat.getState();
  if (chat?.id === chatId) useWorkspaceChat.setState({ chat: { ...chat, messages: [...chat.messages, message] } });
  await assistantChatsBackend.appendMessage(chatId, message);
}

/** What the person decided about a reply. The message is sent once more. */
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
  let told = '';
  const reply: ChatReply = {
    chatId,
    messageId,
    tell(text) {
      if (!replies.has(reply) || text === told) return;
      told = text;
      const floor = { sessionId: chatId, messageId, text, speaker, provider: 'internal' };
      reportingFailure('assistant.liveFloor.save', () => saveAssistantLiveReplyFloor(floorOf(chatId), floor));
    },
    end({ text = told, ...ending }) {
      if (!replies.delete(reply)) return;
      clearInterval(beat);
      const message = endedReply(messageId, speaker, { text, ...ending });
      const status = ending.incomplete ? 'interrupted' : 'done';
      const sent = message && addToChat(chatId, message);
      const isOurs = followAccount();
      const settled = Promise.all([sent, assistantChatsBackend.setGenerating(chatId, false, requestId, status)]);
      tellOthers(
        settled.then(() => {
          if (!isOurs()) return;
          clearAssistantLiveReplyFloor(floorOf(chatId));
          useSpacesStore.getState().invalidateChats([chatId]);
        }),
      );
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
