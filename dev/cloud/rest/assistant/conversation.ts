/**
 * A model's part in a conversation, written down beforehand. Each round is a function of what the model is sent, so it can use the ids
 * that the tools gave, and fails when the agent sent something wrong. A request that is repeated takes the next round, too.
 */
import {
  fieldsOf,
  listOf,
  nonEmptyTextOr,
  parseRecord,
  type UnknownRecord,
} from '../../../../apps/desktop/src/domain/unknown-value';
import type { Fault } from '../../faults';

export interface Conversation {
  /** What the person asks. */
  readonly request: string;
  readonly rounds: readonly ((request: ModelRequest) => PlayedRound)[];
}

export interface PlayedRound {
  readonly thoughts?: string;
  readonly text?: string;
  readonly calls?: readonly PlayedCall[];
  /** "stop", or "tool_calls" with calls. */
  readonly end?: 'length';
  /** Word by word and at once by default. */
  readonly pace?: { readonly letters: number; readonly everyMs?: number };
  /** After what was said, or in place of it. */
  readonly error?: { readonly status: number; readonly code: string; readonly message?: string };
  /** JSON in place of a stream. */
  readonly plain?: true;
  /** What goes wrong with the calls that the tools make next. */
  readonly faults?: readonly Fault[];
  /** Further fields of the response. */
  readonly response?: UnknownRecord;
}

export interface PlayedCall {
  readonly name: string;
  /** A text goes as it is, also where it is no JSON. */
  readonly arguments: object | string;
  /** A new one by default. */
  readonly id?: string;
}

export function call(name: string, args: object | string = {}): PlayedCall {
  return { name, arguments: args };
}

export function action(actionId: string, input: object): PlayedCall {
  return call('run_registry_action', { actionId, input });
}

/** As models write a call that ought to stand in its field. */
export function written({ name, arguments: args }: PlayedCall): string {
  return `<tool_call>${JSON.stringify({ name, arguments: args })}</tool_call>`;
}

export interface SentMessage {
  readonly role: string;
  readonly text: string;
  readonly images: number;
  readonly calls: readonly { readonly id: string; readonly name: string; readonly arguments: string }[];
  /** Of the call that a result answers. */
  readonly callId: string;
}

export interface ModelRequest {
  readonly body: UnknownRecord;
  readonly system: string;
  readonly messages: readonly SentMessage[];
  /** The names of those that are offered. */
  readonly tools: readonly string[];
  /** What the calls of the round before answered, in their order. */
  readonly results: readonly string[];
  /** What the person said last. */
  readonly asked: string;
}

export function readModelRequest(body: UnknownRecord): ModelRequest {
  const messages = listOf(body['messages']).map(readMessage);
  const lastCalls = messages.findLastIndex(({ role }) => role !== 'tool');
  return {
    body,
    system: nonEmptyTextOr(body['system'], ''),
    messages,
    tools: listOf(body['tools']).map((tool) => String(fieldsOf(fieldsOf(tool)['function'])['name'])),
    results: messages.slice(lastCalls + 1).map(({ text }) => text),
    asked: messages.findLast(({ role }) => role === 'user')?.text ?? '',
  };
}

/** The content of a message is a text, or a list of parts of which some are texts. */
function readMessage(message: unknown): SentMessage {
  const { role, content, tool_calls: calls, tool_call_id: callId } = fieldsOf(message);
  const parts = typeof content === 'string' ? [{ type: 'text', text: content }] : listOf(content).map(fieldsOf);
  return {
    role: String(role),
    text: parts.map((part) => nonEmptyTextOr(part['text'], '')).join(''),
    images: parts.filter(({ type }) => type === 'image_url').length,
    calls: listOf(calls).map((each) => {
      const { id, function: called } = fieldsOf(each);
      const { name, arguments: args } = fieldsOf(called);
      return { id: nonEmptyTextOr(id, ''), name: String(name), arguments: String(args) };
    }),
    callId: nonEmptyTextOr(callId, ''),
  };
}

// For rounds that look at what the tools answered

/** The code with which each result says what went wrong; "ok" where nothing did. */
export function codesOf(results: readonly string[]): readonly string[] {
  return results.map((result) => nonEmptyTextOr(parseRecord(result)?.['code'], 'ok'));
}

/** Throws when the model was told something else. */
export function expectCodes({ results }: Pick<ModelRequest, 'results'>, ...codes: readonly string[]): void {
  const told = codesOf(results).join(', ');
  if (told !== codes.join(', ')) throw new Error(`The tools answered ${told}, not ${codes.join(', ')}`);
}

/** What an answer holds, however it is wrapped. */
export function dataOf(result = ''): UnknownRecord {
  const answer = fieldsOf(parseRecord(result));
  return { ...answer, ...fieldsOf(fieldsOf(answer['structuredContent'])['data']) };
}

/** Of a search or a list. */
export function found(result = ''): readonly { readonly id: string; readonly type: string; readonly title: string }[] {
  const { results, page } = dataOf(result);
  return listOf(results ?? page)
    .map(fieldsOf)
    .map(({ id, type, title }) => ({ id: String(id), type: String(type), title: String(title) }));
}
