/**
 * Plays the model behind the assistant. A conversation that begins with the person's request says what comes; for any other request
 * the model says back what it was told last, so whoever asks decides. Whole answers and broken lines can be ordered beside it:
 * `cloud.order({ call, ...eventStream({ type: 'error' }) })`.
 */
import { randomUUID } from 'node:crypto';
import { fieldsOf, nonEmptyTextOr, numberFrom } from '../../../../apps/desktop/src/domain/unknown-value';
import type { Cloud } from '../../cloud';
import { pause } from '../../web-http';
import { memory, refuse, type RestFamily } from '../family';
import { faultInMessages } from './check-messages';
import { type Conversation, type ModelRequest, type PlayedRound, readModelRequest } from './conversation';
import { CONVERSATIONS } from './conversations/list';
import { playScript, scriptFor } from './long/play-script';
import { plainAnswer } from './plain-answers';
import { countPrompt, tokensIn } from './tokens';

/** How much the model takes in at once, in tokens. */
const WINDOW = 200_000;

/** Of each turn that runs, by the id of its run: what the model says next. */
const turnsOf = memory(() => new Map<string, (request: ModelRequest) => PlayedRound>());
/** The log of requests has what was told of them. */
const reportedTurns = memory(() => new Set<string>());

export const assistant: RestFamily = {
  'POST /v1/assistant/chat': async (call) => {
    const body = fieldsOf(await call.request.json());
    const request = readModelRequest(body);
    // A chat keeps no state between requests. The first message names the conversation, and the
    // number of assistant messages sent along is the index of the round: with none of them round 0
    // plays, with two round 2.
    const conversation = conversationFor(request.messages[0]?.text);
    const said = request.messages.filter(({ role }) => role === 'assistant').length;
    const round = conversation
      ? playRound(conversation, said, request)
      : { text: plainAnswer(request.system, request.asked) };
    if (round.error) return refuseRound(round.error);
    // A chat's answer is flat: the text moves from the message to the top, and tool calls are left
    // behind with the message.
    const { message, ...response } = responseOf(round, countPrompt(call.cloud, call.account.id, body));
    return Response.json({ ...response, text: message.content });
  },
  'POST /v1/assistant/autocomplete-events': () => Response.json({}),
  'POST /v1/assistant/turn-report': async ({ request, cloud }) => {
    const id = nonEmptyTextOr(fieldsOf(await request.json())['turn_id'], '');
    // A missing id is refused like a repeated one. Nothing is awaited between this check and the
    // add below, so two reports of one turn can't both pass.
    if (id === '' || reportedTurns(cloud).has(id)) return refuse(409, 'TURN_REPORTED', 'A turn is reported once.');
    reportedTurns(cloud).add(id);
    return Response.json({});
  },
  'POST /v1/assistant/agent-turn': async (call) => {
    const body = fieldsOf(await call.request.json());
    const request = readModelRequest(body);
    // This has to come before the round is taken. A refused list of messages then leaves the turn
    // where it was, and the corrected request still gets the round that was due.
    const fault = faultInMessages(request.messages);
    if (fault !== undefined) return refuse(400, 'invalid_messages', fault);

    const round = nextRound(call.cloud, request);
    // Faults are ordered before the answer leaves, because the client makes its tool calls as soon
    // as it has read them.
    for (const broken of round.faults ?? []) call.cloud.order(broken);
    const usage = countPrompt(call.cloud, call.account.id, body);
    // The round is already taken here, so a request that follows this refusal in the same run gets
    // the next one.
    if (usage.prompt_tokens > WINDOW) {
      return refuse(422, 'context_exhausted', `context_exhausted: this model has a context window ${WINDOW}`);
    }
    const isStream = call.request.headers.get('accept')?.includes('text/event-stream') === true;
    const hasSpoken = round.text !== undefined || round.thoughts !== undefined;
    // Once something was said in a stream, the status 200 is out and the error can only follow as
    // an event. Without a stream, or with nothing said, the error becomes the status of the
    // response and any text is dropped.
    if (round.error && !(isStream && hasSpoken)) return refuseRound(round.error);
    const response = responseOf(round, usage);
    const number = numberFrom(body['diagnostic_round']);
    return isStream && !round.plain ? streamOf(round, response, number) : Response.json(response);
  },
};

/** A turn that another one started is asked last, behind all that it should know. */
function requestIn(asked = ''): string {
  // "Some notes\nGOAL\nList the beds." gives "List the beds.". Without the marker the whole text
  // is taken, trimmed.
  return asked.split('\nGOAL\n').at(-1)?.trim() ?? '';
}

/**
 * The match is exact after trimming, so a different full stop or capital letter already means no
 * conversation.
 */
function conversationFor(asked?: string): Conversation | undefined {
  return CONVERSATIONS.find((each) => each.request === requestIn(asked));
}

function nextRound(cloud: Cloud, request: ModelRequest): PlayedRound {
  // A request without a run id gets a random one, so it starts at the first round each time.
  const run = nonEmptyTextOr(request.body['diagnostic_run_id'], randomUUID());
  // The first request of a run picks the model, and later ones keep it even when the person's last
  // message has changed. What is stored is a closure that holds its own place in the conversation.
  const next = turnsOf(cloud).get(run) ?? modelFor(request.asked);
  turnsOf(cloud).set(run, next);
  return next(request);
}

