/*
 * Feeds tables of thrown values through the classification and compares the code and the words
 * that come out. Many rows fit more than one rule, so they hold the order of the rules in place as
 * much as the rules themselves. The import of the server codes is needed for its side effect: it
 * registers the words for backend and assistant codes, and without it those rows would fall
 * through to later rules. Soft expectations let a run report every row that fails, not just the
 * first.
 */
import { ApiError, ApiNetworkError, abortError } from '@quenvarlis/api-client';
import { expect, test } from 'vitest';
import { BackendUnavailableError } from '@/foundation/cloud/backend/inactivity-fetch';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { t } from '@/foundation/i18n/translate';
import {
  PersonFacingError,
  errorSummaryLine,
  isTransientFailure,
  personFacingMessage,
  toPersonFacingError,
} from './person-facing';
import './server-codes';

const offline = new TypeError('Failed to fetch');
/**
 * The message says nothing useful here, so the right words can only come from the code in `data`.
 */
const backendError = (code: string, params?: object) =>
  Object.assign(new Error('Server Error'), { data: { code, params } });
/**
 * Electron puts this prefix before an error from the main process. It has to come off before a
 * rule can compare whole sentences.
 */
const hostCall = (message: string) => new Error(`Error invoking remote method 'media:prepare': Error: ${message}`);

