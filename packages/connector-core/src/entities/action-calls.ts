/**
 * Tools in one line each: by action, what is asked of the workspace with what of the input. Whatever comes back is the answer. A
 * tool that says more about its answer stands beside these tables, as in any other family.
 */
import { type ActionId, type ActionInput, toolNameForId } from '@quenvarlis/action-registry';
import { toolResult } from '../results/tool-result';
import type { Tool, ToolFamily } from '../tool-family';
import type { BackendEntities } from './backend-entities';

export type ActionCalls = {
  readonly [Id in ActionId]?: (input: ActionInput<Id>, entities: BackendEntities) => unknown;
};

export function toolsOf(calls: ActionCalls): ToolFamily {
  return toolsByName(Object.entries(calls), (call): Tool => {
    // The dispatch hands each tool the input of its action.
    const ask = call as (input: never, entities: BackendEntities) => unknown;
    return async (input, { entities }) => toolResult(await ask(input, entities));
  });
}

export function toolsByName<Row>(rows: readonly (readonly [string, Row])[], toolOf: (row: Row) => Tool): ToolFamily {
  return Object.fromEntries(rows.map(([id, row]) => [toolNameForId(id) ?? id, toolOf(row)]));
}

/** The input of an action whose tool hands on by which request it came. */
export type RequestedInput<Id extends ActionId> = ActionInput<Id> & { readonly request_id?: string };

/** The input as the backend knows it: by which request it came is known before. */
export function withoutRequest<Input extends { readonly request_id?: unknown }>(input: Input) {
  const { request_id: _, ...fields } = input;
  return fields;
}