/**
 * A script goes before a conversation, and a conversation before the fallback, which repeats the
 * text of the last message, be it the person's or a tool's.
 */
function modelFor(asked: string): (request: ModelRequest) => PlayedRound {
  const script = scriptFor(requestIn(asked));
  if (script) return playScript(script);
  const conversation = conversationFor(asked);
  if (!conversation) return ({ messages }) => ({ text: messages.at(-1)?.text ?? '' });
  // The counter belongs to this one run. It goes up with each request, whether or not the client
  // could use the answer: the first plays round 0, a repeat of it round 1.
  let next = 0;
  return (request) => playRound(conversation, next++, request);
}

/**
 * Whatever a round throws, such as a failed check of the tools' answers, becomes an error of the
 * round with status 500. So does running past the end: index 2 of two rounds says "There is no
 * round 3".
 */
function playRound({ rounds, request: asked }: Conversation, index: number, request: ModelRequest): PlayedRound {
  try {
    const round = rounds[index];
    if (!round) throw new Error(`There is no round ${index + 1}`);
    return round(request);
  } catch (failure) {
    return { error: { status: 500, code: 'script_failed', message: `“${asked}”: ${String(failure)}` } };
  }
}

// How a round is told

function responseOf(round: PlayedRound, usage: object) {
  // The finish reason follows from the calls unless the round sets its own end. The round's
  // further fields are spread last, so they can replace any field before them, the token counts
  // included.
  const { text = '', thoughts = '', calls = [], end } = round;
  // The id is made here, once, so the stream and the complete response speak of the same call.
  // Arguments given as text skip JSON.stringify, which lets a round send broken JSON.
  const toolCalls = calls.map(({ name, arguments: args, id = `call_${randomUUID().slice(0, 8)}` }) => ({
    id,
    type: 'function',
    function: { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) },
  }));
  return {
    message: { content: text, ...(toolCalls.length > 0 && { tool_calls: toolCalls }) },
    finish_reason: end ?? (toolCalls.length > 0 ? 'tool_calls' : 'stop'),
    model: 'parrot',
    provider: 'stand-in',
    ...usage,
    completion_tokens: tokensIn(text + thoughts + JSON.stringify(toolCalls)),
    ...round.response,
  };
}

/**
 * Without a message of its own, an error shows its code as the message.
 */
function refuseRound({ status, code, message = code }: NonNullable<PlayedRound['error']>): Response {
  return refuse(status, code, message);
}

function streamOf(round: PlayedRound, response: ReturnType<typeof responseOf>, number = 1): Response {
  const { thoughts = '', text = '', pace, error } = round;
  const pieces = (type: string, whole: string) =>
    piecesOf(whole, pace?.letters).map((piece) => ({ type, text: piece }));
  // The stream announces a call by its name and the size of its arguments in bytes, not letters.
  // The arguments themselves come with the complete event.
  const calls = (response.message.tool_calls ?? []).flatMap(({ function: { name, arguments: args } }) => [
    { type: 'tool_name', name },
    { type: 'tool_args_bytes', name, bytes: Buffer.byteLength(args) },
  ]);
  // Thoughts come before text and text before calls. The last event is either an error or the
  // complete response, never both. An error's own message replaces the code that stands in for it.
  const events = [
    { type: 'round_started', round: number },
    ...pieces('reasoning_delta', thoughts),
    ...pieces('content_delta', text),
    ...calls,
    error ? { type: 'error', message: error.code, ...error } : { type: 'complete', response },
  ];
  // Without a pause the pieces are still separate events, but they leave as one body.
  if (!pace?.everyMs) {
    const whole = eventStream(...events);
    return new Response(whole.body, whole);
  }
  const { everyMs } = pace;
  // Each pull sends one event and returns the pause, and the stream asks for the next event only
  // when that has settled. The events are used up on the way, and an empty list closes the stream.
  const slowly = new ReadableStream({
    async pull(line) {
      const event = events.shift();
      if (!event) return line.close();
      line.enqueue(new TextEncoder().encode(lineOf(event)));
      return pause(everyMs);
    },
  });
  return new Response(slowly, { headers: STREAM });
}

/** Words, unless a number of letters is given. */
function piecesOf(text: string, letters?: number): readonly string[] {
  // Splitting an empty text would give one empty piece, and so a delta that says nothing.
  if (text === '') return [];
  // Words keep the space behind them, so the pieces join to the exact text: "and then" gives "and
  // " and "then". By letters, "beans" at 4 gives "bean" and "s"; [^] takes line breaks as well.
  return letters === undefined ? text.split(/(?<= )/) : (text.match(new RegExp(`[^]{1,${letters}}`, 'g')) ?? []);
}

const STREAM = { 'content-type': 'text/event-stream' };
/**
 * JSON.stringify escapes line breaks, so an event stays on one data line, and the empty line
 * behind it ends the event.
 */
const lineOf = (event: object) => `data: ${JSON.stringify(event)}\n\n`;

export function eventStream(...events: readonly object[]) {
  return { status: 200, headers: STREAM, body: events.map(lineOf).join('') };
}
