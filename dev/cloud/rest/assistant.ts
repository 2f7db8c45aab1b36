/**
 * The assistant's rounds. It says back what it was told last, so whoever asks decides what comes. For anything else a test
 * orders a whole answer with `eventStream`: `cloud.order({ call, ...eventStream({ type: 'error' }) })`.
 */
import { fieldsOf, nonEmptyTextOr } from '../../../apps/desktop/src/domain/unknown-value';
import type { RestFamily } from './family';

export const assistant: RestFamily = {
  /** Colours for tags, and notes that go on: always in the same words. */
  'POST /v1/assistant/chat': async ({ request }) => {
    const { messages, system } = fieldsOf(await request.json());
    const asked = lastMessage(messages);
    if (system === 'You assign tag colors.') return Response.json({ text: newColor(asked), finish_reason: 'stop' });
    const isSpanish = asked.startsWith('LANGUAGE: es');
    return Response.json({ text: isSpanish ? ' y luego volvimos a casa' : ' and then we went home' });
  },
  'POST /v1/assistant/autocomplete-events': () => Response.json({}),
  'POST /v1/assistant/agent-turn': async ({ request }) => {
    const body = fieldsOf(await request.json());
    const text = lastMessage(body['messages']);
    const response = { message: { content: text }, finish_reason: 'stop', model: 'parrot', provider: 'stand-in' };
    if (!request.headers.get('accept')?.includes('text/event-stream')) return Response.json(response);
    const deltas = text.split(/(?<= )/).map((word) => ({ type: 'content_delta', text: word }));
    const stream = eventStream({ type: 'round_started', round: 1 }, ...deltas, { type: 'complete', response });
    return new Response(stream.body, stream);
  },
};

const COLORS = ['#DB2777', '#0D9488', '#CA8A04', '#7C3AED'];

/** As a model says it that was told to give nothing else. */
function newColor(asked: string): string {
  const color = COLORS.find((each) => !asked.toUpperCase().includes(each)) ?? COLORS[0];
  return `Sure! ${color}.`;
}

export function eventStream(...events: readonly object[]) {
  const body = events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join('');
  return { status: 200, headers: { 'content-type': 'text/event-stream' }, body };
}

/** A message's content is a text, or a list of parts of which some are texts. */
function lastMessage(messages: unknown): string {
  const { content } = fieldsOf(Array.isArray(messages) ? messages.at(-1) : undefined);
  if (typeof content === 'string') return content;
  const parts: unknown[] = Array.isArray(content) ? content : [];
  return parts.map((part) => nonEmptyTextOr(fieldsOf(part)['text'], '')).join('');
}
