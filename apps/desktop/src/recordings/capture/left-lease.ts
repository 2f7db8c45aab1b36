/**
 * Remembers on this device which window has the account's capture lease. One whose window is gone, as after a crash, can be given back
 * at once; the backend itself waits a while before it lets the next recording have its text.
 */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';
import { holdLock } from '@/foundation/storage/held-lock';

type Owner = string | null;

const KEY = 'quenvarlis-capture-lease';

const record = accountRecord<{ readonly leaseId: string; readonly windowId: string } | null>({
  key: KEY,
  read(stored) {
    const fields = fieldsOf(stored);
    const leaseId = textOrNull(fields['leaseId']);
    const windowId = textOrNull(fields['windowId']);
    return leaseId && windowId ? { leaseId, windowId } : null;
  },
});

const WINDOW_ID = crypto.randomUUID();
const lockOf = (windowId: string) => `${KEY}:${windowId}`;

// Browsers offer no locks to pages that came over an open line, and Node has none.
const locks = globalThis.navigator?.locks as LockManager | undefined;

// For as long as the window lives.
holdLock(lockOf(WINDOW_ID));

export function rememberLease(leaseId: string, owner: Owner): void {
  if (record.get(owner)?.leaseId !== leaseId) record.set({ leaseId, windowId: WINDOW_ID }, owner);
}

export function forgetLease(leaseId: string, owner: Owner): void {
  if (record.get(owner)?.leaseId === leaseId) record.set(null, owner);
}

/** Undefined unless it is certain that its window is gone. */
export async function findLeftLease(owner: Owner): Promise<string | undefined> {
  const held = record.get(owner);
  if (!held || !locks) return undefined;
  const isGone = await locks.request(lockOf(held.windowId), { ifAvailable: true }, (lock) => lock !== null);
  return isGone ? held.leaseId : undefined;
}
