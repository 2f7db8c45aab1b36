/**
 * Checks the arguments of a call against the schema of its tool, and tells the model what to mend. It knows the part of JSON Schema
 * with which tools describe themselves.
 */
import type { JsonSchema } from '@quenvarlis/action-registry';
import { isRecord, type UnknownRecord } from '@/domain/unknown-value';
import { propertyOf, toolArgumentsExample, typesOf, WHY_ARGUMENT } from './tool-arguments';

const MOST_ISSUES = 6;

type CheckedArguments =
  | { readonly ok: true; readonly args: UnknownRecord }
  | { readonly ok: false; readonly issues: readonly string[]; readonly error: string };

export function validateToolArguments(
  tool: string,
  args: UnknownRecord,
  schema: JsonSchema | undefined,
): CheckedArguments {
  if (!isRecord(schema)) return { ok: true, args };
  const sent = withoutEmptyOptions(args, schema);
  const issues = objectIssues(sent, schema, '').slice(0, MOST_ISSUES);
  if (issues.length === 0) return { ok: true, args: sent };
  const error = `Invalid arguments for ${tool}: ${issues.join('; ')}. Fix only these arguments and call ${tool} again, for example ${toolArgumentsExample(schema)}.`;
  return { ok: false, issues, error };
}

/** Models send null for an option that they leave out. */
function withoutEmptyOptions(args: UnknownRecord, schema: JsonSchema): UnknownRecord {
  const isMeant = (name: string) =>
    schema.required?.includes(name) === true || typesOf(propertyOf(schema, name)).includes('null');
  return Object.fromEntries(Object.entries(args).filter(([name, value]) => value !== null || isMeant(name)));
}

/** `path` leads to the object; it is empty for the arguments themselves, and else ends with a point. */
function objectIssues(value: UnknownRecord, schema: JsonSchema, path: string): string[] {
  const { required = [], properties = {}, additionalProperties, minProperties = 0 } = schema;
  const isChecked = (name: string) => path !== '' || name !== WHY_ARGUMENT;
  const known = Object.keys(properties).filter(isChecked);
  const isSent = (name: string) => Object.hasOwn(value, name) && value[name] !== undefined;
  const sent = Object.keys(value).filter(isChecked);
  const unknown = additionalProperties === false ? sent.filter((name) => !known.includes(name)) : [];
  return [
    ...required.filter((name) => !isSent(name)).map((name) => `missing required "${path}${name}"`),
    ...(unknown.length > 0
      ? [`unknown ${unknown.map((name) => `"${path}${name}"`).join(', ')} (allowed: ${known.join(', ') || 'none'})`]
      : []),
    ...(sent.length < minProperties ? [`send at least ${minProperties} of: ${known.join(', ')}`] : []),
    ...sent.flatMap((name) => valueIssues(value[name], propertyOf(schema, name), path + name)),
  ];
}

function valueIssues(value: unknown, schema: JsonSchema | undefined, path: string): string[] {
  if (!schema) return [];
  const types = typesOf(schema);
  const isWrong = types.length > 0 && !types.some((type) => isOfType(value, type));
  if (isWrong) return [`"${path}" must be ${types.join(' or ')}`];
  if (schema.enum && !schema.enum.includes(value)) {
    return [`"${path}" must be one of ${schema.enum.map((item) => JSON.stringify(item)).join(', ')}`];
  }
  if (typeof value === 'number') {
    const { minimum = -Infinity, maximum = Infinity } = schema;
    if (value < minimum) return [`"${path}" must be >= ${minimum}`];
    return value > maximum ? [`"${path}" must be <= ${maximum}`] : [];
  }
  if (typeof value === 'string') {
    return lengthIssues(value.length, schema.minLength, schema.maxLength, `"${path}"`, 'characters');
  }
  if (Array.isArray(value)) {
    const issues = lengthIssues(value.length, schema.minItems, schema.maxItems, `"${path}"`, 'items');
    for (let index = 0; index < value.length && issues.length < MOST_ISSUES; index += 1) {
      issues.push(...valueIssues(value[index], schema.items, `${path}[${index}]`));
    }
    return issues;
  }
  const isDescribed = schema.properties || schema.required || schema.additionalProperties === false;
  return isRecord(value) && isDescribed ? objectIssues(value, schema, `${path}.`) : [];
}

function lengthIssues(length: number, least = 0, most = Infinity, name: string, unit: string): string[] {
  if (length < least) return [`${name} needs at least ${least} ${unit}`];
  return length > most ? [`${name} allows at most ${most} ${unit}`] : [];
}

function isOfType(value: unknown, type: string): boolean {
  switch (type) {
    case 'null':
      return value === null;
    case 'array':
      return Array.isArray(value);
    case 'object':
      return isRecord(value);
    case 'integer':
      return Number.isInteger(value);
    case 'number':
      return Number.isFinite(value);
    default:
      return typeof value === type;
  }
}
