/**
 * Checks what a caller hands to an action against the action's schema, before the action runs. Three rules differ from
 * plain JSON Schema: an object refuses properties that it doesn't list, unless it says otherwise; a `limit` above its
 * maximum is lowered to it; a value that one of several `oneOf` variants accepts passes on as it came.
 */
import type { ActionDefinition, JsonSchema, Schema } from '@quenvarlis/action-registry';
import { z } from 'zod';
import { ToolRefusal } from './results/tool-refusal';

// Else zod makes code from text, which the content policy of a page may forbid and report.
z.config({ jitless: true });

type CheckedAction<Input> = Pick<ActionDefinition<string, Input>, 'id' | 'inputSchema'>;

const MOST_ISSUES = 8;

/** The input as its handler may trust it. Callers know a refusal by how its text begins: "Invalid input for ". */
export function parseRegisteredActionInput<Input>({ id, inputSchema }: CheckedAction<Input>, input: unknown): Input {
  if (typeof input !== 'object' || input === null || Array.isArray(input)) {
    throw new ToolRefusal(`Invalid input for ${id}: expected an object`);
  }
  const result = inputValidator(inputSchema).safeParse(input);
  if (result.success) return result.data;
  const issues = result.error.issues.flatMap((issue) => {
    // What the field takes, in the words in which the model was told before.
    const { description } = inputSchema.properties?.[String(issue.path[0])] ?? {};
    return describeIssue(issue).map((text) => (description === undefined ? text : `${text} (${description})`));
  });
  throw new ToolRefusal(`Invalid input for ${id}: ${issues.slice(0, MOST_ISSUES).join('; ')}`);
}

/** Compiling costs far more than a check, and a schema never changes. */
const compiled = new WeakMap<JsonSchema, z.ZodType>();

function inputValidator<Input>(schema: Schema<Input>): z.ZodType<Input> {
  let validator = compiled.get(schema);
  if (!validator) {
    validator = jsonSchemaToValidator({ ...schema, type: 'object' });
    compiled.set(schema, validator);
  }
  // The schema's type comes from the same builders as the schema.
  return validator as z.ZodType<Input>;
}

/** The object validator itself, for a caller that wants more than to parse. A choice of inputs isn't applied. */
export function registeredActionInputValidator(
  action: CheckedAction<unknown>,
  schema: JsonSchema = action.inputSchema,
): z.ZodType {
  return objectValidator(schema);
}

export function jsonSchemaToValidator(schema: JsonSchema): z.ZodType {
  const validator = validatorOf(schema);
  return schema.description === undefined ? validator : validator.describe(schema.description);
}

function validatorOf(schema: JsonSchema): z.ZodType {
  const { type } = schema;
  if (schema.oneOf?.length) return exactlyOne(schema.oneOf.map(jsonSchemaToValidator));
  if (schema.anyOf?.length) return firstOf(schema.anyOf.map(jsonSchemaToValidator));
  if (schema.const !== undefined) return constantValidator(schema.const);
  if (typeof type === 'object') return firstOf(type.map((one) => validatorOf({ ...schema, type: one })));
  switch (type) {
    case 'string':
      return stringValidator(schema);
    case 'number':
    case 'integer':
      return numberValidator(schema);
    case 'boolean':
      return z.boolean();
    case 'null':
      return z.null();
    case 'array':
      return arrayValidator(schema);
    case 'object':
      return withPropertyCount(objectValidator(schema), schema);
    default:
      return z.unknown();
  }
}

function firstOf(variants: readonly z.ZodType[]): z.ZodType {
  const [only, ...others] = variants;
  return only && others.length === 0 ? only : z.union(variants);
}

function exactlyOne(variants: readonly z.ZodType[]): z.ZodType {
  const [only, ...others] = variants;
  if (only && others.length === 0) return only;
  return z.custom(
    (value) => variants.filter((variant) => variant.safeParse(value).success).length === 1,
    'Value must match exactly one oneOf variant',
  );
}

