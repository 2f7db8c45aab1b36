/**
 * The form of the tools that belong together: a table by tool name. A tool takes the checked input of its action and what it may
 * reach, and answers with `toolResult`. To say no it throws a `ToolRefusal`; any other failure it lets pass, unless it has written
 * something already. Whoever adds a family copies `notes/note-tools.ts` and names it in `tool-families.ts`.
 */
import type { ActionSurface } from '@quenvarlis/action-registry';
import type { BackendCaller } from '@quenvarlis/api-client';
import type { BackendEntities } from './entities/backend-entities';
import type { ToolResult } from './results/tool-result';
import type { ApiProviders } from './services/api-providers';

export interface ToolServices extends ApiProviders {
  readonly backend: BackendCaller;
  readonly entities: BackendEntities;
  /** Who asks, where that is known. */
  readonly surface?: ActionSurface | undefined;
}

export type Tool<Input = never> = (input: Input, services: ToolServices) => ToolResult | Promise<ToolResult>;

export type ToolFamily = Readonly<Record<`quenvarlis_${string}`, Tool>>;