test('a failure gets its code, and its words in both languages', () => {
  // Rows that look alike differ in the rule that wins. A 503 is SERVER, but with "Failed to fetch"
  // in its text it is NETWORK, because the network check comes before the wording. A 402 with an
  // assistant code is SERVER, since the code is asked before the status. The 401 in "title: 401"
  // or in a file name is no status and must not read as a sign-in problem. The Spanish media
  // sentence is recognized in either language and said again in the one asked for. 141 characters
  // is one over the longest sentence that is shown as it is.
  const cases: [failure: unknown, code: string, key: TextKey][] = [
    [new ApiError(400, 'body.title: field required'), 'GENERIC', 'errors.genericRetry'],
    [new ApiError(401, 'token expired'), 'UNAUTHORIZED', 'errors.unauthorized'],
    [new ApiError(403, 'no scope'), 'FORBIDDEN', 'errors.forbidden'],
    [new ApiError(404, 'no such job'), 'GENERIC', 'errors.genericRetry'],
    [new ApiError(422, 'context_exhausted'), 'GENERIC', 'errors.contextTooLong'],
    [new ApiError(429, 'slow down'), 'RATE_LIMIT', 'errors.rateLimit'],
    [new ApiError(500, ''), 'SERVER', 'errors.server'],
    [new ApiError(502, '<html><h1>Bad gateway</h1></html>'), 'SERVER', 'errors.server'],
    [new BackendUnavailableError(''), 'SERVER', 'errors.server'],
    [new BackendUnavailableError('no healthy upstream'), 'SERVER', 'errors.server'],
    [new ApiError(503, 'busy'), 'SERVER', 'errors.server'],
    [new ApiError(503, 'upstream: Failed to fetch'), 'NETWORK', 'errors.network'],
    [new Error('Saving failed', { cause: new ApiError(403, 'no scope') }), 'FORBIDDEN', 'errors.forbidden'],

    [new ApiError(400, 'no', 'assistant_request_rejected'), 'GENERIC', 'errors.assistantRequestRejected'],
    [new ApiError(402, 'no', 'ASSISTANT_UPSTREAM_ACCOUNT'), 'SERVER', 'errors.assistantUnavailable'],
    [new ApiError(409, 'no', 'ASSISTANT_TASK_WAIT_TIMEOUT'), 'GENERIC', 'assistant.cost.waitTimeout'],
    [backendError('TASK_ARCHIVED'), 'GENERIC', 'serverError.taskArchived'],
    [backendError('STALE_WIDGET_ORDER'), 'GENERIC', 'serverError.widgetOrderStale'],
    [new Error('Wrapped', { cause: backendError('FLOW_FOLDER_LOCKED') }), 'GENERIC', 'lock.flowFolder'],
    [new Error('unknown_outcome: the receipt never came'), 'GENERIC', 'assistant.receipt.unknownOutcome'],
    ['{"data":{"code":"stale_proposal"}}', 'GENERIC', 'assistant.proposal.staleBody'],
    [new Error('assistant_no_progress: 3 turns'), 'GENERIC', 'errors.assistantNoProgress'],

    [abortError(), 'CANCELLED', 'errors.cancelled'],
    [new DOMException('signal is aborted without reason', 'AbortError'), 'CANCELLED', 'errors.cancelled'],
    ['ABORTED', 'CANCELLED', 'errors.cancelled'],
    [hostCall('cancelled by user.'), 'CANCELLED', 'errors.cancelled'],

    [new ApiNetworkError('GET', 'https://api.example/v1/me', offline), 'NETWORK', 'errors.network'],
    [offline, 'NETWORK', 'errors.network'],
    [new TypeError('NetworkError when attempting to fetch resource.'), 'NETWORK', 'errors.network'],
    [new TypeError('Load failed'), 'NETWORK', 'errors.network'],
    [new SyntaxError(`Unexpected token '<', "<!DOCTYPE "... is not valid JSON`), 'NETWORK', 'errors.network'],
    [new Error('connect ECONNREFUSED 127.0.0.1:8080'), 'NETWORK', 'errors.network'],
    [new DOMException('signal timed out', 'TimeoutError'), 'TIMEOUT', 'errors.timeout'],
    [new DOMException('The operation was aborted due to timeout', 'TimeoutError'), 'TIMEOUT', 'errors.timeout'],

    [new Error('codex exec timed out'), 'ASSISTANT_TIMEOUT', 'errors.assistantTimeout'],
    [new Error('Could not confirm that cancellation'), 'ASSISTANT_STOP', 'errors.assistantStop'],
    [new Error('Not inside a trusted\n directory'), 'ASSISTANT_TRUSTED_DIR', 'errors.assistantTrustedDir'],
    [new Error('The selected runtime mixed prose with a call.'), 'ASSISTANT_CALL', 'errors.assistantCall'],
    [new Error('Invalid input for tasks.create: title: 401'), 'GENERIC', 'errors.assistantMistake'],
    [new Error('Login required'), 'ASSISTANT_AUTH', 'errors.assistantAuth'],
    [
      new Error('[CONVEX A(auth:signIn)] Uncaught Error: InvalidSecret Called by client'),
      'AUTH',
      'auth.errCredentials',
    ],
    [new Error('Desktop exchange failed (502)'), 'AUTH', 'auth.errExchange'],
    [new Error('Desktop sign-in failed'), 'AUTH', 'auth.errExchange'],
    [new Error('Sign-in code expired'), 'AUTH', 'auth.errCodeExpiredOnly'],
    [hostCall('Manifest signature is invalid.'), 'AUTH', 'settings.snapshots.issue.signature'],
    [new Error('document not found'), 'GENERIC', 'errors.gone'],
    [new Error('Invalid folder move: descendant'), 'GENERIC', 'errors.folderMove'],
    [new Error('The snapshot folder is gone'), 'GENERIC', 'settings.snapshots.issue.generic'],

    [hostCall(t('main.media.noAudio', 'es')), 'INVALID_FILE', 'main.media.noAudio'],
    [new Error('transcribe.notMedia: Log of 401 calls.txt'), 'INVALID_FILE', 'main.media.noAudio'],
    [new Error('document-pdf-corrupt: no trailer'), 'INVALID_FILE', 'errors.invalidFile'],
    [new Error("Cannot read properties of undefined (reading 'id')"), 'GENERIC', 'errors.genericRetry'],
    [new Error('Deepgram is unhappy'), 'GENERIC', 'errors.genericRetry'],
    ['x'.repeat(141), 'GENERIC', 'errors.genericRetry'],
  ];
  for (const [failure, code, key] of cases) {
    for (const language of ['en', 'es']) {
      // The key is translated anew for each language, so the texts may change without touching the
      // table.
      expect.soft(toPersonFacingError(failure, language), String(failure)).toMatchObject({
        code,
        message: t(key, language),
        cancelled: code === 'CANCELLED',
      });
    }
  }
});

