/**
 * The chats of the workspace, which lie in the cloud. Older backends refuse messages with fields that they don't know: they are asked
 * once, and get the messages without those from then on.
 */
import { messageOf } from '@quenvarlis/connector-core/results/connector-errors';
import { fieldsOf, listOf, textOrNull } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { type BackendArguments } from '@/foundation/cloud/backend/backend-functions';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { logErrorOnly } from '@/foundation/failures/report-error';
import type { AssistantMessage } from '../note-chat/assistant-state';
import { useSpacesStore } from '../spaces-store';
import {
  type AssistantChat,
  type AssistantChatSummary,
  type ChatContext,
  chatScopeArgs,
  type ChatScope,
  type ChatSurface,
  needsExtendedFields,
  toAssistantChat,
  toAssistantChatMessageRecord,
  toAssistantChatSummary,
} from './chat-records';
import { rememberAnnouncedAttachments } from './refused-attachments';

/** Adds the account to a call, and leaves out what isn't given. */
function scoped(args: BackendArguments): BackendArguments {
  // The account's id is spread last and so wins over a `userId` in the arguments. With nobody
  // signed in it is undefined and left out.
  return withoutUndefined({ ...args, userId: getAccountLocalOwner() ?? undefined });
}

const query = (name: string, args: BackendArguments = {}) => backendQuery(`assistantChats:${name}`, scoped(args));
const mutation = (name: string, args: BackendArguments = {}) => backendMutation(`assistantChats:${name}`, scoped(args));

interface ListThreadsOptions {
  readonly filter?: string;
  readonly surface?: Omit<ChatSurface, 'module' | 'label'>;
  readonly limit?: number;
  readonly search?: string;
  readonly cursor?: string | null;
}

interface ThreadPage {
  /**
   * Has at least one chat unless `isDone` is true, since `listThreads` goes past empty pages by
   * itself.
   */
  readonly items: readonly AssistantChatSummary[];
  /** Null on the last page. */
  readonly continueCursor: string | null;
  readonly isDone: boolean;
}

interface NewChat {
  readonly title?: string;
  readonly engine?: string;
  /**
   * Left out and empty are different: without it the call has no `messages` field, with an empty
   * list it sends an empty one.
   */
  readonly messages?: readonly AssistantMessage[];
  readonly memory?: string;
  readonly parentThreadId?: string;
  readonly titleManuallySet?: boolean;
  readonly runtimeSessionId?: string;
  readonly surface?: ChatSurface;
  readonly scope?: ChatScope;
}

interface ChatContent {
  /** They are put to those that are there. */
  readonly messages: readonly AssistantMessage[];
  readonly memory?: string;
  readonly engine?: string;
  readonly title?: string;
  readonly expectedRevision?: number;
}

/**
 * `listThreads` and `rebindChatOrigin` are function declarations further down, which are hoisted,
 * so they can be put in here already.
 */
