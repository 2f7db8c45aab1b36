/** Chats with the app's assistant. What its client keeps with a message comes and goes as it is. */
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database, Row } from '../database';

interface Chat {
  readonly title: string;
  readonly messages: readonly { readonly createdAt?: number }[];
  readonly archivedAt?: number | null;
  readonly createdAt: number;
}

interface OfChat {
  readonly chatId: string;
}

export const chatsOf = (db: Database) => db.table<Chat>('assistantChats');

export const assistantChats: BackendModule = {
  /** Without their messages. */
  listChats: query(({ db }) =>
    chatsOf(db)
      .all()
      .filter(({ archivedAt }) => !archivedAt)
      .map(({ messages, ...chat }) => ({ ...chat, messageCount: messages.length })),
  ),
  getChat: query(({ db }, { chatId }: OfChat) => chatOf(db, chatId)),
  createChat: mutation(({ cloud, db }, { title = '' }: Partial<Pick<Chat, 'title'>>) =>
    chatsOf(db).insert({ title, messages: [], createdAt: cloud.now() }),
  ),
  renameChat: mutation(({ db }, { chatId, title }: OfChat & Pick<Chat, 'title'>) => change(db, chatId, { title })),
  archiveChat: mutation(({ cloud, db }, { chatId, archived = true }: OfChat & { archived?: boolean }) =>
    change(db, chatId, { archivedAt: archived ? cloud.now() : null }),
  ),
  saveChat: mutation(({ db }, { chatId, messages }: OfChat & Pick<Chat, 'messages'>) =>
    change(db, chatId, { messages }),
  ),
  /** Into a new one; the others go to the trash. */
  mergeChats: mutation(({ cloud, db }, { chatIds, title }: { chatIds: readonly string[]; title?: string }) => {
    const chats = chatIds.map((id) => chatOf(db, id));
    const messages = chats.flatMap((chat) => chat.messages).toSorted((a, b) => (a.createdAt ?? 0) - (b.createdAt ?? 0));
    for (const { _id } of chats) chatsOf(db).patch(_id, { archivedAt: cloud.now() });
    return chatsOf(db).insert({ title: title ?? chats[0]?.title ?? '', messages, createdAt: cloud.now() });
  }),
};

function chatOf(db: Database, id: string): Row<Chat> {
  const chat = chatsOf(db).get(id);
  if (!chat) throw new Error('Chat not found');
  return chat;
}

function change(db: Database, id: string, changes: Partial<Chat>): Row<Chat> {
  return chatsOf(db).patch(chatOf(db, id)._id, changes);
}