test('words that are made for people stay as they are', () => {
  // A `locale` inside `error` marks the server's text as written for this person. That is why the
  // Spanish sentence survives although English is asked for, and its code comes from the status:
  // 429 gives RATE_LIMIT, not QUOTA.
  const localized = { error: { code: 'QUOTA', locale: 'es' } };
  // The allowance arrives in two forms: as an API error with a code, or as a plain string whose
  // closing bracket is cut off. A parameter that can't be put into a sentence leaves its
  // placeholder standing.
  const cases: [failure: unknown, code: string, message: string][] = [
    [new PersonFacingError('Pick a shorter name.', 'NAME'), 'NAME', 'Pick a shorter name.'],
    [new Error('The folder is locked'), 'GENERIC', 'The folder is locked'],
    [new ApiError(429, 'Espera un minuto.', 'QUOTA', undefined, localized), 'RATE_LIMIT', 'Espera un minuto.'],
    [new ApiError(402, 'Your 5 hours are used up.', 'AUDIO_QUOTA_REACHED'), 'AUDIO_QUOTA', 'Your 5 hours are used up.'],
    ['Your 5 hours are used up. (AUDIO_QUOTA: 18000)', 'AUDIO_QUOTA', 'Your 5 hours are used up.'],
    [backendError('CRM_TAG_TOO_LONG', { max: 40 }), 'GENERIC', 'A tag can have at most 40 characters.'],
    [backendError('CRM_TAG_TOO_LONG', { max: {} }), 'GENERIC', 'A tag can have at most {max} characters.'],
  ];
  for (const [failure, code, message] of cases) {
    expect.soft(toPersonFacingError(failure, 'en'), message).toMatchObject({ code, message });
  }
});

test('whatever is thrown, some words come out', () => {
  const circle: { cause?: unknown } = {};
  // The loop takes two steps, so comparing a cause with its direct parent would not end the walk.
  circle.cause = { cause: circle };
  // A symbol throws when it is joined to a string, and "constructor" is a name that plain objects
  // inherit, so a careless lookup by code would find a function there.
  const odd = [undefined, null, 0, '', {}, [], Symbol('x'), () => 1, circle, { data: { code: 'constructor' } }];
  for (const failure of odd) expect.soft(personFacingMessage(failure, 'es')).not.toBe('');
});

test('only what may pass by itself is worth another try', () => {
  // A 503 counts as busy only without a code: MAINTENANCE is a decision, and trying again won't
  // change it. For a 409 it is the other way round, as only the pending code makes it worth
  // another try. A network error also counts when it is the cause of another error.
  const cases: [failure: unknown, transient: boolean][] = [
    [new ApiError(503, 'busy'), true],
    [new ApiError(503, 'busy', 'MAINTENANCE'), false],
    [new ApiError(500, 'broken'), false],
    [new ApiError(409, 'wait', 'PROVIDER_OPERATION_PENDING'), true],
    [new ApiError(409, 'conflict'), false],
    [new Error('Saving failed', { cause: new ApiNetworkError('GET', '/', offline) }), true],
    [abortError(), false],
  ];
  for (const [failure, transient] of cases) expect.soft(isTransientFailure(failure), String(failure)).toBe(transient);
});

test('the line for an error list names neither folders, tokens nor providers', () => {
  const line = (message: string) => errorSummaryLine(new Error(message), 'Upload failed');
  // The folder name has a space in it, so a path can't simply end at the first blank. Only the
  // file name may remain.
  expect(line('Error: no access to /home/ana/My notes/plan.md with Bearer abc.def-1')).toBe(
    'Upload failed (GENERIC: no access to plan.md with Bearer [hidden])',
  );
  expect(line('Deepgram: C:\\Users\\Ana\\voice memo\\a.wav, https://files.example/a?sig=Zm9v&part=2')).toBe(
    'Upload failed (GENERIC: service: a.wav, https://files.example/a?sig=[hidden]&part=2)',
  );
  // The limit of 280 holds for the detail alone; the headline, the code and the ellipsis come on
  // top.
  expect(line('y'.repeat(300))).toBe(`Upload failed (GENERIC: ${'y'.repeat(280)}…)`);
  // Without a headline of its own the line uses the person's message. The detail is the same
  // sentence here, so only the code stands in the brackets.
  expect(errorSummaryLine(new Error('The folder is locked'))).toBe('The folder is locked (GENERIC)');
});
