/** Tells the person, once, which files of a chat stay on this device because the cloud keeps no more of them. */
import { fieldsOf, listOf, textsOf } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { tryStorage } from '@/foundation/storage/try-storage';
import { translateNow } from '../../translate';
import { getAssistantStorageUserId } from '../note-chat/storage-keys';

const MOST_ANNOUNCED = 500;

/** By key, for a storage that refuses them. */
const announced = new Map<string, readonly string[]>();

export function rememberAnnouncedAttachments(chatId: string, refusals: unknown): void {
  const entries = listOf(refusals).map(fieldsOf);
  if (entries.length === 0) return;
  const key = `quenvarlis.assistantAttachments.announced.${getAssistantStorageUserId() ?? 'anonymous'}`;
  const known = new Set(readAnnounced(key));
  const before = known.size;
  for (const { messageId, sent, kept, code, max } of entries) {
    const name = [chatId, messageId, sent, kept].join(':');
    if (known.has(name)) continue;
    known.add(name);
    const isOfChat = code === 'ASSISTANT_CHAT_ATTACHMENTS_LIMIT';
    const text = isOfChat ? 'assistant.attachments.notSyncedChat' : 'assistant.attachments.notSyncedMessage';
    const message = translateNow(text, { max: Number(max) });
    useNotificationsStore.getState().push({ message, context: 'assistant.attachments.cap' }, 'info');
  }
  if (known.size === before) return;
  const latest = [...known].slice(-MOST_ANNOUNCED);
  announced.set(key, latest);
  tryStorage(() => localStorage.setItem(key, JSON.stringify(latest)));
}

function readAnnounced(key: string): readonly string[] {
  const stored = tryStorage((): unknown => JSON.parse(localStorage.getItem(key) ?? ''));
  return Array.isArray(stored) ? textsOf(stored) : (announced.get(key) ?? []);
}
