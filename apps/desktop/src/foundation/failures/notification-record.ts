/** Where notifications are stored: each account has a record of its own, and so has whoever uses the app without one. */
import { accountScopedKey, getOwnerInUse, isFirstAccount } from '@/foundation/account/account-local';
import { tryStorage } from '@/foundation/storage/try-storage';

const RECORD = 'quenvarlis-logs';

/** The name of the record that is in use now. */
export function notificationRecord(): string {
  const name = tryStorage(() => accountScopedKey(RECORD, getOwnerInUse())) ?? RECORD;
  tryStorage(() => {
    // Earlier versions had one record for everybody. It goes to the account that was last here.
    hand(RECORD, name);
    // At the very first sign-in, what was told before it becomes the account's, like everything else.
    if (isFirstAccount()) hand(accountScopedKey(RECORD, null), name);
  });
  return name;
}

function hand(from: string, to: string): void {
  const record = localStorage.getItem(from);
  if (record === null || from === to) return;
  if (localStorage.getItem(to) === null) localStorage.setItem(to, record);
  localStorage.removeItem(from);
}
