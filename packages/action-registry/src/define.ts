/**
 * The record that describes one workspace action, and the defaults that a declaration may leave out. Whoever adds an
 * action copies a declaration of its family and changes it; the catalog checks the whole list when it loads.
 */
import { type JsonSchema, type Schema, type ValueOf, flag, integer, list, nullable, object, text } from './json-schema';

export const ALL_SURFACES = ['assistant', 'mcp', 'cli', 'desktop', 'web'] as const;
export const DESKTOP_SURFACES = ['desktop'] as const;
export const DESKTOP_WEB_SURFACES = ['desktop', 'web'] as const;
export const WEB_CLI_SURFACES = ['web', 'cli'] as const;

export type ActionSurface = (typeof ALL_SURFACES)[number];
export type ActionRisk = 'read' | 'reversible' | 'consequential' | 'destructive';
export type ActionConfirmation = 'none' | 'review' | 'always';
export type ActionResult = 'collection' | 'text' | 'audio' | 'usage' | 'operation' | 'entity';
/** Who runs it: the reactive backend, the REST API, the desktop app, the web app's own server, or nobody yet. */
export type ActionBackend = 'backend' | 'rest' | 'desktop' | 'web' | 'none';

export interface ActionExample {
  readonly title: string;
  readonly input: Readonly<Record<string, unknown>>;
}

export interface ActionDefinition<Id extends string = string, Input = Record<string, unknown>> {
  readonly id: Id;
  readonly version: 1;
  readonly toolName: string;
  /** For people, in Spanish. */
  readonly title: string;
  /** For models, in English. */
  readonly description: string;
  readonly domain: string;
  readonly verb: string;
  readonly scope: string;
  readonly risk: ActionRisk;
  readonly confirmation: ActionConfirmation;
  readonly idempotent: boolean;
  readonly openWorld: boolean;
  readonly surfaces: readonly ActionSurface[];
  readonly result: ActionResult;
  readonly inputSchema: Schema<Input>;
  readonly outputSchema: JsonSchema;
  readonly handlerKey: string;
  readonly handlerBackend: ActionBackend;
  readonly examples: readonly ActionExample[];
  readonly aliases: readonly string[];
  readonly deprecated: boolean;
  readonly replacement?: string;
  readonly effects: string;
  readonly authNotes?: string;
}

type Names = 'id' | 'toolName' | 'aliases';
type Required = 'title' | 'description' | 'domain' | 'verb' | 'scope' | 'risk' | 'result' | 'handlerBackend';
type Derived = 'version' | 'handlerKey' | 'inputSchema';

/** What a family writes down for one action beside its names. */
export interface ActionDetails<S extends JsonSchema = JsonSchema, R extends ActionRisk = ActionRisk>
  extends Pick<ActionDefinition, Required>, Partial<Omit<ActionDefinition, Names | Required | Derived>> {
  readonly risk: R;
  readonly inputSchema: S;
  /** A write that must name its request, so that a repeated call can't run twice. */
  readonly requireRequestId?: boolean;
}

/** The handler's key is always the tool's name. */
export interface ActionDeclaration<
  Id extends string = string,
  S extends JsonSchema = JsonSchema,
  R extends ActionRisk = ActionRisk,
> extends ActionDetails<S, R> {
  readonly id: Id;
  readonly toolName: string;
  readonly aliases?: readonly string[];
}

/** The input that reaches a handler: that of the declaration, and on a write the id of the request. */
export type InputWithRequest<S extends JsonSchema, R extends ActionRisk> = R extends 'read'
  ? ValueOf<S>
  : ValueOf<S> & { readonly request_id?: string };

export function defineAction<const Id extends string, S extends JsonSchema, R extends ActionRisk>(
  declared: ActionDeclaration<Id, S, R>,
): ActionDefinition<Id, InputWithRequest<S, R>> {
  const { risk, domain, verb, result } = declared;
  const isWholeList =
    risk === 'read' && result === 'collection' && declared.handlerBackend === 'backend' && !declared.outputSchema;
  const schema = isWholeList ? withListCursor(declared.inputSchema) : declared.inputSchema;
  return {
    id: declared.id,
    version: 1,
    toolName: declared.toolName,
    title: declared.title,
    description: declared.description,
    domain,
    verb,
    scope: declared.scope,
    risk,
    confirmation: declared.confirmation ?? DEFAULT_CONFIRMATION[risk],
    idempotent: declared.idempotent ?? risk === 'read',
    openWorld: declared.openWorld ?? false,
    surfaces: declared.surfaces ?? ALL_SURFACES,
    result: declared.result,
    inputSchema: withRequestId(schema, risk, declared.requireRequestId === true),
    outputSchema: declared.outputSchema ?? defaultOutputSchema(declared.result),
    handlerKey: declared.toolName,
    handlerBackend: declared.handlerBackend,
    examples: declared.examples ?? [],
    aliases: declared.aliases ?? [],
    deprecated: declared.deprecated ?? false,
    ...(declared.replacement !== undefined && { replacement: declared.replacement }),
    effects: declared.effects ?? `${EFFECT[risk]} ${domain}${risk === 'read' ? ' state' : ''} (${verb}).`,
    ...(declared.authNotes !== undefined && { authNotes: declared.authNotes }),
  };
}

