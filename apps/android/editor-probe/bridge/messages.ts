/** What the app says to the page outside of commands: receipts for compactions, and answers about drawings. */
import { fieldsOf } from '@/domain/unknown-value';
import { settleDrawingCall } from './drawing-store';
import { settleReceipt } from './durability';
import { readReceipt } from './receipts';

export function handleAppMessage({ data }: { readonly data: string }): void {
  const message = fieldsOf(JSON.parse(data));
  if (message['drawing']) settleDrawingCall(message);
  else settleReceipt(message['requestId'], readReceipt(message));
}
