/** Chats with the app's assistant. What its client keeps with a message comes and goes as it is. */
import { type BackendCall, type BackendModule, mutation, query } from '../backend-module';
import {
  changeChat,
  type Chat,
  type ChatMessage,
  chatOf,
  chatsOf,
  inOrder,
  summaryOf,
  withMessages,
} from '../chats/stored-chats';
import { noteOf, recordOf } from '../notes/stored-notes';
import { paginate } from '../paginate';

interface OfChat {
  readonly chatId: string;
  readonly expectedRevision?: number;
}

interface OfChats {
  readonly chatIds: readonly string[];
}

interface NewChat extends Partial<Chat> {
  readonly userId?: string;
}

interface ThreadList {
  readonly filter?: string;
  readonly entityId?: string | null;
  readonly containerId?: string | null;
  readonly search?: string;
  readonly limit?: number;
  readonly cursor: string | null;
}

const DAY_MS = 86_400_000;
/** After so long without a beat the device that ran the turn is taken for gone. */
const STALE_MS = 120_000;

export const assistantChats: BackendModule = {
  // Lists
  listChats: query(({ db }, { aggregatorId }: { aggregatorId?: string }) =>
    chatsOf(db)
      .all()
      .filter(({ archivedAt, trashedAt }) => !archivedAt && !trashedAt)
      .filter(({ scopeAggregatorId }) => aggregatorId === undefined || scopeAggregatorId === aggregatorId)
      .map(summaryOf),
  ),
  /** A page is so much of the whole list, and shows what of it was asked for: it can be empty. */
  listThreads: query(({ db }, { limit = 50, cursor, ...asked }: ThreadList) => {
    const newestFirst = chatsOf(db).all().toReversed();
    // The cut comes before the filter, so the cursor counts in the whole list whatever was asked
    // for. Callers go on until isDone, not until a page is empty.
    const { page, isDone, continueCursor } = paginate(newestFirst, { cursor, numItems: limit });
    return { items: page.filter((chat) => isAskedFor(chat, asked)).map(summaryOf), isDone, continueCursor };
  }),

  // One chat
  getChat: query(({ db }, { chatId }: OfChat) => chatOf(db, chatId)),
  getThread: query(({ db }, { chatId, messageLimit }: OfChat & { messageLimit?: number }) => {
    const chat = chatOf(db, chatId);
    const messages = messageLimit === undefined ? chat.messages : chat.messages.slice(-messageLimit);
    return { ...summaryOf(chat), messages, memory: chat.memory ?? '' };
  }),
  createChat: mutation(create),
  createThread: mutation(create),
  branchThread: mutation((call, { chatId, ...chat }: OfChat & NewChat) => {
    // The branch starts with all the messages and the memory of its parent. These come after the
    // spread, so they win over messages or memory that were sent along.
    const { messages, memory } = chatOf(call.db, chatId);
    return create(call, { ...chat, messages, memory, parentThreadId: chatId });
  }),
  appendMessage: mutation((call, { chatId, message, expectedRevision }: OfChat & { message: ChatMessage }) =>
    saveMessages(call, { chatId, messages: [message], expectedRevision }),
  ),
  saveChat: mutation(saveMessages),

  // What becomes of it
  renameChat: mutation(({ db }, { chatId, title, manual = true, titleSource, expectedRevision }: Renamed) =>
    changeChat(db, chatId, { title, titleManuallySet: manual, ...(titleSource && { titleSource }) }, expectedRevision),
  ),
  pinThread: mutation(({ cloud, db }, { chatId, pinned }: OfChat & { pinned: boolean }) =>
    changeChat(db, chatId, { pinnedAt: pinned ? cloud.now() : null }),
  ),
  archiveChat: mutation((call, { chatId, archived = true, ...asked }: OfChat & Resolving & { archived?: boolean }) =>
    close(call, chatId, asked, { archivedAt: archived ? call.cloud.now() : null }),
  ),
  trashThread: mutation((call, { chatId, retentionDays = 30, ...asked }: OfChat & Resolving & Retention) => {
    // Read once, so that purgeAt is exactly the retention after trashedAt: 30 days are
    // 2,592,000,000 ms.
    const trashedAt = call.cloud.now();
    return close(call, chatId, asked, { trashedAt, purgeAt: trashedAt + retentionDays * DAY_MS });
  }),
  restoreThread: mutation(({ db }, { chatId }: OfChat) =>
    changeChat(db, chatId, { archivedAt: null, trashedAt: null, purgeAt: null }),
  ),
  purgeThread: mutation(({ db }, { chatId, confirm }: OfChat & { confirm?: boolean }) => {
    if (confirm !== true) throw new Error('Not confirmed');
    return { purged: chatsOf(db).remove(chatId) };
  }),
  purgeExpiredThreads: mutation(({ cloud, db }) => {
    // Gathered in full before the first removal. Chats without a purgeAt, such as restored ones,
    // are passed over.
    const expired = chatsOf(db)
      .all()
      .filter(({ purgeAt }) => purgeAt && purgeAt <= cloud.now());
    for (const { _id } of expired) chatsOf(db).remove(_id);
    return { purged: expired.length };
  }),

  // Files
  attachmentRetentionState: query(({ db }, { chatIds }: OfChats) =>
    chatIds.map((chatId) => ({ chatId, fileIds: fileIdsOf(chatOf(db, chatId)), purgeAt: chatOf(db, chatId).purgeAt })),
  ),
  referencedAttachmentIds: query(
    ({ db }, { fileIds, excludeChatId }: { fileIds: readonly string[]; excludeChatId?: string }) => {
      // Archived and trashed chats count too, so a file of a chat in the trash is still in use.
      // Without excludeChatId no chat is left out.
      const others = chatsOf(db)
        .all()
        .filter(({ _id }) => _id !== excludeChatId);
      const used = new Set(others.flatMap(fileIdsOf));
      return { fileIds: fileIds.filter((id) => used.has(id)), isDone: true, continueCursor: null };
    },
  ),

  // Several become one; the others go to the trash
  previewMerge: query(({ db }, { chatIds }: OfChats) => {
    const chats = chatIds.map((id) => chatOf(db, id));
    return { title: chats[0]?.title, messageCount: chats.flatMap(({ messages }) => messages).length };
  }),
  mergeChats: mutation((call, { chatIds, title, requestId, ...asked }: OfChats & Resolving & Merging) => {
    const { cloud, db } = call;
    // A request that comes again gets the chat it made the first time. The sources carry the same
    // mergeRequestId, so mergedFromIds is what tells the result from them. Without a requestId
    // nothing is found, and each call merges anew.
    const made = chatsOf(db)
      .all()
      .find(({ mergeRequestId, mergedFromIds }) => requestId && mergeRequestId === requestId && mergedFromIds);
    if (made) return { ...summaryOf(made), messages: made.messages };
    const chats = chatIds.map((id) => chatOf(db, id));
    // The sources are archived, and no purgeAt is set, so the merge doesn't hand them to
    // purgeExpiredThreads. Their mergeRequestId lets undoMerge find them. One with a running turn
    // throws unless resolveGenerating is sent.
    for (const { _id } of chats) close(call, _id, asked, { archivedAt: cloud.now(), mergeRequestId: requestId });
    return create(call, {
      title: title ?? chats[0]?.title,
      messages: inOrder(chats.flatMap(({ messages }) => messages)),
      mergedFromIds: chatIds,
      mergeRequestId: requestId,
    });
  }),
  undoMerge: mutation(({ db }, { requestId }: { requestId: string }) => {
    for (const { _id, mergeRequestId, mergedFromIds } of chatsOf(db).all()) {
      if (mergeRequestId !== requestId) continue;
      // The merged chat is removed with whatever was written in it since; the sources come back
      // from the archive. Clearing their mergeRequestId means that a second undo finds nothing.
      if (mergedFromIds) chatsOf(db).remove(_id);
      else changeChat(db, _id, { archivedAt: null, mergeRequestId: undefined });
    }
  }),

  // Where it belongs
  attachContext: mutation(
    ({ cloud, db }, { chatId, context, makePrimary }: OfChat & { context: object; makePrimary: boolean }) => {
      const { contexts = [] } = chatOf(db, chatId);
      const role = makePrimary ? 'primary' : 'attached';
      // A new primary context makes attached ones of all the others, so that there aren't two. A
      // merely attached one leaves their roles alone.
      const others = makePrimary ? contexts.map((other) => ({ ...other, role: 'attached' })) : contexts;
      return changeChat(db, chatId, { contexts: [...others, { ...context, role, addedAt: cloud.now() }] });
    },
  ),
  /** A long text comes as the id of a stored body. */
  resolveEntitySnapshot: query(({ db }, { entityType, entityId }: { entityType: string; entityId: string }) => {
    if (entityType !== 'note') throw new Error(`Nothing is known of a ${entityType} here`);
    return { entityType, entityId, document: recordOf(db, noteOf(db, entityId)) };
  }),

  // The turn that runs in it
  setGenerating: mutation(({ cloud, db }, { chatId, generating, requestId, status }: OfChat & Generating) =>
    changeChat(db, chatId, {
      generating,
      generatingRequestId: generating ? requestId : undefined,
      generatingBeatAt: cloud.now(),
      turnStatus: status ?? (generating ? 'generating' : 'done'),
    }),
  ),
  beatGenerating: mutation(({ cloud, db }, { chatId, requestId }: OfChat & { requestId: string }) => {
    const { generating, generatingRequestId } = chatOf(db, chatId);
    // A beat counts only from the request that the chat names as running. One whose turn was
    // ended, or replaced by a newer request, gets ok: false and leaves the time as it is.
    const ok = generating === true && generatingRequestId === requestId;
    if (ok) chatsOf(db).patch(chatId, { generatingBeatAt: cloud.now() });
    return { ok };
  }),
  releaseStaleGenerating: mutation(({ cloud, db }) => {
    // Without any beat the time is 0, so such a chat counts as stale at once. A beat exactly
    // 120,000 ms old is still in time.
    const stale = chatsOf(db)
      .all()
      .filter(({ generating, generatingBeatAt = 0 }) => generating && generatingBeatAt < cloud.now() - STALE_MS);
    // generatingRequestId stays, but a late beat fails all the same, as it also needs generating
    // to be true.
    for (const { _id } of stale) changeChat(db, _id, { generating: false, turnStatus: 'interrupted' });
    return { released: stale.length };
  }),

  /** Nobody has chats from before here. */
  migrateLegacyBatch: mutation(() => ({ migrated: 0, isDone: true, continueCursor: null })),
  migrationStatus: query(() => ({ status: 'none', remaining: 0 })),
};

