/** Turns what a model sent as arguments into the one object that a tool's schema asks for. */
import type { JsonSchema } from '@quenvarlis/action-registry';
import { canonicalJson } from '@quenvarlis/connector-core/results/canonical-json';
import { isRecord, type UnknownRecord } from '@/domain/unknown-value';
import { parseJson, parseLooseToolJson } from './loose-json';

/** Why the model makes the call. Every tool takes it, and none looks at it. */
export const WHY_ARGUMENT = 'why';

type ReadArguments =
  | { readonly ok: true; readonly args: UnknownRecord }
  | { readonly ok: false; readonly error: string };

export function parseToolArguments(raw: unknown, schema: JsonSchema | undefined): ReadArguments {
  const read = readArguments(raw);
  if (!read) {
    return {
      ok: false,
      error: `Tool arguments must be a single JSON object, for example ${toolArgumentsExample(schema)}. Send only that object in the arguments field, without XML tags, code fences or extra text, and do not repeat the same malformed call.`,
    };
  }
  const args = Object.entries(read).map(([name, value]) => [name, coerced(value, propertyOf(schema, name))]);
  return { ok: true, args: Object.fromEntries(args) };
}

function readArguments(raw: unknown): UnknownRecord | undefined {
  if (raw == null) return {};
  if (typeof raw === 'string') return parseLooseToolJson(raw);
  return isRecord(raw) ? raw : undefined;
}

/** The schema of one property. A model may send any name, even "constructor". */
export function propertyOf(schema: JsonSchema | undefined, name: string): JsonSchema | undefined {
  const properties = schema?.properties ?? {};
  return Object.hasOwn(properties, name) ? properties[name] : undefined;
}

export function typesOf({ type = [] }: JsonSchema = {}): readonly string[] {
  return typeof type === 'string' ? [type] : type;
}

/** Models send numbers, switches and lists as texts. */
function coerced(value: unknown, schema: JsonSchema | undefined): unknown {
  if (typeof value !== 'string') return value;
  const types = typesOf(schema);
  const text = value.trim();
  const takes = (...names: readonly string[]) => types.some((type) => names.includes(type));
  if (takes('null') && (text === 'null' || text === '')) return null;
  if (takes('string')) return value;
  if (takes('integer', 'number') && /^-?\d+(?:\.\d+)?$/.test(text)) return Number(text);
  if (takes('boolean') && (text === 'true' || text === 'false')) return text === 'true';
  const parsed = takes('object', 'array') ? parseJson(text) : undefined;
  return typeof parsed === 'object' && parsed !== null ? parsed : value;
}

// What is right

const EXAMPLES = new Map<string, unknown>([
  ['integer', 0],
  ['number', 0],
  ['boolean', true],
  ['array', []],
  ['object', {}],
]);

/** Arguments that the schema takes, as JSON. */
export function toolArgumentsExample(schema: JsonSchema | undefined): string {
  const { required = [], properties = {} } = schema ?? {};
  const names = required.length > 0 ? required : Object.keys(properties).slice(0, 2);
  const example = names.map((name) => {
    const types = typesOf(propertyOf(schema, name));
    return [name, [...EXAMPLES].find(([type]) => types.includes(type))?.[1] ?? '...'];
  });
  return JSON.stringify(Object.fromEntries(example));
}

// Repeated calls

/** The same for calls that ask for the same, however their arguments were written. */
export function toolCallFingerprint(name: string, raw: unknown): string {
  const args = readArguments(raw);
  if (!args) return `${name}:${typeof raw === 'string' ? raw : JSON.stringify(raw)}`;
  const { [WHY_ARGUMENT]: _, ...asked } = args;
  return `${name}:${canonicalJson(asked)}`;
}
