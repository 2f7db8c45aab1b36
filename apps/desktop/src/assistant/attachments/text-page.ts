/** A long text reaches the model page by page. */

const PAGE_CHARACTERS = 12_000;

export interface TextPage {
  readonly text: string;
  readonly offset: number;
  /** Null on the last page. */
  readonly nextOffset: number | null;
  readonly totalChars: number;
  readonly truncated: boolean;
}

export function textPage(whole: string, offset = 0, limit = PAGE_CHARACTERS): TextPage {
  const from = Math.max(0, Math.floor(offset));
  const text = whole.slice(from, from + Math.max(1, Math.floor(limit)));
  const end = from + text.length;
  const nextOffset = end < whole.length ? end : null;
  return { text, offset: from, nextOffset, totalChars: whole.length, truncated: nextOffset !== null };
}
