/**
 * The one list of every action that the assistant, the MCP server, the command line, the desktop and the web app can
 * run. It holds data only. Its records are shared by all callers: read them, never change them.
 */
import {
  type ActionBinding,
  type ActionMetadata,
  type CatalogEntry,
  aliasBindingMetadata,
  catalogEntries,
  toBinding,
} from './binding';
import type { ActionSurface } from './define';
import { ACTION_DEFINITIONS } from './definitions';
import type { ValueOf } from './json-schema';
import { validateActionCatalog } from './validate-catalog';

type Definition = (typeof ACTION_DEFINITIONS)[number];

export type ActionId = Definition['id'];

/** What the handler of an action is given: `ActionInput<'notes.get'>`. */
export type ActionInput<Id extends ActionId> = ValueOf<Extract<Definition, { id: Id }>['inputSchema']>;

validateActionCatalog(ACTION_DEFINITIONS);

const entries = ACTION_DEFINITIONS.flatMap(catalogEntries);
const entriesByTool = new Map(entries.map((entry) => [entry.toolName, entry]));

export const ACTION_SCOPES: readonly string[] = Object.freeze(
  [...new Set(ACTION_DEFINITIONS.map(({ scope }) => scope))].sort(),
);

export function listCanonicalActionMetadata(): ActionMetadata[] {
  return ACTION_DEFINITIONS.map((definition) => aliasBindingMetadata(definition));
}

/** Every tool name, older ones too. */
export function listActionBindings(): ActionBinding[] {
  return entries.map(toBinding);
}

export function actionBindingForId(id: string): ActionBinding | null {
  const entry = entries.find((candidate) => candidate.id === id && candidate.legacyAliasFor === undefined);
  return entry ? toBinding(entry) : null;
}

export function actionBindingForTool(toolName: string): CatalogEntry | null {
  return entriesByTool.get(toolName) ?? null;
}

interface ExecutableOptions {
  readonly surface?: ActionSurface | '';
  /** `false` leaves out what the REST API runs. */
  readonly apiAvailable?: boolean;
}

/** What can run, older tool names too. */
export function listExecutableBindings({ surface, apiAvailable }: ExecutableOptions = {}): CatalogEntry[] {
  return entries.filter(
    ({ handlerBackend, surfaces }) =>
      handlerBackend !== 'none' &&
      (!surface || surfaces.includes(surface)) &&
      (apiAvailable !== false || handlerBackend !== 'rest'),
  );
}
