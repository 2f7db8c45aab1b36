/**
 * How the answer to one round of the assistant arrives: as a stream of events while the server works, with the response
 * in the last of them, or as plain JSON, which gets a trace of where the time went.
 */
import { canDigest, sha256Hex } from './digest';
import { abortError, ApiError } from './errors';
import { fieldsOf, isRecord, parseJson } from './json';

export const AGENT_TURN_PATH = '/v1/assistant/agent-turn';

const STREAM_EVENTS = [
  'activity',
  'reasoning_delta',
  'content_delta',
  'round_started',
  'tool_name',
  'tool_args_bytes',
] as const;

export interface AgentStreamEvent {
  readonly type: (typeof STREAM_EVENTS)[number];
  readonly text?: string;
  readonly name?: string;
  readonly bytes?: number;
  readonly round?: number;
  readonly index?: number;
}

export interface AgentTurnOptions {
  readonly signal?: AbortSignal | undefined;
  /** Called in the order of arrival, from the reading loop: it must not block. */
  readonly onStreamEvent?: ((event: AgentStreamEvent) => void) | undefined;
  readonly onActivity?: (() => void) | undefined;
}

/** Reads the stream to its end. A line that is lost after the response arrived does no harm. */
export async function readAgentStream(response: Response, options: AgentTurnOptions): Promise<unknown> {
  if (!response.body) throw new ApiError(502, 'Assistant stream returned an empty body', 'assistant_stream_empty');
  const { signal } = options;
  const reader = response.body.getReader();
  // Where this fails, the line is lost already and nothing is left to cancel.
  const stop = () => void reader.cancel(signal?.reason).catch(() => undefined);
  let final: unknown;
  const readNext = () =>
    reader.read().catch((failure: unknown) => {
      if (!final && !signal?.aborted) throw failure;
      return { done: true, value: undefined } as const;
    });

  signal?.addEventListener('abort', stop);
  try {
    const decoder = new TextDecoder();
    let rest = '';
    for (let chunk = await readNext(); !chunk.done; chunk = await readNext()) {
      const text = decoder.decode(chunk.value, { stream: true });
      rest += text;
      // Ends no event. Looking through a long response again for each of its pieces would be slow.
      if (!text.includes('\n')) continue;
      const events = rest.split('\n\n');
      rest = events.pop() ?? '';
      for (const message of events.flatMap(messagesOf)) final = takeMessage(message, options) ?? final;
    }
  } finally {
    signal?.removeEventListener('abort', stop);
    stop();
  }
  if (signal?.aborted) throw signal.reason instanceof Error ? signal.reason : abortError();
  if (final) return final;
  throw new ApiError(502, 'Assistant stream ended without a complete response', 'assistant_stream_incomplete');
}

type Message = Readonly<Record<string, unknown>>;

/** The messages of an event, one for each of its data lines. */
function messagesOf(event: string): Message[] {
  return event
    .split('\n')
    .filter((line) => line.startsWith('data:'))
    .map((line) => parseJson(line.slice('data:'.length)))
    .filter(isRecord);
}

/** The final response, where the message brings it. */
function takeMessage(message: Message, { onStreamEvent, onActivity }: AgentTurnOptions): unknown {
  if (message['type'] === 'error') throw streamError(message);
  if (message['type'] === 'complete' && isRecord(message['response'])) return message['response'];
  const type = STREAM_EVENTS.find((known) => known === message['type']);
  if (!type) return undefined;
  onStreamEvent?.({
    type,
    ...pick(message, ['text', 'name'], 'string'),
    ...pick(message, ['bytes', 'round', 'index'], 'number'),
  });
  if (type === 'activity') onActivity?.();
  return undefined;
}

function pick(message: Message, names: readonly string[], type: 'string' | 'number'): object {
  return Object.fromEntries(names.filter((name) => typeof message[name] === type).map((name) => [name, message[name]]));
}

function streamError({ status, message, code }: Message): ApiError {
  const isFailure = typeof status === 'number' && Number.isInteger(status) && status >= 400 && status <= 599;
  return new ApiError(
    isFailure ? status : 502,
    typeof message === 'string' ? message : 'Assistant request failed',
    typeof code === 'string' && code !== '' ? code : 'assistant_stream_error',
  );
}

/** When a request was sent and its headers came, in epoch milliseconds. */
export interface ResponseTiming {
  readonly requestBeforeMs: number;
  readonly responseHeadersMs: number;
}

/** Reads a plain answer, and notes in its `latency_trace` how long each step took here. */
export async function readTracedTurn(response: Response, timing: ResponseTiming | undefined): Promise<unknown> {
  const bodyBefore = Date.now();
  const bytes = await response.arrayBuffer();
  const bodyComplete = Date.now();
  const sha256 = canDigest() ? await sha256Hex(bytes) : null;
  const parseBefore = Date.now();
  const turn: unknown = JSON.parse(new TextDecoder().decode(bytes));
  const parseAfter = Date.now();
  if (!isRecord(turn)) return turn;
  const client = {
    request_before_ms: timing?.requestBeforeMs ?? null,
    response_headers_ms: timing?.responseHeadersMs ?? null,
    response_body_before_ms: bodyBefore,
    response_body_complete_ms: bodyComplete,
    response_body_bytes: bytes.byteLength,
    response_body_sha256: sha256,
    response_json_parse_before_ms: parseBefore,
    response_json_parse_after_ms: parseAfter,
    renderer_received_ms: parseAfter,
  };
  return { ...turn, latency_trace: { ...fieldsOf(turn['latency_trace']), client } };
}
