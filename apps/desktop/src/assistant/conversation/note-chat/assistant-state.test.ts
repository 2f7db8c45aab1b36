/*
 * Checks three parts of a note's conversation: reading stored state back, finding files that still
 * need an answer, and reserving save-backs. Messages come from one builder, and the first two
 * tests compare plain values. The last depends on call order, because each reservation changes
 * what the next call with the same entry gives.
 */
import { expect, test } from 'vitest';
import {
  type AssistantMessage,
  createAssistantMessage,
  createAssistantState,
  createNewSession,
  getActiveSession,
  unansweredRequestFileIds,
} from './assistant-state';
import { assistantSaveBackConfirmed, reserveAssistantSaveBack } from './save-back';
import { appendMessages } from './session-memory';
import { assistantStateText, parseAssistantState } from './stored-state';

/**
 * `fields` is spread last, so a test can set the stored form of `incomplete` or a `toolCallsRaw`,
 * which `createAssistantMessage` doesn't take.
 */
const said = (
  role: AssistantMessage['role'],
  text: string,
  fields: Partial<AssistantMessage> = {},
): AssistantMessage => ({
  ...createAssistantMessage({ role, speaker: 'Ana', provider: 'internal', text }),
  ...fields,
});

test('a stored conversation comes back as it was, and a damaged one as far as it can be used', () => {
  const state = appendMessages(createAssistantState('n'), [
    said('user', 'Look', { context: { source: 'selection', preview: 'Be', chars: 2, from: 1, to: 3 } }),
    said('assistant', 'Done', { incomplete: { reason: 'length' }, toolCallsRaw: { odd: true } }),
  ]);
  expect(parseAssistantState(JSON.parse(assistantStateText(state)), 'n', null)).toEqual(state);

  const messages = [{ text: ' ' }, { text: 'Hi', role: 'tool', incomplete: { reason: 'odd' } }, 7];
  const stored = { sessions: [{ id: 's', messages }, 'odd'], activeSessionId: 'gone', engine: 'hermes' };
  const read = parseAssistantState(stored, 'n', null);
  // The missing id "gone" falls back to the session that is there, and the unknown engine to
  // "normal".
  expect([read.activeSessionId, read.engine, read.sessions.length]).toEqual(['s', 'normal', 1]);
  expect(getActiveSession(read).messages).toMatchObject([{ text: 'Hi', role: 'user', speaker: 'Assistant' }]);
  expect(createNewSession(createAssistantState('n')).sessions).toHaveLength(1);
});

test('files of a request wait for the next turn until somebody has answered', () => {
  const files = [{ id: 'a', name: 'a.pdf', mime: 'application/pdf', size: 1 }];
  const request = said('user', 'Read it', { files });
  const failed = said('assistant', 'It failed', { provider: 'quenvarlis-turn-failure' });
  // The notice is known by its provider alone and is no answer, so the search goes past it to the
  // request.
  expect(unansweredRequestFileIds([request, failed])).toEqual(['a']);
  expect(unansweredRequestFileIds([request, failed, said('assistant', 'Read')])).toEqual([]);
});

test('what another copy lacks is sent once, and again when that has failed', () => {
  const lacking = [{ sessionId: 's', messageId: 'm', text: 'One two', fetchedText: 'One' }];
  const settle = reserveAssistantSaveBack('n', lacking);
  expect(reserveAssistantSaveBack('n', lacking)).toBeNull();
  settle?.(false);
  // Settling with false freed the entry, so this reserves it anew; true then confirms it and keeps
  // it from being reserved again.
  reserveAssistantSaveBack('n', lacking)?.(true);
  expect([reserveAssistantSaveBack('n', lacking), assistantSaveBackConfirmed('n', lacking)]).toEqual([null, true]);
});
