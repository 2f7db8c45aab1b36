/** What the app says to the page outside of commands: receipts for compactions. */
import { type DurableReceipt, settleReceipt } from './durability';

export function handleAppMessage({ data }: { readonly data: string }): void {
  const message = JSON.parse(data) as DurableReceipt & { readonly requestId?: number };
  if (message.requestId !== undefined) settleReceipt(message.requestId, message);
}
