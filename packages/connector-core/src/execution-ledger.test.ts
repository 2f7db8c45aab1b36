/*
 * Runs runOnce against a fake backend whose mutation answers are set by each case. The first table
 * varies what `begin` reports about an earlier run, and checks whether the dispatched result comes
 * back or a text in its place. The second table starts fresh and varies the result of the
 * dispatch, to check which record is written afterwards. Both draw on the few sample results built
 * at the top.
 */
import { expect, test } from 'vitest';
import { runOnce } from './execution-ledger';
import { toolErrorResult } from './results/connector-errors';
import { type ToolResult, toolResult } from './results/tool-result';

const done = toolResult({ id: 'new' });
/**
 * Marked as uncertain but without a code. The ledger treats the two signs differently, which is
 * why `unknown` adds the code to it.
 */
const lost = toolErrorResult('No answer.', 'uncertain');
const unknown: ToolResult = { ...lost, structuredContent: { data: { code: 'unknown_outcome' } } };
/**
 * The ledger keeps results as JSON text, so a replayed one has to be parsed again.
 */
const replay = (result: unknown) => ({ state: 'replay', resultJson: JSON.stringify(result) });

/** What the ledger knows, and whether the action runs (again) or what is answered in its place. */
test.each([
  ['notes.update', { state: 'started' }, 'runs'],
  ['notes.update', { state: 'completed' }, 'too large to keep'],
  ['notes.update', { state: 'pending' }, 'still in progress'],
  ['notes.update', { state: 'failed', errorCode: 'unknown_outcome' }, 'still in progress'],
  // The backend knows what the request made
  ['notes.create', { state: 'completed' }, 'runs'],
  ['notes.create', { state: 'pending' }, 'still in progress'],
  ['notes.create', { state: 'failed', errorCode: 'unknown_outcome' }, 'runs'],
  ['notes.create', { state: 'failed', errorCode: 'exception' }, 'previously failed (exception). Use a new'],
  ['notes.create', { state: 'failed' }, 'previously failed. Use a new'],
  ['notes.create', { state: 'conflict' }, 'with different input'],
  ['notes.create', replay(unknown), 'No answer.'],
  ['notes.create', { state: 'replay', resultJson: 'saved' }, 'saved'],
  // These tools settle a repeated request themselves
  ['flow_cards.duplicate', { state: 'pending' }, 'runs'],
  ['flow_cards.duplicate', { state: 'failed' }, 'runs'],
  ['flow_cards.duplicate', { state: 'completed' }, 'too large to keep'],
  ['flow_cards.duplicate', { state: 'conflict' }, 'with different input'],
  ['flow_cards.duplicate', replay(unknown), 'runs'],
  ['flow_cards.duplicate', replay(lost), 'No answer.'],
  ['voice.synthesize', { state: 'completed' }, 'runs'],
])('%s: %j', async (actionId, begun, answer) => {
  const run = { actionId, requestId: 'request-1', input: {}, handlerBackend: 'backend' };
  // The same answer is given to every mutation, also to the one that records the end; runOnce
  // ignores what that returns.
  const caller = { query: async () => null, mutation: async () => begun };
  // No findLanded is passed, so an unknown outcome is answered with the ledger's own text.
  const result = await runOnce(caller, run, async () => done);
  // The identity check shows that the dispatched result is handed on untouched.
  if (answer === 'runs') expect(result).toBe(done);
  else expect(result.content[0]?.text).toContain(answer);
});

// The same lost answer is recorded differently by what the action leaves behind. A translation
// through rest stays nowhere, so it simply failed, while a transcription or import may have saved
// a note, since the empty input doesn't set save to false.
test.each([
  ['notes.create', 'backend', done, 'complete'],
  ['notes.create', 'backend', lost, 'unknown_outcome'],
  ['notes.create', 'backend', unknown, 'unknown_outcome'],
  ['notes.create', 'backend', toolErrorResult('No.'), 'dispatch_error'],
  ['language.translate', 'rest', lost, 'dispatch_error'],
  ['voice.transcribe_url', 'rest', lost, 'unknown_outcome'],
  ['reader.import_url', 'rest', lost, 'unknown_outcome'],
])('%s through %s is recorded as it ended', async (actionId, handlerBackend, result, recorded) => {
  const calls: unknown[] = [];
  const mutation = async (name: string, args: object) => {
    // A failure is noted by its error code and anything else by the end of its name:
    // 'actionExecutions:complete' becomes 'complete'.
    calls.push('errorCode' in args ? args.errorCode : name.split(':')[1]);
    // Whether the record arrives changes nothing for the caller.
    if (!name.endsWith('begin')) throw new TypeError('fetch failed');
    return { state: 'started' };
  };
  const run = { actionId, requestId: 'request-1', input: {}, handlerBackend };
  expect(await runOnce({ mutation }, run, async () => result)).toBe(result);
  // Exactly one record follows the start, whatever the result was.
  expect(calls).toEqual(['begin', recorded]);
});