export const assistantChatsBackend = {
  // Reading
  async listChats(aggregatorId?: string): Promise<AssistantChatSummary[]> {
    return listed(await query('listChats', { aggregatorId }));
  },
  listThreads,
  getChat: async (chatId: string): Promise<AssistantChat> => toAssistantChat(await query('getThread', { chatId })),
  /** What the assistant reads of a thing. */
  resolveEntitySnapshot: (entityType: string, entityId: string): Promise<unknown> =>
    query('resolveEntitySnapshot', { entityType, entityId }),

  // What is said
  async createChat({ messages, surface, scope, titleManuallySet, ...chat }: NewChat): Promise<AssistantChat> {
    // `||` turns empty texts and `false` into undefined, which leaves them out of the call.
    // `title` and `memory` are passed as given, so an empty text there is sent.
    const args = {
      title: chat.title,
      engine: chat.engine || undefined,
      memory: chat.memory,
      parentThreadId: chat.parentThreadId || undefined,
      titleManuallySet: titleManuallySet || undefined,
      runtimeSessionId: chat.runtimeSessionId || undefined,
      ...chatScopeArgs(surface, scope),
    };
    // `messages && records` keeps the field away when no messages were given. `sendMessages` still
    // needs a list, hence the empty one, and with that it sends just once.
    return toAssistantChat(
      await sendMessages(messages ?? [], (records) =>
        mutation('createThread', { ...args, messages: messages && records }),
      ),
    );
  },
  async appendMessage(chatId: string, message: AssistantMessage, expectedRevision?: number): Promise<void> {
    // The list has one message, so the first record is the whole of it. The callback may run more
    // than once, each time with a record that has fewer fields.
    const result = await sendMessages([message], ([record]) =>
      mutation('appendMessage', { chatId, message: record, expectedRevision }),
    );
    // The backend can take the message and still refuse some of its attachments. That is no error
    // here: the refusal is remembered for the chat.
    rememberAnnouncedAttachments(chatId, fieldsOf(result)['attachmentsRefused']);
  },
  async saveChat(chatId: string, { messages, memory, engine, title, expectedRevision }: ChatContent): Promise<void> {
    const result = await sendMessages(messages, (records) =>
      mutation('saveChat', { chatId, messages: records, memory, engine: engine || undefined, title, expectedRevision }),
    );
    rememberAnnouncedAttachments(chatId, fieldsOf(result)['attachmentsRefused']);
  },

  // The chat as a whole
  async renameChat(
    chatId: string,
    title: string,
    expectedRevision?: number,
    { manual, titleSource }: { readonly manual?: boolean; readonly titleSource?: string } = {},
  ): Promise<void> {
    // Just an explicit `false` is sent. `true` and nothing given both leave the field out, so the
    // backend can't tell them apart.
    const args = { chatId, title, expectedRevision, manual: manual === false ? false : undefined, titleSource };
    await mutation('renameChat', args);
  },
  async pinChat(chatId: string, pinned: boolean): Promise<unknown> {
    return fieldsOf(await mutation('pinThread', { chatId, pinned }))['pinnedAt'];
  },
  async archiveChat(chatId: string, archived = true, resolveGenerating?: boolean): Promise<void> {
    await mutation('archiveChat', { chatId, archived, resolveGenerating });
  },
  async restoreChat(chatId: string): Promise<void> {
    await mutation('restoreThread', { chatId });
  },
  trashChat: (chatId: string, retentionDays?: number, resolveGenerating?: boolean): Promise<unknown> =>
    mutation('trashThread', { chatId, retentionDays, resolveGenerating }),
  /** For good. */
  async purgeChat(chatId: string): Promise<void> {
    await mutation('purgeThread', { chatId, confirm: true });
  },
  async purgeExpired(): Promise<unknown> {
    return fieldsOf(await mutation('purgeExpiredThreads'))['purged'];
  },

  // Files that the chats need
  attachmentRetentionState: (chatIds: readonly string[]): Promise<unknown> =>
    query('attachmentRetentionState', { chatIds }),
  referencedAttachmentIds: (
    fileIds: readonly string[],
    source: string,
    cursor: string | null,
    excludeChatId?: string,
  ): Promise<unknown> => query('referencedAttachmentIds', { fileIds, source, cursor, excludeChatId }),

  // Several chats
  previewMerge: (chatIds: readonly string[]): Promise<unknown> => query('previewMerge', { chatIds }),
  async mergeChats(
    chatIds: readonly string[],
    title?: string,
    requestId?: string,
    resolveGenerating?: boolean,
  ): Promise<AssistantChat> {
    // An empty request id and a `false` are left out here, unlike in `archiveChat` and
    // `trashChat`, which pass on `false`.
    const optional = { requestId: requestId || undefined, resolveGenerating: resolveGenerating || undefined };
    return toAssistantChat(await mutation('mergeChats', { chatIds, title, ...optional }));
  },
  async undoMerge(requestId: string): Promise<void> {
    await mutation('undoMerge', { requestId });
  },
  async branchThread(chatId: string, surface: ChatSurface, title: string): Promise<AssistantChat> {
    // No scope is given, so the place of the new chat comes from the surface alone.
    return toAssistantChat(await mutation('branchThread', { chatId, title, ...chatScopeArgs(surface) }));
  },

  // Where it belongs
  async attachContext(chatId: string, context: Partial<ChatContext>, makePrimary = false): Promise<void> {
    await mutation('attachContext', { chatId, context, makePrimary });
  },
  rebindChatOrigin,

  // The turn that runs in it
  async setGenerating(chatId: string, generating: boolean, requestId?: string, status?: string): Promise<void> {
    const optional = { requestId: requestId || undefined, status: status || undefined };
    await mutation('setGenerating', { chatId, generating, ...optional });
  },
  /** False once another turn has taken its place. */
  async beatGenerating(chatId: string, requestId: string): Promise<boolean> {
    // Compared with `true` itself, so an answer without the field counts as a lost turn.
    return fieldsOf(await mutation('beatGenerating', { chatId, requestId }))['ok'] === true;
  },
  async releaseStaleGenerating(): Promise<unknown> {
    return fieldsOf(await mutation('releaseStaleGenerating'))['released'] ?? 0;
  },

  // Chats from before they lay here
  migrateLegacyBatch: (cursor: string | null = null, limit?: number): Promise<unknown> =>
    mutation('migrateLegacyBatch', { cursor, limit }),
  migrationStatus: (): Promise<unknown> => query('migrationStatus'),
};