interface Renamed extends OfChat {
  readonly title: string;
  readonly manual?: boolean;
  readonly titleSource?: string;
}

interface Resolving {
  readonly resolveGenerating?: boolean;
}

interface Retention {
  readonly retentionDays?: number;
}

interface Merging {
  readonly title?: string;
  readonly requestId?: string;
}

interface Generating {
  readonly generating: boolean;
  readonly requestId?: string;
  readonly status?: string;
}

/**
 * Plain new chats, branches and merges all end here. A userId that is sent along is taken out and
 * not stored.
 */
function create(call: BackendCall, asked: NewChat) {
  const { cloud, db } = call;
  const { title = '', messages = [], userId: _, ...chat } = asked;
  const kept = withMessages(call, [], messages);
  const made = chatsOf(db).insert({ ...chat, title, messages: kept.messages, createdAt: cloud.now() });
  return { ...made, ...summaryOf(made), memory: made.memory ?? '', attachmentsRefused: kept.attachmentsRefused };
}

function saveMessages(call: BackendCall, asked: OfChat & NewChat & Pick<Chat, 'messages'>) {
  const { chatId, messages, expectedRevision, userId: _, ...changes } = asked;
  // withMessages gets the stored messages beside the sent ones, which is why appendMessage can
  // send a single one. attachmentsRefused is split off, so that it reaches the answer but not the
  // chat.
  const { attachmentsRefused, ...merged } = withMessages(call, chatOf(call.db, chatId).messages, messages);
  return { ...changeChat(call.db, chatId, { ...changes, ...merged }, expectedRevision), attachmentsRefused };
}

