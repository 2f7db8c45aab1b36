/** What every tool answers: a text for models, the same as data for programs, and whether it failed. */
export interface ToolResult {
  /** The first item holds the whole answer, and a second one where a list goes on. */
  readonly content: readonly { readonly type: 'text'; readonly text: string }[];
  readonly structuredContent?: { readonly data: unknown; readonly nextCursor?: unknown };
  readonly isError?: true;
  readonly _meta?: { readonly [OUTCOME_META_KEY]: ToolOutcome };
}

export const OUTCOME_META_KEY = 'quenvarlis/outcome';

/** Of a failure: whether the request may have taken effect, or surely hasn't and may be tried again later. */
export type ToolOutcome = 'uncertain' | 'transient';

/** An answer without the fields that could let somebody in or say who somebody is. A part of a list says where it goes on. */
export function toolResult(answer: unknown, nextCursor?: string | number): ToolResult {
  const data = withoutCredentials(answer ?? null);
  const told = [data, ...(nextCursor === undefined ? [] : [{ nextCursor }])];
  return {
    content: told.map((part) => ({ type: 'text', text: JSON.stringify(part) })),
    structuredContent: { data, ...(nextCursor !== undefined && { nextCursor }) },
  };
}

const CREDENTIAL_KEYS = new Set([
  'bridgeToken',
  'tokenHash',
  'personalToken',
  'refreshToken',
  'accessToken',
  'userId',
  'user_id',
  'access_token',
  'refresh_token',
]);

/** In place of an account's id. */
export const UNNAMED_ACCOUNT = 'an account';

/** How a card writes a person of one of its fields who has an account. */
const ACCOUNT_AS_TEXT = /^\{"userId":"[^"]*"\}$/;

function withoutCredentials(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutCredentials);
  if (typeof value === 'string' && ACCOUNT_AS_TEXT.test(value)) return UNNAMED_ACCOUNT;
  if (typeof value !== 'object' || value === null) return value;
  const kept = Object.entries(value).filter(([key]) => !CREDENTIAL_KEYS.has(key));
  return Object.fromEntries(kept.map(([key, field]) => [key, withoutCredentials(field)]));
}

/** True for a result after which something may have been written, although it says that it failed. */
export function preserveWriteReceipt({ structuredContent }: Pick<ToolResult, 'structuredContent'>): boolean {
  const data = structuredContent?.data;
  if (typeof data !== 'object' || data === null) return false;
  return ('applied' in data && data.applied === true) || ('code' in data && data.code === 'unknown_outcome');
}