/** The next page on which there is something. */
async function listThreads(options: ListThreadsOptions = {}): Promise<ThreadPage> {
  const { filter = 'all', surface = {}, limit, search, cursor: from = null } = options;
  // Guards against a backend that hands out the same cursor twice. From null, an empty page that
  // leads to `a` is followed by the page at `a`. If that is empty too and names `a` again, the
  // loop ends and the error below is thrown, where it would otherwise ask forever.
  const asked = new Set<string | null>();
  for (let cursor = from; !asked.has(cursor);) {
    asked.add(cursor);
    const page = fieldsOf(
      await query('listThreads', {
        paginationVersion: 2,
        filter,
        entityType: surface.entityType ?? null,
        entityId: surface.entityId ?? null,
        containerType: surface.containerType ?? null,
        containerId: surface.containerId ?? null,
        limit,
        search: search || undefined,
        cursor,
      }),
    );
    const items = listed(page['items']);
    const isDone = page['isDone'] === true;
    // On the last page a cursor that the answer may still carry is dropped, so `isDone` and a null
    // cursor go together.
    const continueCursor = isDone ? null : textOrNull(page['continueCursor']);
    // An empty page that isn't the last goes round again, so the caller isn't left with nothing to
    // show while more chats follow. At the end an empty list is a valid answer.
    if (items.length > 0 || isDone) return { items, continueCursor, isDone };
    cursor = continueCursor;
  }
  throw new Error('Chat history pagination did not advance.');
}

function listed(rows: unknown): AssistantChatSummary[] {
  const chats = listOf(rows).map(toAssistantChatSummary);
  // Reading a list thus has a side effect: a chat with a running turn starts the release of stale
  // turns. Nobody waits for it, the list is returned as it came, and a failure is just logged.
  if (chats.some(({ turnStatus }) => turnStatus === 'generating')) {
    endLeftTurns().catch((failure: unknown) => logErrorOnly('assistant.chats.endLeftTurns', failure));
  }
  return chats;
}

