/**
 * Builders for the JSON Schemas of action inputs and outputs. Each schema is a plain record and also knows, for the
 * compiler alone, the type of the values that it accepts, so that a handler knows its input. Bounds of 0 are left out;
 * a rarer bound is added to a copy, and the type stays: `{ ...object(fields), minProperties: 1 }`.
 */

export interface JsonSchema {
  readonly type?: JsonTypeName | readonly JsonTypeName[];
  readonly description?: string;
  readonly enum?: readonly unknown[];
  readonly const?: unknown;
  readonly minLength?: number;
  readonly maxLength?: number;
  readonly pattern?: string;
  readonly format?: string;
  readonly minimum?: number;
  readonly maximum?: number;
  readonly items?: JsonSchema;
  readonly minItems?: number;
  readonly maxItems?: number;
  readonly properties?: Readonly<Record<string, JsonSchema>>;
  readonly required?: readonly string[];
  readonly additionalProperties?: boolean | JsonSchema;
  readonly minProperties?: number;
  readonly maxProperties?: number;
  readonly anyOf?: readonly JsonSchema[];
  readonly oneOf?: readonly JsonSchema[];
}

export type JsonTypeName = 'string' | 'number' | 'integer' | 'boolean' | 'null' | 'array' | 'object';

declare const accepts: unique symbol;

/** A schema whose accepted values have the type `T`. The mark exists for the compiler only. */
export type Schema<T> = JsonSchema & { readonly [accepts]?: T };

/** The type of the values that a schema accepts. */
export type ValueOf<S> = S extends { readonly [accepts]?: infer T } ? Exclude<T, undefined> : never;

type Fields = Readonly<Record<string, JsonSchema>>;

type ObjectOf<F extends Fields, R extends keyof F> = { [K in R]: ValueOf<F[K]> } & {
  [K in Exclude<keyof F, R>]?: ValueOf<F[K]>;
};

/** An object of these fields; `required` names those that must be there. Other fields are refused. */
export function object<F extends Fields, const R extends keyof F & string = never>(
  properties: F,
  required: readonly R[] = [],
  description?: string,
): Schema<ObjectOf<F, R>> {
  return {
    type: 'object',
    ...about(description),
    properties,
    ...(required.length > 0 && { required }),
    additionalProperties: false,
  };
}

/** An object with any property names and one shape of value. */
export function record<S extends JsonSchema>(values: S, description?: string): Schema<Record<string, ValueOf<S>>> {
  return { type: 'object', ...about(description), additionalProperties: values };
}

export function text(minLength = 0, maxLength = 0, description?: string): Schema<string> {
  return {
    type: 'string',
    ...about(description),
    ...(minLength > 0 && { minLength }),
    ...(maxLength > 0 && { maxLength }),
  };
}

/** A text that is an absolute URL. */
export function url(minLength = 0, maxLength = 0, description?: string): Schema<string> {
  return { ...text(minLength, maxLength, description), format: 'uri' };
}

/** A text in which the regular expression matches somewhere; anchor it (`^…$`) to hold the whole text. */
export function matching(pattern: string, minLength = 0, maxLength = 0, description?: string): Schema<string> {
  return { ...text(minLength, maxLength, description), pattern };
}

/** One of a fixed list of words. */
export function oneOfWords<const W extends string>(words: readonly W[], description?: string): Schema<W> {
  return { type: 'string', ...about(description), enum: words };
}

export function number(range: Range = {}, description?: string): Schema<number> {
  return { type: 'number', ...about(description), ...range };
}

export function integer(range: Range = {}, description?: string): Schema<number> {
  return { type: 'integer', ...about(description), ...range };
}

export function flag(description?: string): Schema<boolean> {
  return { type: 'boolean', ...about(description) };
}

export function list<S extends JsonSchema>(
  items: S,
  minItems = 0,
  maxItems = 0,
  description?: string,
): Schema<ValueOf<S>[]> {
  return {
    type: 'array',
    ...about(description),
    items,
    ...(minItems > 0 && { minItems }),
    ...(maxItems > 0 && { maxItems }),
  };
}

/** A schema that also accepts null. */
export function nullable<S extends JsonSchema>(schema: S, description?: string): Schema<ValueOf<S> | null> {
  return { ...about(description), anyOf: [schema, { type: 'null' }] };
}

/** The first of these schemas that accepts the value gives the checked value. */
export function either<const S extends readonly JsonSchema[]>(
  anyOf: S,
  description?: string,
): Schema<ValueOf<S[number]>> {
  return { ...about(description), anyOf };
}

/** Any JSON value. */
export function anything(description?: string): Schema<unknown> {
  return { ...about(description) };
}

interface Range {
  readonly minimum?: number;
  readonly maximum?: number;
}

function about(description: string | undefined): { description?: string } | undefined {
  return description === undefined ? undefined : { description };
}
