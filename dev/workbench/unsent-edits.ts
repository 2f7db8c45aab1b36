/** Answers the notifications that offer to send again what couldn't be saved. */
import { registerNotificationActions } from '@/foundation/failures/notifications';
import { RETRY_ACTION } from '@/workspace/entities/drafts/draft-sync';
import { retryEntityDrafts } from '@/workspace/entities/drafts/draft-state';

registerNotificationActions((actionId) =>
  actionId === RETRY_ACTION ? { labelKey: 'draftState.retry', run: () => retryEntityDrafts() } : undefined,
);
