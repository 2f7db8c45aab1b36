/** What the app says to the page outside of commands: receipts for compactions. */
import { fieldsOf } from '@/domain/unknown-value';
import { settleReceipt } from './durability';
import { readReceipt } from './receipts';

export function handleAppMessage({ data }: { readonly data: string }): void {
  const message: unknown = JSON.parse(data);
  settleReceipt(fieldsOf(message)['requestId'], readReceipt(message));
}
