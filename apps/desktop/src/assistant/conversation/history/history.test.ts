/*
 * Checks what a model still learns of an earlier conversation that has outgrown its room, and how
 * refusals of a request are told apart. One helper builds the messages, which go either through a
 * session, its state handed on from call to call, or straight into the functions that shorten
 * them. Several expectations rest on exact lengths, so a changed budget or label can shift them.
 */
import { ApiError } from '@quenvarlis/api-client';
import { expect, test } from 'vitest';
import {
  type AssistantMessage,
  createAssistantMessage,
  createAssistantState,
  getActiveSession,
} from '../note-chat/assistant-state';
import {
  appendMessages,
  compactSessionNow,
  rotateSessionIfNeeded,
  sessionPromptMemory,
} from '../note-chat/session-memory';
import {
  isContextExhaustedError,
  isContextLengthError,
  isRequestRejectedError,
  isVisionUnsupportedError,
} from './assistant-context-budget';
import { buildHistoryText } from './assistant-context-window';
import { condenseReply } from './condense-reply';
import { extractKeptFacts } from './kept-facts';

const said = (text: string, role: AssistantMessage['role'] = 'user', fields: Partial<AssistantMessage> = {}) => ({
  ...createAssistantMessage({ role, speaker: role === 'user' ? 'Ana' : 'Assistant', provider: 'internal', text }),
  ...fields,
});

// The price is said only in the first of 250 rounds, so each later round tests whether it outlives
// shortening and rotation.
test('a conversation of months costs no more than a short one, and keeps the figures of what is left out', () => {
  let state = createAssistantState('n');
  const sizes: number[] = [];
  const times: number[] = [];
  for (let count = 0; count < 250; count += 1) {
    const price = count === 0 ? 'The greenhouse costs 48,392 in all. ' : '';
    const words = 'Then we talked about the beds and the beans. '.repeat(4 + (count % 9));
    state = appendMessages(state, [said(price + words), said(`Noted. ${words}`, 'assistant')]);
    ({ state } = rotateSessionIfNeeded(state));
    const start = performance.now();
    const text = sessionPromptMemory(getActiveSession(state));
    times.push(performance.now() - start);
    sizes.push(text.length);
    expect(text).toContain('48,392');
  }
  expect(Math.max(...sizes)).toBeLessThanOrEqual(8_000);
  // Index 125 of the 250 sorted times is the upper median, so a few slow rounds don't fail the
  // test.
  expect(times.toSorted((a, b) => a - b)[125]).toBeLessThan(100);
});

test('short messages stand there whole and in order, hidden ones and notices of failures don’t', () => {
  const session = getActiveSession(
    appendMessages(createAssistantState('n'), [
      said('Plan the party'),
      said('Done.', 'assistant', { model: 'small' }),
      said('It failed', 'assistant', { provider: 'quenvarlis-turn-failure' }),
      said('secret', 'user', { visible: false }),
    ]),
  );
  expect(sessionPromptMemory(session)).toBe('Ana: Plan the party\nAssistant (small): Done.');
});

test('what doesn’t fit is shortened before it is left out, the person’s words last', () => {
  // These are 20,006 characters. Of 8,000, 160 are held back and 1,200 go to facts, and the
  // request may take half of the remaining 6,640. The clip gives 60 percent of its room to the
  // start and 40 to the end, which is where 4711 survives.
  const long = `${'word '.repeat(3_999)}until 4711.`;
  const { text, clippedUser } = buildHistoryText({ messages: [said(long)] });
  expect(text).toMatch(/^Figures and names kept|characters omitted from this message/);
  expect([text.length <= 8_000, clippedUser, text.includes('4711')]).toEqual([true, 1, true]);

  const replies = Array.from({ length: 20 }, (_, index) => said(`${index} ${'so it goes. '.repeat(90)}`, 'assistant'));
  const asked = Array.from({ length: 8 }, (_, index) => said(`Request ${index}: ${'please '.repeat(40)}`));
  // The replies are newer, so they are placed first. Three fit whole; a fourth of about 1,090
  // characters would eat into the 2,376 reserved for the requests, so the other 17 shrink to a
  // sentence each.
  const both = buildHistoryText({ messages: [...asked, ...replies] });
  expect([both.omittedUser, both.clippedUser]).toEqual([0, 0]);
  expect(both.condensed).toBeGreaterThan(10);
});

test('quotes of the newest requests come along, except those that the request has itself', () => {
  const quotes = [{ id: 'q', source: 'note' as const, text: 'Beans need sun', noteId: 'n' }];
  const [first, second] = [said('This one', 'user', { quotes }), said('And this', 'user', { quotes })];
  // Both requests quote the same text, so a single match shows that only the excluded one lost its
  // quote.
  const { text } = buildHistoryText({ messages: [first, second], excludeQuotesOf: second.id });
  expect(text.match(/Beans need sun/g)).toHaveLength(1);
  expect(text).toMatch(/And this$/);
});

// In order: a capital that opens a sentence marks no name; 1250 has the digits of 1.250, 12 has
// too few and x1234 follows a letter; a name within a longer one is dropped.
test.each([
  ['Ayer Juan de la Vega llamó', ['Juan de la Vega']],
  ['It costs 1.250, or 1250 with tax, not 12 or x1234', ['1.250']],
  ['We met Ana Gil. Later Ana came with the Bank of Spain', ['Ana Gil', 'Bank of Spain']],
])('%s', (text, facts) => {
  expect(extractKeptFacts([text], '', 500)).toEqual(facts);
});

test('of a reply remain the sentences that bind, and its end', () => {
  expect(condenseReply('Hello. You must keep the title. I looked. I wrote it. Done!')).toBe(
    'You must keep the title. I wrote it. Done!',
  );
});

test('a memory that can’t be shortened any further makes way for a new session', () => {
  const state = createAssistantState('n');
  const lines = Array.from({ length: 40 }, (_, index) => said(`${index} ${'x'.repeat(1_000)}`));
  const [session] = appendMessages(state, lines).sessions;
  const full = session && compactSessionNow(session, 0);
  expect(full).toMatchObject({ overflowed: true, memoryDepth: 5, messages: [] });
  expect(full?.memory.split('\n').filter((line) => line.startsWith('Ana: '))).toHaveLength(16);
  const rotated = rotateSessionIfNeeded({ ...state, sessions: full ? [full] : [] });
  expect([rotated.rotated, rotated.state.sessions.length, rotated.state.summaryExhausted]).toEqual([true, 2, true]);
  // After the notice the memory still begins with the oldest message.
  expect(getActiveSession(rotated.state).memory).toMatch(/^Previous chat reached compression limit\.\nAna: 0/);
});

test('failures say what the service couldn’t take', () => {
  const refused = (status: number, message: string) => new ApiError(status, message);
  const rejected = new ApiError(422, 'no', 'assistant_request_rejected');
  // The third has the right words but not status 422. The last is found by its code, two causes
  // deep, since its message says nothing.
  expect([
    isContextLengthError(new Error('Maximum context of 8k reached')),
    isContextExhaustedError(refused(422, 'context_exhausted')),
    isContextExhaustedError(refused(400, 'context_exhausted')),
    isVisionUnsupportedError(refused(422, 'vision_not_supported')),
    isRequestRejectedError(new Error('a', { cause: new Error('b', { cause: rejected }) })),
  ]).toEqual([true, true, false, true, true]);
});
