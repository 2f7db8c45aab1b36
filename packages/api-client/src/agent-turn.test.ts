/*
 * Sends assistant turns to a test cloud and checks what the client makes of each reply: a result,
 * a failure, a row of events. Replies are set with `cloud.order` before the call they are meant
 * for. `turn` gathers events and outcome into one object, so a single comparison covers both. A
 * turn sent through `postJson` brings a timing trace instead of events.
 */
import { expect, test } from 'vitest';
import { eventStream } from '../../../dev/cloud/rest/assistant/assistant';
import { signedInClient } from '../../../dev/testing/cloud-client';
import { AGENT_TURN_PATH, type AgentStreamEvent } from './agent-turn';
import type { ApiClient } from './client';

const call = AGENT_TURN_PATH;
const QUESTION = { stream: true, messages: [{ role: 'user', content: 'Mañana 🦊 llueve' }] };

/** The turn's outcome, and the events that came before it. */
async function turn(client: ApiClient, options: { signal?: AbortSignal } = {}) {
  const events: AgentStreamEvent[] = [];
  const onStreamEvent = (event: AgentStreamEvent) => void events.push(event);
  // `allSettled` doesn't reject, so events heard before a failure aren't lost with it; the outcome
  // spreads into `status` and either `value` or `reason`.
  const [outcome] = await Promise.allSettled([client.postAgentTurnSse(call, QUESTION, { ...options, onStreamEvent })]);
  return { events, ...outcome };
}

test('a turn that comes byte by byte brings every letter whole', async () => {
  const { client, cloud } = await signedInClient();
  // In UTF-8 ñ takes two bytes and 🦊 four, so pieces end inside a letter, and the decoder must
  // hold the unfinished bytes until the next piece.
  cloud.order({ call, pauseMs: 0 });
  const { events, ...outcome } = await turn(client);
  expect(events).toEqual([
    { type: 'round_started', round: 1 },
    { type: 'content_delta', text: 'Mañana ' },
    { type: 'content_delta', text: '🦊 ' },
    { type: 'content_delta', text: 'llueve' },
  ]);
  expect(outcome).toMatchObject({ status: 'fulfilled', value: { message: { content: 'Mañana 🦊 llueve' } } });
});

const complete = (response: unknown) => ({ type: 'complete', response });

test('a turn succeeds once its response has come, and fails with what ended it before', async () => {
  const { client, cloud } = await signedInClient();
  const whole = eventStream({ type: 'activity', text: 7 }, complete({ answer: 1 }), complete({ answer: 2 }));
  // Counts characters but serves below as a byte offset, which agrees only while the body is
  // ASCII.
  const length = whole.body.length;
  const failed = (type: object) => eventStream({ type: 'error', ...type });
  // Of two complete messages the later one counts, and data lines without a JSON object are
  // skipped. A line cut right after the response is forgiven; one cut after 20 bytes surfaces the
  // bare TypeError. Status 700 lies outside 400 to 599 and becomes 502, and an empty code gets the
  // default.
  const cases = [
    [whole, { value: { answer: 2 }, events: [{ type: 'activity' }] }],
    [{ ...whole, body: `event: x\ndata: [DONE]\ndata: {"no\ndata:\n\n${whole.body}` }, { value: { answer: 2 } }],
    [{ ...whole, body: `${whole.body}: more`, cutAfterBytes: length }, { value: { answer: 2 } }],
    [{ ...whole, cutAfterBytes: 20 }, { reason: { name: 'TypeError' } }],
    [
      eventStream({ type: 'activity' }, complete(null)),
      { reason: { status: 502, code: 'assistant_stream_incomplete' } },
    ],
    [failed({ status: 700, code: '' }), { reason: { status: 502, code: 'assistant_stream_error' } }],
    [failed({ status: 409, code: 'WAIT', message: 'Later' }), { reason: { message: 'API error 409: Later' } }],
    [{ status: 204, headers: whole.headers }, { reason: { code: 'assistant_stream_empty' } }],
    [{ status: 200, body: { answer: 3 } }, { value: { answer: 3 } }],
    [{ status: 429 }, { reason: { name: 'ApiError', status: 429 } }],
  ] as const;
  for (const [answer, outcome] of cases) {
    cloud.order({ call, ...answer });
    await expect(turn(client)).resolves.toMatchObject(outcome);
  }
});

test('a cancelled turn fails with the reason, even when its response has come', async () => {
  const { client, cloud } = await signedInClient();
  const stream = eventStream(complete({ answer: 1 }), { type: 'activity' });
  // The server keeps the line open.
  cloud.order({ call, ...stream, body: stream.body + ' '.repeat(10_000), pauseMs: 1 });
  const cancelled = new AbortController();
  const reason = new Error('The note was closed');
  // Runs inside the reading loop once the complete message was taken, so a response is already
  // held when the abort comes; the reader checks the signal before it returns that response.
  const onActivity = () => cancelled.abort(reason);
  await expect(client.postAgentTurnSse(call, {}, { signal: cancelled.signal, onActivity })).rejects.toBe(reason);
});

test('a plain turn tells where its time went', async () => {
  const { client } = await signedInClient();
  const before = Date.now();
  const answer = await client.postJson(call, QUESTION);
  expect(answer).toMatchObject({ message: { content: 'Mañana 🦊 llueve' }, latency_trace: { client: {} } });
  const { client: trace } = (answer as { latency_trace: { client: Record<string, number | string> } }).latency_trace;
  const times = ['request_before', 'response_headers', 'response_body_before', 'response_body_complete'];
  const steps = [...times, 'response_json_parse_before', 'response_json_parse_after', 'renderer_received'];
  // A timing of null would turn into 0 and sort ahead of `before`, failing the comparison; equal
  // milliseconds pass.
  const moments = [before, ...steps.map((step) => Number(trace[`${step}_ms`])), Date.now()];
  expect(moments).toEqual(moments.toSorted((a, b) => a - b));
  expect(trace['response_body_sha256']).toMatch(/^[\da-f]{64}$/);
});
