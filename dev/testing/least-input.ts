/** For tests that call every action: the least that its schema takes. */
import type { JsonSchema } from '@quenvarlis/action-registry';

/** `idOf` gives the value of a field that names a thing, and undefined for any other field. */
export function leastOf(schema: JsonSchema, idOf: (name: string) => unknown, name = ''): unknown {
  const { type, enum: words, items = {}, minItems = 1, properties = {}, required = [] } = schema;
  const variant = schema.anyOf?.[0] ?? schema.oneOf?.[0];
  if (variant) return leastOf(variant, idOf, name);
  if (words) return words[0];
  switch (typeof type === 'object' ? type[0] : type) {
    case 'object':
      return Object.fromEntries(required.map((key) => [key, leastOf(properties[key] ?? {}, idOf, key)]));
    case 'array':
      return Array.from({ length: minItems }, () => leastOf(items, idOf, name));
    case 'string':
      return idOf(name) ?? (name === 'dueAt' ? '2027-01-08' : 'Plan');
    case 'boolean':
      return true;
    default:
      return schema.minimum ?? 1;
  }
}
