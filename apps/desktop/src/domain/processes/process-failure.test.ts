/*
 * Checks which kind a thrown value or text is given, and what text remains once its code is cut
 * off. Several rows match more than one rule, so they pin down the order in which the rules are
 * tried.
 */
import { expect, test } from 'vitest';
import { classifyProcessFailure, stripProcessErrorCode } from './process-failure';

/**
 * Wraps the cause in `depth` errors, which makes it link `depth` + 1 of the chain. At 4 it is the
 * fifth link and still found; at 5 it is out of reach.
 */
const causedBy = (cause: unknown, depth: number): unknown =>
  depth === 0 ? cause : new Error('Something', { cause: causedBy(cause, depth - 1) });

test.each([
  [{ startIssue: { issue: 'slow' } }, 'timeout'],
  [{ name: 'CaptureLeaseDenied', capture: { reason: 'taken_over' } }, 'capture_refused'],
  [{ capture: { reason: 'taken_over' } }, 'capture_revoked'],
  [causedBy({ code: 'AUTH_EXPIRED' }, 4), 'auth'],
  [causedBy({ code: 'AUTH_EXPIRED' }, 5), 'other'],
  [{ status: 423, message: 'offline' }, 'capture_revoked'],
  [new DOMException('In use', 'NotReadableError'), 'mic_busy'],
  [new DOMException('The socket closed', 'AbortError'), 'network'],
  [new Error('NO_LEASE'), 'live_not_started'],
  ['No se pudo subir (STALLED_UPLOADING: 503)', 'stalled'],
  ['HTTP 503', 'server'],
  ['Error 4030', 'other'],
  ['Only 0 bytes of 500 came', 'no_audio'],
  ['Tu sesión terminó', 'auth'],
  [{ code: 'constructor' }, 'other'],
  [undefined, 'other'],
])('%j is %s', (failure, kind) => {
  expect(classifyProcessFailure(failure)).toBe(kind);
});

test.each([
  ['Too slow (NETWORK)', 'Too slow'],
  [' In use (MIC_BUSY: device 2 (USB)) ', 'In use'],
  ['Part (one)', 'Part (one)'],
  ['Part (ONE)', 'Part (ONE)'],
  ['(NETWORK)', '(NETWORK)'],
  [null, ''],
])('%j is shown as %j', (error, shown) => {
  expect(stripProcessErrorCode(error)).toBe(shown);
});
