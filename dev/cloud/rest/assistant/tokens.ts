/**
 * Counts what a request costs. A service reads anew only what stands behind the first difference from a request that it has read
 * before; tools and instructions come first for it, whatever their order in the request.
 */
import { listOf, type UnknownRecord } from '../../../../apps/desktop/src/domain/unknown-value';
import type { Cloud } from '../../cloud';
import { memory } from '../family';

const LETTERS_PER_TOKEN = 4;
const REMEMBERED = 8;

const requestsRead = memory(() => new Map<string, readonly string[]>());

export const tokensIn = (text: string) => Math.ceil(text.length / LETTERS_PER_TOKEN);

/** Remembers the request for the ones to come. */
export function countPrompt(cloud: Cloud, accountId: string, body: UnknownRecord) {
  const { tools, system, messages } = body;
  const text = [...listOf(tools), system ?? '', ...listOf(messages)].map((each) => JSON.stringify(each)).join('\n');
  const before = requestsRead(cloud).get(accountId) ?? [];
  requestsRead(cloud).set(accountId, [text, ...before].slice(0, REMEMBERED));
  const known = Math.max(0, ...before.map((other) => sameStart(text, other)));
  return { prompt_tokens: tokensIn(text), cached_tokens: Math.floor(known / LETTERS_PER_TOKEN) };
}

function sameStart(a: string, b: string): number {
  let [same, different] = [0, Math.min(a.length, b.length) + 1];
  while (different - same > 1) {
    const middle = Math.floor((same + different) / 2);
    if (b.startsWith(a.slice(0, middle))) same = middle;
    else different = middle;
  }
  return same;
}
