/**
 * The one list of every action that the assistant, the MCP server, the command line, the desktop and the web app can
 * run. It holds data only. Its records are shared by all callers: read them, never change them.
 */
import type { Action } from './action';
import {
  type ActionBinding,
  type ActionMetadata,
  type CatalogEntry,
  aliasBindingMetadata,
  catalogEntries,
  toBinding,
} from './binding';
import type { ActionSurface } from './define';
import { ACTIONS } from './definitions';
import type { ValueOf } from './json-schema';
import { validateActionCatalog } from './validate-catalog';

type Definition = ReturnType<(typeof ACTIONS)[number]['definition']>;

export type ActionId = Definition['id'];

/** What the handler of an action is given: `ActionInput<'notes.get'>`. */
export type ActionInput<Id extends ActionId> = ValueOf<Extract<Definition, { id: Id }>['inputSchema']>;

const actions: readonly Action[] = ACTIONS;
validateActionCatalog(actions);

/** Every definition. Each is made when it is first read, here or through a question below. */
export const ACTION_DEFINITIONS: readonly Definition[] = Object.defineProperties(
  [],
  Object.fromEntries(ACTIONS.map(({ definition }, index) => [index, { get: definition, enumerable: true }])),
);

export function listCanonicalActionMetadata(): ActionMetadata[] {
  return actions.map(({ definition }) => aliasBindingMetadata(definition()));
}

/** Every tool name, older ones too. */
export function listActionBindings(): ActionBinding[] {
  return listEntries().map(toBinding);
}

/** Makes no definition, so a table of tools can ask it while it loads. */
export function toolNameForId(id: string): string | undefined {
  return actions.find((action) => action.id === id)?.toolName;
}

export function actionBindingForId(id: string): ActionBinding | null {
  const action = actions.find((candidate) => candidate.id === id);
  return action ? toBinding(action.definition()) : null;
}

export function actionBindingForTool(toolName: string): CatalogEntry | null {
  const action = actions.find((candidate) => candidate.toolName === toolName || candidate.aliases.includes(toolName));
  const entries = action ? catalogEntries(action.definition()) : [];
  return entries.find((entry) => entry.toolName === toolName) ?? null;
}

interface ExecutableOptions {
  readonly surface?: ActionSurface | '';
  /** `false` leaves out what the REST API runs. */
  readonly apiAvailable?: boolean;
}

/** The actions that can run here, also under older tool names. */
export function listExecutableBindings({ surface, apiAvailable }: ExecutableOptions = {}): CatalogEntry[] {
  return listEntries().filter(
    ({ handlerBackend, surfaces }) =>
      handlerBackend !== 'none' &&
      (!surface || surfaces.includes(surface)) &&
      (apiAvailable !== false || handlerBackend !== 'rest'),
  );
}

const listEntries = (): CatalogEntry[] => actions.flatMap(({ definition }) => catalogEntries(definition()));