/** One in which a turn runs only goes away when its end is asked for, too. */
function close({ db }: BackendCall, chatId: string, { resolveGenerating }: Resolving, changes: Partial<Chat>) {
  if (chatOf(db, chatId).generating && !resolveGenerating) throw new Error('ASSISTANT_CHAT_GENERATING');
  // The flag goes down on each way here, also when archiveChat takes a chat out of the archive. A
  // turn that goes on regardless then hears ok: false from beatGenerating.
  return changeChat(db, chatId, { ...changes, generating: false });
}

function isAskedFor(
  chat: Chat,
  { filter = 'all', entityId, containerId, search }: Omit<ThreadList, 'cursor'>,
): boolean {
  // Trashed comes before archived, so a chat that is both is listed as trashed and not as
  // archived.
  const state = chat.trashedAt ? 'trashed' : chat.archivedAt ? 'archived' : 'active';
  // "all" leaves out the trashed ones; "pinned" asks for nothing but the pin, so it shows archived
  // and trashed ones as well. Other words are compared with the state, and an unknown one lists
  // nothing.
  const isListed =
    filter === 'all' ? state !== 'trashed' : filter === 'pinned' ? Boolean(chat.pinnedAt) : filter === state;
  const isOfEntity = !entityId || chat.originEntityId === entityId || chat.scopeEntityIds?.includes(entityId);
  const isInContainer = !containerId || chat.originContainerId === containerId;
  // Searched as a piece of text, not by words: "plan" finds "Planning". The line breaks keep the
  // end of one message from running into the start of the next and making a match that nobody
  // wrote.
  const said = [chat.title, ...chat.messages.map(({ text }) => text)].join('\n').toLowerCase();
  return isListed && Boolean(isOfEntity) && isInContainer && (!search || said.includes(search.toLowerCase()));
}

/**
 * A file that is in two messages is named twice. referencedAttachmentIds puts the ids in a set;
 * attachmentRetentionState passes them on with the repeats.
 */
function fileIdsOf({ messages }: Chat): string[] {
  return messages.flatMap(({ files = [] }) => files.map(({ id }) => id));
}
