/** Tells an edit that landed, though its answer was lost, by the thing itself: it is as the edit wanted it. */
import { fieldsOf } from '@quenvarlis/api-client';
import { type ToolResult, toolResult } from './results/tool-result';
import { applyWriteReceipt } from './results/write-receipts';
import type { ToolServices } from './tool-family';

/** How the thing is now, in the form in which the edit answers. */
const READ_AGAIN = new Map<string, (services: ToolServices, id: string) => Promise<unknown>>([
  ['notes.update', ({ documents }, id) => documents.get(id)],
  ['tasks.update', ({ entities }, id) => entities.tasks.get(id)],
  ['tasks.complete', ({ entities }, id) => entities.tasks.get(id)],
  ['flow_cards.update', async ({ entities }, id) => ({ leads: [await entities.crm.getCard(id)] })],
  ['flow_cards.move', async ({ entities }, id) => ({ leads: [await entities.crm.getCard(id)] })],
]);

/** Undefined where it isn't so, or can't be seen now. */
export async function findLandedEdit(
  actionId: string,
  toolName: string,
  input: object,
  services: ToolServices,
): Promise<ToolResult | undefined> {
  const { id } = fieldsOf(input);
  const read = READ_AGAIN.get(actionId);
  if (!read || typeof id !== 'string') return undefined;
  const now = await read(services, id).catch(() => undefined);
  const result = applyWriteReceipt(toolName, { ...input }, toolResult(now));
  return fieldsOf(result.structuredContent?.data)['verified'] === true ? result : undefined;
}
