/** What the person did lately, and how much of the plan that took. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { toolResult } from '../results/tool-result';
import type { ToolFamily, ToolServices } from '../tool-family';

export const accountTools = {
  quenvarlis_get_history: async ({ limit }: ActionInput<'history.list'>, { history }: ToolServices) =>
    toolResult(await history.list(limit)),
  quenvarlis_get_usage: async (_input: ActionInput<'usage.get'>, { usage }: ToolServices) =>
    toolResult(await usage.get()),
} satisfies ToolFamily;