const DEFAULT_CONFIRMATION = {
  read: 'none',
  reversible: 'review',
  consequential: 'review',
  destructive: 'always',
} as const;

const EFFECT = {
  read: 'Reads',
  reversible: 'Mutates',
  consequential: 'Mutates',
  destructive: 'Permanently mutates',
} as const;

export const REQUEST_ID_PROPERTY = text(
  1,
  120,
  'A new random one for each new write; the same only to repeat a call whose answer was lost.',
);

/** Gives every write a `request_id`. In a choice of inputs, each variant gets its own. */
export function withRequestId<S extends JsonSchema, R extends ActionRisk>(
  schema: S,
  risk: R,
  required: boolean,
): Schema<InputWithRequest<S, R>> {
  if (risk === 'read') return schema;
  const extend = (variant: JsonSchema): JsonSchema => withRequestId(variant, risk, required);
  if (schema.anyOf?.length) return { ...schema, anyOf: schema.anyOf.map(extend) };
  if (schema.oneOf?.length) return { ...schema, oneOf: schema.oneOf.map(extend) };

  const names = schema.required ?? [];
  const allNames = required && !names.includes('request_id') ? [...names, 'request_id'] : names;
  const { required: _, ...rest } = schema;
  return {
    ...rest,
    type: 'object',
    properties: { ...schema.properties, request_id: REQUEST_ID_PROPERTY },
    ...(allNames.length > 0 && { required: allNames }),
  } as unknown as S;
}

/** Of a list that the backend gives as a whole. Who runs the action hands on as much of it as a model's memory takes. */
export const LIST_CURSOR = integer(
  { minimum: 0, maximum: 2_000_000 },
  'Place in a long list at which this answer begins: the nextCursor that came with the one before. Omit it for the first.',
);

function withListCursor<S extends JsonSchema>(schema: S): S {
  return { ...schema, properties: { ...schema.properties, cursor: LIST_CURSOR } };
}

/** The id of a workspace record, as actions take it. */
export const idString = (description?: string): Schema<string> => text(1, 200, description);

/** An object that may carry more than the fields named here. */
export function openObject(
  properties: Readonly<Record<string, JsonSchema>> = {},
  required: readonly string[] = [],
): Schema<Record<string, unknown>> {
  return { type: 'object', properties, ...(required.length > 0 && { required }), additionalProperties: true };
}

/** `{data: {…}}`, by default with every field required. */
export function dataOutput(
  properties: Readonly<Record<string, JsonSchema>>,
  required: readonly string[] = Object.keys(properties),
): JsonSchema {
  return object({ data: { ...openObject(properties), required } }, ['data']);
}

/** One page of a longer list, and where the next one begins. */
export const PAGE_FIELDS = { page: list(openObject()), isDone: flag(), continueCursor: text() };

export function pageOutput(properties: Readonly<Record<string, JsonSchema>> = {}): JsonSchema {
  return dataOutput({ ...PAGE_FIELDS, ...properties });
}

export const nullableDataOutput = (): JsonSchema => object({ data: nullable(openObject()) }, ['data']);

export function defaultOutputSchema(result: ActionResult): JsonSchema {
  return DEFAULT_OUTPUT[result];
}

const oneRecord = object({ data: openObject() }, ['data']);

const DEFAULT_OUTPUT: Readonly<Record<ActionResult, JsonSchema>> = {
  collection: object({ data: list(openObject()) }, ['data']),
  text: dataOutput({ text: text() }, []),
  audio: dataOutput({ audio_url: text() }, []),
  operation: nullableDataOutput(),
  usage: oneRecord,
  entity: oneRecord,
};
