/** Keeps the clipboard's history from the start of a window: it records what is copied, and takes what other devices share. */
import { fieldsOf, listOf, numberFrom, textOrNull } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { watchBackendQuery } from '@/foundation/cloud/backend/watch-query';
import { reportError } from '@/foundation/failures/report-error';
import { type SyncedClipboardItem, useClipboardHistoryStore } from './clipboard-history';
import { clipboardDeviceId } from './clipboard-sync';

/** What was taken last. It doesn't come back after the person has removed it. */
const takenRecord = accountRecord({
  key: 'quenvarlis-clipboard-taken-v1',
  read: (stored) => numberFrom(stored) ?? 0,
});

const store = useClipboardHistoryStore.getState;

export function startClipboardHistory(): void {
  store().startPolling();
  registerAccountSteps({
    start(owner) {
      if (owner === null || !backendDeploymentUrl()) return () => undefined;
      const onFailure = (failure: unknown) => reportError('clipboard.feed', failure);
      return watchBackendQuery('clipboardSync:feed', {}, (feed) => takeFeed(feed, owner), onFailure);
    },
  });
}

function takeFeed(feed: unknown, owner: string): void {
  const { enabled, items } = fieldsOf(feed);
  store().applySync(enabled === true);
  const taken = takenRecord.get(owner);
  const fresh = listOf(items)
    .flatMap((item) => readItem(item) ?? [])
    .filter(({ seq }) => seq > taken)
    .toSorted((a, b) => a.seq - b.seq);
  for (const item of fresh) {
    takenRecord.set(item.seq, owner);
    if (item.deviceId !== clipboardDeviceId()) store().addRemote(item, true);
  }
}

function readItem(value: unknown): (SyncedClipboardItem & { readonly deviceId: string | null }) | undefined {
  const fields = fieldsOf(value);
  const [text, device, kind] = ['text', 'device', 'kind'].map((name) => textOrNull(fields[name]));
  const [seq, createdAt] = ['seq', 'createdAt'].map((name) => numberFrom(fields[name]));
  if (!text || !device || !kind || seq === undefined || createdAt === undefined) return undefined;
  return { text, device, kind, seq, createdAt, deviceId: textOrNull(fields['deviceId']) };
}
