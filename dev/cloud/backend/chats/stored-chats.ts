/** The chats of one account, and what the cloud makes of messages that are sent to it. */
import type { BackendCall } from '../backend-module';
import type { Database, Row } from '../database';

/**
 * All fields are optional, so code here has to supply its own fallback: a key by position for a
 * missing `id`, and 0 for a missing `createdAt`.
 */
export interface ChatMessage {
  readonly id?: string;
  readonly text?: string;
  readonly createdAt?: number;
  readonly files?: readonly { readonly id: string }[];
}

export interface Chat {
  readonly title: string;
  readonly messages: readonly ChatMessage[];
  readonly createdAt: number;
  readonly memory?: string;
  readonly engine?: string;
  readonly titleManuallySet?: boolean;
  readonly titleSource?: string;
  /**
   * Missing on a chat that was never changed through `changeChat`, and read as 0 there.
   */
  readonly revision?: number;
  readonly pinnedAt?: number | null;
  readonly archivedAt?: number | null;
  readonly trashedAt?: number | null;
  readonly purgeAt?: number | null;
  readonly scopeModule?: string | null;
  readonly scopeAggregatorId?: string | null;
  readonly scopeEntityIds?: readonly string[];
  readonly originEntityType?: string | null;
  readonly originEntityId?: string | null;
  readonly originContainerType?: string | null;
  readonly originContainerId?: string | null;
  readonly contexts?: readonly object[];
  readonly parentThreadId?: string;
  readonly mergedFromIds?: readonly string[];
  /** The merge that made it, and that put others into the trash. */
  readonly mergeRequestId?: string;
  readonly generating?: boolean;
  readonly generatingRequestId?: string;
  readonly generatingBeatAt?: number;
  readonly turnStatus?: string;
}

export const chatsOf = (db: Database) => db.table<Chat>('assistantChats');

export function chatOf(db: Database, id: string): Row<Chat> {
  const chat = chatsOf(db).get(id);
  if (!chat) throw new Error('Chat not found');
  return chat;
}

/** Refuses what was asked for while the chat was another one. */
export function changeChat(db: Database, id: string, changes: Partial<Chat>, expectedRevision?: number): Row<Chat> {
  // If two callers both read revision 3, the first change makes it 4 and the second fails with the
  // conflict. Without an expected revision the change is made regardless, but still counts up, so
  // others notice it.
  const { revision = 0 } = chatOf(db, id);
  if (expectedRevision !== undefined && expectedRevision !== revision) throw new Error('Chat revision conflict');
  // The revision stands after the spread, so that `changes` can't override it.
  return chatsOf(db).patch(id, { ...changes, revision: revision + 1 });
}

/** Without what was said. */
export function summaryOf(whole: Row<Chat>) {
  // `memory` is picked out only to keep it from the rest.
  const { messages, memory: _, ...chat } = whole;
  return { ...chat, id: chat._id, messageCount: messages.length, preview: messages.at(-1)?.text?.slice(0, 120) ?? '' };
}

// Messages

const EXTENDED_FIELDS = ['incomplete', 'continuedFrom', 'files', 'failure'];
const MOST_FILES = { message: 10, chat: 50 };

interface Refusal {
  readonly messageId: string | undefined;
  readonly sent: number;
  readonly kept: number;
  readonly code: string;
  readonly max: number;
}

interface Merged {
  readonly messages: readonly ChatMessage[];
  readonly attachmentsRefused: readonly Refusal[];
}

/** Puts messages to those that are there, by their ids. None goes away. */
export function withMessages(
  { cloud }: Pick<BackendCall, 'cloud'>,
  before: readonly ChatMessage[],
  sent: readonly ChatMessage[],
): Merged {
  // An older cloud refuses the whole call at the first such field, before anything is merged.
  const unknown = cloud.isOlder && EXTENDED_FIELDS.find((name) => sent.some((message) => name in message));
  if (unknown) throw new Error(`ArgumentValidationError: Object contains extra field \`${unknown}\``);
  // Kept messages without an id go by their position, as "0", while sent ones get "sent 0". A
  // message sent without an id is therefore added and doesn't overwrite the kept one at that
  // position.
  const messages = new Map(before.map((message, index) => [message.id ?? String(index), message]));
  const attachmentsRefused: Refusal[] = [];
  for (const [index, message] of sent.entries()) {
    const id = message.id ?? `sent ${index}`;
    // Counts the files of all other messages, those placed earlier in this loop included. The
    // message's own former files are left out because it is about to be replaced.
    const others = [...messages].flatMap(([other, { files = [] }]) => (other === id ? [] : files)).length;
    const { files } = message;
    // With 45 files elsewhere, 5 places are left: of 8 files sent the first 5 stay, and the
    // refusal names the chat's limit of 50. With 20 elsewhere, 12 files are cut to 10 and the
    // message's limit is named.
    const room = Math.max(0, Math.min(MOST_FILES.message, MOST_FILES.chat - others));
    // Replaces the message as a whole, so a field that was not sent again is gone.
    messages.set(id, { ...message, ...(files && { files: files.slice(0, room) }) });
    if (!files || files.length <= room) continue;
    const isOfChat = room < MOST_FILES.message;
    attachmentsRefused.push({
      messageId: message.id,
      sent: files.length,
      kept: room,
      code: `ASSISTANT_${isOfChat ? 'CHAT' : 'MESSAGE'}_ATTACHMENTS_LIMIT`,
      max: isOfChat ? MOST_FILES.chat : MOST_FILES.message,
    });
  }
  return { messages: inOrder([...messages.values()]), attachmentsRefused };
}

/**
 * Oldest first, in a new array. The sort is stable, so messages of the same time keep their order,
 * and those without a time come first.
 */
export function inOrder(messages: readonly ChatMessage[]): ChatMessage[] {
  return messages.toSorted((a, b) => (a.createdAt ?? 0) - (b.createdAt ?? 0));
}
