/**
 * How an engine that only writes text calls a tool: as JSON between two marks, which are new for each question. A text that somebody else
 * wrote, such as a note, can't know them, so no call in it ever runs.
 */
import { parseJson, randomId } from '@quenvarlis/api-client';
import { fieldsOf, isRecord, parseRecord, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { GATEWAY_TOOL_NAMES, SUGGEST_FOLLOWUPS_TOOL } from '../activity/tool-names';

export interface WrittenCall {
  readonly name: string;
  readonly arguments: UnknownRecord;
  readonly why?: string;
}

export function newProtocolToken(): string {
  return randomId().replace(/[^A-Za-z\d]/g, '');
}

export function toolCallMarkers(token: string): { readonly begin: string; readonly end: string } {
  return { begin: `QV_TOOL_${token}_BEGIN`, end: `QV_TOOL_${token}_END` };
}

export const INVALID_ENVELOPE = 'The selected runtime returned an invalid workspace-tool envelope.';
const UNAVAILABLE_TOOL = 'The selected runtime requested an unavailable workspace tool.';
const INVALID_ARGUMENTS = 'The selected runtime returned invalid workspace-tool arguments.';

const timesIn = (text: string, part: string) => text.split(part).length - 1;

/** Undefined for a reply without a call. Throws when there is one that can't be read, because half a call mustn't run. */
export function extractMarkedToolCall(
  reply: string,
  token: string,
  allowed: readonly string[],
): WrittenCall | undefined {
  const { begin, end } = toolCallMarkers(token);
  const [begins, ends] = [timesIn(reply, begin), timesIn(reply, end)];
  if (begins === 0 && ends === 0) return undefined;
  if (begins !== 1 || ends !== 1) throw new Error(INVALID_ENVELOPE);
  const [before = '', rest = ''] = reply.split(begin);
  const [written = '', after = ''] = rest.split(end);
  if (`${before}${after}`.trim() !== '' || !rest.includes(end)) {
    throw new Error('The selected runtime mixed prose with a workspace-tool call.');
  }
  const call = parseJson(written.trim());
  if (call === undefined) throw new Error(INVALID_ARGUMENTS);
  if (!isRecord(call)) throw new Error('The selected runtime returned an invalid workspace-tool call.');
  const { name, arguments: args = {}, why } = call;
  if (typeof name !== 'string' || !isTool(name, allowed)) throw new Error(UNAVAILABLE_TOOL);
  if (!isRecord(args)) throw new Error(INVALID_ARGUMENTS);
  return { name, arguments: args, ...(typeof why === 'string' && why.trim() !== '' && { why }) };
}

function isTool(name: unknown, allowed: readonly string[]): boolean {
  return [...Object.values(GATEWAY_TOOL_NAMES), ...allowed].some((each) => each === name);
}

/** Whether the reply is meant as a call, but has other marks or none. */
export function looksLikeToolCallText(reply: string, allowed: readonly string[]): boolean {
  if (/QV_TOOL_[A-Za-z\d]*_(?:BEGIN|END)/.test(reply)) return true;
  const written = reply
    .trim()
    .replace(/^```(?:json)?[^\S\n]*\n/, '')
    .replace(/\n?```$/, '')
    .trim();
  return written.endsWith('}') && isTool(parseRecord(written)?.['name'], allowed);
}

/** An answer may end with what the person could ask next. */
export function splitTrailingToolCall(
  reply: string,
  token: string,
): { readonly prose: string; readonly args: UnknownRecord } | undefined {
  const { begin, end } = toolCallMarkers(token);
  const text = reply.trimEnd();
  const at = text.lastIndexOf(begin);
  if (at < 1 || !text.endsWith(end)) return undefined;
  const prose = text.slice(0, at).trimEnd();
  const call = fieldsOf(parseJson(text.slice(at + begin.length, -end.length).trim()));
  const isSuggestion = trimmedText(call['name']) === SUGGEST_FOLLOWUPS_TOOL;
  if (prose.trim() === '' || prose.includes(begin) || prose.includes(end) || !isSuggestion) return undefined;
  return { prose, args: fieldsOf(call['arguments']) };
}
