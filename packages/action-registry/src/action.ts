/**
 * How a family lists its actions: names first, and the rest in a function that runs when someone asks for the action.
 * So loading the catalog costs little more than its names, and names that clash still show at once. Write `function`
 * and no arrow: engines only skim a function until it is called, but read an arrow in a module whole.
 */
import { type ActionDefinition, type ActionDetails, type InputWithRequest, defineAction } from './define';
import type { ActionScope } from './scopes';

export interface Action<Id extends string = string, Input = Record<string, unknown>> {
  readonly id: Id;
  readonly toolName: string;
  readonly aliases: readonly string[];
  /** The same record each time. */
  readonly definition: () => ActionDefinition<Id, Input>;
}

interface Details extends ActionDetails {
  readonly scope: ActionScope;
}

/** Makes a misspelled field fail to compile, which a function's result alone doesn't. */
type NoOtherFields<D> = { readonly [K in Exclude<keyof D, keyof Details>]: never };

/** `toolNames` starts with the current one; older ones that still work may follow. */
export function action<const Id extends string, D extends Details>(
  id: Id,
  toolNames: string | readonly [string, ...string[]],
  describe: () => D & NoOtherFields<D>,
): Action<Id, InputWithRequest<D['inputSchema'], D['risk']>> {
  const [toolName, ...aliases] = typeof toolNames === 'string' ? [toolNames] : toolNames;
  const make = () => defineAction<Id, D['inputSchema'], D['risk']>({ ...describe(), id, toolName, aliases });
  let made: ReturnType<typeof make> | undefined;
  return { id, toolName, aliases, definition: () => (made ??= make()) };
}
