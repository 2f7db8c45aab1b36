/** Keeps the clipboard's history on the workbench: it records what is copied, and takes what the person's other devices share. */
import { fieldsOf, numberFrom, textOrNull } from '@/domain/unknown-value';
import { accountScopedKey } from '@/foundation/account/account-local';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { watchBackendQuery } from '@/foundation/cloud/backend/watch-query';
import { reportError } from '@/foundation/failures/report-error';
import { type SyncedClipboardItem, useClipboardHistoryStore } from '@/workspace/clipboard-history/clipboard-history';
import { clipboardDeviceId } from '@/workspace/clipboard-history/clipboard-sync';

const store = useClipboardHistoryStore.getState;

store().startPolling();

registerAccountSteps({
  start(owner) {
    if (owner === null || !backendDeploymentUrl()) return () => undefined;
    const onFailure = (failure: unknown) => reportError('clipboard.feed', failure);
    return watchBackendQuery('clipboardSync:feed', {}, takeFeed, onFailure);
  },
});

/** What was taken once doesn't come back after the person has removed it. */
function takeFeed(feed: unknown): void {
  const { enabled, items } = fieldsOf(feed);
  store().applySync(enabled === true);
  const takenKey = accountScopedKey('workbench.clipboard-taken');
  const taken = Number(localStorage.getItem(takenKey));
  for (const value of Array.isArray(items) ? items : []) {
    const item = readItem(value);
    if (!item || item.seq <= taken) continue;
    localStorage.setItem(takenKey, String(item.seq));
    if (fieldsOf(value)['deviceId'] !== clipboardDeviceId()) store().addRemote(item, true);
  }
}

function readItem(value: unknown): SyncedClipboardItem | undefined {
  const fields = fieldsOf(value);
  const [text, device, kind] = ['text', 'device', 'kind'].map((name) => textOrNull(fields[name]));
  const [seq, createdAt] = ['seq', 'createdAt'].map((name) => numberFrom(fields[name]));
  if (!text || !device || !kind || seq === undefined || createdAt === undefined) return undefined;
  return { text, device, kind, seq, createdAt };
}
