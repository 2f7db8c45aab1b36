/*
 * Runs one table of failures through `connectorErrorResult` and checks the words, the error flag
 * and the outcome kept under `OUTCOME_META_KEY`. The outcome separates failures that may have
 * taken effect from those that can be retried; a row without one expects no outcome at all.
 */
import { ApiError, ApiNetworkError } from '@quenvarlis/api-client';
import { ConvexError } from 'convex/values';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectorErrorResult, isDefiniteRejection } from './connector-errors';
import { ToolRefusal } from './tool-refusal';
import { OUTCOME_META_KEY } from './tool-result';

// Each test gets a silent `console.error`, and the restore below keeps the stub from outliving it.
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

/**
 * Stays a plain Error with another name, so only its name or message can identify it, never its
 * class.
 */
const named = (name: string, message: string) => Object.assign(new Error(message), { name });
/**
 * The row that uses this expects exactly `Folder is full`, so the request line, the prefix and the
 * stack must all go.
 */
const thrownByServer = '[Request ID: 1f] Server Error\nUncaught Error: Folder is full\n    at handler (../a.ts:1:2)';

// Class or name alone doesn't settle a row: `fetch failed` is uncertain while `no date` is invalid
// input, both TypeErrors, and `BackendUnavailableError` turns into a sign-in problem once its
// message carries that code. The code `constructor` must get the general sentence, not something
// inherited from an object.
test.each([
  // Nobody knows
  [new ApiNetworkError('POST', 'https://api.example/v1', 'reset'), 'connection to Quenvarlis was lost', 'uncertain'],
  [new TypeError('fetch failed'), 'connection to Quenvarlis was lost', 'uncertain'],
  [new Error('Backend mutation documents:create timed out after 30 s'), 'connection to Quenvarlis', 'uncertain'],
  [named('BackendUnavailableError', 'Bad gateway'), 'connection to Quenvarlis was lost', 'uncertain'],
  [named('SyntaxError', 'Unexpected end of JSON input'), 'connection to Quenvarlis was lost', 'uncertain'],
  [new Error('Invalid response: {"portal":"Sign in"}'), 'connection to Quenvarlis was lost', 'uncertain'],
  [new ApiError(503, 'later'), 'may still be finishing it', 'uncertain'],
  [new ApiError(502, 'x', 'tts_provider_down'), 'This feature failed on the server', 'uncertain'],
  // Surely not done
  [new ApiError(429, 'slow down'), 'Rate limited. Wait and retry.', 'transient'],
  [new ApiError(401, 'no'), 'Nothing was changed. Tell the user to reconnect'],
  [
    named('BackendUnavailableError', '{"code":"Unauthenticated","message":"Could not verify"}'),
    'its sign-in expired or was revoked',
  ],
  [new ApiError(410, 'gone', 'TRANSCRIBE_RESULT_EXPIRED'), 'it was already delivered'],
  [new ApiError(422, 'No text in it'), /^API error 422: No text in it$/],
  [
    new ConvexError({ code: 'FLOW_PROJECT_LOCKED' }),
    /^FLOW_PROJECT_LOCKED: .* Tell the person in their own language\.$/,
  ],
  [new ConvexError({ code: 'constructor' }), /^constructor: The request was refused\. Nothing was changed\.$/],
  [new ConvexError({ code: 'FULL', message: 'No room.' }), /^FULL: No room\. Nothing was changed\.$/],
  [new Error(thrownByServer), /^Folder is full$/],
  [new Error('document not found'), /^ENTITY_NOT_FOUND: .* belongs to another account/],
  [new TypeError('no date'), /^Invalid input: no date$/],
  // Only for the servers
  [new Error('[Request ID: 1f] Server Error'), /refused this request without saying why.* reference [\da-f]{12} with/],
  [new Error('ArgumentValidationError: Path: .id'), 'rejected a value in this request'],
  [new ConvexError({ code: 'NO', message: 'SOUND_API_KEY is missing' }), 'without saying why'],
  [new ApiError(400, 'ffmpeg said no'), 'without saying why'],
  // The person's own names
  [new ToolRefusal('The card has no field "Stripe". Its fields: "Gemini".'), /^The card has no field "Stripe"/],
])('%s', (failure, text, outcome?: string) => {
  const result = connectorErrorResult(failure);
  // A string only has to occur somewhere in the text; the patterns with ^ and $ fix all of it.
  expect(result.content[0]?.text).toMatch(text);
  expect(result).toMatchObject({ isError: true });
  expect(result._meta?.[OUTCOME_META_KEY]).toBe(outcome);
  // A write that may have happened must not pass for a refused one.
  if (outcome === 'uncertain') expect(isDefiniteRejection(failure)).toBe(false);
});
