/**
 * How a definition appears in the catalog: one entry for its tool name and one for each older name. Only an entry with
 * `legacyAliasFor` is an alias; lists that people or models read leave those out.
 */
import type { ActionDefinition } from './define';

export interface ActionMetadata extends Omit<
  ActionDefinition,
  'toolName' | 'inputSchema' | 'outputSchema' | 'examples' | 'aliases'
> {
  /** The current tool name, on an alias. */
  readonly legacyAliasFor?: string;
}

export interface CatalogEntry extends ActionDefinition {
  readonly legacyAliasFor?: string;
}

export interface ActionBinding {
  readonly toolName: string;
  readonly metadata: CatalogEntry;
  readonly action: CatalogEntry;
}

export function catalogEntries(definition: ActionDefinition): CatalogEntry[] {
  const { toolName, inputSchema, outputSchema, examples, aliases } = definition;
  return [
    definition,
    ...aliases.map((alias) => ({
      ...aliasBindingMetadata(definition, toolName),
      toolName: alias,
      inputSchema,
      outputSchema,
      examples,
      aliases,
    })),
  ];
}

/**
 * An action without its names, schemas and examples. With `legacyAliasFor` it is described as an older name of that
 * one.
 */
export function aliasBindingMetadata(definition: ActionDefinition, legacyAliasFor?: string): ActionMetadata {
  // oxlint-disable-next-line no-unused-vars -- named here to leave them out
  const { toolName, inputSchema, outputSchema, examples, aliases, ...metadata } = definition;
  return legacyAliasFor === undefined ? metadata : { ...metadata, legacyAliasFor };
}

export function toBinding(entry: CatalogEntry): ActionBinding {
  return { toolName: entry.toolName, metadata: entry, action: entry };
}
