/** Where this device keeps the conversation of each note, and whose they are. */
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { registerAccountSteps } from '@/foundation/account/account-session';

let storageUserId: string | null = getAccountLocalOwner();

export function setAssistantStorageUserId(userId: string | null | undefined): void {
  storageUserId = userId?.trim() || null;
}

export function getAssistantStorageUserId(): string | null {
  return storageUserId;
}

registerAccountSteps({ reset: setAssistantStorageUserId, recall: setAssistantStorageUserId });

const keyOf =
  (prefix: string) =>
  (noteId: string, userId: string | null | undefined = storageUserId) =>
    `${prefix}:${userId ? `${userId}:` : ''}${noteId}`;

export const storageKey = keyOf('quenvarlis-note-debate-v1');
export const syncGuardKey = keyOf('quenvarlis-assistant-sync-guard-v1');
export const liveReplyFloorKey = keyOf('quenvarlis-assistant-live-floor-v1');

/** The key for a message that the person hasn't sent yet. */
export function assistantDraftKey(draftId: string, userId = storageUserId): string {
  return `quenvarlis-assistant-draft-v1:${userId ?? 'local'}:${draftId}`;
}
