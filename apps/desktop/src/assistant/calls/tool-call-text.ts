/**
 * Calls that a model wrote into its answer in place of making them. They are found, read, and kept from the person's eyes, also while
 * the answer is still coming in. In code or a quotation, and where the model only repeats what it was given, they are text.
 */
import type { TextRange } from '@/domain/text-ranges';
import { fieldsOf, isRecord } from '@/domain/unknown-value';
import type { ToolCall } from './turn-types';
import { findMarkdownCodeRanges } from './code-ranges';
import type { IsGiven } from './given-texts';
import { findLoneJsonObject, parseJson, parseLooseToolJson, readXmlToolParameters } from './loose-json';
import { toolCallFingerprint } from './tool-arguments';

/** The calls with which an answer ends, each once, and the answer before them. */
export function trailingToolCallBlocks(
  reply: string,
  isGiven: IsGiven,
): { readonly calls: readonly ToolCall[]; readonly rest: string } {
  const blocks = findToolCallBlocks(reply, isGiven).toReversed();
  let from = reply.length;
  const written: string[] = [];
  for (const block of blocks) {
    const isLast = reply.slice(block.to, from).trim() === '';
    if (!isLast || !(block.closed || written.length === 0)) break;
    from = block.from;
    written.unshift(reply.slice(block.from, block.to));
  }
  if (written.length === 0) return { calls: [], rest: reply };
  const calls = new Map<string, ToolCall>();
  for (const call of written.flatMap((block) => parseToolCallBlock(block) ?? [])) {
    const print = toolCallFingerprint(call.name, call.args);
    if (!calls.has(print)) calls.set(print, call);
  }
  return { calls: [...calls.values()], rest: reply.slice(0, from).trimEnd() };
}

/** A finished answer as the person reads it. */
export function stripToolCallText(reply: string, isGiven: IsGiven): string {
  const closed = findToolCallBlocks(reply, isGiven).filter((block) => block.closed);
  return closed.length === 0 ? reply : without(reply, closed).trim();
}

/** The same of an answer that is still coming in. With each piece it only grows. */
export function stripPartialToolCallText(text: string, isGiven: IsGiven): string {
  const blocks = findToolCallBlocks(text, isGiven, true);
  const tag = tagInTheMaking(text, blocks.at(-1)?.to);
  return without(text, tag === undefined ? blocks : [...blocks, { from: tag, to: text.length }]);
}

/** The same of a text that ends in the middle of no tag. `isInCall` as long as what comes next belongs to a call. */
export function readPartialAnswer(
  text: string,
  isGiven: IsGiven,
): { readonly shown: string; readonly isInCall: boolean } {
  const blocks = findToolCallBlocks(text, isGiven, true);
  return { shown: without(text, blocks), isInCall: blocks.at(-1)?.closed === false };
}

function without(text: string, ranges: readonly TextRange[]): string {
  const kept = [...ranges, { from: text.length, to: text.length }].map(({ from }, index) =>
    text.slice(ranges[index - 1]?.to ?? 0, from),
  );
  return kept.join('').replace(/\n{3,}/g, '\n\n');
}

// Where the calls stand

interface ToolCallBlock extends TextRange {
  readonly closed: boolean;
}

/** `isComing` for a text of which more will follow. */
function findToolCallBlocks(text: string, isGiven: IsGiven, isComing = false): ToolCallBlock[] {
  const blocks: ToolCallBlock[] = [];
  let isQuoted: ((at: number) => boolean) | undefined;
  let end = 0;
  for (const { 0: tag, index: from } of text.matchAll(/<tool_call>|<function=[\w.-]+>/g)) {
    if (from < end) continue;
    isQuoted ??= quotations(text, isComing);
    if (isQuoted(from) || !(tag === '<tool_call>' || beginsLine(text, from, blocks.at(-1)?.to))) continue;
    const closing = tag === '<tool_call>' ? '</tool_call>' : '</function>';
    const at = text.indexOf(closing, from + tag.length);
    const closed = at >= 0;
    end = closed ? at + closing.length : text.length;
    // While it is coming in, it may still become another one than that which was given.
    const isText = (closed || !isComing) && isGiven(text.slice(from, closed ? at : end));
    if (!isText) blocks.push({ from, to: end, closed });
  }
  return blocks;
}

/** To be asked from front to back. */
function quotations(text: string, isComing: boolean): (at: number) => boolean {
  const ranges = findMarkdownCodeRanges(text, isComing);
  let next = 0;
  return (at) => {
    while ((ranges[next]?.to ?? Infinity) <= at) next += 1;
    return (ranges[next]?.from ?? Infinity) <= at;
  };
}

/** Whether only blanks stand before a place in its line, or after the call before. */
function beginsLine(text: string, at: number, callBefore = 0): boolean {
  let start = at;
  while (start > callBefore && /[^\S\n]/.test(text.charAt(start - 1))) start -= 1;
  return start === callBefore || text.charAt(start - 1) === '\n';
}

/** Where the text ends with the beginning of a tag. */
function tagInTheMaking(text: string, callBefore = 0): number | undefined {
  const from = text.lastIndexOf('<');
  if (from < callBefore) return undefined;
  const written = text.slice(from);
  const isFunction = '<function='.startsWith(written) || /^<function=[\w.-]*$/.test(written);
  const isTag = '<tool_call>'.startsWith(written) || (isFunction && beginsLine(text, from, callBefore));
  return isTag && !quotations(text, true)(from) ? from : undefined;
}

// What they say

/** A call may hold the text of others. Only what it begins with counts. */
function parseToolCallBlock(block: string): ToolCall | undefined {
  const written = block.replace(/^<tool_call>|<\/tool_call>$/g, '').trim();
  const [, name, body = ''] = /^<function=([\w.-]+)>([^]*)/.exec(written) ?? [];
  if (name !== undefined) return callOf(name, body.split('</function>', 1)[0]);
  const call = parseJson(written) ?? findLoneJsonObject(written);
  const [, tool] = /^([\w.-]+)\s*(?=<arg_key>|$)/.exec(written) ?? [];
  if (tool !== undefined) return { name: tool, args: readXmlToolParameters(written) ?? {} };
  const { name: called, arguments: args, parameters = {} } = fieldsOf(call);
  return typeof called === 'string' ? callOf(called, args ?? parameters) : undefined;
}

function callOf(name: string, written: unknown): ToolCall | undefined {
  const args = typeof written === 'string' ? parseLooseToolJson(written) : written;
  return isRecord(args) ? { name, args } : undefined;
}
