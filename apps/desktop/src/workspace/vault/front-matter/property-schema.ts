/** What kinds the properties of a vault note have, as its front matter says it in a key of its own. */
import { isPropertyFieldKind, type PropertyFieldKind } from '@quenvarlis/api-client';
import { isMap, isScalar, isSeq, type Node, type YAMLMap } from 'yaml';
import { hasProtectedSyntax } from './yaml-text';

export const PROPERTY_SCHEMA_KEY = 'quenvarlis-property-schema';

export interface PropertyDefinition {
  readonly type: PropertyFieldKind;
  /** What can be chosen. */
  readonly options?: readonly string[];
}

/** By the names of the properties. They come from the person's file, so the record has no prototype. */
export type PropertySchema = Readonly<Record<string, PropertyDefinition>>;

export const NO_PROPERTY_SCHEMA = propertySchema([]);

export function propertySchema(definitions: readonly (readonly [string, PropertyDefinition])[]): PropertySchema {
  return Object.assign(Object.create(null), Object.fromEntries(definitions)) as PropertySchema;
}

/** Null for one that a change here could damage, or that says what nobody here understands. */
export function parsePropertySchema(node: Node | null): PropertySchema | null {
  const properties = plainFields(node);
  if (!properties) return null;
  const definitions = Array.from(properties, ([name, value]) => {
    const definition = parseDefinition(value);
    return definition && ([name, definition] as const);
  });
  return definitions.includes(null) ? null : propertySchema(definitions.filter((definition) => definition !== null));
}

function parseDefinition(node: Node): PropertyDefinition | null {
  const fields = plainFields(node);
  if (!fields || [...fields.keys()].some((name) => name !== 'type' && name !== 'options')) return null;
  const type = plainText(fields.get('type'));
  const list = fields.get('options');
  if (!isPropertyFieldKind(type)) return null;
  if (!list) return { type };
  if (!hasOptions(type) || !isSeq(list) || hasProtectedSyntax(list)) return null;
  const options = list.items.map((item) => plainText(item as Node));
  return options.includes(null) ? null : { type, options: options.filter((option) => option !== null) };
}

export function hasOptions(type: PropertyFieldKind): boolean {
  return type === 'select' || type === 'multi';
}

/** Null unless it is a mapping of plain names, each of them once. */
function plainFields(node: Node | null): Map<string, Node> | null {
  if (!isMap(node) || hasProtectedSyntax(node)) return null;
  const fields = new Map<string, Node>();
  for (const { key, value } of (node as YAMLMap<Node, Node | null>).items) {
    const name = plainText(key);
    if (name === null || value === null || fields.has(name)) return null;
    fields.set(name, value);
  }
  return fields;
}

function plainText(node: Node | undefined): string | null {
  return isScalar(node) && typeof node.value === 'string' && !hasProtectedSyntax(node) ? node.value : null;
}
