/** What every tool answers: a text for models, the same as data for programs, and whether it failed. */
export interface ToolResult {
  /** The first item holds the whole answer. */
  readonly content: readonly { readonly type: 'text'; readonly text: string }[];
  readonly structuredContent?: { readonly data: unknown; readonly nextCursor?: unknown };
  readonly isError?: true;
  readonly _meta?: { readonly [OUTCOME_META_KEY]: ToolOutcome };
}

export const OUTCOME_META_KEY = 'quenvarlis/outcome';

/** Of a failure: whether the request may have taken effect, or surely hasn't and may be tried again later. */
export type ToolOutcome = 'uncertain' | 'transient';

/** True for a result after which something may have been written, although it says that it failed. */
export function preserveWriteReceipt({ structuredContent }: Pick<ToolResult, 'structuredContent'>): boolean {
  const data = structuredContent?.data;
  if (typeof data !== 'object' || data === null) return false;
  return ('applied' in data && data.applied === true) || ('code' in data && data.code === 'unknown_outcome');
}