function constantValidator(value: unknown): z.ZodType {
  const isPrimitive =
    value === null || typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean';
  return isPrimitive ? z.literal(value) : z.unknown();
}

/** An absent bound adds no check, here and below: a large input holds thousands of values. */
function stringValidator({ enum: words, minLength, maxLength, pattern, format }: JsonSchema): z.ZodType {
  if (words?.length && words.every((word) => typeof word === 'string')) return z.enum(words);
  let validator = z.string();
  if (minLength !== undefined) validator = validator.min(minLength);
  if (maxLength !== undefined) validator = validator.max(maxLength);
  if (pattern !== undefined) validator = validator.regex(new RegExp(pattern, 'u'));
  const isUrl = format === 'uri' || format === 'url';
  return isUrl ? validator.refine((value) => URL.canParse(value), 'Invalid URL') : validator;
}

function numberValidator({ type, minimum, maximum }: JsonSchema): z.ZodType {
  let validator: z.ZodNumber = type === 'integer' ? z.int() : z.number();
  if (minimum !== undefined) validator = validator.min(minimum);
  if (maximum !== undefined) validator = validator.max(maximum);
  return validator;
}

function arrayValidator({ items = {}, minItems = 0, maxItems = Infinity }: JsonSchema): z.ZodType {
  return z.array(jsonSchemaToValidator(items)).min(minItems).max(maxItems);
}

function objectValidator({ properties = {}, required = [], additionalProperties = false }: JsonSchema): z.ZodType {
  const shape = Object.fromEntries(
    Object.entries(properties).map(([name, schema]) => {
      const validator = clampedToMaximum(name, schema, jsonSchemaToValidator(schema));
      return [name, required.includes(name) ? validator : validator.optional()];
    }),
  );
  if (additionalProperties === false) return z.strictObject(shape);
  const others = additionalProperties === true ? z.unknown() : jsonSchemaToValidator(additionalProperties);
  return withoutPrototypeKey.pipe(z.object(shape).catchall(others));
}

/** zod drops this key from an open object without a word; refusing it tells the caller. */
const withoutPrototypeKey = z.custom(
  (value) => typeof value !== 'object' || value === null || !Object.hasOwn(value, '__proto__'),
  'Unrecognized key: "__proto__"',
);

/** Lowers a page size to its maximum, because asking for too much is no mistake worth a refusal. */
function clampedToMaximum(name: string, { type, maximum }: JsonSchema, validator: z.ZodType): z.ZodType {
  const isPageSize = name === 'limit' || name === 'numItems';
  if (!isPageSize || (type !== 'integer' && type !== 'number') || maximum === undefined) return validator;
  return z.preprocess((value) => (typeof value === 'number' && value > maximum ? maximum : value), validator);
}

function withPropertyCount(validator: z.ZodType, { minProperties, maxProperties }: JsonSchema): z.ZodType {
  const count = (value: unknown): number => Object.keys(Object(value)).length;
  let counted = validator;
  if (minProperties !== undefined) {
    const message = `Object must have at least ${minProperties} properties`;
    counted = counted.refine((value) => count(value) >= minProperties, message);
  }
  if (maxProperties !== undefined) {
    const message = `Object must have at most ${maxProperties} properties`;
    counted = counted.refine((value) => count(value) <= maxProperties, message);
  }
  return counted;
}

/** "path: message". When no variant of a choice accepts the value, the faults of each variant say what was expected. */
function describeIssue(issue: z.core.$ZodIssue, above: readonly PropertyKey[] = []): string[] {
  const path = [...above, ...issue.path];
  if (issue.code === 'invalid_union' && issue.errors.length > 0) {
    return issue.errors.flat().flatMap((inner) => describeIssue(inner, path));
  }
  return [`${path.length > 0 ? path.join('.') : '(root)'}: ${issue.message}`];
}