/** A chat in which a turn runs can't be closed, and a window that ended in the middle of one doesn't say that it is over. */
async function endLeftTurns(): Promise<void> {
  const released = await assistantChatsBackend.releaseStaleGenerating();
  // Invalidated just when something was released. A turn that still runs makes every new list come
  // through here again, so doing it each time could go round in circles. A count that isn't a
  // number compares as false.
  if (Number(released) > 0) useSpacesStore.getState().invalidateChats();
}

/** Gives a chat of a note, and those that cover it, the id that the note has now. False when it is no such chat. */
async function rebindChatOrigin(chatId: string, oldId: string, newId: string, label: string): Promise<boolean> {
  // The summary is all that is needed here, so one message is asked for instead of the whole
  // conversation.
  const { origin, scope } = toAssistantChatSummary(await query('getThread', { chatId, messageLimit: 1 }));
  const { entityIds = [] } = scope;
  const isOrigin = origin.entityId === oldId;
  // The note can be the chat's origin, one of the notes in its scope, or both. With neither
  // nothing is written.
  if (!isOrigin && !entityIds.includes(oldId)) return false;
  // The set keeps the new id from appearing twice when the chat covers it already: `['a', 'b']`
  // with `a` becoming `b` gives `['b']`.
  const scopeEntityIds = [...new Set(entityIds.map((id) => (id === oldId ? newId : id)))];
  // `saveChat` adds messages to those that are there, so the empty list leaves the conversation
  // alone. Just the parts that held the old id are sent, as spreading `false` adds nothing.
  await mutation('saveChat', {
    chatId,
    messages: [],
    ...(isOrigin && { originEntityId: newId, originLabel: label }),
    ...(entityIds.includes(oldId) && { scopeEntityIds }),
  });
  return true;
}

// Backends that don't know the newer fields

/** Undefined until somebody needed them. */
const accepted: { extended?: boolean; failure?: boolean } = {};

/**
 * Asks about two features, one inside the other. If a message with a failure is refused, it goes
 * out again without the failure. If that is refused too, the outer probe sends it a third time
 * with no extended fields at all. So `send` must be able to run up to three times, and it builds
 * its records anew from the same messages.
 */
async function sendMessages(
  messages: readonly AssistantMessage[],
  send: (records: readonly BackendArguments[]) => Promise<unknown>,
): Promise<unknown> {
  const hasFailure = messages.some(({ failure }) => failure);
  return probe('extended', messages.some(needsExtendedFields), (extended) =>
    probe('failure', extended && hasFailure, (failure) =>
      send(messages.map((message) => toAssistantChatMessageRecord(message, extended, failure))),
    ),
  );
}

async function probe(
  feature: keyof typeof accepted,
  isNeeded: boolean,
  send: (isAllowed: boolean) => Promise<unknown>,
): Promise<unknown> {
  // Nothing is noted here: a message without the newer fields would be accepted by an old backend
  // too, and proves nothing.
  if (!isNeeded) return send(true);
  if (accepted[feature] === false) return send(false);
  // Taken before the first try, so that the check after the failure still knows who sent the
  // message.
  const isOurs = followAccount();
  try {
    const result = await send(true);
    accepted[feature] = true;
    return result;
  } catch (failure) {
    // Just the first answer can settle the question. Once the backend has taken the feature, a
    // refusal has another cause and goes to the caller, as do failures that don't look like a
    // schema mismatch.
    if (accepted[feature] !== undefined || !isSchemaMismatch(failure)) throw failure;
    // Noted before the check of the account, because it tells something about the backend and not
    // about the person. The next call then goes without the feature at once.
    accepted[feature] = false;
    // A second try would go out in the name of the next account.
    if (!isOurs()) throw failure;
    return send(false);
  }
}

function isSchemaMismatch(failure: unknown): boolean {
  const message = messageOf(failure);
  // The failure is known just by the wording of its message, in upper or lower case. A backend
  // that words its refusal differently gets no second try.
  return /ArgumentValidation|extra field|Unexpected argument|Invalid argument|Could not find public function/i.test(
    message,
  );
}
